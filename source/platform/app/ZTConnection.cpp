#include "platform/app/ZTConnection.h"

#include "platform/app/ZTNamedPipe.h"

#include <climits>
#include <map>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

namespace
{
/** What one connection may have waiting for the message thread before its peer has to wait too. */
constexpr size_t cMaxIncomingEvents = 1000, cMaxIncomingBytes = 1u << 20;

/** How long connections may keep the message thread busy before everything else gets a pause to run in. */
constexpr int cTurnMs = 4, cPauseMs = 2;

constexpr size_t cChunkBytes = 1u << 16;
constexpr size_t cHeaderBytes = 2 * sizeof (juce::uint32);

double getNowExactly() { return juce::Time::getMillisecondCounterHiRes(); }
juce::int64 getNow() { return static_cast<juce::int64> (getNowExactly()); }

/** The message loop only looks at windows and timers when no message is left, so under load nobody posts for
    a while. */
class MessageThreadShare
{
public:
    static bool isPaused() { return getNowExactly() < sPauseEnd; }

    /** Called on the message thread after a turn. */
    static void addTurn (double start)
    {
        static double busyMs = 0, lastEnd = 0;
        const auto end = getNowExactly();

        busyMs = (start - lastEnd > cPauseMs ? 0 : busyMs) + end - start;
        lastEnd = end;

        if (busyMs >= cTurnMs)
        {
            sPauseEnd = end + cPauseMs;
            busyMs = 0;
        }
    }

private:
    static inline std::atomic<double> sPauseEnd{ 0 };
};

/** The connections that asked for the message thread and still wait, in order. That thread's own. */
std::deque<juce::WeakReference<ZTConnection>> sWaitingLine;

int sooner (int pollTime, juce::int64 remaining)
{
    const auto limited = static_cast<int> (juce::jlimit<juce::int64> (0, 60000, remaining));
    return pollTime < 0 ? limited : juce::jmin (pollTime, limited);
}
} // namespace

ZTConnection::ZTConnection (Callbacks callbacks, juce::uint32 magicNumber)
    : mCallbacks (callbacks), mMagicNumber (magicNumber),
      mWakeHandle (::eventfd (0, EFD_CLOEXEC | EFD_NONBLOCK))
{
    const juce::WeakReference<ZTConnection> madeBeforeOtherThreadsNeedIt (this);
}

ZTConnection::~ZTConnection()
{
    // the thread calls virtual functions that are gone by now
    jassert (! mThread.joinable());
    disconnect();
    ::close (mWakeHandle);
}

bool ZTConnection::connectToSocket (const juce::String& hostName, int port, int timeOutMs)
{
    disconnect();
    mHasManyPeers = false;
    return start (ZTSocketStream::connect (hostName, port, timeOutMs));
}

bool ZTConnection::connectToPipe (const juce::String& pipeName)
{
    disconnect();
    mHasManyPeers = false;
    return start (ZTNamedPipe::connect (pipeName));
}

bool ZTConnection::createPipe (const juce::String& pipeName, bool manyPeers)
{
    disconnect();
    mHasManyPeers = manyPeers;
    return start (ZTNamedPipe::create (pipeName, manyPeers));
}

bool ZTConnection::start (std::unique_ptr<ZTConnectionStream> stream)
{
    disconnect();

    if (stream == nullptr || mWakeHandle < 0)
        return false;

    {
        const std::lock_guard<std::recursive_mutex> guard (mWriteLock);
        mStream = std::move (stream);
    }

    mMustEnd = mIsSilent = mWriteFailed = false;
    mReadDeadline = mNextRead = 0;
    forgetPartialMessage();
    mConnected = true;

    post ({ [this] { connectionMade(); }, {} });

    const std::lock_guard<std::recursive_mutex> guard (mWriteLock);
    mThread = std::thread ([this] { run(); });
    return true;
}

void ZTConnection::disconnect()
{
    mIsSilent = true;
    endConnection();

    if (mThread.get_id() == std::this_thread::get_id())
        return;

    if (mThread.joinable())
        mThread.join();

    {
        const std::lock_guard<std::recursive_mutex> guard (mWriteLock);
        mStream.reset();
        mOutgoing.clear();
        noteQueuedBytes (mFirstOffset = 0);
    }

    const std::lock_guard<std::mutex> guard (mIncomingLock);
    mIncoming.clear();
    mIncomingBytes = 0;
}

bool ZTConnection::hasPeer() const
{
    const std::lock_guard<std::recursive_mutex> guard (mWriteLock);
    return mStream != nullptr && mStream->hasPeer();
}

juce::String ZTConnection::getConnectedHostName() const
{
    const std::lock_guard<std::recursive_mutex> guard (mWriteLock);
    return mStream != nullptr ? mStream->getPeerName() : juce::String();
}

juce::uint16 ZTConnection::swap (juce::uint16 value) const
{
    return mBigEndian ? juce::ByteOrder::swapIfLittleEndian (value)
                      : juce::ByteOrder::swapIfBigEndian (value);
}

juce::uint32 ZTConnection::swap (juce::uint32 value) const
{
    return mBigEndian ? juce::ByteOrder::swapIfLittleEndian (value)
                      : juce::ByteOrder::swapIfBigEndian (value);
}

juce::uint64 ZTConnection::swap (juce::uint64 value) const
{
    return mBigEndian ? juce::ByteOrder::swapIfLittleEndian (value)
                      : juce::ByteOrder::swapIfBigEndian (value);
}

//==================================================================================================================

bool ZTConnection::sendMessage (const juce::MemoryBlock& message)
{
    const juce::uint32 header[] = { swap (mMagicNumber),
                                    swap (static_cast<juce::uint32> (message.getSize())) };

    juce::MemoryBlock framed (cHeaderBytes + message.getSize());
    framed.copyFrom (header, 0, cHeaderBytes);
    framed.copyFrom (message.getData(), cHeaderBytes, message.getSize());
    return writeBytes (framed.getData(), framed.getSize());
}

bool ZTConnection::writeBytes (const void* data, size_t numBytes)
{
    const std::lock_guard<std::recursive_mutex> guard (mWriteLock);

    if (! mConnected)
        return false;

    auto* bytes = static_cast<const char*> (data);

    while (mOutgoing.empty() && numBytes > 0)
    {
        const auto written = mStream->write (bytes, numBytes);

        if (written > 0)
        {
            bytes += written;
            numBytes -= static_cast<size_t> (written);
        }
        else if (errno == EAGAIN)
        {
            break;
        }
        else if (errno != EINTR)
        {
            mWriteFailed = true;
            mConnected = false;
            wakeThread();
            return false;
        }
    }

    if (numBytes == 0)
        return true;

    if (mOutgoingBytes + numBytes > cMaxQueuedBytes)
    {
        endConnection();
        return false;
    }

    if (mOutgoing.empty())
    {
        mLastProgress = getNow();
        wakeThread();
    }

    // a queue of many short messages would take more memory than their bytes
    if (mOutgoing.empty() || mOutgoing.back().size() >= cChunkBytes)
        mOutgoing.emplace_back();

    mOutgoing.back().insert (mOutgoing.back().end(), bytes, bytes + numBytes);
    noteQueuedBytes (mOutgoingBytes + numBytes);
    return true;
}

/** Ends the connection that has left most lying when all together hold too much. */
void ZTConnection::noteQueuedBytes (size_t numBytes)
{
    static std::mutex lock;
    static std::map<ZTConnection*, size_t> queues;
    static size_t total = 0;

    const std::lock_guard<std::mutex> guard (lock);
    total = total - mOutgoingBytes + numBytes;
    mOutgoingBytes = numBytes;

    if (numBytes == 0)
        queues.erase (this);
    else
        queues[this] = numBytes;

    if (total <= cMaxQueuedBytesOfAll)
        return;

    const auto bySize = [] (const auto& a, const auto& b)
    {
        // one that has been ended already only waits for its owner
        return std::make_pair (a.first->isConnected(), a.second)
               < std::make_pair (b.first->isConnected(), b.second);
    };
    std::max_element (queues.begin(), queues.end(), bySize)->first->endConnection();
}

void ZTConnection::endConnection()
{
    mConnected = false;
    mMustEnd = true;
    wakeThread();
}

void ZTConnection::wakeThread() const
{
    const juce::uint64 one = 1;
    juce::ignoreUnused (::write (mWakeHandle, &one, sizeof (one)));
}

void ZTConnection::takeWakeCall() const
{
    juce::uint64 count = 0;
    juce::ignoreUnused (::read (mWakeHandle, &count, sizeof (count)));
}

//==================================================================================================================

void ZTConnection::run()
{
    {
        // once a loss is reported the owner may delete the connection, and start() still uses it
        const std::lock_guard<std::recursive_mutex> started (mWriteLock);
    }

    while (! mMustEnd && poll())
    {
    }

    answerLastMessages();

    {
        const std::lock_guard<std::recursive_mutex> guard (mWriteLock);
        mConnected = false;
        mStream.reset();
    }

    if (! mIsSilent)
        post ({ [this] { connectionLost(); }, {} });

    while (! mIsSilent && requestOverdueDelivery())
    {
        pollfd wake{ mWakeHandle, POLLIN, 0 };
        ::poll (&wake, 1, cPauseMs);
        takeWakeCall();
    }
}

/** A peer that has sent all it will may still listen, as one does that pipes its requests in. */
void ZTConnection::answerLastMessages()
{
    const auto end = getNow() + cMaxStallMs;
    const auto mayAnswer = [this, end] { return ! mMustEnd && mConnected && getNow() < end; };
    const auto areAnswersLeft = [this]
    {
        const std::lock_guard<std::recursive_mutex> guard (mWriteLock);
        return ! mAllHandled || ! mOutgoing.empty();
    };

    mAllHandled = mCallbacks == Callbacks::onConnectionThread;

    if (! mAllHandled && mayAnswer())
        post ({ [this]
                {
                    mAllHandled = true;
                    wakeThread();
                },
                {} });

    while (mayAnswer() && areAnswersLeft())
    {
        requestOverdueDelivery();
        pollfd wake{ mWakeHandle, POLLIN, 0 };
        ::poll (&wake, 1, cPauseMs);
        takeWakeCall();

        if (! writeQueued (getNow()))
            return;
    }
}

/** Waits for the next thing to do and does it; false when the connection is over. */
bool ZTConnection::poll()
{
    const auto now = getNow();
    int pollTime = -1;
    bool canRead = now >= mNextRead;

    if (! canRead)
        pollTime = sooner (pollTime, mNextRead - now);

    if (mReadDeadline != 0)
        pollTime = sooner (pollTime, mReadDeadline - now);

    if (! hasRoom())
        canRead = false;

    if (requestOverdueDelivery())
        pollTime = sooner (pollTime, cPauseMs);

    pollfd handles[] = { { mWakeHandle, POLLIN, 0 }, { -1, POLLIN, 0 }, { -1, POLLOUT, 0 } };
    bool writeFailed = false;

    {
        const std::lock_guard<std::recursive_mutex> guard (mWriteLock);
        writeFailed = mWriteFailed;

        if (canRead)
            handles[1].fd = mStream->getReadHandle();

        if (! mOutgoing.empty() && ! writeFailed)
        {
            handles[2].fd = mStream->getWriteHandle();
            pollTime = sooner (pollTime, mLastProgress + cMaxStallMs - now);
        }
    }

    // what the peer sent before it stopped listening still counts
    if (writeFailed && canRead)
        pollTime = 0;

    if (::poll (handles, 3, pollTime) < 0 && errno != EINTR)
        return false;

    if (handles[0].revents != 0)
        takeWakeCall();

    const auto later = getNow();

    if (mReadDeadline != 0 && later >= mReadDeadline)
        return false;

    if (! writeFailed && ! writeQueued (later))
        return false;

    if (handles[1].revents != 0)
        return read (later) || takeNextPeer();

    return ! (writeFailed && canRead) || takeNextPeer();
}

bool ZTConnection::read (juce::int64 now)
{
    const auto waitTime = getWaitTime();

    do
    {
        if (! readNextMessageInt())
            return false;
    } while (waitTime > 1 && ! mNothingToRead && ! mMustEnd && hasRoom());

    // an idle peer's data may gather for a while
    if (waitTime > 1)
        mNextRead = now + waitTime;

    return true;
}

bool ZTConnection::writeQueued (juce::int64 now)
{
    const std::lock_guard<std::recursive_mutex> guard (mWriteLock);

    while (! mOutgoing.empty())
    {
        const auto& first = mOutgoing.front();
        const auto written = mStream->write (first.data() + mFirstOffset, first.size() - mFirstOffset);

        if (written < 0)
        {
            if (errno == EINTR)
                continue;

            if (errno == EAGAIN)
                return now - mLastProgress < cMaxStallMs;

            mWriteFailed = true;
            mConnected = false;
            return true;
        }

        mLastProgress = now;
        mFirstOffset += static_cast<size_t> (written);
        noteQueuedBytes (mOutgoingBytes - static_cast<size_t> (written));

        if (mFirstOffset == first.size())
        {
            mOutgoing.pop_front();
            mFirstOffset = 0;
        }
    }

    return true;
}

bool ZTConnection::takeNextPeer()
{
    {
        const std::lock_guard<std::recursive_mutex> guard (mWriteLock);

        if (mMustEnd || ! mStream->waitForNextPeer())
            return false;

        mOutgoing.clear();
        noteQueuedBytes (mFirstOffset = 0);
        mWriteFailed = false;
        mConnected = true;
    }

    forgetPartialMessage();
    post ({ [this] { connectionLost(); }, {} });
    return true;
}

int ZTConnection::readAvailable (void* destination, int maxBytes)
{
    const auto numRead = mStream->read (destination, static_cast<size_t> (maxBytes));
    mNothingToRead = numRead < 0 && (errno == EAGAIN || errno == EINTR);

    if (numRead > 0)
        return static_cast<int> (numRead);

    return mNothingToRead ? 0 : -1;
}

void ZTConnection::setReadDeadline (int milliseconds)
{
    mReadDeadline = milliseconds > 0 ? getNow() + milliseconds : 0;
}

/** On a shared pipe, a length that its sender did not keep would swallow what the others say. */
bool ZTConnection::isSkipped (size_t messageBytes, size_t bytesThere, bool hasReadAll) const
{
    return mHasManyPeers
           && (messageBytes > PIPE_BUF - cHeaderBytes || (bytesThere < messageBytes && hasReadAll));
}

bool ZTConnection::readNextMessageInt()
{
    char buffer[16384];
    const auto numRead = readAvailable (buffer, sizeof (buffer));

    if (numRead <= 0)
        return numRead == 0;

    mPartial.insert (mPartial.end(), buffer, buffer + numRead);
    size_t position = 0;

    while (mPartial.size() - position >= cHeaderBytes)
    {
        juce::uint32 header[2];
        memcpy (header, mPartial.data() + position, cHeaderBytes);

        const size_t size = swap (header[1]);

        if (swap (header[0]) != mMagicNumber
            || isSkipped (size, mPartial.size() - position - cHeaderBytes, numRead < int{ sizeof (buffer) }))
        {
            position += mHasManyPeers ? 1 : cHeaderBytes;
            continue;
        }

        if (size > cMaxMessageBytes)
            return false;

        if (mPartial.size() - position - cHeaderBytes < size)
            break;

        if (size > 0)
            deliverDataInt ({ mPartial.data() + position + cHeaderBytes, size });

        position += cHeaderBytes + size;
    }

    mPartial.erase (mPartial.begin(), mPartial.begin() + static_cast<std::ptrdiff_t> (position));
    return true;
}

//==================================================================================================================

void ZTConnection::deliverDataInt (const juce::MemoryBlock& message) { post ({ {}, message }); }

void ZTConnection::callAfterMessages (std::function<void()> function) { post ({ std::move (function), {} }); }

void ZTConnection::handle (const Event& event)
{
    if (event.function != nullptr)
        event.function();
    else
        messageReceived (event.message);
}

void ZTConnection::post (Event event)
{
    if (mCallbacks == Callbacks::onConnectionThread)
    {
        handle (event);
        return;
    }

    const std::lock_guard<std::mutex> guard (mIncomingLock);
    const auto isFirst = mIncoming.empty();
    mIncomingBytes += event.message.getSize();
    mIncoming.push_back (std::move (event));

    // otherwise one is on its way, or the connection's thread asks for it before long
    if (isFirst)
        requestDelivery();
}

/** False while the peer has to wait for the message thread. */
bool ZTConnection::hasRoom()
{
    const std::lock_guard<std::mutex> guard (mIncomingLock);
    return mIncoming.size() < cMaxIncomingEvents && mIncomingBytes < cMaxIncomingBytes;
}

void ZTConnection::requestDelivery()
{
    if (mDeliveryRequested || MessageThreadShare::isPaused())
        return;

    mDeliveryRequested = juce::MessageManager::callAsync (
        [self = juce::WeakReference<ZTConnection> (this)]
        {
            if (self != nullptr)
                self->deliverWaiting();
        });
}

/** Messages are left over when a turn was used up, or when a handler runs a message loop of its own. False
    when there are none. */
bool ZTConnection::requestOverdueDelivery()
{
    const std::lock_guard<std::mutex> guard (mIncomingLock);

    if (mIncoming.empty())
        return false;

    requestDelivery();
    return true;
}

/** Serves whoever has waited longest, or a peer with much to say would come first each time. */
void ZTConnection::deliverWaiting()
{
    {
        const std::lock_guard<std::mutex> guard (mIncomingLock);
        mDeliveryRequested = false;
    }

    if (! std::exchange (mIsInLine, true))
        sWaitingLine.emplace_back (this);

    // asked for while the last turn was still running
    if (MessageThreadShare::isPaused())
        return;

    const auto start = getNowExactly();
    const auto isTimeLeft = [start] { return getNowExactly() - start < cTurnMs; };

    do
    {
        const auto next = sWaitingLine.front();
        sWaitingLine.pop_front();

        if (next != nullptr)
            next->mIsInLine = false;

        while (next != nullptr && next->deliverNext() && isTimeLeft())
        {
        }
    } while (! sWaitingLine.empty() && isTimeLeft());

    MessageThreadShare::addTurn (start);
}

/** False when nothing is waiting. */
bool ZTConnection::deliverNext()
{
    Event event;

    {
        const std::lock_guard<std::mutex> guard (mIncomingLock);

        if (mIncoming.empty())
            return false;

        event = std::move (mIncoming.front());
        mIncoming.pop_front();
        mIncomingBytes -= event.message.getSize();
    }

    handle (event);
    return true;
}
