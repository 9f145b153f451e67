#pragma once

#include "ZTToolkit.h"

/** Reads PNG pictures that come from outside. The toolkit's own reader ends the program when one is damaged. */
namespace ZTPng
{
/** With an alpha, whatever the picture has. Empty for anything that is no whole PNG, or larger than any screen needs. */
juce::Image decode (const void* data, size_t size);
juce::Image load (const juce::File&);
} // namespace ZTPng
