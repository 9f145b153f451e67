#include "platform/app/ZTConnectionLine.h"

namespace
{
/** How long connections may keep the message thread busy before it looks at everything else. What it finds there takes the
    time that it needs; the pause only has to be long enough for the look. */
constexpr int cTurnMs = 4;
constexpr double cPauseMs = 0.5;

double getNowExactly() { return juce::Time::getMillisecondCounterHiRes(); }
} // namespace

ZTConnection::Line& ZTConnection::Line::get()
{
    static auto* const line = new Line;
    return *line;
}

/** The toolkit deletes it before its message queue goes. */
struct ZTConnection::Line::End : private juce::DeletedAtShutdown
{
    ~End() override { get().close(); }
};

void ZTConnection::Line::open()
{
    const std::lock_guard<std::mutex> guard (lock);
    if (! std::exchange (isOpen, true))
        new End;
    callForTurn();
}

/** A turn that is posted already goes with the queue. */
void ZTConnection::Line::close()
{
    const std::lock_guard<std::mutex> guard (lock);
    isOpen = isTurnPosted = false;
}

void ZTConnection::Line::add (ZTConnection& connection, Turn turn)
{
    const std::lock_guard<std::mutex> guard (lock);
    if (turn == Turn::goOn)
        begun.emplace_front (&connection);
    else
        (turn == Turn::message ? waiting : turn == Turn::start ? starting : begun).emplace_back (&connection);
    callForTurn();
}

/** With the lock held. */
void ZTConnection::Line::callForTurn()
{
    if (! isOpen || isTurnPosted || (waiting.empty() && starting.empty() && begun.empty()))
        return;
    const auto now = getNowExactly();
    isTurnPosted = now >= pauseEnd && juce::MessageManager::callAsync ([this] { takeTurn(); });
    if (! isTurnPosted)
        callAgainAt (juce::jmax (pauseEnd, now + cPauseMs));
}

void ZTConnection::Line::callAgainAt (double time)
{
    const bool isEarlier = callTime == 0 || time < callTime;
    if (! isEarlier)
        return;
    callTime = time;
    if (! std::exchange (hasThread, true))
        std::thread ([this] { callAgain(); }).detach();
    alarm.notify_one();
}

void ZTConnection::Line::callAgain()
{
    std::unique_lock<std::mutex> guard (lock);
    for (;;)
    {
        const auto left = callTime - getNowExactly();
        if (callTime == 0)
            alarm.wait (guard);
        else if (left > 0)
            alarm.wait_for (guard, std::chrono::duration<double, std::milli> (left));
        else
        {
            callTime = 0;
            callForTurn();
        }
    }
}

/** On the message thread. A handler may run a message loop of its own, so the next turn is called before. */
void ZTConnection::Line::takeTurn()
{
    const auto start = getNowExactly();
    {
        const std::lock_guard<std::mutex> guard (lock);
        isTurnPosted = false;
        if (start < pauseEnd)
            return callForTurn();
    }

    bool isFirst = true;
    while (auto next = takeFirst())
    {
        // It may have come into the line of the new ones before its handler left long work.
        if (const auto turn = isNew && *next != nullptr ? nextTurnOf (**next) : Turn::message;
            turn != Turn::message)
        {
            add (**next, turn);
            continue;
        }

        Event event;
        if (*next != nullptr && (*next)->takeNext (event))
        {
            if (std::exchange (isFirst, false))
            {
                const std::lock_guard<std::mutex> guard (lock);
                callForTurn();
            }
            const auto before = getNowExactly();
            (*next)->handle (event);
            if (*next != nullptr)
                (*next)->endWork();
            const auto taken = getNowExactly() - before;
            newMs += isNew ? taken : 0;
            if (! isNew && *next != nullptr)
                (*next)->mLongWork += taken;
        }
        if (getNowExactly() - start >= cTurnMs)
            break;
    }
    endTurn (start);
}

ZTConnection::Turn ZTConnection::Line::nextTurnOf (ZTConnection& connection)
{
    const std::lock_guard<std::mutex> guard (connection.mIncomingLock);
    return connection.mIncoming.empty() ? Turn::message : connection.mIncoming.front().turn;
}

std::optional<juce::WeakReference<ZTConnection>> ZTConnection::Line::takeFirst()
{
    const std::lock_guard<std::mutex> guard (lock);
    isNew = ! waiting.empty() && ((starting.empty() && begun.empty()) || newMs < cTurnMs);
    if (! isNew)
    {
        newMs = 0;
        wasBegun = ! begun.empty() && (starting.empty() || ! wasBegun);
    }
    auto& line = isNew ? waiting : wasBegun ? begun : starting;
    if (line.empty())
        return {};

    // Who has had the least goes on, or some who always want everything would keep a new console waiting.
    const auto hasHadLess = [] (const auto& a, const auto& b)
    { return a != nullptr && b != nullptr && a->mEarlierLongWork < b->mEarlierLongWork; };
    const auto next =
        ! isNew && wasBegun ? std::min_element (line.begin(), line.end(), hasHadLess) : line.begin();
    auto first = std::move (*next);
    line.erase (next);
    return first;
}

void ZTConnection::Line::endTurn (double start)
{
    const std::lock_guard<std::mutex> guard (lock);
    const auto end = getNowExactly();
    busyMs = (start - lastEnd > cPauseMs ? 0 : busyMs) + end - start;
    lastEnd = end;
    if (busyMs >= cTurnMs)
    {
        pauseEnd = end + cPauseMs;
        busyMs = 0;
    }
    callForTurn();
}
