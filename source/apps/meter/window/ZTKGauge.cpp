/*
 * Draws a percentage as a horizontal bar made of pictures, in up to three colours, with its value
 * as text on top. The gauge is a slider that can't be operated. Its paint() turns the value and
 * the two marks into positions and hands them to a look of its own, which lays the parts over each
 * other from the left. Later parts cover earlier ones, so all colours show only while markB is
 * below markA and markA below the value.
 */
#include "meter/window/ZTKGauge.h"

#include "look/ZTKPictures.h"

namespace
{
/** Text that is read on the dark ground as well as on the bar. */
struct ValueLabel : juce::Label
{
    using juce::Label::Label;

    void paint (juce::Graphics& g) override
    {
        // The same area that the label uses for its own text, so that the dark copies lie exactly
        // around it.
        const auto area = getLookAndFeel().getLabelBorderSize (*this).subtractedFrom (getLocalBounds());
        g.setFont (getFont());
        g.setColour (juce::Colours::black.withAlpha (0.75f));
        // Four copies, each moved by one pixel, form a dark outline. The label paints its text
        // last, on top of them.
        for (const auto offset : { juce::Point<int> (-1, 0), { 1, 0 }, { 0, -1 }, { 0, 1 } })
            g.drawFittedText (getText(), area + offset, getJustificationType(), 1,
                              getMinimumHorizontalScale());
        juce::Label::paint (g);
    }
};
} // namespace

class ZTKGauge::ZTKGaugeLookAndFeel : public juce::LookAndFeel_V3
{
public:
    // All four pictures have the same type, so a wrong order would still compile. It is
    // background, active, green, orange, both here and in the gauges' constructors.
    ZTKGaugeLookAndFeel (const juce::Image& background, const juce::Image& active, const juce::Image& green,
                         const juce::Image& orange)
        : activeImage (active), orangeImage (orange), greenImage (green), backgroundImage (background),
          typeface (ZTKPictures::typeface ("trade_gothic_bold_no__2"))
    {
    }

    /** The bar reaches from edge to edge. */
    juce::Slider::SliderLayout getSliderLayout (juce::Slider& slider) override
    {
        // The first rectangle is for the bar and the second for the text box. Both take the whole
        // slider, so the text lies over the bar.
        return { slider.getLocalBounds(), slider.getLocalBounds() };
    }

    void drawLinearSlider (juce::Graphics& g, int x, int y, int width, int height, float pos, float posA,
                           float posB, juce::Slider::SliderStyle style, juce::Slider& slider) override
    {
        if (style != juce::Slider::LinearBar)
            return juce::LookAndFeel_V3::drawLinearSlider (g, x, y, width, height, pos, posA, posB, style,
                                                           slider);

        // A set posB changes what the colours mean. With it the value is green, posA active and
        // posB orange; without it the value is active and posA orange.
        const bool hasThreeColours = posB >= 0;
        ZTKPictures::draw (g, backgroundImage, {}, backgroundImage.getBounds());
        // The order has to stay: each part starts at the left edge, so the value drawn last would
        // hide the marks.
        drawLeftPart (g, hasThreeColours ? greenImage : activeImage, pos, width);
        drawLeftPart (g, hasThreeColours ? activeImage : orangeImage, posA, width);
        drawLeftPart (g, orangeImage, posB, width);
    }

    juce::Label* createSliderTextBox (juce::Slider& slider) override
    {
        const bool isBar = slider.getSliderStyle() == juce::Slider::LinearBar;
        const auto text = slider.findColour (juce::Slider::textBoxTextColourId),
                   background = slider.findColour (juce::Slider::textBoxBackgroundColourId);
        const auto none = juce::Colours::transparentBlack;

        // The slider takes ownership of the label, which is why a bare pointer is returned.
        auto* const label = new ValueLabel ("n", {});
        label->setFont (juce::Font (typeface).withHeight (11.0f));
        label->setJustificationType (juce::Justification::right);
        label->setColour (juce::Label::textColourId, text);
        // On a bar the label covers the whole slider, and a filled background would hide the
        // pictures below it.
        label->setColour (juce::Label::backgroundColourId, isBar ? none : background);
        label->setColour (juce::Label::outlineColourId, none);
        label->setColour (juce::TextEditor::textColourId, text);
        label->setColour (juce::TextEditor::backgroundColourId, background.withAlpha (isBar ? 0.7f : 1.0f));
        label->setColour (juce::TextEditor::outlineColourId,
                          slider.findColour (juce::Slider::textBoxOutlineColourId));
        return label;
    }

private:
    /** Nothing for a mark that isn't set. */
    static void drawLeftPart (juce::Graphics& g, const juce::Image& image, float pos, int width)
    {
        // The position is scaled from the slider's width to the picture's: 50 of 200 on a picture
        // 180 wide gives a part of 45. A position of 0 or less gives a part without width.
        const int part = pos > 0 ? (int) (pos / (float) width * (float) image.getWidth()) : 0;
        ZTKPictures::draw (g, image, {}, { part, image.getHeight() });
    }

    const juce::Image activeImage, orangeImage, greenImage, backgroundImage;
    const juce::Typeface::Ptr typeface;
};

//======================================================================================================================
ZTKGauge::ZTKGauge (const juce::String& name, const juce::Image& background, const juce::Image& active,
                    const juce::Image& green, const juce::Image& orange)
    : juce::Slider (name),
      gaugeLookAndFeel (std::make_unique<ZTKGaugeLookAndFeel> (background, active, green, orange))
{
    setColour (textBoxTextColourId, juce::Colour (0xff1bbedf));
    // The look belongs to this gauge, since its pictures differ from one gauge to another; the
    // slider itself keeps no ownership of it.
    setLookAndFeel (gaugeLookAndFeel.get());
    setTextValueSuffix ("%");
    setSliderStyle (LinearBar);
    // The step of 1 makes the slider snap to whole percents, so a load of 39.6 shows as 40%.
    setRange (0, 100, 1);
    setTextBoxIsEditable (false);
    // Neither the gauge nor its text box takes clicks; they go to what lies behind.
    setInterceptsMouseClicks (false, false);
}

// The look is destroyed with the members, after this body, and a component must not still refer to
// it then.
ZTKGauge::~ZTKGauge() { setLookAndFeel (nullptr); }

void ZTKGauge::paint (juce::Graphics& g)
{
    // A negative mark is passed on as noMark, because converting it like a value would give it a
    // place on the bar.
    const auto positionOf = [this] (double mark)
    { return mark < 0 ? (float) noMark : getPositionOfValue (mark); };
    // Without a text box a frame is drawn, and the bar makes room for it: at a width of 100 it
    // takes 98 from x = 1, which leaves one pixel on each side.
    const int inset = getTextBoxWidth() == 0 ? 2 : 0;
    gaugeLookAndFeel->drawLinearSlider (g, 1, 1, getWidth() - inset, getHeight() - inset,
                                        getPositionOfValue (getValue()), positionOf (markA),
                                        positionOf (markB), getSliderStyle(), *this);
    if (inset != 0)
    {
        g.setColour (findColour (textBoxOutlineColourId));
        g.drawRect (getLocalBounds());
    }
}

ZTKGaugeMeter::ZTKGaugeMeter (const juce::String& name)
    : ZTKGauge (name, ZTKPictures::image ("controlpanel_meter_passive"),
                ZTKPictures::image ("controlpanel_meter_active"),
                ZTKPictures::image ("controlpanel_meter_active_green"),
                ZTKPictures::image ("controlpanel_meter_active_orange"))
{
}
