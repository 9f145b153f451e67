#pragma once

#include "ZTToolkit.h"

/** The pictures and typefaces that are built in for ZTKLookAndFeel. */
namespace ZTKPictures
{
/** Most pictures come in three states. */
enum State
{
    normal,
    hover,
    clicked
};
State stateOf (bool isMouseOver, bool isButtonDown);

/** By the name of its resource without "_png"; decoded once. Its size is that at 100 %. */
juce::Image image (const juce::String& name);
juce::Image image (const juce::String& name, State);

/** One of these, or another picture. Where a screen has more pixels, the ones here that have a form with twice as many are
    drawn from that. */
juce::Image forScreen (juce::Graphics&, const juce::Image&);

/** Draws a part of a picture in its own size. */
void draw (juce::Graphics&, const juce::Image&, juce::Point<int>, juce::Rectangle<int> part);
/** Stretches a picture over an area, but along it only what lies between both ends, which are as long as the cap. */
void drawBetweenEnds (juce::Graphics&, const juce::Image&, juce::Rectangle<int> area, int cap,
                      bool isUpright = false);

juce::Typeface::Ptr typeface (const char* name);

/** Fills the rectangle with repetitions of the picture, the first in its corner. */
void tile (juce::Graphics&, const juce::Image&, juce::Rectangle<int>);
} // namespace ZTKPictures
