#pragma once

#include "ZTToolkit.h"

/** All records of the skin in all their states, at drawn size and with their names; the same in grey and at half
    size. Whatever stands out there without a reason is mended in the functions of ZTPaint. */
namespace ZTContactSheet
{
bool write (const juce::File& folder);
} // namespace ZTContactSheet
