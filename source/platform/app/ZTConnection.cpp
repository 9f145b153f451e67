#include "platform/app/ZTConnection.h"

#include "platform/app/ZTConnectionLine.h"
#include "platform/app/ZTEndedThreads.h"
#include "platform/app/ZTNamedPipe.h"

#include <climits>
#include <map>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

namespace
{
constexpr size_t cChunkBytes = 1u << 16;
constexpr size_t cHeaderBytes = 2 * sizeof (juce::uint32);

juce::int64 getNow() { return static_cast<juce::int64> (juce::Time::getMillisecondCounterHiRes()); }

int sooner (int pollTime, juce::int64 remaining)
{
    const auto limited = static_cast<int> (juce::jlimit<juce::int64> (0, 60000, remaining));
    return pollTime < 0 ? limited : juce::jmin (pollTime, limited);
}
} // namespace

void ZTConnection::eraseStart (std::vector<char>& bytes, size_t numBytes)
{
    bytes.erase (bytes.begin(), bytes.begin() + static_cast<std::ptrdiff_t> (numBytes));
    if (bytes.size() < cChunkBytes && bytes.capacity() > 2 * cChunkBytes)
        bytes.shrink_to_fit();
}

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

    mHostNumber = stream->getPeerName().hash();
    {
        const std::lock_guard<std::recursive_mutex> guard (mWriteLock);
        mStream = std::move (stream);
    }

    mMustEnd = mMustForget = mIsSilent = mWriteFailed = mHasSaidAll = false;
    mReadDeadline = mNextRead = 0;
    forgetPartialMessage();
    mConnected = true;

    if (mCallbacks == Callbacks::onMessageThread)
        Line::get().open();
    post ({ [this] { connectionMade(); }, {} });

    const std::lock_guard<std::recursive_mutex> guard (mWriteLock);
    try
    {
        mThread = std::thread (
            [this]
            {
                run();
                ZTEndedThreads::get().add();
            });
        return true;
    }
    catch (const std::system_error&) // the system has no room for another one
    {
        mConnected = false;
        mStream.reset();
        post ({ [this] { connectionLost(); }, {} });
        return false;
    }
}

void ZTConnection::disconnect()
{
    mIsSilent = true;
    endConnection();

    if (mThread.get_id() == std::this_thread::get_id())
        return;

    if (mThread.joinable())
        ZTEndedThreads::get().take (std::move (mThread));

    {
        const std::lock_guard<std::recursive_mutex> guard (mWriteLock);
        mStream.reset();
        mOutgoing.clear();
        noteQueuedBytes (mFirstOffset = 0);
    }

    {
        const std::lock_guard<std::mutex> guard (mIncomingLock);
        mIncoming.clear();
        mIncomingBytes = mBytesInWork = 0;
        noteUnreadBytes();
        mHolds.clear();
    }
    notePartialBytes (0);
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

bool ZTConnection::isPeerOfThisUser() const
{
    const std::lock_guard<std::recursive_mutex> guard (mWriteLock);
    return mStream != nullptr && mStream->isPeerOfThisUser();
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

//======================================================================================================================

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

    while (mGathering == 0 && mOutgoing.empty() && numBytes > 0)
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

        if (mGathering == 0)
            wakeThread();
    }

    // a queue of many short messages would take more memory than their bytes
    if (mOutgoing.empty() || mOutgoing.back().size() >= cChunkBytes)
        mOutgoing.emplace_back();

    mOutgoing.back().insert (mOutgoing.back().end(), bytes, bytes + numBytes);
    noteQueuedBytes (mOutgoingBytes + numBytes);
    return true;
}

ZTConnection::StTogether::StTogether (ZTConnection& c) : connection (c), guard (c.mWriteLock)
{
    ++connection.mGathering;
}

ZTConnection::StTogether::~StTogether()
{
    if (--connection.mGathering != 0)
        return;

    if (! connection.mOutgoing.empty() && connection.mStream != nullptr)
        connection.writeQueued (getNow());

    // for what the peer did not take at once, and for a failure
    if (! connection.mOutgoing.empty())
        connection.wakeThread();
}

/** What all connections keep for their peers, of one kind. */
class ZTConnection::Memory
{
public:
    Memory (size_t most, void (ZTConnection::*end)()) : mMost (most), mEnd (end) {}

    /** Has the connection tell how much it holds now. The one that holds most ends when all together hold too much. */
    template <typename Measure>
    void note (ZTConnection& connection, Measure&& measure)
    {
        const std::lock_guard<std::mutex> guard (mLock);
        const size_t numBytes = measure();
        auto& held = mHeld[&connection];
        mTotal = mTotal - held + numBytes;
        held = numBytes;

        if (numBytes == 0)
            mHeld.erase (&connection);

        if (mTotal > mMost)
            endLargest();
    }

private:
    void endLargest()
    {
        size_t total = 0;
        std::pair<size_t, ZTConnection*> largest;

        for (const auto& [connection, numBytes] : mHeld)
            if (! connection->mMustEnd) // else it only waits for its owner
            {
                total += numBytes;
                largest = std::max (largest, { numBytes, connection });
            }

        if (total > mMost)
            (largest.second->*mEnd)();
    }

    const size_t mMost;
    void (ZTConnection::*const mEnd)();
    std::mutex mLock;
    std::map<ZTConnection*, size_t> mHeld;
    size_t mTotal = 0;
};

void ZTConnection::noteQueuedBytes (size_t numBytes)
{
    static auto* const queues = // connections may outlive everything else
        new Memory (cMaxQueuedBytesOfAll, &ZTConnection::endConnection);
    queues->note (*this, [=] { return mOutgoingBytes = numBytes; });
}

void ZTConnection::notePartialBytes (size_t numBytes)
{
    mPartialBytes = numBytes;
    noteHeldBytes();
}

void ZTConnection::noteHeldBytes()
{
    static auto* const messages = new Memory (cMaxPartialBytesOfAll, &ZTConnection::forgetMessages);
    const auto getHeld = [this] { return mPartialBytes + mUnreadBytes; };

    if (getHeld() != mNotedBytes)
        messages->note (*this, [&] { return mNotedBytes = getHeld(); });
}

/** With mIncomingLock held. In large steps, since a fader's sets are small and many. */
void ZTConnection::noteUnreadBytes()
{
    constexpr size_t cStep = 1u << 16;
    mUnreadBytes = (mIncomingBytes + mBytesInWork) / cStep * cStep;
}

/** Whoever has left most lying is not even heard. */
void ZTConnection::forgetMessages()
{
    mMustForget = true;
    endConnection();
}

/** The memory goes back here: the message thread may have much to do. */
void ZTConnection::dropMessages()
{
    std::deque<Event> dropped, left;
    const std::lock_guard<std::mutex> guard (mIncomingLock);

    for (auto& event : mIncoming)
        (event.function == nullptr ? dropped : left).push_back (std::move (event));

    mIncoming = std::move (left);
    mIncomingBytes = 0;
    noteUnreadBytes();
    noteHeldBytes();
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

//======================================================================================================================

void ZTConnection::run()
{
    {
        // once a loss is reported the owner may delete the connection, and start() still uses it
        const std::lock_guard<std::recursive_mutex> started (mWriteLock);
    }

    while (! mMustEnd && poll())
    {
    }
    mHasSaidAll = true;

    {
        const auto turn = takeTurnIfLong();
        forgetPartialMessage();

        if (mMustForget)
            dropMessages();
    }

    answerLastMessages();

    {
        const std::lock_guard<std::recursive_mutex> guard (mWriteLock);
        mConnected = false;
        mStream.reset();
    }

    // what a peer leaves behind may be much, and others hang up at the same time
    if (! mIsSilent)
        post ({ [this] { connectionLost(); }, {}, Turn::start });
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
        pollfd handles[] = { { mWakeHandle, POLLIN, 0 }, { -1, POLLOUT, 0 } };

        {
            const std::lock_guard<std::recursive_mutex> guard (mWriteLock);

            if (! mOutgoing.empty())
                handles[1].fd = mStream->getWriteHandle();
        }

        ::poll (handles, 2, sooner (-1, end - getNow()));
        takeWakeCall();

        if (! writeQueued (getNow()))
            return;
    }
}

/** Long messages are read by one thread at a time. A hundred together would take the processors from everybody else, and hold
    up whoever needs memory. */
std::unique_lock<std::mutex> ZTConnection::takeTurnIfLong() const
{
    static auto* const turns = new std::mutex; // connections may outlive everything else
    const bool isLong = mCallbacks == Callbacks::onMessageThread && mPartialBytes > 2 * cChunkBytes;
    return isLong ? std::unique_lock<std::mutex> (*turns) : std::unique_lock<std::mutex>();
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
        else if (! writeFailed)
        {
            handles[2] = { mStream->getPeerHandle(), 0, 0 };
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

    if ((handles[2].revents & POLLERR) != 0)
    {
        const std::lock_guard<std::recursive_mutex> guard (mWriteLock);
        mWriteFailed = true;
        mConnected = false;
    }
    else if (! writeFailed && ! writeQueued (later))
    {
        return false;
    }

    if (handles[1].revents != 0)
        return read (later) || takeNextPeer();

    return ! (writeFailed && canRead) || takeNextPeer();
}

bool ZTConnection::read (juce::int64 now)
{
    const auto waitTime = getWaitTime();

    do
    {
        const auto turn = takeTurnIfLong();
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

    eraseStart (mPartial, position);
    notePartialBytes (mPartial.capacity());
    return true;
}
