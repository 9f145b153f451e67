// Songs in recording programs, the ways that made them lose a mix.

#include "platform/ZTFolders.h"
#include "PlugInHost.h"
#include "road/RunningSystem.h"
#include "support/HostProgram.h"

namespace
{
using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

class Songs : public RunningSystem
{
protected:
    /** A mix is the name of a channel. */
    void mix (const std::string& name)
    {
        MixerClient (engine.getPort()).set (input + "/Name", "\"" + name + "\"");
    }
    std::string heard() { return MixerClient (engine.getPort()).get (input + "/Name"); }
    bool hears (const std::string& name)
    {
        return eventually ([&] { return heard() == "\"" + name + "\""; }, 20s);
    }

    std::string fileOf (const std::string& song) const { return std::getenv ("HOME") + ("/" + song); }
    bool isIn (const std::string& song, const std::string& mix) const
    {
        return PlugInHost::textOf (fileOf (song)).find (">" + mix + "<") != std::string::npos;
    }

    /** One that was mixed, saved and closed. It has its name as its mix. */
    void make (const std::string& song)
    {
        mix (song);
        const auto state = PlugInHost::withSync (PlugInHost().save());
        ASSERT_TRUE (juce::File (fileOf (song)).replaceWithData (state.getData(), state.getSize()));
    }
    bool open (HostProgram& program, const std::string& song)
    {
        return program.tell ("open 1 " + fileOf (song)) && hears (song);
    }
    bool save (HostProgram& program, const std::string& song)
    {
        return program.tell ("save 1 " + fileOf (song));
    }
};
} // namespace

/** Hosts run an effect for two channels several times there, and ask only the first. */
TEST_F (Songs, ABusOfSixChannelsKeepsWhatIsMixed)
{
    make ("drums");
    HostProgram program;
    ASSERT_TRUE (program.tell ("new 1 3"));
    ASSERT_TRUE (open (program, "drums"));
    for (const auto* next : { "louder", "softer" })
    {
        mix (next);
        ASSERT_TRUE (save (program, "drums"));
        EXPECT_TRUE (isIn ("drums", next));
    }
}

/** Some hosts run each plug-in in a process of its own, and start it again when it has died. */
TEST_F (Songs, TracksInProcessesOfTheirOwnAreOneSong)
{
    make ("song");
    {
        HostProgram track;
        ASSERT_TRUE (open (track, "song"));
        mix ("mixed on");
        HostProgram copy;
        ASSERT_TRUE (copy.tell ("open 1 " + fileOf ("song")));
        ASSERT_TRUE (save (track, "song") && save (copy, "copy"));
    }
    for (const auto* next : { "louder", "softer" })
    {
        HostProgram track, copy, again;
        ASSERT_TRUE (track.tell ("open 1 " + fileOf ("song")));
        ASSERT_TRUE (copy.tell ("open 1 " + fileOf ("copy")));
        mix (next);
        copy.kill();
        ASSERT_TRUE (again.tell ("open 1 " + fileOf ("copy")));
        ASSERT_TRUE (save (track, "song") && save (again, "copy"));
        EXPECT_TRUE (isIn ("song", next));
        EXPECT_TRUE (isIn ("copy", next));
    }
}

TEST_F (Songs, ALookAtAnotherOneCostsNothing)
{
    make ("other");
    make ("song");
    HostProgram program, second;
    ASSERT_TRUE (open (program, "song"));
    mix ("unsaved");
    for (auto* looker : { &second, &program })
    {
        ASSERT_TRUE (looker->tell ("open 2 " + fileOf ("other")));
        EXPECT_TRUE (hears ("other"));
        ASSERT_TRUE (save (program, "song"));
        EXPECT_TRUE (isIn ("song", "unsaved"));

        // Hosts take plug-ins out and in again, and close one song to open the next.
        const auto closing = Clock::now();
        ASSERT_TRUE (looker->tell ("close 2"));
        EXPECT_TRUE (hears ("unsaved"));
        EXPECT_GT (Clock::now() - closing, 1900ms);
    }
    mix ("mixed on");
    ASSERT_TRUE (save (program, "song"));
    EXPECT_TRUE (isIn ("song", "mixed on"));
}

TEST_F (Songs, ClosingOneWaitsForNothing)
{
    make ("song");
    HostProgram program;
    ASSERT_TRUE (open (program, "song"));
    ::kill (engine.id(), SIGSTOP);
    const auto closing = Clock::now();
    ASSERT_TRUE (program.tell ("close 1"));
    EXPECT_LT (Clock::now() - closing, 1s);
    ::kill (engine.id(), SIGCONT);
}

/** Its program can't say so. */
TEST_F (Songs, OneThatIsClosedWhileTheMixerIsAwayIsAmongTheModifiedSessions)
{
    make ("other");
    make ("song");
    HostProgram program;
    ASSERT_TRUE (open (program, "song"));
    mix ("unsaved");
    ASSERT_TRUE (program.tell ("open 2 " + fileOf ("other")));
    EXPECT_TRUE (hears ("other"));
    ASSERT_TRUE (engine.stop());
    ASSERT_TRUE (program.tell ("close 1"));
    ASSERT_TRUE (engine.start());

    const juce::File folder (ZTFolders::preferences() + "/Modified");
    const auto isKept = [&]
    {
        const auto copies = folder.findChildFiles (juce::File::findFiles, false, "*.ztkmix");
        return std::any_of (copies.begin(), copies.end(),
                            [] (const auto& copy) { return copy.loadFileAsString().contains (">unsaved<"); });
    };
    EXPECT_TRUE (eventually (isKept, 20s));
}

/** One that gives old states to its plug-ins whenever it plays. */
TEST_F (Songs, AHostThatNeverAsksRecallsNothing)
{
    make ("song");
    mix ("now");
    ::setenv ("ZT_HOST_PROCESS", "audacity;audacity;3.2.4", 1);
    HostProgram program;
    ASSERT_TRUE (program.tell ("open 1 " + fileOf ("song")));
    EXPECT_EQ (heard(), "\"now\"");
}
