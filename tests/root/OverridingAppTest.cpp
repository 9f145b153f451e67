/*
 * Talks to the mixer through sockets as two programs would, and checks that the one that claims it
 * first keeps it until its connection closes. Commands go in as text, and their effect is read
 * straight from the engine in the same process.
 */
#include "LocalServer.h"
#include "RunningEngine.h"

#include <gtest/gtest.h>

namespace
{
/** Another program with a connection to the engine. */
struct Program
{
    explicit Program (int port) { EXPECT_TRUE (socket.connect ("127.0.0.1", port)); }

    void Send (const std::string& text)
    {
        // The + 1 sends the terminating zero along; the wait gives the engine time to act before
        // the caller checks the result.
        socket.write (text.c_str(), (int) text.size() + 1);
        RunningEngine::RunFor (50);
    }

    juce::StreamingSocket socket;
};

float FaderLevel()
{
    return DMixer::GetRoot()->BaseFindMixer (0)->FindChild (kInput, 0)->GetFloat (kPropFaderLevel);
}
} // namespace

TEST (OverridingApp, TheMixerBelongsToOneConnectionUntilItCloses)
{
    RunningEngine engine;
    engine.Start();
    LocalServer server;
    auto recorder = std::make_unique<Program> (server.getBoundPort());
    Program other (server.getBoundPort());

    recorder->Send ("set /OverridingApp/value \"Recorder\"");
    recorder->Send ("set /devices/0/inputs/0/FaderLevel/value -40");
    ASSERT_FLOAT_EQ (FaderLevel(), -40.0f);

    // Nobody else can end it or take its place.
    other.Send ("set /OverridingApp/value \"\"");
    other.Send ("set /OverridingApp/value \"Intruder\"");
    EXPECT_EQ (engine.Root().GetString (kPropOverridingApp), "Recorder");
    EXPECT_FLOAT_EQ (FaderLevel(), -40.0f);

    // Closing the connection is enough to end the override, without any further command.
    recorder.reset();
    RunningEngine::RunFor (200);
    EXPECT_EQ (engine.Root().GetString (kPropOverridingApp), "");
    EXPECT_FLOAT_EQ (FaderLevel(), 0.0f) << "the user's session is back";
}
