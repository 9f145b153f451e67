#pragma once

#include "ZTToolkit.h"

/** What stands in a large insert slot for plug-ins that bring no picture of their own. */
namespace ZTPlugInIcons
{
bool write (const juce::File& folder);
}
