/*
 * Checks that connections over named pipes survive the end and return of the toolkit, and that a
 * peer's death is noticed. Counter counts messages and notes the loss. The talker gets its
 * callbacks on the connection's thread, so its side needs no message loop while the toolkit is
 * down.
 */
#include "platform/app/ZTConnection.h"
#include "support/ToolkitLoop.h"

#include <gtest/gtest.h>

namespace
{
struct Counter : ZTConnection
{
    using ZTConnection::ZTConnection;
    // Disconnects while the overrides and the counters still exist, since a callback may come from
    // another thread.
    ~Counter() override { disconnect(); }

    void connectionMade() override {}
    void connectionLost() override { isLost = true; }
    void messageReceived (const juce::MemoryBlock&) override { ++received; }

    std::atomic<int> received{ 0 };
    std::atomic<bool> isLost{ false };
};
} // namespace

/** As with a plug-in whose host takes it out and puts it in again. */
TEST (Connection, PeersMayTalkWhileTheToolkitEndsAndBeHeardWhenItIsBack)
{
    const juce::MemoryBlock message ("level", 5);
    for (int round = 0; round < 3; ++round)
    {
        Counter listener, talker (ZTConnection::Callbacks::onConnectionThread);
        const auto pipe = "ConnectionTest" + juce::String (round);
        ASSERT_TRUE (listener.createPipe (pipe) && talker.connectToPipe (pipe));
        talker.sendMessage (message);
        EXPECT_TRUE (runUntil ([&] { return listener.received == 1; })) << round;

        std::atomic<bool> isBack{ false };
        std::thread talking (
            [&]
            {
                while (! isBack && talker.sendMessage (message))
                    std::this_thread::yield();
            });
        // Gives the thread time to be in the middle of sending when the toolkit ends.
        std::this_thread::sleep_for (std::chrono::milliseconds (20));
        juce::shutdownJuce_GUI();
        juce::initialiseJuce_GUI();
        // Ends the sending loop; without it the join would wait for as long as sending succeeds.
        isBack = true;
        talking.join();
    }
}

/** As with a mixer that ends while a program greets it. */
TEST (Connection, WhoDiesBeforeHisFirstWordHasGone)
{
    auto listener = std::make_unique<Counter>();
    Counter talker (ZTConnection::Callbacks::onConnectionThread);
    ASSERT_TRUE (listener->createPipe ("ConnectionTest") && talker.connectToPipe ("ConnectionTest"));
    talker.sendMessage ({ "level", 5 });
    EXPECT_TRUE (runUntil ([&] { return listener->received == 1; }));
    EXPECT_FALSE (talker.isLost);
    // Destroying the listener closes its end of the pipe, and the talker must hear of that.
    listener.reset();
    EXPECT_TRUE (runUntil ([&] { return talker.isLost.load(); }));
}
