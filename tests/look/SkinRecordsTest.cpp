/*
 * Writes small skins as text, loads them and checks the records that come out: inheritance,
 * parsing, typefaces by language, knob frames, damaged files and the order of two skins. A
 * SkinFolder has to stand before load() is called, since loading reads its text. Loaded records
 * stay in the manager, so the tests that go through several skins in a loop delete it at the end
 * of each round.
 */
#include "look/SkinFolder.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "platform/ZTFolders.h"
#include "shared/ZTLocalizationMgr.h"

#include <gtest/gtest.h>

namespace
{
// Gives the manager that Get() hands out, with pictures and records initialised. A caller that
// deletes it must not use the reference or any record from it afterwards.
Rack_LookAndFeelMgr& load()
{
    Rack_Images::initialize();
    auto* manager = Rack_LookAndFeelMgr::Get();
    manager->Initialize();
    return *manager;
}

TEST (SkinRecords, ChildrenStartWithWhatTheirParentHad)
{
    const SkinFolder skin (R"({ "Buttons": {
        "Early": { "parent": "Key", "img-on": "early.png" },
        "Key": { "img": "a.png", "img-on-down": "b.png", "width": 40, "font": "T", "font-size": 14 },
        "Small": { "parent": "Key", "font-size": 11, "img-off": "c.png" },
        "Smaller": { "parent": "Small", "width": 20 } },
      "Knobs": { "Key": { "width": 7 }, "Level": { "parent": "Small" } } })");
    auto& records = load();

    // Records are read in the order of the text, so a parent that stands further down gives
    // nothing. Early is left with its own picture, which img-on also sets for the pressed state.
    const auto* early = records.GetButtonInfo ("Early");
    ASSERT_NE (early, nullptr);
    EXPECT_EQ (early->background.width, 0) << "its parent stands later";
    EXPECT_TRUE (early->imgOff.isEmpty());
    EXPECT_EQ (early->imgOnDown, "early.png");

    // The general img fills the states, and the more exact img-on-down then replaces one of them.
    const auto* key = records.GetButtonInfo ("Key");
    EXPECT_EQ (key->imgOn, "a.png");
    EXPECT_EQ (key->imgOnDown, "b.png");
    EXPECT_EQ (key->font.GetFont().getHeight(), 14.0f);

    // Two generations are passed down: the width is its own, imgOff and the size 11 come from
    // Small, imgOnDown and the typeface from Key.
    const auto* smaller = records.GetButtonInfo ("Smaller");
    EXPECT_EQ (smaller->name, "Smaller");
    EXPECT_EQ (smaller->background.width, 20);
    EXPECT_EQ (smaller->imgOff, "c.png");
    EXPECT_EQ (smaller->imgOnDown, "b.png");
    EXPECT_EQ (smaller->font.GetFont().getTypefaceName(), "T");
    EXPECT_EQ (smaller->font.GetFont().getHeight(), 11.0f) << "the parent's typeface in the child's size";

    // Each kind has its own names: the knob Key is 7 wide although a button of that name is 40
    // wide, and Level finds no knob called Small.
    EXPECT_EQ (records.GetKnobInfo ("Key")->width, 7);
    EXPECT_EQ (records.GetKnobInfo ("Level")->width, 0) << "another kind's record is no parent";
    EXPECT_EQ (records.GetMeterInfo ("Key"), nullptr);
}

TEST (SkinRecords, ValuesAreReadAsTheyAreWritten)
{
    const SkinFolder skin (R"({ "Buttons": { "A": {
        "inset-text": "4 2 6 3", "bounds-text": "10, 4, 60", "bounds-content": "1;2\t3\n4",
        "font-color": "10,20,30", "font-color-on": "200,0,0", "font-color-off-down": "255,0", "font-color-highlight": "",
        "font-color-selected": "255,0,0,0.5",
        "font-size": 13, "font-size-mac": 12, "img-on": "a", "img-on-mac": "b",
        "disabled-opacity": "0.5", "width": "32", "height": 1e300, "retna": 1, "stretch": "no" } } })");
    const auto* a = load().GetButtonInfo ("A");
    ASSERT_NE (a, nullptr);

    // BorderSize wants top, left, bottom, right, so the text's 4 2 6 3 turns up here as 2, 4, 3,
    // 6.
    EXPECT_EQ (a->insetText, juce::BorderSize<int> (2, 4, 3, 6)) << "left, top, right, bottom";
    // Commas, blanks, semicolons, tabs and line ends all separate numbers; a missing fourth one
    // counts as 0.
    EXPECT_EQ (a->font.boundsText, juce::Rectangle<int> (10, 4, 60, 0));
    EXPECT_EQ (a->boundsContent, juce::Rectangle<int> (1, 2, 3, 4));
    EXPECT_EQ (a->font.colorOff, juce::Colour (10, 20, 30));
    // The colour for on serves for on and pressed too, as no other is given for that.
    EXPECT_EQ (a->font.colorOn, juce::Colour (200, 0, 0));
    EXPECT_EQ (a->font.colorOnDown, juce::Colour (200, 0, 0));
    // Two numbers make no colour, and the result is white instead of a half-read one.
    EXPECT_EQ (a->font.colorOffDown, juce::Colours::white);
    EXPECT_EQ (a->font.colorHighlight, juce::Colour()) << "an empty text changes nothing";
    // The fourth number is the alpha as a fraction from 0 to 1, unlike the three before it.
    EXPECT_EQ (a->font.colorSelected, juce::Colours::red.withAlpha (0.5f));
    EXPECT_EQ (a->font.GetFontSize(), 12) << "fonts have variants";
    EXPECT_EQ (a->imgOn, "a") << "pictures have none";
    EXPECT_EQ (a->disabledOpacity, 0.5f);
    EXPECT_EQ (a->background.width, 32);
    // 1e300 fits no int; only a usable size is asked for, not a certain one.
    EXPECT_GT (a->background.height, 0);
    EXPECT_LT (a->background.height, 100000);
    // A flag may be a number or a word: 1 is true and "no" is false.
    EXPECT_TRUE (a->background.retna);
    EXPECT_FALSE (a->background.stretch);
}

TEST (SkinRecords, EachLanguageHasItsTypeface)
{
    const ZTLocalizationMgr languages;
    const SkinFolder skin (R"({ "Fonts": {
        "Language-Font-1": { "font": "T", "font-jpn": "J" },
        "Japanese": { "font": "U", "font-size-jpn": 16 } },
      "Buttons": { "Key": { "font": "T", "font-size": 14, "font-eng": "T" }, "Other": { "font": "V" } } })");
    auto& records = load();

    // Key names no Japanese typeface. J comes from Language-Font-1, whose own font is the same T,
    // while the size stays that of the button.
    const auto font = records.GetButtonInfo ("Key")->font.GetFont (kJapanese);
    EXPECT_EQ (font.getTypefaceName(), "J");
    EXPECT_EQ (font.getHeight(), 14.0f);
    // Without a size for the language asked for, the default of 12 holds; font-size-jpn counts for
    // Japanese alone.
    EXPECT_EQ (records.GetFontInfo ("Japanese")->GetFontSize(), 12);
    EXPECT_EQ (records.GetFontInfo ("Japanese")->GetFontSize (kJapanese), 16);
    // No language font stands for V, so the toolkit's default font is the answer.
    EXPECT_EQ (records.GetButtonInfo ("Other")->font.GetFont (kJapanese), juce::Font());
}

TEST (SkinRecords, KnobsTurnThroughTheirFilm)
{
    const SkinFolder skin (R"({ "Knobs": { "Pan": { "frame-height": 2, "img-film": "63.png" },
        "Level": { "frame-height": 2, "img-film": "49.png" }, "None": { "img-film": "63.png" } } })");
    // 126 rows at a frame height of 2 make 63 frames, and 98 rows make 49.
    skin.addPicture ("63.png", 1, 126);
    skin.addPicture ("49.png", 1, 98);
    auto& records = load();

    const struct
    {
        const char* record;
        float value;
        // The value is multiplied by the last index and cut off: 0.75 * 62 = 46.5 gives 46, and
        // 0.5 * 48 gives 24. Values outside 0 to 1 stop at the first or last frame, and without a
        // frame height the index is -1.
        int frame;
    } cases[] = { { "Pan", 0, 0 },      { "Pan", 0.25f, 15 }, { "Pan", 0.5f, 31 },
                  { "Pan", 0.75f, 46 }, { "Pan", 1, 62 },     { "Level", 0.5f, 24 },
                  { "Pan", -3, 0 },     { "Pan", 9, 62 },     { "None", 1, -1 } };
    for (const auto& c : cases)
        EXPECT_EQ (records.GetKnobInfo (c.record)->GetFrameIndex (c.value), c.frame)
            << c.record << " " << c.value;
}

TEST (SkinRecords, SpoiltFilesLeaveWhatCanBeUsed)
{
    const struct
    {
        const char* text;
        // A record exists as soon as its name does, even if its value is no object or all its
        // entries have the wrong type. One that names itself as parent must load as well.
        bool hasKey;
    } cases[] = {
        { "", false },
        { R"({ "Buttons": { "Key": {)", false },
        { "[1, 2]", false },
        { R"({ "Buttons": 7, "Knobs": [] })", false },
        { R"({ "Buttons": { "Key": 7 } })", true },
        { R"({ "Buttons": { "Key": { "parent": "Key", "img": {}, "width": [], "font-size": "x", "font": 3,
              "inset-text": 9, "font-color": [1], "bounds-text": null, "disabled-opacity": {} } } })",
          true },
    };
    for (const auto& c : cases)
    {
        const SkinFolder skin (c.text);
        auto& records = load();
        EXPECT_EQ (records.GetButtonInfo ("Key") != nullptr, c.hasKey) << c.text;
        // Otherwise a Key from this round would still be found in the next.
        delete &records;
    }
}

TEST (SkinRecords, ALaterLookFindsWhatWasMissing)
{
    const SkinFolder skin (R"({ "Buttons": { "Key": { "width": 1 } } })");
    auto& records = load();
    const auto* key = records.GetButtonInfo ("Key");
    EXPECT_EQ (records.GetMeterInfo ("Level"), nullptr);

    skin.folder.getChildFile ("LookAndFeel.txt")
        .replaceWithText (
            R"({ "Buttons": { "Key": { "width": 2 } }, "Meters": { "Level": { "width": 3 } } })");
    // The second call adds Level but leaves Key alone, so pointers to records that were handed out
    // before stay valid.
    records.Initialize();
    EXPECT_EQ (records.GetButtonInfo ("Key"), key);
    EXPECT_EQ (key->background.width, 1) << "what is loaded stays";
    ASSERT_NE (records.GetMeterInfo ("Level"), nullptr);
}
TEST (SkinRecords, AnOwnSkinGoesFirstIfItCanBeRead)
{
    const juce::String own = R"({ "Buttons": { "Key": { "img": "key.png", "width": 2 } } })";
    // In the second round the own text loses two of its three closing braces, so it cannot be
    // parsed and the installed width of 1 counts.
    for (const bool canBeRead : { true, false })
    {
        const SkinFolder installed (
            R"({ "Buttons": { "Key": { "img": "key.png", "width": 1 } }, "Meters": { "Level": {} } })");
        installed.addPicture ("key.png", 1, 1);
        const auto folder = juce::File (juce::String (ZTFolders::support())).getChildFile ("LookAndFeel");
        folder.createDirectory();
        folder.getChildFile ("LookAndFeel.txt")
            .replaceWithText (canBeRead ? own : own.dropLastCharacters (3));
        auto& records = load();
        EXPECT_EQ (records.GetButtonInfo ("Key")->background.width, canBeRead ? 2 : 1);
        // The picture is only in the installed folder, so it is found there even when the record
        // comes from the own skin.
        EXPECT_NE (records.GetButtonInfo ("Key")->GetImgOn(), nullptr)
            << "a picture that it lacks is installed";
        EXPECT_NE (records.GetMeterInfo ("Level"), nullptr) << "and so is a record";
        delete &records;
    }
}
} // namespace
