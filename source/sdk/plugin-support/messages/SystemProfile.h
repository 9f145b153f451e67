#pragma once

#include "ZTToolkit.h"

/** This computer, for support. */
namespace SystemProfile
{
/** The operating system, the machine, and what is connected with FireWire and Thunderbolt. */
juce::StringArray getLines();
} // namespace SystemProfile
