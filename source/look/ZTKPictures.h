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

/** By the name of its resource without "_png"; decoded once while it is in use. */
juce::Image image (const juce::String& name);
juce::Image image (const juce::String& name, State);

juce::Typeface::Ptr typeface (const char* name);

/** Fills the rectangle with repetitions of the picture, the first in its corner. */
void tile (juce::Graphics&, const juce::Image&, juce::Rectangle<int>);
} // namespace ZTKPictures
