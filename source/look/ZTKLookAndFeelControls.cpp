// How the small programs draw buttons, lists, groups, scroll bars and sliders.

#include "look/ZTKLookAndFeel.h"
#include "look/ZTKPictures.h"
#include "look/ZTPixels.h"

void ZTKLookAndFeel::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&,
                                           bool isMouseOver, bool isButtonDown)
{
    constexpr int cap = 20;
    const auto image = ZTKPictures::image (button.getToggleState() ? "button_active" : "button_inactive",
                                           ZTKPictures::stateOf (isMouseOver, isButtonDown));
    g.setOpacity (1.0f);
    ZTKPictures::drawBetweenEnds (g, image, button.getLocalBounds().withHeight (image.getHeight()), cap);
}

void ZTKLookAndFeel::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool isMouseOver,
                                     bool isButtonDown)
{
    const int width = button.getWidth(), height = button.getHeight();
    g.setFont (textButtonFont.has_value() ? *textButtonFont : getTextButtonFont (button, height));
    g.setColour (button.getToggleState() ? findColour (litTextColourId)
                                         : button.findColour (juce::TextButton::textColourOnId)
                                               .withMultipliedAlpha (button.isEnabled() ? 1.0f : 0.5f));

    const int indent = juce::jmin (4, button.proportionOfHeight (0.3f));
    g.drawFittedText (button.getButtonText(), 0, isMouseOver && isButtonDown ? indent + 1 : indent, width,
                      height - 2 * indent, juce::Justification::centred, 2, 0.0f);
}

void ZTKLookAndFeel::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool isMouseOver,
                                       bool isButtonDown)
{
    const int width = button.getWidth(), height = button.getHeight();
    const auto box = ZTKPictures::image (button.getToggleState() ? "checkbox_checked" : "checkbox_unchecked",
                                         ZTKPictures::stateOf (isMouseOver, isButtonDown));
    ZTKPictures::draw (g, box, { 4, (height - 24) / 2 }, box.getBounds());

    g.setColour (button.findColour (juce::ToggleButton::textColourId));
    g.setFont (getDefaultFont (0));
    if (! button.isEnabled())
        g.setOpacity (0.5f);
    g.drawFittedText (button.getButtonText(), 29, 4, width - 31, height - 8, juce::Justification::centredLeft,
                      10, 0.0f);
}

void ZTKLookAndFeel::drawImageButton (juce::Graphics& g, juce::Image* image, int x, int y, int width,
                                      int height, const juce::Colour& overlay, float opacity,
                                      juce::ImageButton& button)
{
    const auto sharp = ZTKPictures::forScreen (g, *image);
    const auto draw = [&] (bool fillAlpha)
    { g.drawImage (sharp, x, y, width, height, 0, 0, sharp.getWidth(), sharp.getHeight(), fillAlpha); };

    if (! overlay.isOpaque())
    {
        g.setOpacity (button.isEnabled() ? opacity : 0.6f * opacity);
        draw (false);
    }
    if (! overlay.isTransparent())
    {
        g.setColour (overlay);
        draw (true);
    }
}

void ZTKLookAndFeel::drawProgressBar (juce::Graphics& g, juce::ProgressBar& bar, int width, int height,
                                      double progress, const juce::String& text)
{
    const auto well = juce::Rectangle<int> (width, height).toFloat().reduced (0.5f);
    constexpr float corner = 3;
    g.setColour (juce::Colour (24, 22, 23));
    g.fillRoundedRectangle (well, corner);
    g.setColour (findColour (lightEdgeColourId));
    g.drawRoundedRectangle (well, corner, 1);

    // Without an end in sight a piece of it moves through.
    auto filled = well.reduced (2);
    const bool hasEnd = progress >= 0;
    if (hasEnd)
        filled.setWidth (filled.getWidth() * (float) juce::jmin (1.0, progress));
    else
        filled = filled.withWidth (filled.getWidth() / 4)
                     .translated ((float) (juce::Time::getMillisecondCounter() % 1500) / 1500
                                      * filled.getWidth() * 0.75f,
                                  0);
    g.setColour (bar.findColour (juce::ProgressBar::foregroundColourId).withAlpha (0.75f));
    g.fillRoundedRectangle (filled, corner - 1);

    g.setColour (juce::Colours::white);
    g.setFont (getDefaultListFont (0));
    g.drawText (text, 0, 0, width, height, juce::Justification::centred, false);
}

//======================================================================================================================
void ZTKLookAndFeel::drawGlassReadout (juce::Graphics& g, int x, int y, int width, int height,
                                       float alpha) const
{
    constexpr int cap = 10;
    g.setOpacity (alpha);
    ZTKPictures::drawBetweenEnds (g, ZTKPictures::image ("comboboxreadout"), { x, y, width, height - 2 },
                                  cap);
}

void ZTKLookAndFeel::drawComboBox (juce::Graphics& g, int, int, bool isButtonDown, int buttonX, int buttonY,
                                   int buttonWidth, int buttonHeight, juce::ComboBox& box)
{
    const float alpha = box.isEnabled() ? 1.0f : 0.5f;
    drawGlassReadout (g, 0, 1, box.getWidth() - buttonWidth, box.getHeight() + 1, alpha);

    g.setColour (juce::Colours::white.withAlpha (alpha));
    const auto key =
        ZTKPictures::image ("comboboxbutton", isButtonDown ? ZTKPictures::clicked : ZTKPictures::normal);
    g.drawImageWithin (ZTKPictures::forScreen (g, key), buttonX, buttonY, buttonWidth, buttonHeight + 1,
                       juce::RectanglePlacement::xLeft | juce::RectanglePlacement::yTop
                           | juce::RectanglePlacement::onlyReduceInSize);
}

void ZTKLookAndFeel::drawGroupComponentOutline (juce::Graphics& g, int width, int, const juce::String& text,
                                                const juce::Justification& justification,
                                                juce::GroupComponent&)
{
    const auto head = ZTKPictures::image ("groupbox_bg_tile");
    ZTKPictures::tile (g, head, { width, head.getHeight() });
    g.setFont (getBoldFont (0));
    g.setColour (findColour (accentColourId));
    g.drawText (text, 13, 0, width - 26, 14, justification, false);
}

//======================================================================================================================
void ZTKLookAndFeel::drawScrollbar (juce::Graphics& g, juce::ScrollBar&, int x, int y, int width, int height,
                                    bool, int thumbStart, int thumbSize, bool isMouseOver, bool isMouseDown)
{
    constexpr int cap = 20, barWidth = 24;
    const int left = width - barWidth;
    ZTKPictures::tile (g, background, { x, y, width, height });
    ZTKPictures::tile (g, ZTKPictures::image ("scrollbar_bg"), { left, 22, barWidth, height });

    const auto thumb =
        ZTKPictures::image ("scrollbar_thumb", ZTKPictures::stateOf (isMouseOver, isMouseDown));
    g.setOpacity (1.0f);
    ZTKPictures::drawBetweenEnds (g, thumb, { left, thumbStart, barWidth, thumbSize }, cap, true);
}

void ZTKLookAndFeel::drawScrollbarButton (juce::Graphics& g, juce::ScrollBar&, int width, int,
                                          int buttonDirection, bool, bool isMouseOver, bool isButtonDown)
{
    constexpr int up = 0, down = 2;
    if (buttonDirection != up && buttonDirection != down)
        return;

    const auto image =
        ZTKPictures::image (buttonDirection == up ? "scrollbar_btn_up_passive" : "scrollbar_btn_down_passive",
                            ZTKPictures::stateOf (isMouseOver, isButtonDown));
    ZTKPictures::draw (g, image, { 9, 0 }, { width, image.getHeight() });
}

//======================================================================================================================
void ZTKLookAndFeel::drawLinearSlider (juce::Graphics& g, int x, int y, int width, int height, float position,
                                       float minPosition, float maxPosition, juce::Slider::SliderStyle style,
                                       juce::Slider& slider)
{
    if (style != juce::Slider::LinearBar)
    {
        juce::LookAndFeel_V3::drawLinearSlider (g, x, y, width, height, position, minPosition, maxPosition,
                                                style, slider);
        return;
    }

    const int lit = static_cast<int> (position / static_cast<float> (width) * 220.0f) + 3;
    ZTKPictures::draw (g, ZTKPictures::image ("controlpanel_meter_passive"), {}, { width, height });
    ZTKPictures::draw (g, ZTKPictures::image ("controlpanel_meter_active"), {}, { lit, height });
}

juce::Label* ZTKLookAndFeel::createSliderTextBox (juce::Slider& slider)
{
    const bool isBar = slider.getSliderStyle() == juce::Slider::LinearBar;
    const auto boxBackground = slider.findColour (juce::Slider::textBoxBackgroundColourId);

    auto* label = new juce::Label ("n", {});
    label->setFont (juce::Font (bold).withHeight (12.0f));
    label->setJustificationType (juce::Justification::right);

    const std::pair<int, juce::Colour> colours[] = {
        { juce::Label::textColourId, findColour (accentColourId) },
        { juce::Label::backgroundColourId, isBar ? juce::Colours::transparentBlack : boxBackground },
        { juce::Label::outlineColourId, juce::Colours::transparentBlack },
        { juce::TextEditor::textColourId, slider.findColour (juce::Slider::textBoxTextColourId) },
        { juce::TextEditor::backgroundColourId, boxBackground.withAlpha (isBar ? 0.7f : 1.0f) },
        { juce::TextEditor::outlineColourId, slider.findColour (juce::Slider::textBoxOutlineColourId) },
    };
    for (const auto& [id, colour] : colours)
        label->setColour (id, colour);
    return label;
}
