#pragma once

#include "ZTToolkit.h"

/** For screens whose scale is no whole number: there the edges of most areas lie between pixels, and show as fine lines where
    two of them touch. */
namespace ZTPixels
{
/** The same area with its edges on pixels of the screen. What touches goes on touching. */
juce::Rectangle<float> snap (juce::Graphics&, juce::Rectangle<int>);

/** Stretches a picture over such an area. */
void draw (juce::Graphics&, const juce::Image&, juce::Rectangle<int>);
} // namespace ZTPixels
