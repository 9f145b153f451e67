#include "meter/panel/ZTKBezeledLabel.h"

#include "look/ZTKLookAndFeel.h"

ZTKBezeledLabel::ZTKBezeledLabel (const juce::String& name, const juce::String& text)
    : juce::Label (name, text)
{
    setColour (textColourId, findColour (ZTKLookAndFeel::accentColourId));
}

void ZTKBezeledLabel::paint (juce::Graphics& g)
{
    if (const auto* look = ZTKLookAndFeel::getDefaultLookAndFeel())
        look->drawGlassReadout (g, 0, 1, getWidth(), getHeight(), 1.0f);
    if (isBeingEdited())
        return;

    const auto font = getFont();
    g.setColour (findColour (textColourId).withMultipliedAlpha (isEnabled() ? 1.0f : 0.5f));
    g.setFont (font);
    g.drawFittedText (getText(), 3, 1, getWidth() - 6, getHeight() - 2, getJustificationType(),
                      juce::jmax (1, (int) ((float) getHeight() / font.getHeight())), 0.0f);
}
