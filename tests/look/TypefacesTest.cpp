/*
 * Checks how the look finds typefaces and sets text: families named by an index file, signs for
 * other scripts, reading order, repainted parts and the key font of each language. A test that
 * installs a ZTKLookAndFeel clears JUCE's default look as its last step, because the look is a
 * local object that ends with the test. Tests that need the built fonts skip themselves where
 * those are absent, while the index test fails without them. Fonts put beside a SkinFolder stand
 * in for an installed skin.
 */
#include "look/SkinFolder.h"
#include "look/ZTKLookAndFeel.h"
#include "look/ZTReadingOrder.h"
#include "paint/Rack_LookAndFeelMgr.h"

#include <gtest/gtest.h>

namespace
{
/** The project's own typefaces, which the build puts beside the programs. */
juce::File builtFonts()
{
    // The path goes up one folder and across: a program at /build/bin/tests looks in
    // /build/share/Zentara Audio/Fonts.
    return juce::File::getSpecialLocation (juce::File::currentExecutableFile)
        .getParentDirectory()
        .getSiblingFile ("share/Zentara Audio/Fonts");
}

// Glyph numbers 0 and -1 both count as missing. The length must match too, so a sign that is
// dropped or merged with its neighbour also fails.
bool hasAllSigns (const juce::Font& font, const juce::String& text)
{
    juce::Array<int> glyphs;
    juce::Array<float> offsets;
    font.getTypefacePtr()->getGlyphPositions (text, glyphs, offsets);
    return ! glyphs.contains (0) && ! glyphs.contains (-1) && glyphs.size() == text.length();
}

TEST (Typefaces, TheIndexNamesThem)
{
    const SkinFolder skin;
    const auto fonts = skin.folder.getSiblingFile ("Fonts");
    ASSERT_TRUE (builtFonts().copyDirectoryTo (fonts));
    // A real font is put just outside the folder, so that "../outside.ttf" names a file that
    // exists. If "Outside" then gets the usual typeface, it is the path that was refused and not a
    // missing file.
    ASSERT_TRUE (
        fonts.getChildFile ("Roboto-Bold.ttf").copyFileTo (skin.folder.getSiblingFile ("outside.ttf")));
    // Each entry tries one rule: names and styles that differ only in case, a second entry for the
    // same style, an entry without a file, a missing file, a path that leaves the folder, a file
    // that is no font, and elements that are no objects. The good entries must survive the bad
    // ones.
    fonts.getChildFile ("index.json").replaceWithText (R"([
        { "file": "Roboto-Regular.ttf", "name": "Desk" }, { "file": "Roboto-Light.ttf", "name": "Desk", "style": "BOLD" },
        { "file": "Roboto-Bold.ttf", "name": "desk", "style": "Bold" }, { "name": "Desk", "style": "Italic" },
        { "file": "none.ttf", "name": "Nothing" }, { "file": "../outside.ttf", "name": "Outside" },
        { "file": "index.json", "name": "Text" }, 7, null ])");
    ZTKLookAndFeel look;
    look.install();

    // Answers the name that the font file carries in itself, which is why "DESK" is expected to
    // give "Roboto" and not the name from the index.
    const auto nameOf = [] (const char* family, int style)
    { return juce::Font (family, 14.0f, style).getTypefacePtr()->getName(); };
    const auto usual = juce::Font (14.0f).getTypefacePtr()->getName();
    EXPECT_EQ (nameOf ("DESK", juce::Font::plain), "Roboto");
    // The style also comes from the font file. It tells Roboto-Light, listed first as "BOLD", from
    // Roboto-Bold, listed later as "Bold".
    EXPECT_EQ (juce::Font ("Desk", 14.0f, juce::Font::bold).getTypefacePtr()->getStyle(), "Bold")
        << "the later one wins";
    // A family that can't be had must end at the same typeface as a font without a name.
    for (const char* unknown : { "Nothing", "Outside", "Text", "Helvetica Neue" })
        EXPECT_EQ (nameOf (unknown, juce::Font::plain), usual) << unknown;
    juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
}

TEST (Typefaces, ANameOfAnyLanguageCanBeRead)
{
    if (! builtFonts().isDirectory())
        GTEST_SKIP() << "the skin isn't built";

    const SkinFolder skin;
    ASSERT_TRUE (builtFonts().copyDirectoryTo (skin.folder.getSiblingFile ("Fonts")));
    ZTKLookAndFeel look;
    look.install();
    // The nameless font and both fonts of the look are tried, as each could lead to another
    // typeface.
    for (const auto& font : { juce::Font (14.0f), look.getDefaultFont (0), look.getBoldFont (0) })
    {
        const auto typeface = font.getTypefacePtr();
        juce::Path name, other;
        // These are two different Chinese characters. A typeface without them would draw the same
        // box for both, so outlines that differ show that real signs were found.
        EXPECT_TRUE (typeface->getOutlineForGlyph (0x8a2d, name)
                     && typeface->getOutlineForGlyph (0x5b9a, other));
        EXPECT_FALSE (name == other) << "both are boxes in " << font.getTypefaceName();
    }
    juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
}

TEST (Typefaces, LettersThatTheProgramsDontHaveComeFromTheComputer)
{
    if (! builtFonts().isDirectory())
        GTEST_SKIP() << "the skin isn't built";

    ZTKLookAndFeel look;
    look.install();
    const auto typeface = juce::Font ("Helvetica Neue", 14.0f, juce::Font::bold).getTypefacePtr();
    juce::Path box;
    // U+FFFF is no character in Unicode, so its outline is that of the box for missing signs, with
    // which the letters below are compared.
    typeface->getOutlineForGlyph (0xffff, box);
    // Hebrew, Arabic, Thai with combining marks, Greek, and a drum from beyond the first 65536
    // code points, which UTF-16 would split in two.
    for (const char* name : { "\u05d2\u05d9\u05d8\u05e8\u05d4 1", "\u063a\u064a\u062a\u0627\u0631 \u0648",
                              "\u0e01\u0e35\u0e15\u0e32\u0e23\u0e4c", "\u03ba\u03b9\u03b8\u03ac\u03c1\u03b1",
                              "\U0001f941 Kick" })
    {
        const auto text = juce::String::fromUTF8 (name);
        juce::Array<int> glyphs;
        juce::Array<float> offsets;
        typeface->getGlyphPositions (text, glyphs, offsets);
        ASSERT_EQ (glyphs.size(), text.length()) << name;
        // There is one offset more than there are glyphs, because the last one is where the text
        // ends.
        ASSERT_EQ (offsets.size(), text.length() + 1) << name;
        // Equal neighbours pass, so a mark without a width of its own is allowed, but no sign may
        // step back.
        EXPECT_TRUE (std::is_sorted (offsets.begin(), offsets.end())) << name;
        for (int i = 0; i < glyphs.size(); ++i)
        {
            juce::Path outline;
            // Whitespace must keep the space character as its glyph number, and no other letter
            // may have it.
            EXPECT_EQ (juce::CharacterFunctions::isWhitespace (text[i]), glyphs[i] == ' ') << name;
            if (typeface->getOutlineForGlyph (glyphs[i], outline))
                EXPECT_FALSE (outline == box) << name << ", letter " << i;
        }
    }
    juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
}

TEST (Typefaces, TextsAreReadFromTheSideOfTheirLanguage)
{
    const auto text = [] (const char* utf8) { return juce::String::fromUTF8 (utf8); };
    // Puts the letters in the order in which they stand on paper, from the left, without the
    // invisible signs, so that the expected texts can be written plainly.
    const auto read = [&] (const char* utf8)
    {
        juce::String onPaper;
        for (const auto letter : ZTReadingOrder::fromTheLeft (text (utf8)))
            if (! ZTReadingOrder::isInvisible (letter))
                onPaper += letter;
        return onPaper;
    };
    // The Hebrew words run from the right, but the digits of 12 keep their order and end up at the
    // left.
    EXPECT_EQ (read ("\u05d0\u05d1 \u05d2 12"), text ("12 \u05d2 \u05d1\u05d0"));
    EXPECT_EQ (read ("Aux \u05d0\u05d1"), text ("Aux \u05d1\u05d0"));
    // Lam and alef join into one sign, so three letters become two, with the last letter, mem, at
    // the left.
    EXPECT_EQ (read ("\u0644\u0627\u0645"), text ("\ufee1\ufefb")) << "two letters that become one";
    // The isolated name is turned round within itself, while ", Insert 1" stays at its right as in
    // an English text.
    EXPECT_EQ (read ((ZTReadingOrder::isolate (text ("\u05d0\u05d1")) + ", Insert 1").toRawUTF8()),
               text ("\u05d1\u05d0, Insert 1"));

    const juce::Font font (14.0f);
    const auto name = text ("\u05d0\u05d1\u05d2\u05d3\u05d4\u05d5\u05d6\u05d7\u05d8\u05d9");
    // Half the width can't hold the ten letters. What is left must be the beginning of the name as
    // it is stored, not as it is painted, with an ellipsis behind it.
    const auto cut = ZTReadingOrder::cutToFit (name, font, font.getStringWidthFloat (name) / 2);
    EXPECT_TRUE (cut.length() > 2 && cut.endsWith (text ("\u2026"))
                 && name.startsWith (cut.dropLastCharacters (1)));
}

TEST (Typefaces, APartThatIsPaintedAgainFitsTheRest)
{
    if (! builtFonts().isDirectory())
        GTEST_SKIP() << "the skin isn't built";

    ZTKLookAndFeel look;
    look.install();
    constexpr int width = 60, height = 36;
    for (const float size : { 11.0f, 12.0f, 13.0f, 24.0f })
    {
        // Paints the same text into an image that begins "top" rows further down, as when only a
        // part of a window is painted again.
        const auto paintedFrom = [&] (int top)
        {
            juce::Image part (juce::Image::ARGB, width, height - top, true);
            juce::Graphics g (part);
            // Moving the origin up by the rows that were left out keeps the text at the same place
            // in the whole.
            g.setOrigin (0, -top);
            g.setFont ({ "Helvetica Neue", size, juce::Font::bold });
            g.drawText ("MONO", 0, 0, width, height, juce::Justification::centred);
            return part;
        };
        const auto whole = paintedFrom (0), part = paintedFrom (1);
        // Row y of the whole is row y - 1 of the part, so row 0 has no partner. A baseline rounded
        // differently in the part would show up here.
        for (int y = 1; y < height; ++y)
            for (int x = 0; x < width; ++x)
                ASSERT_EQ (whole.getPixelAt (x, y), part.getPixelAt (x, y - 1)) << size;
    }
    juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
}

TEST (Typefaces, EveryLanguageCanBeRead)
{
    if (! builtFonts().isDirectory())
        GTEST_SKIP() << "the skin isn't built";

    const ZTLocalizationMgr languages;
    ZTKLookAndFeel look;
    look.install();
    Rack_LookAndFeelMgr::Get()->Initialize();
    const auto* key = Rack_LookAndFeelMgr::Get()->GetButtonInfo ("Switch-Large");
    // The pointer is used below, so the test has to stop here when there is no such button.
    ASSERT_NE (key, nullptr);

    EXPECT_TRUE (hasAllSigns (key->font.GetFont(), juce::String::fromUTF8 ("MUTE \u221e \u00f8")));
    for (int i = 0; i < kNumLanguages; ++i)
    {
        const auto language = static_cast<ZTLanguage> (i);
        const auto name = ZTLocalizationMgr::GetLanguageSelectionString (language);
        // Each language's name is tried in the font that the key gives for that same language, as
        // one font need not cover them all.
        EXPECT_TRUE (hasAllSigns (key->font.GetFont (language), name)) << name;
    }
    juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
}
} // namespace
