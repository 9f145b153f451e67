/*
 * Draws the labelled values and bevelled edges that pages share, with colours and fonts supplied
 * by the caller or its look.
 */
#include "meter/panel/ZTKPanelPainting.h"

void ZTKPanelPainting::drawLabelledValue (juce::Graphics& g, const juce::Font& labelFont,
                                          const juce::String& label, const juce::Font& valueFont,
                                          const juce::String& value, float x, float baseline, float gap)
{
    juce::GlyphArrangement glyphs;
    glyphs.addLineOfText (labelFont, label, x, baseline);
    // The value starts where the label ends: x 10, a label 40 wide and a gap of 5 put it at 55.
    glyphs.addLineOfText (valueFont, value, x + labelFont.getStringWidthFloat (label) + gap, baseline);
    glyphs.draw (g);
}

void ZTKPanelPainting::drawBevel (juce::Graphics& g, const juce::Component& component,
                                  juce::Rectangle<int> area, int thickness)
{
    // The last two arguments ask for a gradient with its sharp edge outside.
    juce::LookAndFeel_V2::drawBevel (g, area.getX(), area.getY(), area.getWidth(), area.getHeight(),
                                     thickness, component.findColour (ZTKLookAndFeel::lightEdgeColourId),
                                     component.findColour (ZTKLookAndFeel::darkEdgeColourId), true, true);
}
