/*
 * Checks that a listener deleted by another one's callback isn't called any more, even if its own
 * descriptor was ready in the same round of the loop.
 */
#include "platform/app/ZTFdListener.h"
#include "support/ToolkitLoop.h"

#include <gtest/gtest.h>
#include <unistd.h>

/** As when a message deletes what listens to the window system, which has something to say in the same moment. */
TEST (FdListener, IsNotCalledAfterItsEndInTheSameRound)
{
    int pipes[2][2];
    std::unique_ptr<ZTFdListener> listeners[2];
    int numCalls = 0;
    for (int i = 0; i < 2; ++i)
    {
        ASSERT_EQ (::pipe (pipes[i]), 0);
        ASSERT_EQ (::write (pipes[i][1], "x", 1), 1);
        listeners[i] = std::make_unique<ZTFdListener>();
        // Both pipes hold a byte before the loop runs, so both are ready at once. Whichever
        // callback comes first deletes the other listener.
        listeners[i]->start (pipes[i][0],
                             [&, i]
                             {
                                 char byte;
                                 EXPECT_EQ (::read (pipes[i][0], &byte, 1), 1);
                                 ++numCalls;
                                 listeners[1 - i].reset();
                             });
    }

    EXPECT_TRUE (runUntil ([&] { return numCalls != 0; }));
    // Gives a wrong second call time to arrive before the count is checked.
    runFor (20);
    EXPECT_EQ (numCalls, 1);

    for (auto& ends : pipes)
        for (const int end : ends)
            ::close (end);
}
