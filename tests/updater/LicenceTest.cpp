// The licence and the question beside it: in whose language, and what is stored of the answer.

#include "licence-pane/EULA_PluginPane.h"
#include "licence-pane/LicencePaper.h"

#include "library/ZTSettingsStore.h"
#include "licence-pane/LicenceLook.h"
#include "support/ToolkitLoop.h"
#include "updater/TestPackage.h"
#include <gtest/gtest.h>

namespace
{
/** A folder of licences with documents and texts in these languages. */
juce::File makeLicences (const juce::StringArray& documents, const juce::StringArray& strings)
{
    const auto folder = inHome ("Licence");
    folder.deleteRecursively();
    folder.createDirectory();
    folder.getChildFile ("ConversionTable.plist")
        .replaceWithText (
            "<plist "
            "version=\"1.0\"><dict><key>en</key><string>English</string><key>de</key><string>Deutsch</string>"
            "<key>fr</key><string>Français</string></dict></plist>");
    for (const auto& code : documents)
        folder.getChildFile (code + ".lproj/EULA").create();
    for (const auto& code : strings)
    {
        const auto table = folder.getChildFile (code + ".lproj/Localizable.strings");
        table.create();
        for (const char* key : { "Continue", "Agree" })
            table.appendText ("\"" + juce::String (key) + "\" = \"" + key + " " + code + "\";\n");
    }
    return folder;
}

juce::Component* find (juce::Component& parent, const juce::String& id)
{
    if (parent.getComponentID() == id)
        return &parent;
    for (auto* child : parent.getChildren())
        if (auto* found = find (*child, id))
            return found;
    return nullptr;
}

/** The pane as it stands in the assistant. */
struct Shown
{
    explicit Shown (const juce::File& folder) : pane (folder)
    {
        parent.setSize (500, 400);
        parent.addAndMakeVisible (pane);
        pane.setBounds (parent.getLocalBounds());
    }

    juce::Button& button (const char* id) { return dynamic_cast<juce::Button&> (*find (parent, id)); }
    void press (const char* id)
    {
        button (id).onClick();
        juce::MessageManager::getInstance()->runDispatchLoopUntil (20);
    }

    juce::Component parent;
    EULA_PluginPane pane;
};

struct LicenceTest : testing::Test
{
    LicenceTest() { look.install(); }
    ~LicenceTest() override { juce::LookAndFeel::setDefaultLookAndFeel (nullptr); }

    static int stored()
    {
        unsigned int value = 0;
        const char* key = "Software\\Zentara Audio\\SendUserMetrics";
        return OsDataGetVal (key, "SendUserMetrics", &value, 0) == 0 ? (int) value : -1;
    }

    LicenceLook look;
};
} // namespace

TEST_F (LicenceTest, ComesInTheUsersLanguageAsFarAsThereIsOne)
{
    const struct
    {
        const char* desktop;
        juce::StringArray documents, strings;
        const char *shown, *label, *sheet;
    } cases[] = {
        { "de_AT.UTF-8", { "en", "de" }, { "en", "de" }, "Deutsch", "Continue de", "Agree de" },
        { "fr_FR.UTF-8", { "en", "de" }, { "en", "de", "fr" }, "English", "Continue fr", "Agree en" },
        { "fr_FR.UTF-8", { "en" }, { "en", "fr" }, "English", "Continue fr", "Agree fr" },
        { "fr_FR.UTF-8", { "de" }, { "de" }, "Deutsch", "Continue de", "Agree de" },
        { "C", { "en", "de" }, { "de" }, "English", "Continue", "Agree" },
    };
    for (const auto& each : cases)
    {
        ::setenv ("LC_ALL", each.desktop, 1);
        Shown shown (makeLicences (each.documents, each.strings));
        auto& menu = dynamic_cast<juce::ComboBox&> (*find (shown.parent, "IBlanguagePopupButton_"));
        EXPECT_EQ (menu.getText(), juce::String::fromUTF8 (each.shown)) << each.desktop;
        EXPECT_EQ (menu.getNumItems(), each.documents.size());
        EXPECT_EQ (shown.pane.label ("Continue"), each.label) << each.desktop;
        EXPECT_FALSE (shown.pane.shouldExitPane (EULA_PluginPane::Direction::next));
        EXPECT_EQ (shown.button ("IBalertAgreeButton_").getButtonText(), each.sheet) << each.desktop;
    }
}

TEST_F (LicenceTest, OnlyWhoAgreesIsRecorded)
{
    using Direction = EULA_PluginPane::Direction;
    Shown shown (makeLicences ({ "en" }, { "en" }));
    int steps = 0;
    shown.pane.gotoNextPane = [&] { ++steps; };
    EXPECT_TRUE (shown.pane.shouldExitPane (Direction::previous));
    for (const char* refusal : { "IBalertDisagreeButton_", "IBalertReadLicenseButton_" })
    {
        EXPECT_FALSE (shown.pane.shouldExitPane (Direction::next));
        shown.press (refusal);
        EXPECT_EQ (stored(), -1) << refusal;
    }

    EXPECT_FALSE (shown.pane.shouldExitPane (Direction::next));
    shown.press ("IBalertAgreeButton_");
    EXPECT_EQ (stored(), 1);
    EXPECT_EQ (steps, 1);

    auto& box = shown.button ("IBuserMetricsCheckbox_");
    box.setToggleState (false, juce::dontSendNotification);
    box.onClick();
    EXPECT_TRUE (shown.pane.shouldExitPane (Direction::next)) << "agreed once";
    EXPECT_EQ (stored(), 0);

    EXPECT_FALSE (Shown (makeLicences ({ "en" }, {})).button ("IBuserMetricsCheckbox_").getToggleState())
        << "whoever has said no is not asked to say yes";
}

TEST_F (LicenceTest, ReadsRichText)
{
    const struct
    {
        const char *source, *text;
    } cases[] = {
        { "{\\rtf1\\ansi{\\fonttbl\\f0 Arial;}{\\*\\new x}a\\b b\\b0 c\\par d}", "a*b*c|d" },
        { "{\\rtf1\\ansicpg1252 caf\\'e9 \\'80}", "café €" },
        { "{\\rtf1\\ansicpg932 \\'93\\'fa\\'96\\'7b}", "日本" },
        { "{\\rtf1\\uc1 \\u8364?\\u-10179?\\u-8704?}", "€😀" },
        { "{\\rtf1 \\{a\\}\\\\\\~b\\\nc}", "{a}\\\xc2\xa0"
                                           "b|c" },
        { "{\\rtf1 {\\b x} y}}}", "*x* y" },
        { "{\\rtf1 a\\'", "a" },
    };
    for (const auto& each : cases)
    {
        juce::StringArray lines;
        for (const auto& paragraph : LicenceText::fromRichText (each.source).paragraphs)
        {
            juce::String line;
            for (const auto& run : paragraph.runs)
                line << (run.isBold ? "*" + run.text + "*" : run.text);
            lines.add (line);
        }
        EXPECT_EQ (lines.joinIntoString ("|"), juce::String::fromUTF8 (each.text)) << each.source;
    }
}

TEST_F (LicenceTest, IsSavedWholeOrNotAtAll)
{
    const auto text = LicenceText::fromPlainText (juce::String::repeatedString ("A paragraph.\n\n", 200));
    const auto file = inHome ("License.pdf");
    EXPECT_TRUE (LicencePaper::writePdf (text, file));
    EXPECT_TRUE (file.loadFileAsString().startsWith ("%PDF"));
    EXPECT_FALSE (LicencePaper::writePdf (text, file.getChildFile ("License.pdf")));
}

/** The library that finds fonts keeps its last answer. */
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig"; }
