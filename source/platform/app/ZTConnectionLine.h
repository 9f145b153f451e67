#pragma once

#include "platform/app/ZTConnection.h"

#include <condition_variable>
#include <optional>

/**
    The connections whose messages wait for the message thread, longest waiting first.

    The message loop only looks at windows and timers when no message is left, so after a while of work nobody posts
    for a moment. A thread of the line's own ends it; nobody else wakes up meanwhile.
*/
class ZTConnection::Line
{
public:
    /** Never deleted: connections may outlive everything else. */
    static Line& get();

    /** The toolkit runs, and connections begin. Nobody is called from its end on until this is said again. */
    void open();

    /** Any thread. Who has long work lets those with something new pass, for a moment each time. */
    void add (ZTConnection&, Turn);

private:
    struct End;

    Line() = default;

    void close();
    void callForTurn();
    void callAgainAt (double time);
    void callAgain();
    void takeTurn();
    static Turn nextTurnOf (ZTConnection&);
    std::optional<juce::WeakReference<ZTConnection>> takeFirst();
    void endTurn (double start);

    std::mutex lock;
    std::condition_variable alarm;
    std::deque<juce::WeakReference<ZTConnection>> waiting, starting, begun;
    bool isNew = false; ///< who is being served
    double newMs = 0;   ///< what those with something new have taken since somebody had a turn for long work
    bool wasBegun = false; ///< the long work that had the last turn
    bool isOpen = false, isTurnPosted = false, hasThread = false;
    double pauseEnd = 0, callTime = 0, busyMs = 0, lastEnd = 0;

    JUCE_DECLARE_NON_COPYABLE (Line)
};
