// What one run of the engine saves, the next one has: by itself, from a file and from another program's
// project.

#include "road/PipeProgram.h"
#include "road/RunningSystem.h"
#include "support/SlowDisk.h"

// Changes the mixer, then restarts the engine or loads what was saved, and checks that the values
// come back. fader() and setFader() open a new connection for each call, so they work before and
// after a restart. The states have different fader levels, which tell where a value comes from.
// The last test holds the disk back to part the moment of a save from its end.
class SessionRoadTest : public RunningSystem
{
protected:
    std::string fader() { return MixerClient (engine.getPort()).get (input + "/FaderLevel"); }

    void setFader (const std::string& value)
    {
        EXPECT_EQ (value, MixerClient (engine.getPort()).set (input + "/FaderLevel", value));
    }
};

TEST_F (SessionRoadTest, NextRunHasWhatTheLastOneSaved)
{
    EXPECT_EQ (MixerClient (engine.getPort()).get ("/Dirty"), "false")
        << "the unit came, nobody changed anything";
    setFader ("-3.0");
    EXPECT_EQ ("{}",
               MixerClient (engine.getPort()).ask ("post /SaveSessionAs {\"name\": \"Take 1.ztkmix\"}"));

    setFader ("-9.0");
    std::string project;
    {
        PipeProgram program;
        ASSERT_TRUE (program.open());
        project = program.saveSession();
    }

    // No request saves this one: -3 is in the file and -9 in the project, so -21 after the restart
    // is what the engine kept by itself.
    setFader ("-21.0");
    ASSERT_TRUE (engine.stop());
    ASSERT_TRUE (engine.start());
    EXPECT_EQ ("-21.0", fader());

    MixerClient client (engine.getPort());
    EXPECT_EQ ("\"Take 1\"", client.set ("/Session", "\"Take 1\""));
    EXPECT_EQ ("-3.0", fader());
    EXPECT_TRUE (
        cardMixes (0, std::pow (10, -3 / 20.) * std::sqrt (.5), std::pow (10, -3 / 20.) * std::sqrt (.5)));

    EXPECT_NE ("\"Take 2\"", client.set ("/Session", "\"Take 2\"")); // there is none
    EXPECT_EQ ("-3.0", fader());

    PipeProgram program;
    ASSERT_TRUE (program.open());
    EXPECT_TRUE (program.loadSession (project));
    EXPECT_EQ ("-9.0", fader());
}

TEST_F (SessionRoadTest, ARouteThatAClientChangedIsKept)
{
    const std::string name = "/inputroutes/3/Name";
    EXPECT_EQ ("\"Choir\"", MixerClient (engine.getPort()).set (name, "\"Choir\""));
    ASSERT_TRUE (engine.stop());
    ASSERT_TRUE (engine.start());
    EXPECT_EQ ("\"Choir\"", MixerClient (engine.getPort()).get (name));
}

TEST_F (SessionRoadTest, ASaveThatComesLateLeavesWhatHasChangedSinceUnsaved)
{
    ASSERT_TRUE (engine.stop());
    const SlowDisk disk (0);
    ASSERT_TRUE (engine.start());
    MixerClient client (engine.getPort()), other (engine.getPort());
    for (const bool isChangedSince : { false, true })
    {
        setFader (isChangedSince ? "-3.0" : "-9.0");
        disk.fallSilent();
        // Sent without waiting for the answer, which is read when the disk is back. The question
        // for /Dirty goes through the other client, so that it doesn't get between.
        client.send ("post /SaveSessionAs {\"name\": \"Song\"}");
        std::this_thread::sleep_for (std::chrono::milliseconds (200)); // until the mixer has it
        // Changed after the mixer has taken the save but before the disk has answered: the save is
        // of -3 and the mixer has -21, so it stays dirty.
        if (isChangedSince)
            setFader ("-21.0");
        disk.answerAgain();
        EXPECT_EQ ("{}", MixerClient::content (client.next()));
        EXPECT_EQ (other.get ("/Dirty"), isChangedSince ? "true" : "false");
    }
}
