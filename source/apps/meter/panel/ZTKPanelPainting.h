#pragma once

#include "look/ZTKLookAndFeel.h"

/** What several pages of the control panel draw. */
namespace ZTKPanelPainting
{
/** A text, and behind it the value that it names; both on one baseline. */
void drawLabelledValue (juce::Graphics&, const juce::Font& labelFont, const juce::String& label,
                        const juce::Font& valueFont, const juce::String& value, float x, float baseline,
                        float gap = 0);

/** An edge in the look's own light and dark. */
void drawBevel (juce::Graphics&, const juce::Component&, juce::Rectangle<int>, int thickness);
} // namespace ZTKPanelPainting
