/*
 * Paints one key of the panel and says how wide it would like to be. Both go by the same font size
 * and side margins, so a key that gets its ideal width squeezes its text to about three quarters
 * at the narrowest.
 */
#include "look/ZTPanelKey.h"

#include "look/ZTPanel.h"
#include "paint/ZTPaint.h"

namespace
{
constexpr float textSize = 13, sides = 8, narrowest = 0.75f;
} // namespace

ZTPanelKey::ZTPanelKey (const juce::String& text, bool bright) : juce::Button (text), isBright (bright)
{
    setButtonText (text);
    setWantsKeyboardFocus (false); // Return means the bright key, whatever was clicked last
    setMouseClickGrabsKeyboardFocus (false);
}

int ZTPanelKey::getIdealWidth() const
{
    const auto needed = ZTPanel::getFont (textSize).getStringWidthFloat (getButtonText()) * narrowest;
    // A text of 100 pixels needs 75 + 16 = 91. Up to 85 pixels the usual 80 are enough.
    return juce::jmax (ZTPanel::keyWidth, juce::roundToInt (std::ceil (needed + 2 * sides)));
}

void ZTPanelKey::paintButton (juce::Graphics& g, bool isMouseOver, bool isButtonDown)
{
    ZTPaint::key (g, getLocalBounds().toFloat().reduced (ZTPaint::panelKeyAir), ZTRole::chosen,
                  { false, isButtonDown }, isBright ? ZTRole::brightKey : ZTRole::key);

    const auto area = getLocalBounds().toFloat().reduced (sides, 0).translated (0, isButtonDown ? 1 : 0);
    auto font = ZTPanel::getFont (textSize);
    const float width = font.getStringWidthFloat (getButtonText());
    // Squeezes just as far as needed: 100 pixels of text in a key of 91 get a scale of 0.75.
    if (width > area.getWidth())
        font.setHorizontalScale (area.getWidth() / width);
    g.setFont (font);
    g.setColour (ZTPalette::colour (isBright || isMouseOver ? ZTRole::value : ZTRole::text));
    // The margins are given back here, so that rounding in the squeezed width cuts nothing off.
    g.drawText (getButtonText(), area.expanded (sides, 0), juce::Justification::centred, false);
}
