/*
 * Draws a caption in one of two ways: with a font record it is translated and may have a bevel,
 * and without one the plain text is drawn in the look's own font.
 */
#include "widgets/Rack_StaticText.h"

#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"

Rack_StaticText::Rack_StaticText (const juce::String& text, float height)
    : Rack_TextButton (text, nullptr), fontHeight (height)
{
    SetBackgrounds (-1, -1, -1, -1);
    setEnabled (false);
}

void Rack_StaticText::SetFontInfoID (const juce::String& id)
{
    if (id == fontId)
        return;

    fontId = id;
    // The record belongs to the former id. Dropping it makes the next GetFontInfo() look up the
    // new one.
    fontInfo = nullptr;
    repaint();
}

Rack_FontInfo* Rack_StaticText::GetFontInfo() const
{
    // Only a record that was found is kept. While there is none, each call asks the manager again.
    if (fontInfo == nullptr && fontId.isNotEmpty())
        fontInfo = Rack_LookAndFeelMgr::Get()->GetFontInfo (fontId);
    return fontInfo;
}

void Rack_StaticText::PaintText (juce::Graphics& g, int x, int y, int width, int height)
{
    constexpr int lineHeight = 40;
    // One line more than fit in full: a height of 100 gives 100 / 40 + 1 = 3.
    const int maxLines = getHeight() / lineHeight + 1;
    auto* look = GetRackLookAndFeel();
    const auto draw = [&] (const juce::String& text, juce::Colour colour, int offset)
    {
        g.setColour (colour);
        look->drawText (g, text, x + offset, y + offset, width, height, GetJustification(), maxLines);
    };

    const auto* font = GetFontInfo();
    if (font == nullptr)
    {
        if (fontHeight > 0.0f)
            g.setFont (look->getTextButtonFont (*this, getHeight()).withHeight (fontHeight));
        draw (getButtonText(), look->getColor (RackColor::value), 0);
        return;
    }

    // Translated before the font is chosen, because GetFont() takes the language variable that
    // _Translate() was given.
    auto language = kDefaultLanguage;
    const auto text = ZTLocalizationMgr::_Translate (getButtonText(), language);
    g.setFont (font->GetFont (language));

    // The bevel is the same text one pixel to the right and down, and the order of drawing decides
    // which of the two covers the other.
    if (font->hasBevel && ! font->bevelInFront)
        draw (text, font->colorBevel, 1);
    draw (text, font->colorOn, 0);
    if (font->hasBevel && font->bevelInFront)
        draw (text, font->colorBevel, 1);
}
