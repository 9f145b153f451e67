#pragma once

#include "platform/app/ZTBackground.h"
#include "platform/app/ZTConnectionStream.h"
#include "platform/app/ZTSenderNames.h"

#include <atomic>
#include <deque>
#include <functional>
#include <mutex>
#include <set>
#include <thread>

/** One stream connection that carries whole messages, over a TCP socket or a pair of named pipes.

    A thread of its own reads and writes, so nobody ever waits for the peer: what the peer does not take at
    once is queued, and a peer that leaves too much lying, or stops reading, loses its connection. Messages
    arrive in order, on the message thread or on the connection's own. Nothing is called back after
    disconnect().

    The thread calls virtual functions, so the destructor of the most derived class calls disconnect() first.
*/
class ZTConnection
{
public:
    enum class Callbacks
    {
        onMessageThread,
        onConnectionThread
    };

    explicit ZTConnection (Callbacks callbacks = Callbacks::onMessageThread,
                           juce::uint32 magicNumber = 0xf2b49e2c);
    virtual ~ZTConnection();

    /** Each of these ends an earlier connection and returns false when the new one can't be had. */
    bool connectToSocket (const juce::String& hostName, int port, int timeOutMs);
    bool connectToPipe (const juce::String& pipeName);

    /** Makes a pipe that others can connect to. With many peers it takes one after the other, else the first
        only. */
    bool createPipe (const juce::String& pipeName, bool manyPeers = false);

    /** Starts the connection on a stream that is open already. False without one, or when this process has no
        descriptor left. */
    bool start (std::unique_ptr<ZTConnectionStream> stream);

    /** Ends the connection without a callback; what was queued in either direction is dropped. */
    void disconnect();

    bool isConnected() const { return mConnected; }

    /** Whether the peer has hung up, or will at least say nothing more: it may still wait for answers. */
    bool hasSaidAll() const { return mHasSaidAll; }

    /** False while a created pipe waits for somebody to open it. */
    bool hasPeer() const;

    /** The peer's host as it was asked for or accepted; empty when there is no connection. */
    juce::String getConnectedHostName() const;

    /** Whether a program of this user, on this machine, is at the other end just now. */
    bool isPeerOfThisUser() const;

    /** Says which peers come from the same host, without a lock. */
    size_t getHostNumber() const { return mHostNumber; }

    /** Sends one message, from any thread and without waiting. False when it can't be sent whole; the
        connection has then ended. */
    virtual bool sendMessage (const juce::MemoryBlock& message);

    virtual void connectionMade() = 0;
    virtual void connectionLost() = 0;
    virtual void messageReceived (const juce::MemoryBlock& message) = 0;

    /** For a handler with much to do: calls the function before this peer's next message, but others have their turn
        first. Message thread only. */
    void continueWith (std::function<void()> function);

    /** For a handler whose answer takes much time, or with ZTBackground::wait needs a disk: carries out the work on another
        thread, then calls the function before this peer's next message. The work is done even if the connection ends
        meanwhile. Message thread only. */
    void continueAfter (std::function<void()> work, std::function<void()> function,
                        decltype (&ZTBackground::run) background = ZTBackground::run);

    /** Keeps this peer's next message until the result is called. Message thread only. */
    std::function<void()> hold();

    /** Says that the peer came by itself, as it may do again and again. */
    void setStranger() { mNames->setStranger(); }

    /** While it exists, what is sent to the peer gathers, and leaves in one piece afterwards. */
    class StTogether
    {
    public:
        explicit StTogether (ZTConnection&);
        ~StTogether();

    private:
        ZTConnection& connection;
        const std::lock_guard<std::recursive_mutex> guard;
    };

    /** How long, in milliseconds, an idle connection may leave new data lying; up to 1 it looks at once. */
    virtual int getWaitTime() const { return 1; }

    /** One step of the connection's thread: reads what is there and delivers the messages that are complete.
        False ends the connection. */
    virtual bool readNextMessageInt();

    /** Selects big-endian words for the message header (and for those who use the swap functions). */
    void setBigEndian (bool shouldBeBigEndian) { mBigEndian = shouldBeBigEndian; }

    juce::uint16 swap (juce::uint16 value) const;
    juce::uint32 swap (juce::uint32 value) const;
    juce::uint64 swap (juce::uint64 value) const;

    /** The most that may wait for a peer, and for all peers of the program; beyond that, whoever has left most
        lying loses its connection. And how long a peer may take nothing of it. */
    static constexpr size_t cMaxQueuedBytes = 64u << 20, cMaxQueuedBytesOfAll = 256u << 20;

    /** The same for what all peers have sent: messages whose end is still to come, and those that nobody has read yet. */
    static constexpr size_t cMaxPartialBytesOfAll = 128u << 20;
    static constexpr int cMaxStallMs = 10000;

    /** The longest message in the toolkit's framing, its own header not counted. On a pipe that takes many peers
        it is what the system writes in one piece; whatever else comes there is skipped, since nobody can tell
        who ends where. */
    static constexpr size_t cMaxMessageBytes = (64u << 20) + 64;

protected:
    /** For readNextMessageInt(): the number of bytes read, 0 when there are none just now, -1 when there will
        be no more. */
    int readAvailable (void* destination, int maxBytes);

    /** Called before the first byte of a new peer is read: what the last one left half said counts no more. */
    virtual void forgetPartialMessage()
    {
        mPartial = {};
        notePartialBytes (0);
    }

    /** For readNextMessageInt(): how much it keeps of messages whose end is still to come. */
    void notePartialBytes (size_t numBytes);

    /** Hands a message upwards, after all earlier ones. */
    void deliverDataInt (juce::MemoryBlock message);

    /** For messageReceived(): the message itself, which saves a copy of a long one. */
    juce::MemoryBlock takePresentMessage() { return std::move (*mPresentMessage); }

    /** Takes bytes from the beginning. What a long message needed is given back: its sender may stay and say no more. */
    static void eraseStart (std::vector<char>& bytes, size_t numBytes);

    /** Calls a function on the message thread after all earlier messages, unless the connection has ended by
        then. */
    void callAfterMessages (std::function<void()> function);

    /** Writes or queues all of the bytes, or ends the connection and returns false. */
    bool writeBytes (const void* data, size_t numBytes);

    /** Ends the connection from any thread; the loss is reported. */
    void endConnection();

    /** Ends the connection unless this is called again within the time; 0 waits for ever. For the reading
        thread. */
    void setReadDeadline (int milliseconds);

    /** Held while bytes are written: take it to put several writes, or a change of framing, between two
        messages. */
    std::recursive_mutex& getWriteLock() const { return mWriteLock; }

private:
    class Line;
    class Memory;

    /** Which line an event waits in. Much work is done bit by bit: so what needs only one bit never waits for the rest of
        others', and nobody's half is kept for long. */
    enum class Turn : char
    {
        message,
        start, ///< of work that may be long
        rest,  ///< of such work, behind what others have begun before
        goOn   ///< with what has had its turn
    };

    struct Event
    {
        std::function<void()> function;
        juce::MemoryBlock message;
        Turn turn = Turn::message;
    };

    void noteQueuedBytes (size_t numBytes);
    void noteHeldBytes();
    void noteUnreadBytes();
    void forgetMessages();
    void dropMessages();

    void run();
    void answerLastMessages();
    bool poll();
    bool isSkipped (size_t messageBytes, size_t bytesThere, bool hasReadAll) const;
    bool read (juce::int64 now);
    std::unique_lock<std::mutex> takeTurnIfLong() const;
    bool writeQueued (juce::int64 now);
    bool takeNextPeer();
    void wakeThread() const;
    void takeWakeCall() const;

    void post (Event event);
    bool hasRoom();
    bool isRoomLeft() const;
    bool takeNext (Event& event);
    void handle (Event& event);
    void endWork();
    void noteLongWorkBegins();

    const Callbacks mCallbacks;
    const juce::uint32 mMagicNumber;
    std::atomic<bool> mBigEndian{ false };

    std::thread mThread;
    const int mWakeHandle;
    std::atomic<bool> mMustEnd{ false }, mMustForget{ false }, mIsSilent{ false }, mConnected{ false },
        mAllHandled{ false }, mHasSaidAll{ false };
    std::atomic<size_t> mHostNumber{ 0 };
    std::atomic<size_t> mPartialBytes{ 0 }, mUnreadBytes{ 0 }, mNotedBytes{ 0 };

    mutable std::recursive_mutex mWriteLock;
    std::unique_ptr<ZTConnectionStream> mStream;
    bool mHasManyPeers = false;
    std::deque<std::vector<char>> mOutgoing;
    std::atomic<size_t> mOutgoingBytes{ 0 };
    size_t mFirstOffset = 0;
    juce::int64 mLastProgress = 0;
    bool mWriteFailed = false;
    int mGathering = 0; ///< scopes of StTogether

    // the connection thread's own
    std::vector<char> mPartial;
    juce::int64 mReadDeadline = 0, mNextRead = 0;
    bool mNothingToRead = false;

    std::mutex mIncomingLock;
    std::deque<Event> mIncoming;
    size_t mIncomingBytes = 0, mBytesInWork = 0;
    juce::MemoryBlock* mPresentMessage = nullptr; ///< the handler's own
    Turn mPresentTurn = Turn::goOn;

    // what much work for this peer has taken lately, and had taken before the present one, in milliseconds
    double mLongWork = 0, mEarlierLongWork = 0;
    juce::int64 mLongWorkBegan = 0;
    bool mIsInLine = false;
    std::set<juce::uint32> mHolds; ///< by their numbers, each until what it waits for is done
    juce::uint32 mLastHold = 0;

    const std::shared_ptr<ZTSenderNames> mNames = std::make_shared<ZTSenderNames>();

    JUCE_DECLARE_WEAK_REFERENCEABLE (ZTConnection)
    JUCE_DECLARE_NON_COPYABLE (ZTConnection)
};
