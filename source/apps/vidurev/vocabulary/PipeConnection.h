#pragma once

#include "platform/app/ZTConnection.h"
#include "vocabulary/PipeRecord.h"

/** One end of a named pipe between local programs.

    Every message is a record: "[", six 32-bit fields, a payload with extra bytes behind it, and "]". A
    command waits for its response. The client's records arrive on the connection's own thread, so that its
    caller can wait; the server asks for the message thread.
*/
class PipeConnection : public ZTConnection
{
public:
    explicit PipeConnection (Callbacks callbacks = Callbacks::onConnectionThread);
    ~PipeConnection() override;

    /** Each returns a PipeStatus. With many peers the pipe stays open for the next one. */
    int create (const juce::String& name, bool manyPeers = false);
    int connect (const juce::String& name);

    /** Sends one record and returns a PipeStatus; a command also waits for its response, 10000 ms at most,
        and returns what dispatchResponse() made of it. The data holds the payload and the extra bytes; the
        sequence number is that of the command which a response answers. */
    virtual int send (PipeMessageType type, PipeMessageCode code, const void* data,
                      juce::uint32 payloadLength, juce::uint32 extraLength, DMixer::Status status,
                      juce::uint32 sequence);

    /** Ends the connection from any thread. A command that still waits fails at once, which is nothing to tell. */
    void hangUp()
    {
        mHasHungUp = true;
        endConnection();
    }

    const juce::String& getPipeName() const { return mPipeName; }

    void connectionMade() override;
    void connectionLost() override;
    void messageReceived (const juce::MemoryBlock& message) override;

    static constexpr int cResponseMs = 10000;

    /** The most bytes a record may carry behind its header. */
    static constexpr juce::uint64 cMaxRecordBytes = 64u << 20;

protected:
    struct Header
    {
        juce::uint32 type, sequence, code;
        juce::int32 status;
        juce::uint32 payloadLength, extraLength;
    };

    static_assert (sizeof (Header) == 24, "as on the wire, where it starts at an odd place");

    /** Takes a record that no sender waits for. */
    virtual void dispatchMessage() = 0;

    /** Takes a response before its sender is woken, and returns the sender's result. */
    virtual int dispatchResponse() = 0;

    /** How long this thread's commands wait for their responses. */
    virtual int getPatienceMs (PipeMessageCode) const { return cResponseMs; }

    /** Also when nobody waits for it any more; no other command can be sent then. */
    bool isAwaitingResponse() const { return mState == awaitingResponse; }

    const Header& getHeader() const { return mHeader; }

    /** Payload and extra bytes of the received record; at least as large as any fixed payload. */
    juce::MemoryBlock& getBuffer() { return mBuffer; }

private:
    enum State
    {
        closed = 0,
        created = 1,
        connected = 2,
        awaitingResponse = 3,
        sendFailed = 4
    };

    enum ReaderState
    {
        lookingForStart = 0,
        readingHeader = 1,
        readingBody = 2
    };

    int exchange (PipeMessageType type, PipeMessageCode code, const void* data, juce::uint32 payloadLength,
                  juce::uint32 extraLength, DMixer::Status status, juce::uint32 sequence);
    bool takeHeader (const char*& data, const char* end);
    void takeBody (const char*& data, const char* end);
    void recordReceived();

    juce::String mPipeName;
    std::atomic<juce::uint32> mSequence{ 0 };
    std::atomic<int> mState{ closed };
    bool mHasManyPeers = false;
    std::atomic<bool> mHasHungUp{ false };

    juce::CriticalSection mSendLock; ///< held from a request to its answer
    juce::WaitableEvent mResponseEvent;
    int mResponseStatus = 0;
    juce::uint32 mResponseSequence = 0, mResponseCode = 0;

    int mReaderState = lookingForStart;
    size_t mNumReceived = 0;
    Header mHeader{};
    juce::MemoryBlock mBuffer;
};
