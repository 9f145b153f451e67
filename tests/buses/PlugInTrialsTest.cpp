/*
 * Plays series of program runs that are killed while loading plug-ins, then asks a fresh
 * PlugInTrials whom it suspects. The runs share nothing but the preferences folder, so each one
 * learns from the traces of those before it. A killed run is a child process that leaves with a
 * loading still open; a run that quits happens in the test process. The table gives the runs and
 * the verdict expected in the next start.
 */
#include "engine/services/PlugInTrials.h"
#include "platform/ZTFolders.h"
#include "support/InstalledPlugIns.h"

#include <gtest/gtest.h>
#include <unistd.h>

namespace
{
/** A run of the program that is killed: what it loads, and what it was at in the end. */
struct KilledRun
{
    // Whether the start was reported as successful, after the loads and before the end.
    bool hasStarted;
    std::vector<std::string> loads; ///< a name, or one with settings: "Alpha" or "Alpha 1"
    std::string end;                ///< too; "" for nothing, "quit" when it wasn't killed
};

class PlugInTrialsTest : public testing::Test
{
protected:
    static PlugInTrials::Item itemOf (const std::string& name)
    {
        // "Alpha 1" gives the file "ZTK Alpha.vst" and the settings " 1", blank included. Without
        // a blank, find returns npos and substr takes the whole name.
        const auto file =
            InstalledPlugIns::folder().getChildFile ("ZTK " + name.substr (0, name.find (' ')) + ".vst");
        if (name.find (' ') == name.npos)
            return PlugInTrials::Item (file);
        juce::PluginDescription known;
        known.fileOrIdentifier = file.getFullPathName();
        known.lastFileModTime = file.getLastModificationTime();
        const auto settings = name.substr (name.find (' '));
        return { known, { settings.data(), settings.size() } };
    }

    static void go (const KilledRun& run)
    {
        // Each loading in the loop below ends with its round, which counts as a load that went
        // well.
        PlugInTrials trials (ZTFolders::preferences());
        for (const auto& name : run.loads)
            const PlugInTrials::StLoading loading (trials, itemOf (name));
        if (run.hasStarted)
            trials.startHasSucceeded();
        if (run.end == "quit")
            return;
        // Lives outside the block that fills it, so it is still open at _exit. That call runs no
        // destructors, and the loading stays unfinished as in a real kill.
        std::optional<PlugInTrials::StLoading> last;
        if (! run.end.empty())
            last.emplace (trials, itemOf (run.end));
        ::_exit (0);
    }

    InstalledPlugIns installed{ { "ZTK Alpha", "ZTK Beta" } };
};
} // namespace

TEST_F (PlugInTrialsTest, OnlyWhoeverIsMetTwiceInARowIsPassedOver)
{
    // Dying twice at "Alpha 1" blames those settings only. Dying at "Alpha 1" and then at "Alpha
    // 2" blames the plug-in, and with it any settings. Deaths at different plug-ins blame nobody
    // new, but the next start loads none.
    const struct
    {
        const char* what;
        std::vector<KilledRun> runs;
        std::string suspects; ///< in the next start
        bool loadsNone;
    } cases[] = {
        { "disturbed once", { { false, {}, "Alpha 1" } }, "", false },
        { "twice with the same settings",
          { { false, {}, "Alpha 1" }, { false, { "Alpha" }, "Alpha 1" } },
          "Alpha 1, ",
          false },
        { "twice with any",
          { { false, {}, "Alpha 1" }, { false, {}, "Alpha 2" } },
          "Alpha, Alpha 1, Alpha 2, ",
          false },
        { "at different ones", { { false, {}, "Alpha" }, { false, {}, "Beta" } }, "", true },
        { "once at none", { { false, {}, "" }, { false, {}, "Beta" } }, "", true },
        { "never at one", { { false, {}, "" }, { false, {}, "" } }, "", false },
        { "then at another one",
          { { false, {}, "Alpha" }, { false, {}, "Alpha" }, { false, {}, "Beta" } },
          "Alpha, Alpha 1, Alpha 2, ",
          true },
        { "a song that ends it whenever it is called up",
          { { true, {}, "Alpha 1" }, { true, { "Alpha" }, "Alpha 1" } },
          "Alpha 1, ",
          false },
        { "a song that has been loaded in between",
          { { true, {}, "Alpha 1" }, { true, { "Alpha 1" }, "Alpha 1" } },
          "",
          false },
        { "with other settings, after a good start",
          { { true, {}, "Alpha 1" }, { true, { "Alpha 3" }, "Alpha 2" } },
          "",
          false },
        { "after a run that ended well",
          { { false, {}, "Alpha" }, { true, {}, "quit" }, { false, {}, "Alpha" } },
          "",
          false },
        { "after one that was killed when all was loaded",
          { { false, {}, "Alpha" }, { true, {}, "" }, { false, {}, "Alpha" } },
          "",
          false },
        { "all are loaded again later",
          { { false, {}, "Alpha" }, { false, {}, "Beta" }, { true, {}, "quit" } },
          "",
          false },
    };
    for (const auto& c : cases)
    {
        for (const auto& run : c.runs)
            if (run.end == "quit")
                go (run);
            else
                EXPECT_EXIT (go (run), testing::ExitedWithCode (0), "");
        PlugInTrials next (ZTFolders::preferences());
        // Built in the fixed order of the names below, which the expected texts have to follow.
        std::string suspects;
        for (const auto* name : { "Alpha", "Alpha 1", "Alpha 2", "Beta", "Beta 1" })
            suspects += next.isSuspect (itemOf (name)) ? name + std::string (", ") : "";
        EXPECT_EQ (suspects, c.suspects) << c.what;
        EXPECT_EQ (next.loadsNone(), c.loadsNone) << c.what;
        // The folder is the same for all cases, so what is remembered has to go before the next
        // one.
        next.tryAllAgain();
    }
}
