/*
 * Dresses the toolkit's text editor in the panel's font and colours, then adds a hint and a frame
 * on top of it. The constructor sets up the look once. After that the toolkit's focus and paint
 * calls decide whether text gets selected, and what is drawn over it.
 */
#include "look/ZTPanelField.h"

#include "look/ZTCompletedTypeface.h"
#include "look/ZTPanel.h"
#include "paint/ZTPaint.h"

using ZTPalette::colour;

ZTPanelField::ZTPanelField (const juce::String& text, juce::String h) : hint (std::move (h))
{
    constexpr float size = 15;
    constexpr int left = 10;
    setFont (ZTCompletedTypeface::forTyping (ZTPanel::getFont (size)));
    // Centres the line by hand: (40 - 15) / 2 gives 12 pixels above it.
    setIndents (left, (height - juce::roundToInt (size)) / 2);
    setSelectAllWhenFocused (true);
    setEscapeAndReturnKeysConsumed (false);
    // Both outlines of the toolkit are made invisible, since paintOverChildren() draws the frame.
    const std::pair<int, juce::Colour> colours[] = {
        { textColourId, colour (ZTRole::value) },
        { highlightedTextColourId, colour (ZTRole::value) },
        { highlightColourId, colour (ZTRole::chosen) },
        { backgroundColourId, colour (ZTRole::wellInTray) },
        { outlineColourId, juce::Colours::transparentBlack },
        { focusedOutlineColourId, juce::Colours::transparentBlack },
        { juce::CaretComponent::caretColourId, colour (ZTRole::value) },
    };
    for (const auto& [id, c] : colours)
        setColour (id, c);
    // Comes after font and colours, which the editor gives to text as it is put in.
    setText (text, false);
}

/** A desktop may take the keyboard away for a moment. What he types next belongs to what is there, and replaces nothing. */
void ZTPanelField::focusLost (FocusChangeType cause)
{
    juce::TextEditor::focusLost (cause);
    setSelectAllWhenFocused (getCurrentlyFocusedComponent() != nullptr);
}

void ZTPanelField::paintOverChildren (juce::Graphics& g)
{
    if (isEmpty())
    {
        g.setColour (colour (ZTRole::text).withMultipliedAlpha (0.6f));
        g.setFont (getFont());
        g.drawText (hint, getLocalBounds().withTrimmedLeft (getLeftIndent() + 4),
                    juce::Justification::centredLeft);
    }
    if (! hasKeyboardFocus (true))
        return;

    g.setColour (ZTPalette::asLight (ZTRole::chosen));
    // Half of the 2 pixel line lies outside its path, so without the inset of 1 the edge would be
    // clipped.
    g.drawRoundedRectangle (getLocalBounds().toFloat().reduced (1), ZTPaint::keyCorner, 2);
}
