#include "vocabulary/PipeConnection.h"

#include <cstring>

namespace
{
/** An object's identifier, a property's, and a value: the largest fixed payload. Answers are written in
    place. */
constexpr size_t cMinBufferBytes = 1032;

constexpr juce::uint32 cNone = 0xffffffff;
} // namespace

PipeConnection::PipeConnection (Callbacks callbacks) : ZTConnection (callbacks) {}

PipeConnection::~PipeConnection() { disconnect(); }

int PipeConnection::create (const juce::String& name, bool manyPeers)
{
    mState = created;
    mHasManyPeers = manyPeers;

    if (! createPipe (name, manyPeers))
        return kPipeFailedToCreate;

    mPipeName = name;
    return kPipeOK;
}

int PipeConnection::connect (const juce::String& name)
{
    mState = created;
    mHasHungUp = false;

    if (! connectToPipe (name))
        return kPipeFailedToConnect;

    mPipeName = name;
    return kPipeOK;
}

void PipeConnection::connectionMade()
{
    mState = connected;

    // every peer starts with a record of its own
    mReaderState = lookingForStart;
}

void PipeConnection::connectionLost()
{
    mState = created;
    mReaderState = lookingForStart;

    // nobody will answer any more
    mResponseEvent.signal();
}

//======================================================================================================================

int PipeConnection::send (PipeMessageType type, PipeMessageCode code, const void* data,
                          juce::uint32 payloadLength, juce::uint32 extraLength, DMixer::Status status,
                          juce::uint32 sequence)
{
    const juce::ScopedLock guard (mSendLock);
    const auto result = exchange (type, code, data, payloadLength, extraLength, status, sequence);

    if (result != kPipeOK && ! mHasHungUp)
        std::printf ("ERROR: PipeConnection::send() returnStatus = %s, type = %s, code = %s\n",
                     getPipeStatusStr (result), getPipeMessageTypeStr (type), getPipeMessageCodeStr (code));

    return result;
}

int PipeConnection::exchange (PipeMessageType type, PipeMessageCode code, const void* data,
                              juce::uint32 payloadLength, juce::uint32 extraLength, DMixer::Status status,
                              juce::uint32 sequence)
{
    if (mState != created && mState != connected)
        return kPipeNotOpen;

    const auto isCommand = type == kPipeCommand;
    const Header header{ type,          type == kPipeResponse ? sequence : mSequence++,
                         code,          status,
                         payloadLength, extraLength };

    juce::MemoryOutputStream record;
    record.writeByte ('[');
    record.write (&header, sizeof (header));
    record.write (data, static_cast<size_t> (payloadLength) + extraLength);
    record.writeByte (']');

    if (isCommand)
    {
        mResponseStatus = kPipeFailedToConnect;
        mResponseSequence = mResponseCode = cNone;
        mResponseEvent.reset();
        mState = awaitingResponse;
    }

    if (! sendMessage (record.getMemoryBlock()))
    {
        mState = sendFailed;
        return kPipeNotSent;
    }

    if (! isCommand)
        return kPipeOK;

    if (! mResponseEvent.wait (getPatienceMs (code)) || mResponseCode == cNone)
        return kPipeResponseTimeout;

    if (mResponseSequence != header.sequence)
        return kPipeSequenceMismatch;

    return mResponseCode == header.code ? mResponseStatus : static_cast<int> (kPipeCodeMismatch);
}

//======================================================================================================================

void PipeConnection::messageReceived (const juce::MemoryBlock& message)
{
    const auto* data = message.begin();
    const auto* end = message.end();

    // the next message may be somebody else's
    if (mHasManyPeers)
        mReaderState = lookingForStart;

    while (data < end)
    {
        if (mReaderState == readingHeader)
        {
            if (! takeHeader (data, end))
                return;
        }
        else if (mReaderState == readingBody)
        {
            takeBody (data, end);
        }
        else if (*data++ == '[')
        {
            mReaderState = readingHeader;
            mNumReceived = 0;
        }
    }
}

/** False when the record can't be taken; a peer that has the connection for itself then loses it. */
bool PipeConnection::takeHeader (const char*& data, const char* end)
{
    const auto count = juce::jmin (sizeof (mHeader) - mNumReceived, static_cast<size_t> (end - data));
    std::memcpy (reinterpret_cast<char*> (&mHeader) + mNumReceived, data, count);
    mNumReceived += count;
    data += count;

    if (mNumReceived < sizeof (mHeader))
        return true;

    const auto size = static_cast<juce::uint64> (mHeader.payloadLength) + mHeader.extraLength;

    if (size > cMaxRecordBytes)
    {
        if (! mHasManyPeers)
            endConnection();

        return false;
    }

    mReaderState = readingBody;
    mNumReceived = 0;
    mBuffer.setSize (juce::jmax (static_cast<size_t> (size) + 1, cMinBufferBytes));
    return true;
}

void PipeConnection::takeBody (const char*& data, const char* end)
{
    const auto size = static_cast<size_t> (mHeader.payloadLength) + mHeader.extraLength + 1;
    const auto count = juce::jmin (size - mNumReceived, static_cast<size_t> (end - data));
    std::memcpy (mBuffer.begin() + mNumReceived, data, count);
    mNumReceived += count;
    data += count;

    if (mNumReceived < size)
        return;

    mReaderState = lookingForStart;

    // a message carries one record at most
    data = end;

    if (mBuffer[size - 1] == ']')
        recordReceived();
}

void PipeConnection::recordReceived()
{
    if (mState != awaitingResponse || mHeader.type != kPipeResponse)
    {
        dispatchMessage();
        return;
    }

    mResponseSequence = mHeader.sequence;
    mResponseCode = mHeader.code;
    mResponseStatus = dispatchResponse();
    mState = connected;
    mResponseEvent.signal();
}
