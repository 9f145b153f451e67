// Songs in recording programs, the ways that made them lose a mix.

#include "remote/PipeClient.h"
#include "SongsFixture.h"
#include "support/HiddenDisplay.h"
#include "vocabulary/PipeConnection.h"

namespace
{
using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;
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

    EXPECT_TRUE (isModifiedSession ("unsaved"));
}

/** As when the computer is switched off. The mixer stays as it is. */
TEST_F (Songs, OneWhoseProgramNeverComesBackHasNothingBuilt)
{
    HostProgram program;
    ASSERT_TRUE (closeOtherAndStop (program, "orphaned"));
    program.kill();
    ASSERT_TRUE (engine.start());
    mix ("now");
    EXPECT_TRUE (isModifiedSession ("orphaned"));
    EXPECT_EQ (heard(), "\"now\"");
}

/** Its program was frozen, and nobody has had the mixer since. */
TEST_F (Songs, OneThatComesBackLateGetsItsMix)
{
    HostProgram program;
    ASSERT_TRUE (closeOtherAndStop (program, "unsaved"));
    ::kill (program.id(), SIGSTOP);
    ASSERT_TRUE (engine.start());
    std::this_thread::sleep_for (6s);
    ::kill (program.id(), SIGCONT);
    EXPECT_TRUE (hears ("unsaved"));
    mix ("mixed on");
    ASSERT_TRUE (save (program, "song"));
    EXPECT_TRUE (isIn ("song", "mixed on"));
}

/** As on a computer that has too much to do: whoever had the mixer isn't the first to greet. */
TEST_F (Songs, AllThatComeBackLateHaveWhatTheyHad)
{
    make ("other");
    make ("song");
    HostProgram program, second;
    ASSERT_TRUE (open (program, "song"));
    mix ("unsaved");
    ASSERT_TRUE (open (second, "other"));
    for (const auto* late : { &program, &second })
        ::kill (late->id(), SIGSTOP);
    ASSERT_TRUE (engine.stop() && engine.start());
    mix ("mixed on");
    std::this_thread::sleep_for (6s);
    for (const auto* late : { &program, &second })
    {
        ::kill (late->id(), SIGCONT);
        std::this_thread::sleep_for (1s);
    }
    EXPECT_EQ (heard(), "\"mixed on\"");
    ASSERT_TRUE (save (program, "song") && save (second, "other"));
    EXPECT_TRUE (isIn ("song", "unsaved"));
    EXPECT_TRUE (isIn ("other", "mixed on"));
}

TEST_F (Songs, APlugInThatBringsNothingIsToldSo)
{
    PipeClient program;
    ASSERT_EQ (program.Init (1000), kPipeOK);
    PlugInNote speaker{ PlugInNote::Verb::speaks, "1", { "2", "3", "4" }, true };
    EXPECT_EQ (program.LoadFromSessionText ({}, &speaker), DMixer::kStatusBadXml);
    mix ("goes on");
    EXPECT_EQ (heard(), "\"goes on\"");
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

/** Its other copies of the effect were lit once, and may greet first. */
TEST_F (Songs, ABusWithoutSyncKeepsWhatItStoredWhileTheMixerStartsAnew)
{
    HiddenDisplay::get();
    make ("bus");
    HostProgram program, other;
    ASSERT_TRUE (program.tell ("new 1 3") && open (program, "bus") && program.tell ("click 1 lit"));
    ASSERT_TRUE (save (program, "copied") && program.tell ("new 2 3")
                 && program.tell ("open 2 " + fileOf ("copied")));
    mix ("stored");
    ASSERT_TRUE (save (other, "other") && save (program, "bus"));
    ASSERT_TRUE (engine.stop() && engine.start() && save (other, "other"));
    mix ("for the other one");
    ASSERT_TRUE (save (program, "bus"));
    EXPECT_TRUE (isModifiedSession ("stored"));
}
