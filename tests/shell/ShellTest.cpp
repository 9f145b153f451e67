/*
 * Checks how plug-in names are shortened to a given length and which language the texts of the
 * program come in. The translation test writes a strings file into a private home and points the
 * manager to it through the environment. The last test sets only the locale variables and reads
 * which language the manager chose.
 */
#include "platform/ZTFolders.h"
#include "shared/ZTLocalizationMgr.h"
#include "shared/ZTPlugInFiles.h"
#include "support/PrivateHome.h"

#include <gtest/gtest.h>

namespace
{
TEST (Shell, PlugInNamesShrinkFromTheirEnd)
{
    // The last space goes first, which is enough for 13. For 8 both spaces, the hyphen and the
    // small vowels go, for 5 all small letters, and for 3 the end is cut off. A length of 0 sets
    // no limit.
    const struct
    {
        int length;
        const char* result;
    } cases[] = { { 13, "Blue TubeEQ-2" }, { 8, "BluTbEQ2" },       { 5, "BTEQ2" }, { 3, "BTE" },
                  { 0, "Blue Tube EQ-2" }, { 14, "Blue Tube EQ-2" } };
    for (const auto& c : cases)
        EXPECT_EQ (ZTPlugInFiles::AdjustPluginName ("Blue Tube EQ-2", c.length), c.result) << c.length;
}

TEST (Shell, TranslationsTellTheirLanguage)
{
    const PrivateHome home;
    const auto install = juce::File (juce::String (ZTFolders::home())).getChildFile ("install");
    const auto texts = install.getChildFile ("Localization/fra.strings");
    texts.create();
    texts.replaceWithText ("language: French\ncountries: fr\n\"Mute %s and %s\" = \"Couper %s et %s\"\n");
    ::setenv ("ZTK_INSTALL_SUPPORT", install.getFullPathName().toRawUTF8(), 1);

    // Starts with a language that no call here should report, so a value left untouched can be
    // told from one that was set.
    ZTLanguage language = kSpanish;
    EXPECT_EQ (ZTLocalizationMgr::_Translate ("Solo", language), "Solo");
    EXPECT_EQ (language, kSpanish) << "nobody translates yet";

    ZTLocalizationMgr manager;
    manager.SetLanguage (kFrench);
    // The one parameter fills both places. "Solo" isn't in the file, so it comes back as it is and
    // is reported as English.
    EXPECT_EQ (manager.TranslateWith1Param ("Mute %s and %s", "1", language), "Couper 1 et 1");
    EXPECT_EQ (language, kFrench);
    EXPECT_EQ (manager.Translate ("Solo", language), "Solo");
    EXPECT_EQ (language, kEnglish);
    manager.SetLanguage (kGerman); // has no file
    EXPECT_EQ (manager.Translate ("Mute %s and %s", language), "Mute %s and %s");
    ::unsetenv ("ZTK_INSTALL_SUPPORT");
}

TEST (Shell, TheDesktopChoosesTheLanguage)
{
    const struct
    {
        const char* desktop;
        ZTLanguage language;
    } cases[] = { { "de_AT.UTF-8", kGerman },
                  { "fr", kFrench },
                  { "zh_CN.UTF-8", kChineseSimplified },
                  { "zh_TW.UTF-8", kChineseTraditional },
                  { "pt_BR.UTF-8", kEnglish },
                  { "C", kEnglish } };
    ::unsetenv ("LC_ALL");
    ::unsetenv ("LC_MESSAGES");
    // LC_ALL and LC_MESSAGES outrank LANG and had to go first. The region matters only for Chinese
    // here, and a language without a translation falls back to English.
    for (const auto& c : cases)
    {
        ::setenv ("LANG", c.desktop, 1);
        ZTLocalizationMgr manager;
        manager.Initialize();
        EXPECT_EQ (manager.GetLanguage(), c.language) << c.desktop;
    }
}
} // namespace
