/*
 * Draws the controls and the window frame of the licence window with the shared paint helpers and
 * palette. JUCE calls these methods as it paints, and they keep nothing between calls: the look
 * follows from the control's own state and, for buttons, from the property isDefaultKey.
 * Background and text of a button are drawn by separate calls, so both have to treat a disabled or
 * default button alike.
 */
#include "licence-pane/LicenceLook.h"

#include "look/ZTFrame.h"
#include "paint/ZTPaint.h"

using ZTPalette::colour;

namespace
{
bool isDefault (const juce::Button& button)
{
    // The presence of the property counts, not its value: a button on which it is set to false is
    // still a default one.
    return button.getProperties().contains (LicenceLook::isDefaultKey);
}

void paintFocus (juce::Graphics& g, const juce::Component& control)
{
    // True takes in the children too, so a control whose inner part has the focus is ringed as
    // well.
    if (! control.hasKeyboardFocus (true))
        return;

    // The line is 2 wide and centred on its path, so the path lies 1 inside the bounds; otherwise
    // the outer half would be clipped.
    g.setColour (ZTPalette::asLight (ZTRole::chosen));
    g.drawRoundedRectangle (control.getLocalBounds().toFloat().reduced (1), ZTPaint::keyCorner, 2);
}
} // namespace

void LicenceLook::positionDocumentWindowButtons (juce::DocumentWindow& window, int titleBarX, int titleBarY,
                                                 int titleBarWidth, int titleBarHeight,
                                                 juce::Button* minimise, juce::Button* maximise,
                                                 juce::Button* close, bool onLeft)
{
    // The base class has to place the buttons first, because the shift below is added to the
    // positions it sets. With a titleBarY of 5 each button ends 5 lower.
    ZTKLookAndFeel::positionDocumentWindowButtons (window, titleBarX, titleBarY, titleBarWidth,
                                                   titleBarHeight, minimise, maximise, close, onLeft);
    // A window without one of these buttons passes null for it.
    for (auto* button : { minimise, maximise, close })
        if (button != nullptr)
            button->setTopLeftPosition (button->getX(), button->getY() + titleBarY);
}

void LicenceLook::drawResizableFrame (juce::Graphics& g, int width, int height, const juce::BorderSize<int>&)
{
    ZTFrame::paint (g, { width, height }, ZTFrame::Corners::square);
}

void LicenceLook::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&, bool,
                                        bool isButtonDown)
{
    g.setOpacity (button.isEnabled() ? 1.0f : 0.5f);
    // The layer fades the finished key as a whole, so its overlapping parts don't show through one
    // another.
    g.beginTransparencyLayer (button.isEnabled() ? 1.0f : 0.4f);
    ZTPaint::key (g, button.getLocalBounds().toFloat(), ZTRole::chosen, { false, isButtonDown },
                  isDefault (button) ? ZTRole::brightKey : ZTRole::key);
    // Closed before the focus ring is drawn, which would otherwise be faded with the key.
    g.endTransparencyLayer();
    paintFocus (g, button);
}

void LicenceLook::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool isMouseOver,
                                  bool isButtonDown)
{
    g.setFont (getBoldFont (0));
    // The text is drawn outside the layer of the background, so it needs the same 0.4 of its own
    // when disabled.
    g.setColour (
        colour (isDefault (button) || (isMouseOver && button.isEnabled()) ? ZTRole::value : ZTRole::text)
            .withMultipliedAlpha (button.isEnabled() ? 1.0f : 0.4f));
    // A pressed button's text moves down by one pixel. Text that is too long is squeezed to 0.7 of
    // its width at the least, on one line.
    g.drawFittedText (button.getButtonText(),
                      button.getLocalBounds().reduced (6, 2).translated (0, isButtonDown ? 1 : 0),
                      juce::Justification::centred, 1, 0.7f);
}

void LicenceLook::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool, bool isButtonDown)
{
    // A box 22 wide with its centre at 11 touches the left edge; the text starts at 30, which
    // leaves a gap of 8.
    const auto box = juce::Rectangle<float> (0, 0, 22, 22)
                         .withCentre ({ 11, button.getLocalBounds().toFloat().getCentreY() });
    if (button.getToggleState())
    {
        ZTPaint::plate (g, box.reduced (2), colour (ZTRole::chosen), ZTPaint::keyCorner,
                        ZTPaint::Height::raised);
        ZTPaint::sign (g, ZTSign::tick, box.reduced (4), ZTPalette::textOn (ZTRole::chosen));
    }
    else
        ZTPaint::plate (g, box.reduced (2), colour (isButtonDown ? ZTRole::readout : ZTRole::wellInTray),
                        ZTPaint::keyCorner, ZTPaint::Height::sunken);

    g.setColour (colour (ZTRole::value));
    g.setFont (getBoldFont (0));
    g.drawFittedText (button.getButtonText(), button.getLocalBounds().withTrimmedLeft (30),
                      juce::Justification::centredLeft, 2, 0.8f);
    paintFocus (g, button);
}

void LicenceLook::drawComboBox (juce::Graphics& g, int width, int height, bool, int, int, int, int,
                                juce::ComboBox& box)
{
    // In a box of 200 by 28 the centre of the arrow is at 189, 19, so it reaches from 183 to 195
    // across.
    const juce::Rectangle<float> area ((float) width, (float) height);
    ZTPaint::well (g, area, ZTRole::readout);
    ZTPaint::sign (
        g, ZTSign::arrowDown,
        juce::Rectangle<float> (12, 12).withCentre ({ area.getRight() - 11, area.getBottom() - 9 }),
        colour (ZTRole::text));
    paintFocus (g, box);
}

void LicenceLook::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    // The 18 on both sides keep the text clear of the arrow: in a box 200 wide it ends at 182, and
    // the arrow starts at 183.
    label.setBounds (box.getLocalBounds().reduced (18, 2));
    label.setFont (getComboBoxFont (box));
}

void LicenceLook::drawScrollbar (juce::Graphics& g, juce::ScrollBar&, int x, int y, int width, int height,
                                 bool, int thumbStart, int thumbSize, bool isMouseOver, bool isMouseDown)
{
    // At the default width of 14 the thumb is 6 wide, and a corner of half that makes its ends
    // round.
    const auto thumb = juce::Rectangle<int> (x, thumbStart, width, thumbSize).reduced (4, 2).toFloat();
    g.setColour (ZTPalette::dimmed (colour (ZTRole::brightKey), isMouseOver || isMouseDown ? 1.2f : 1.0f));
    g.fillRoundedRectangle (thumb, thumb.getWidth() / 2);
}
