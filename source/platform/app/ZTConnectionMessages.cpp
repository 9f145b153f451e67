// What a peer has said, on its way to whoever answers it.

#include "platform/app/ZTConnection.h"
#include "platform/app/ZTConnectionLine.h"

#include <cmath>

namespace
{
/** What one connection may have waiting for the message thread before its peer has to wait too. */
constexpr size_t cMaxIncomingEvents = 1000, cMaxIncomingBytes = 1u << 20;
} // namespace

void ZTConnection::deliverDataInt (juce::MemoryBlock message) { post ({ {}, std::move (message) }); }

void ZTConnection::callAfterMessages (std::function<void()> function) { post ({ std::move (function), {} }); }

void ZTConnection::handle (Event& event)
{
    const ZTSenderNames::StReading reading (mNames);
    mPresentMessage = &event.message;
    mPresentTurn = event.turn;

    if (event.function != nullptr)
        event.function();
    else
        messageReceived (event.message);
}

/** What another thread works on counts until that is done. */
void ZTConnection::endWork()
{
    mPresentTurn = Turn::goOn;

    if (mUnreadBytes == 0)
        return;

    const std::lock_guard<std::mutex> guard (mIncomingLock);

    if (! mHolds.empty())
        return;

    mBytesInWork = 0;
    noteUnreadBytes();
    noteHeldBytes();
}

void ZTConnection::post (Event event)
{
    if (mCallbacks == Callbacks::onConnectionThread)
    {
        handle (event);
        return;
    }

    const std::lock_guard<std::mutex> guard (mIncomingLock);
    mIncomingBytes += event.message.getSize();
    noteUnreadBytes(); // who reads notes it, when the message is no partial one any more
    mIncoming.push_back (std::move (event));

    if (! std::exchange (mIsInLine, true))
        Line::get().add (*this, mIncoming.front().turn);
}

void ZTConnection::continueWith (std::function<void()> function)
{
    const auto turn = mPresentTurn == Turn::message ? Turn::start
                      : mPresentTurn == Turn::start ? Turn::rest
                                                    : Turn::goOn;
    if (turn == Turn::start)
        noteLongWorkBegins();

    const std::lock_guard<std::mutex> guard (mIncomingLock);
    mIncoming.push_front ({ std::move (function), {}, turn });

    if (! std::exchange (mIsInLine, true))
        Line::get().add (*this, turn);
}

/** What was a while ago counts less and less. */
void ZTConnection::noteLongWorkBegins()
{
    constexpr double whileMs = 30000;
    const auto now = static_cast<juce::int64> (juce::Time::getMillisecondCounterHiRes());
    mLongWork *= std::exp (static_cast<double> (mLongWorkBegan - now) / whileMs);
    mLongWorkBegan = now;
    mEarlierLongWork = mLongWork;
}

void ZTConnection::continueAfter (std::function<void()> work, std::function<void()> function,
                                  decltype (&ZTBackground::run) background)
{
    background (
        [names = mNames, work = std::move (work)]
        {
            const ZTSenderNames::StReading reading (names);
            work();
        },
        [self = juce::WeakReference<ZTConnection> (this), letGoOn = hold(), function = std::move (function)]
        {
            if (self != nullptr)
                self->continueWith (function);
            letGoOn();
        });
}

std::function<void()> ZTConnection::hold()
{
    const std::lock_guard<std::mutex> guard (mIncomingLock);
    const auto number = ++mLastHold;
    mHolds.insert (number);
    return [self = juce::WeakReference<ZTConnection> (this), number]
    {
        if (self == nullptr)
            return;
        const std::lock_guard<std::mutex> held (self->mIncomingLock);
        const bool isLast = self->mHolds.erase (number) != 0 && self->mHolds.empty();
        if (isLast && ! self->mIncoming.empty() && ! std::exchange (self->mIsInLine, true))
            Line::get().add (*self, self->mIncoming.front().turn);
    };
}

/** False while the peer has to wait for the message thread. */
bool ZTConnection::hasRoom()
{
    const std::lock_guard<std::mutex> guard (mIncomingLock);
    return isRoomLeft();
}

bool ZTConnection::isRoomLeft() const
{
    return mIncoming.size() < cMaxIncomingEvents && mIncomingBytes < cMaxIncomingBytes;
}

/** False when nothing is waiting. With more to say, the connection goes to the end of the line, or a peer with much
    would come first each time. */
bool ZTConnection::takeNext (Event& event)
{
    const std::lock_guard<std::mutex> guard (mIncomingLock);
    mIsInLine = mHolds.empty() && mIncoming.size() > 1;

    if (! mHolds.empty() || mIncoming.empty())
        return false;

    const auto hadRoom = isRoomLeft();
    event = std::move (mIncoming.front());
    mIncoming.pop_front();
    mIncomingBytes -= event.message.getSize();
    mBytesInWork = event.message.getSize();
    noteUnreadBytes();
    noteHeldBytes();

    if (! hadRoom && isRoomLeft())
        wakeThread();

    if (mIsInLine)
        Line::get().add (*this, mIncoming.front().turn);

    return true;
}
