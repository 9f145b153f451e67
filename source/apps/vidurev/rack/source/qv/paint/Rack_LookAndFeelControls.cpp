// How the console draws the toolkit's buttons, labels, lists, scroll bars and sliders.

#include "paint/Rack_Background.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_Painter.h"
#include "widgets/Rack_Label.h"

namespace
{
// The bar's visible range is its whole limit, so there is nothing to scroll. The thumb and the
// arrow buttons both ask this first and then draw nothing, which leaves such a bar blank.
bool showsEverything (const juce::ScrollBar& bar) { return bar.getCurrentRange() == bar.getRangeLimit(); }

const char* scrollBarRecord (bool vertical)
{
    return vertical ? "Small-Vertical-Scroll-Bar" : "Small-Horizontal-Scroll-Bar";
}
} // namespace

void Rack_LookAndFeel::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&,
                                             bool, bool isButtonDown)
{
    // Background 6 stands for held down or switched on, 0 for everything else. Hovering and the
    // colour that the toolkit hands over make no difference.
    drawBackground (g, isButtonDown || button.getToggleState() ? 6 : 0, 0, 0, button.getWidth(),
                    button.getHeight());
}

void Rack_LookAndFeel::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool isButtonDown)
{
    // The same condition as in drawButtonBackground(), so that text and background change
    // together.
    const auto colour =
        button.findColour (isButtonDown || button.getToggleState() ? juce::TextButton::textColourOnId
                                                                   : juce::TextButton::textColourOffId);
    // withAlpha() replaces the alpha that the colour had, so a translucent text colour becomes
    // opaque on an enabled button. drawLabel() multiplies instead.
    g.setColour (colour.withAlpha (button.isEnabled() ? 1.0f : 0.5f));
    g.setFont (getTextButtonFont (button, button.getHeight()));
    drawText (g, button.getButtonText(), 0, 0, button.getWidth(), button.getHeight(),
              juce::Justification::centred, 0);
}

void Rack_LookAndFeel::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool isMouseOver,
                                         bool isButtonDown)
{
    const int width = button.getWidth(), height = button.getHeight();
    // With true this also holds while a child of the button has the focus.
    if (button.hasKeyboardFocus (true))
    {
        g.setColour (getColor (26));
        g.drawRect (0, 0, width, height);
    }

    // The sizes follow from the height: 20 gives a font of 15 and a tick box of 16.5 that starts
    // 1.75 from the top.
    const float fontSize = 0.75f * static_cast<float> (height);
    const float tick = 1.1f * fontSize;
    drawTickBox (g, button, 4.0f, (static_cast<float> (height) - tick) * 0.5f, tick, tick,
                 button.getToggleState(), button.isEnabled(), isMouseOver, isButtonDown);

    g.setColour (getColor (37));
    g.setFont (fontSize);
    // This has to come after setColour(), which would set the opacity back to that of the new
    // colour.
    if (! button.isEnabled())
        g.setOpacity (0.5f);

    // With a tick of 16.5 this is 16: the text starts at 21 and is width - 23 wide, so it ends 2
    // pixels before the right edge.
    const int left = static_cast<int> (tick);
    drawText (g, button.getButtonText(), left + 5, 1, width - left - 7, height,
              juce::Justification::centredLeft, 10);
}

//======================================================================================================================
void Rack_LookAndFeel::drawLabel (juce::Graphics& g, juce::Label& label)
{
    // A Rack_Label names its own record; other labels, such as those the toolkit makes, share the
    // one for text fields.
    const auto* ours = dynamic_cast<Rack_Label*> (&label);
    const auto* record = Rack_LookAndFeelMgr::Get()->GetButtonInfo (
        ours != nullptr ? ours->GetButtonInfoID() : juce::String ("Text-Edit-Field"));
    // Without a record the text is left out too, not just the plate.
    if (record == nullptr)
        return;

    // Only labels that can be edited get a plate, and they keep it while the editor is open,
    // because this comes before the check for editing.
    if (auto* image = label.isEditable() ? record->GetImgOn() : nullptr)
    {
        const auto area = record->insetBackground.subtractedFrom (label.getLocalBounds());
        Rack_Painter::Get().Draw9SliceImage (g, record->imgOn.toStdString(), *image, area.getX(), area.getY(),
                                             area.getWidth(), area.getHeight(), record->background.retna);
    }

    // The open editor is a child that shows the text itself; drawing it here as well would show it
    // twice.
    if (label.isBeingEdited())
        return;

    const auto font = getLabelFont (label);
    const auto area = label.getBorderSize().subtractedFrom (label.getLocalBounds());
    // As many whole lines as fit the label's full height, border included: 50 with a font of 19
    // gives 2. A label lower than its font gives 0, which is raised to 1 in the call below.
    const int lines = static_cast<int> (static_cast<float> (label.getHeight()) / font.getHeight());
    g.setColour (
        label.findColour (juce::Label::textColourId).withMultipliedAlpha (label.isEnabled() ? 1.0f : 0.5f));
    g.setFont (font);
    drawText (g, label.getText(), area.getX(), area.getY(), area.getWidth(), area.getHeight(),
              label.getJustificationType(), juce::jmax (1, lines));
}

// Left empty so that what lies behind the editor stays visible, such as the plate that drawLabel()
// has painted for an editable label.
void Rack_LookAndFeel::fillTextEditorBackground (juce::Graphics&, int, int, juce::TextEditor&) {}

juce::Font Rack_LookAndFeel::getComboBoxFont (juce::ComboBox&) { return getFont (8, 0); }

void Rack_LookAndFeel::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    // Narrow boxes give up less room on the left: 60 wide leaves 48 for the text, 100 wide leaves
    // 76. The label always reaches the right edge.
    const int margin = box.getWidth() < 72 ? 12 : 24;
    label.setBounds (margin, 0, box.getWidth() - margin, box.getHeight());
    label.setFont (getComboBoxFont (box));
}

//======================================================================================================================
int Rack_LookAndFeel::getDefaultScrollbarWidth()
{
    // The toolkit asks for one thickness without naming a direction, so the vertical record
    // decides for horizontal bars as well.
    return Rack_Background (scrollBarRecord (true)).GetInfoWidth();
}

void Rack_LookAndFeel::drawScrollbar (juce::Graphics& g, juce::ScrollBar& bar, int x, int y, int width,
                                      int height, bool isScrollbarVertical, int thumbStart, int thumbSize,
                                      bool, bool)
{
    if (showsEverything (bar))
        return;

    Rack_Background thumb (scrollBarRecord (isScrollbarVertical));
    // thumbStart already counts from the edge of the whole bar, not from the end of the arrow
    // button, so the track's start must not be added to it.
    const juce::Rectangle<int> area = isScrollbarVertical
                                          ? juce::Rectangle<int> (0, thumbStart, width, thumbSize)
                                          : juce::Rectangle<int> (thumbStart, y, thumbSize, height);
    thumb.PaintBackground (g, thumb.GetBackgroundInset().subtractedFrom (area), 1.0f);
}

void Rack_LookAndFeel::drawScrollbarButton (juce::Graphics& g, juce::ScrollBar& bar, int width, int height,
                                            int buttonDirection, bool, bool, bool isButtonDown)
{
    // Up, right, down, left.
    const char* const arrows[] = { Rack_Resources::reveal_white_up_svg,
                                   Rack_Resources::reveal_white_right_svg,
                                   Rack_Resources::reveal_white_down_svg,
                                   Rack_Resources::reveal_white_left_svg };
    // Checked before the direction is used as an index into the arrows.
    if (showsEverything (bar)
        || ! juce::isPositiveAndBelow (buttonDirection, static_cast<int> (std::size (arrows))))
        return;

    // Even directions are up and down. Their arrow is 16 by 12 and moves one pixel right; the
    // others are 12 by 16 and move one pixel down. In a 20 by 20 button the up arrow lands at 3, 4
    // and the right one at 4, 3.
    const bool upright = buttonDirection % 2 == 0;
    const juce::Point<int> size (upright ? 16 : 12, upright ? 12 : 16),
        offset (upright ? 1 : 0, upright ? 0 : 1);
    if (isButtonDown)
    {
        g.setColour (getColor (32));
        // Leaves 2 pixels free on both sides across the bar and none along it: an up button of 20
        // by 20 is filled from x = 2 with a width of 16, over its full height.
        g.fillRect (2 * offset.x, 2 * offset.y, width - 2 * offset.x, height - 2 * offset.y);
    }

    if (const auto* arrow = Rack_Images::getDrawable (arrows[buttonDirection]))
        arrow->drawWithin (g,
                           juce::Rectangle<int> ((width - size.x) / 2 + offset.x,
                                                 (height - size.y) / 2 + offset.y, size.x, size.y)
                               .toFloat(),
                           juce::RectanglePlacement::centred, 1.0f);
}

//======================================================================================================================
void Rack_LookAndFeel::drawLinearSliderBackground (juce::Graphics& g, int, int y, int width, int height,
                                                   float, float, float, juce::Slider::SliderStyle,
                                                   juce::Slider& slider)
{
    // Only lying sliders are drawn; upright and square ones get neither well nor thumb from here.
    if (width <= height)
        return;

    const int top = (height - 16) / 2;
    if (const auto* well = Rack_Images::getImage (Rack_Resources::scroll_well_png, 1.0f))
        Rack_Images::Draw9SliceImage (g, *well, 0, top, slider.getWidth(), 16, false);

    const auto range = static_cast<float> (slider.getMaximum() - slider.getMinimum());
    const auto* thumb = Rack_Images::getImage (Rack_Resources::scroll_bar_png, 1.0f);
    // The range is the divisor below, so a slider whose ends are equal shows just its well.
    if (thumb == nullptr || range <= 0)
        return;

    // Taken from the value itself, in a straight line, and not from the pixel position that the
    // toolkit passes.
    const auto position = static_cast<float> (slider.getValue() - slider.getMinimum()) / range;
    // The thumb is as long as the slider is high, with a pixel kept free at both ends. At 200 by
    // 20 the room is 178: the middle value puts the thumb at 90, the maximum at 179, where it ends
    // at 199.
    const auto room = static_cast<float> (slider.getWidth() - slider.getHeight() - 2);
    Rack_Images::Draw9SliceImage (g, *thumb, static_cast<int> (room * position + 1), y + top + 1,
                                  slider.getHeight(), 14, false);
}

// Empty because drawLinearSliderBackground() has drawn the thumb along with the well; the
// toolkit's own version would add a second one on top.
void Rack_LookAndFeel::drawLinearSliderThumb (juce::Graphics&, int, int, int, int, float, float, float,
                                              juce::Slider::SliderStyle, juce::Slider&)
{
}

int Rack_LookAndFeel::getSliderThumbRadius (juce::Slider& slider)
{
    // Half the length of the drawn thumb on a lying slider: 10 at 200 by 20. The toolkit uses it
    // to set the ends of the track in, so change it together with the thumb's length above.
    return juce::jmin (slider.getWidth(), slider.getHeight()) / 2;
}
