/*
 * Pins down what the look makes of its numbers: colours, fonts, the size of menu items, and the
 * order of keys for fitted texts. The first two tests set up a skin folder before they ask for the
 * look, and keep it until they end.
 */
#include "look/SkinFolder.h"
#include "paint/Rack_ContextLookAndFeel.h"

#include <gtest/gtest.h>

namespace
{
TEST (LookAndFeel, NumbersHaveTheirColoursAndFonts)
{
    const SkinFolder skin;
    auto& look = *GetRackLookAndFeel();

    // Not each number has a colour of its own: 0 gives that of 55, and both 57 and -1 give red.
    const std::pair<int, juce::Colour> colours[] = {
        { 0, look.getColor (55) },  { 14, { 50, 47, 49 } },
        { 23, { 164, 164, 0 } },    { 41, { 200, 38, 24 } },
        { 56, { 3, 69, 99 } },      { 57, juce::Colours::red },
        { -1, juce::Colours::red }, { 52, juce::Colours::black.withAlpha (0.5f) },
    };
    for (const auto& [number, colour] : colours)
        EXPECT_EQ (look.getColor (number), colour) << number;

    const struct
    {
        int number, flags;
        float size;
        const char* style;
    } fonts[] = { { 9, 1, 23, "Bold" },
                  { 4, 2, 15, "Light Italic" },
                  { 14, 0, 12, "Light" },
                  { 13, 3, 51, "Bold Italic" } };
    // Flag 1 is bold and 2 is italic, so 3 is both; without 1 the style is light.
    for (const auto& f : fonts)
    {
        EXPECT_EQ (look.getFont (f.number, f.flags).getHeight(), f.size);
        EXPECT_EQ (look.getFont (f.number, f.flags).getTypefaceStyle(), f.style);
    }
    EXPECT_EQ (look.getMainFont (1, 0).getHeight(), 14.0f);
    EXPECT_EQ (look.getTextEditorFont().getHeight(), 28.0f);
}

TEST (LookAndFeel, MenuItemsFitTheirText)
{
    const SkinFolder skin (R"({ "Buttons": { "Popup-Menu-Item": { "font": "T", "font-size": 15 } } })");
    auto& look = *GetRackLookAndFeel();
    const juce::String text ("Copy To Sends");
    const int textWidth = look.getPopupMenuFont().getStringWidth (text);

    int width = 7, height = 0;
    look.getIdealPopupMenuItemSize (text, false, 0, width, height);
    EXPECT_EQ (std::pair (width, height), std::pair (textWidth + 45, 40));
    GetRackContextLookAndFeel()->getIdealPopupMenuItemSize (text, false, 0, width, height);
    EXPECT_EQ (std::pair (width, height), std::pair (textWidth + 44, 22));

    // Set again, as the calls above have changed it: a separator sets only the height and leaves
    // the 7 alone.
    width = 7;
    look.getIdealPopupMenuItemSize (text, true, 0, width, height);
    EXPECT_EQ (std::pair (width, height), std::pair (7, 10));
}

TEST (LookAndFeel, TextsTellFontsApartThatLieDifferently)
{
    const auto key = [] (const char* text, juce::Font font, int width)
    { return Rack_LookAndFeel::FittedTextKey{ text, std::move (font), width, 16, 36, 1 }; };
    const juce::Font font ("T", 12.0f, juce::Font::plain);
    // Two keys are the same when neither comes before the other, as in a std::map. The horizontal
    // scale of a font doesn't count; its style and height do.
    const auto same = [] (const auto& a, const auto& b) { return ! (a < b) && ! (b < a); };

    EXPECT_TRUE (same (key ("A", font, 40), key ("A", font.withHorizontalScale (0.8f), 40)));
    EXPECT_FALSE (same (key ("A", font, 40), key ("A", font.boldened(), 40)));
    EXPECT_FALSE (same (key ("A", font, 40), key ("A", font.withHeight (13), 40)));
    EXPECT_FALSE (same (key ("A", font, 40), key ("B", font, 40)));
    EXPECT_FALSE (same (key ("A", font, 40), key ("A", font, 41)));
}
} // namespace
