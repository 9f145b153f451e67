/*
 * Draws a button's caption, translated and in the font, colours and place of the record from
 * GetButtonInfo, or with the look-and-feel's defaults when there is none. PaintContent works out
 * area, colour and bevel, then calls PaintText with the colour already set. The base class paints
 * last, over the caption.
 */
#include "widgets/Rack_TextButton.h"

#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"

namespace
{
constexpr float disabledTextAlpha = 0.5f;
}

Rack_TextButton::Rack_TextButton (const juce::String& text, Rack_BlinkManager* blinkManager)
    : Rack_Button (text, blinkManager)
{
}

void Rack_TextButton::SetButtonText (const juce::String& text) { setButtonText (text); }

void Rack_TextButton::SetJustification (juce::Justification newJustification)
{
    justification = newJustification;
    repaint();
}

void Rack_TextButton::SetDimWhenDisabled (bool shouldDim)
{
    dimWhenDisabled = shouldDim;
    repaint();
}

// The on state picks a pair of colours and the pressed state one of the pair. Without a record,
// one colour serves for all four cases.
juce::Colour Rack_TextButton::getTextColour (bool isButtonDown) const
{
    const auto* record = GetButtonInfo();
    if (record == nullptr)
        return GetRackLookAndFeel()->getColor (RackColor::value);

    const auto& font = record->font;
    return isShownOn() ? (isButtonDown ? font.colorOnDown : font.colorOn)
                       : (isButtonDown ? font.colorOffDown : font.colorOff);
}

void Rack_TextButton::PaintContent (juce::Graphics& g, juce::Rectangle<int> area, bool isMouseOver,
                                    bool isButtonDown)
{
    const auto* record = GetButtonInfo();
    const auto alpha = isEnabled() || ! dimWhenDisabled ? 1.0f : disabledTextAlpha;
    // Scales the colour's own alpha: a disabled, dimmed caption whose colour has 0.8 ends at 0.4.
    // The bevel gets the same factor, so both fade together.
    const auto colour = getTextColour (isButtonDown).withMultipliedAlpha (alpha);
    auto textArea = area;

    if (record != nullptr)
    {
        // A place without width or height counts as not given, and the whole area is used. The
        // insets come off either one.
        if (const auto& place = record->font.boundsText; place.getWidth() > 0 && place.getHeight() > 0)
            textArea = place;
        textArea = record->insetText.subtractedFrom (textArea);
        g.setFont (record->font.GetFont());
    }
    else
    {
        g.setFont (GetRackLookAndFeel()->getTextButtonFont (*this, textArea.getHeight()));
    }

    const auto draw = [&] (juce::Colour c, int offset)
    {
        g.setColour (c);
        PaintText (g, textArea.getX() + offset, textArea.getY() + offset, textArea.getWidth(),
                   textArea.getHeight());
    };

    const bool hasBevel = record != nullptr && record->font.hasBevel;
    const auto bevel = hasBevel ? record->font.colorBevel.withMultipliedAlpha (alpha) : juce::Colour();
    // The bevel is the caption again, one unit right and down: text at 10, 4 has it at 11, 5. What
    // is drawn later lies on top, so bevelInFront decides the order.
    if (hasBevel && ! record->font.bevelInFront)
        draw (bevel, 1);
    draw (colour, 0);
    if (hasBevel && record->font.bevelInFront)
        draw (bevel, 1);

    Rack_Button::PaintContent (g, area, isMouseOver, isButtonDown);
}

void Rack_TextButton::PaintText (juce::Graphics& g, int x, int y, int width, int height)
{
    auto language = kDefaultLanguage;
    const auto text = ZTLocalizationMgr::_Translate (getButtonText(), language);

    if (const auto* record = GetButtonInfo())
    {
        if (const auto* manager = ZTLocalizationMgr::Get();
            manager != nullptr && record->font.alwaysUseLanguage)
            language = manager->GetLanguage();
        // Takes the place of the font that PaintContent has set, which stays in use when there is
        // no record.
        g.setFont (record->font.GetFont (language));
    }

    GetRackLookAndFeel()->drawText (g, text, x, y, width, height, justification, 0);
}
