/*
 * Supplies the console's colours, fonts, button backgrounds and texts, mostly by number from fixed
 * tables. One shared object, made on first use, holds this look and the one for context menus and
 * initialises both. Painting an inset button runs through the whole: its background number selects
 * a slide of a strip, a colour number sets the text colour, and drawText() lays the text out or
 * takes an earlier layout from its cache. The typeface name is static, so a change reaches the
 * fonts made afterwards by every instance.
 */
#include "paint/Rack_LookAndFeel.h"

#include "look/ZTReadingOrder.h"
#include "paint/Rack_ContextLookAndFeel.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeelMgr.h"

namespace
{
constexpr size_t keptTexts = 512;
// Text that is too wide may be squeezed to 70 percent of its width before it is shortened.
constexpr float smallestTextScale = 0.7f;

// The reference stays valid, since the table and the red for unknown numbers both live as long as
// the program.
const juce::Colour& colourOf (ERackColor number)
{
    using juce::Colour;
    using juce::Colours::black;
    using juce::Colours::white;

    static const Colour amber{ 206, 157, 53 }, blue{ 49, 89, 130 }, brick{ 142, 38, 24 },
        column{ 50, 47, 49 }, panel{ 43, 42, 44 }, well{ 35, 31, 32 }, key{ 63, 63, 63 }, edge{ 83, 83, 83 },
        grey{ 114, 114, 114 }, plain{ 70, 70, 72 };

    // A colour's number is its position here, so an entry put in or taken out before the end would
    // shift every number after it.
    static const Colour colours[] = {
        amber,                                // 0
        black,                                // 1
        { 13, 151, 0 },                       // 2
        { 61, 60, 62 },                       // 3
        { 214, 0, 0 },                        // 4
        brick,                                // 5
        blue,                                 // 6
        { 0, 70, 99 },                        // 7
        brick,                                // 8
        black,                                // 9
        column,                               // 10
        edge,                                 // 11
        grey,                                 // 12
        key,                                  // 13
        column,                               // 14
        panel,                                // 15
        white.withAlpha (0.2f),               // 16
        well,                                 // 17
        blue,                                 // 18
        { 57, 147, 175 },                     // 19
        plain,                                // 20
        plain,                                // 21
        grey,                                 // 22
        juce::Colours::yellow.darker (0.55f), // 23
        edge,                                 // 24
        well,                                 // 25
        panel,                                // 26
        black,                                // 27
        blue,                                 // 28
        panel,                                // 29
        panel,                                // 30
        black,                                // 31
        blue,                                 // 32
        key,                                  // 33
        key,                                  // 34
        grey,                                 // 35
        panel,                                // 36
        white,                                // 37
        { 194, 195, 196 },                    // 38
        { 88, 88, 90 },                       // 39
        { 120, 120, 122 },                    // 40
        { 200, 38, 24 },                      // 41
        panel,                                // 42
        edge,                                 // 43
        black,                                // 44
        key,                                  // 45
        panel,                                // 46
        black,                                // 47
        { 72, 153, 7 },                       // 48
        brick,                                // 49
        { 171, 167, 34 },                     // 50
        black,                                // 51
        black.withAlpha (0.5f),               // 52
        black.withAlpha (0.75f),              // 53
        { 0, 120, 193 },                      // 54
        amber,                                // 55
        { 3, 69, 99 },                        // 56
    };
    // Catches an entry added or lost, but not two that have changed places.
    static_assert (std::size (colours) == 57);

    // Negative numbers and those from 57 on show up as red instead of reading past the table.
    return juce::isPositiveAndBelow (number, static_cast<int> (std::size (colours))) ? colours[number]
                                                                                     : juce::Colours::red;
}

/** Plain button backgrounds are slides of a strip; `first` is the number of its first slide. */
struct Strip
{
    ERackBkColor first;
    int count;
    // Being a reference, it has the pointer read when a background is drawn, not when the table is
    // built. Static objects of different source files have no fixed order of initialisation, so a
    // copy could be taken too early.
    const char* const& resource;
};

// The ranges must not overlap, or drawBackground() would paint twice. They cover 0 to 17, 19 to
// 30, 32 to 40 and 42 to 43; the numbers between them, 18, 31 and 41, belong to no strip.
const Strip backgroundStrips[] = {
    { 0, 18, Rack_Resources::button_png },
    { 19, 12, Rack_Resources::button_inset_png },
    { 32, 9, Rack_Resources::button_simple_png },
    { 42, 2, Rack_Resources::button_plug_assign_png },
};

/** Owns what GetRackLookAndFeel() and GetRackContextLookAndFeel() give out. */
class Rack_LookAndFeelRef : public juce::DeletedAtShutdown
{
public:
    static Rack_LookAndFeelRef& get()
    {
        // The pointer is set only after the constructor has returned. Nothing that the two
        // Initialize() calls run may therefore ask for either look through the functions below, as
        // it would find null here and start building another object.
        if (sLookAndFeelRef == nullptr)
            sLookAndFeelRef = new Rack_LookAndFeelRef();

        return *sLookAndFeelRef;
    }

    // Without the reset, a call after the deletion at shutdown would get a dangling object.
    ~Rack_LookAndFeelRef() override { sLookAndFeelRef = nullptr; }

    Rack_LookAndFeel console;
    Rack_ContextLookAndFeel context;

private:
    Rack_LookAndFeelRef()
    {
        console.Initialize();
        context.Initialize();
    }

    static inline Rack_LookAndFeelRef* sLookAndFeelRef = nullptr;
};
} // namespace

Rack_LookAndFeel* GetRackLookAndFeel() { return &Rack_LookAndFeelRef::get().console; }
Rack_ContextLookAndFeel* GetRackContextLookAndFeel() { return &Rack_LookAndFeelRef::get().context; }

juce::String Rack_LookAndFeel::sRackTypeFaceName = "Helvetica Neue";

Rack_LookAndFeel::Rack_LookAndFeel() : fittedTexts (keptTexts) {}
Rack_LookAndFeel::~Rack_LookAndFeel() = default;

// Sets the colours anew at each call, so a colour that somebody has changed under one of the ids
// in Initialize() goes back to the value there.
Rack_LookAndFeel* Rack_LookAndFeel::Get()
{
    Initialize();
    return this;
}

void Rack_LookAndFeel::Initialize()
{
    // Text editors get no background, outline or shadow of their own, so what is painted beneath
    // them shows through.
    const auto none = juce::Colours::transparentBlack;
    const std::pair<int, juce::Colour> colours[] = {
        { juce::Label::backgroundColourId, getColor (27) },
        { juce::Label::textColourId, getColor (37) },
        { juce::TextButton::buttonColourId, getColor (27) },
        { juce::TextButton::buttonOnColourId, getColor (28) },
        { juce::TextButton::textColourOnId, getColor (37) },
        { juce::TextButton::textColourOffId, getColor (37) },
        { juce::ToggleButton::textColourId, getColor (37) },
        { juce::ComboBox::textColourId, getColor (37) },
        { juce::PopupMenu::backgroundColourId, juce::Colours::black.withAlpha (0.9f) },
        { juce::PopupMenu::textColourId, getColor (37) },
        { juce::PopupMenu::highlightedTextColourId, getColor (37) },
        { juce::PopupMenu::highlightedBackgroundColourId, getColor (28) },
        { juce::PopupMenu::headerTextColourId, getColor (37) },
        { juce::TextEditor::backgroundColourId, none },
        { juce::TextEditor::textColourId, getColor (37) },
        { juce::TextEditor::highlightedTextColourId, getColor (37) },
        { juce::TextEditor::highlightColourId, getColor (28) },
        { juce::TextEditor::outlineColourId, none },
        { juce::TextEditor::focusedOutlineColourId, none },
        { juce::TextEditor::shadowColourId, none },
        { juce::Slider::rotarySliderFillColourId, getColor (12) },
    };
    for (const auto& [id, colour] : colours)
        setColour (id, colour);

    Rack_LookAndFeelMgr::Get()->Initialize();
}

//======================================================================================================================
juce::Colour Rack_LookAndFeel::getColor (ERackColor number) { return colourOf (number); }

// A label hands the colours set on it to the editor it opens, which is why ids of TextEditor and
// CaretComponent are set on a label.
void Rack_LookAndFeel::setLabelColors (juce::Component* owner, juce::Label* label)
{
    if (owner == nullptr || label == nullptr)
        return;

    label->setColour (juce::Label::backgroundColourId, getColor (42));
    label->setColour (juce::TextEditor::backgroundColourId, getColor (42));
    label->setColour (juce::TextEditor::textColourId, getColor (37));
    // These are looked up now and stored in the label, so a later change of the owner's colours
    // needs another call.
    for (const int id : { juce::TextEditor::highlightedTextColourId, juce::TextEditor::highlightColourId })
        label->setColour (id, owner->findColour (id));
    label->setColour (juce::CaretComponent::caretColourId,
                      owner->findColour (juce::TextEditor::textColourId));
}

juce::String Rack_LookAndFeel::getTypefaceName() { return sRackTypeFaceName; }
void Rack_LookAndFeel::setTypefaceName (juce::String name) { sRackTypeFaceName = std::move (name); }

// The height of 0 merely selects the default, which is replaced at once.
juce::Font Rack_LookAndFeel::getTextEditorFont() { return getMainFont (0, 0).withHeight (28.0f); }

juce::Font Rack_LookAndFeel::getMainFont (int styleFlags, float height)
{
    // A height of 0 stands for the default of 14.
    return { sRackTypeFaceName, juce::approximatelyEqual (height, 0.0f) ? 14.0f : height, styleFlags };
}

float Rack_LookAndFeel::getFontSize (ERackFont number)
{
    static constexpr float sizes[] = { 9, 11, 12, 13, 15, 17, 19, 21, 22, 23, 27, 28, 31, 51 };
    // Number 4 gives 15; a number outside the table, such as -1 or 14, gives 12.
    return juce::isPositiveAndBelow (number, static_cast<int> (std::size (sizes))) ? sizes[number] : 12.0f;
}

// Chooses the face by its style name, because plain text is to be set in the light face and not in
// the regular one.
juce::Font Rack_LookAndFeel::getFont (ERackFont number, int styleFlags)
{
    static constexpr const char* styles[] = { "Light", "Bold", "Light Italic", "Bold Italic" };
    // Bold is bit 1 and italic bit 2, so both together make 3, "Bold Italic". The mask drops the
    // underline flag, which would otherwise index past the table.
    return juce::Font (sRackTypeFaceName, getFontSize (number), juce::Font::plain)
        .withTypefaceStyle (styles[styleFlags & 3]);
}

//======================================================================================================================
bool Rack_LookAndFeel::FittedTextKey::operator<(const FittedTextKey& other) const
{
    // Sizes are compared first because that is cheap; the strings are only looked at for texts of
    // equal size.
    const auto size = std::pair (width, height), otherSize = std::pair (other.width, other.height);
    if (size != otherSize)
        return size < otherSize;

    const auto rest = [] (const FittedTextKey& key)
    {
        // Whatever alters the layout and differs between callers has to be part of the key, or one
        // text would be drawn with the glyphs of another. Position and colour are left out because
        // they are applied only when drawing.
        return std::tuple (key.text, key.font.getTypefaceName(), key.font.getHeight(),
                           key.font.getTypefaceStyle(), key.justification, key.maximumLines);
    };
    return rest (*this) < rest (other);
}

void Rack_LookAndFeel::drawText (juce::Graphics& g, const juce::String& text, int x, int y, int width,
                                 int height, const juce::Justification& justification, int maximumLines)
{
    // Texts outside the clip region return here, before they cost a layout or a place in the
    // cache.
    if (width <= 0 || height <= 0 || text.isEmpty() || ! g.clipRegionIntersects ({ x, y, width, height }))
        return;

    // The font is the one currently set in the graphics context, so callers must set it before the
    // call.
    const FittedTextKey key{
        text, g.getCurrentFont(), width, height, justification.getFlags(), maximumLines
    };
    auto glyphs = fittedTexts.Find (key);
    if (glyphs == nullptr)
    {
        glyphs = std::make_shared<juce::GlyphArrangement>();
        const auto size = juce::Point<int> (width, height).toFloat();
        // The layout starts at 0, 0 so that it serves for every position. The limit for cutToFit()
        // is the length that still fits into all lines at the smallest scale: a width of 70 with
        // two lines gives 70 * 2 / 0.7 = 200. A line count below 1 is taken as 1 there.
        glyphs->addFittedText (
            key.font,
            ZTReadingOrder::cutToFit (text, key.font,
                                      size.x * static_cast<float> (juce::jmax (1, maximumLines))
                                          / smallestTextScale),
            0, 0, size.x, size.y, justification, maximumLines, smallestTextScale);
        fittedTexts.Add (key, glyphs);
    }
    // Moves the layout to its place; the glyphs take the colour that is set in the context at this
    // moment.
    glyphs->draw (g, juce::AffineTransform::translation (static_cast<float> (x), static_cast<float> (y)));
}

// Lays both texts out at each call, without the cache of drawText(), and leaves the context's
// colour black.
void Rack_LookAndFeel::drawBeveledText (juce::Graphics& g, const juce::String& text, int x, int y, int width,
                                        int height, const juce::Justification& justification,
                                        int maximumLines)
{
    // The pale copy, one pixel to the right and down, must come first so that the black text
    // covers all but its edge.
    g.setColour (juce::Colours::white.withAlpha (0.2f));
    g.drawFittedText (text, x + 1, y + 1, width, height, justification, maximumLines, smallestTextScale);
    g.setColour (juce::Colours::black);
    g.drawFittedText (text, x, y, width, height, justification, maximumLines, smallestTextScale);
}

//======================================================================================================================
void Rack_LookAndFeel::drawBackground (juce::Graphics& g, ERackBkColor number, int x, int y, int width,
                                       int height)
{
    // The difference from a strip's first number is the slide's index: 35 falls into the strip
    // that starts at 32 and gives slide 3. A number in no strip, or a slide that can't be had,
    // draws nothing.
    for (const auto& [first, count, resource] : backgroundStrips)
        if (juce::isPositiveAndBelow (number - first, count))
            if (const auto* slide =
                    Rack_Images::getStretchedSlide (resource, count, number - first, width, height))
                Rack_Images::DrawImage (g, *slide, x, y, width, height, 0, 0, width, height);
}

void Rack_LookAndFeel::paintInsetButtonWithColor (juce::Graphics& g, float x, float y, float width,
                                                  float height, juce::String text, ERackBkColor background)
{
    // The button is 6 pixels smaller than its area on every side, and fractions are cut off: x =
    // 10.7 becomes 16, and a width of 50 becomes 38. At a width or height below 13 nothing is left
    // for the text, and drawText() returns at once.
    const juce::Rectangle<int> area (static_cast<int> (x + 6), static_cast<int> (y + 6),
                                     static_cast<int> (width - 12), static_cast<int> (height - 12));
    drawBackground (g, background, area.getX(), area.getY(), area.getWidth(), area.getHeight());
    // Has to precede drawText(), which sets no colour itself.
    g.setColour (getColor (37));
    drawText (g, text, area.getX(), area.getY(), area.getWidth(), area.getHeight(),
              juce::Justification::centred, 1);
}

void Rack_LookAndFeel::paintInsetButton (juce::Graphics& g, float x, float y, float width, float height,
                                         juce::String text, bool on)
{
    // Both numbers are slides of the first strip, 6 for on and 0 for off.
    paintInsetButtonWithColor (g, x, y, width, height, std::move (text), on ? 6 : 0);
}
