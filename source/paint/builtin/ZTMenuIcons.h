#pragma once

#include "ZTToolkit.h"

/** The icons of the programs in the desktop's menu, named like the programs, in the folders of an icon theme. */
namespace ZTMenuIcons
{
bool write (const juce::File& folder);
} // namespace ZTMenuIcons
