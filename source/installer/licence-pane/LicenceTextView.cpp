/*
 * Lays a text out as one part for each paragraph and draws the parts that meet the area to be
 * painted. A new text or a new width leads to a new layout, which also sets the component's
 * height, so the owner decides on the width alone.
 */
#include "licence-pane/LicenceTextView.h"

#include "look/ZTKLookAndFeel.h"
#include "paint/ZTPalette.h"

void LicenceTextView::show (LicenceText newText)
{
    text = std::move (newText);
    layOut();
}

void LicenceTextView::setWidth (int width)
{
    if (width == getWidth())
        return;
    setSize (width, getHeight());
    layOut();
}

void LicenceTextView::layOut()
{
    constexpr float inset = 12, pixelsPerPoint = 1.25f;
    using Place = LicenceText::Place;
    const auto* look = ZTKLookAndFeel::getDefaultLookAndFeel();

    parts.clear();
    float y = inset;
    for (const auto& paragraph : text.paragraphs)
    {
        juce::AttributedString words;
        words.setLineSpacing (3);
        words.setJustification (paragraph.place == Place::centre  ? juce::Justification::horizontallyCentred
                                : paragraph.place == Place::right ? juce::Justification::right
                                                                  : juce::Justification::left);
        for (const auto& run : paragraph.runs)
        {
            auto font = (run.isBold ? look->getBoldFont (0) : look->getDefaultFont (0))
                            .withHeight (run.points * pixelsPerPoint);
            font.setItalic (run.isItalic);
            // A space stands in for an empty run, as an empty line would otherwise have no height.
            words.append (run.text.isEmpty() ? " " : run.text, font,
                          ZTPalette::colour (run.isBold ? ZTRole::value : ZTRole::text));
        }

        // At a width of 400 an indent of 16 points starts the text at 38 and leaves 344 for it,
        // with 18 free on the right.
        const float x = inset + 6 + paragraph.indent * pixelsPerPoint;
        Part part;
        part.layout.createLayout (words, (float) getWidth() - x - inset - 6);
        part.area = { x, y, (float) getWidth() - x - inset - 6, part.layout.getHeight() };
        y += part.layout.getHeight() + paragraph.spaceAfter * pixelsPerPoint;
        parts.push_back (std::move (part));
    }
    // Setting an unchanged size doesn't repaint, so a new text of the same height needs the call
    // below.
    setSize (getWidth(), (int) std::ceil (y + inset));
    repaint();
}

void LicenceTextView::paint (juce::Graphics& g)
{
    const auto seen = g.getClipBounds().toFloat();
    for (const auto& part : parts)
        if (part.area.intersects (seen))
            part.layout.draw (g, part.area);
}
