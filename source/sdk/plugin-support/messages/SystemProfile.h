#pragma once

#include "ZTToolkit.h"

/** This computer, for support. */
namespace SystemProfile
{
/** Such as "Debian GNU/Linux 12 (bookworm)". */
juce::String getSystemName();

/** The operating system, the machine, and what is connected with FireWire and Thunderbolt. */
juce::StringArray getLines();
} // namespace SystemProfile
