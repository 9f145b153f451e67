// The installed programs on a computer that has never built anything.

#include "installed/Installation.h"

struct PackageAlone : Installation
{
    /** Opens all whose names hold one of these, and keeps a picture of each. */
    static void expectShown (const juce::StringArray& names)
    {
        const auto programs = prefix() + "/bin", pictures = ZTFolders::home() + "/pictures";
        for (const char* file : { "zt-pictures", "toolkit-faults.txt", "toolkit-leaks.txt" })
            std::filesystem::copy (BinFolder() + "/" + file, programs); // it finds all others beside itself
        ::unsetenv ("ZTK_INSTALL_SUPPORT");
        ::setenv ("ASAN_OPTIONS", "detect_leaks=0", 1); // other tests look for them

        juce::StringArray tour{ ZT_INSTALLED_TESTS "/package-alone", juce::String (prefix()), ZT_SOURCES,
                                juce::String (programs + "/zt-pictures"), juce::String (pictures) };
        tour.addArray (names);
        juce::ChildProcess program;
        ASSERT_TRUE (program.start (tour));
        const auto said = program.readAllProcessOutput();
        program.waitForProcessToFinish (1000);
        EXPECT_EQ (program.getExitCode(), 0u) << said;
        for (const auto& name : names)
            EXPECT_GT (juce::File (juce::String (pictures))
                           .getNumberOfChildFiles (juce::File::findFiles, "*" + name + "*.png"),
                       0)
                << name;
    }
};

TEST_F (PackageAlone, ShowsEveryPage)
{
    expectShown ({ "console-large", "inputs-", "inserts-smallest", "sends-smallest", "menu-file",
                   "popover-name", "channel", "settings-hardware", "settings-io-matrix", "settings-display",
                   "settings-plug-ins", "settings-midi" });
}

/** Also those of copies elsewhere, as recording programs have them. */
TEST_F (PackageAlone, ShowsEveryEditorAndTheOtherPrograms)
{
    expectShown (
        { "console-large", "plug-in-strip", "sample-", "recall-plug-in", "licence", "meter-system" });
}
