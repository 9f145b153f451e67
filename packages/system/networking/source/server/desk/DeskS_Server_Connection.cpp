/*
 * Holds the conversation with one desk: messageReceived() puts a record into machine order, finds
 * its row in cHandlers, checks its size and calls the receive method, which usually answers
 * through swapAndSendMessage(). A desk fetches data with UploadRequest, UploadData and UploadEnd;
 * mUpload holds the data from the first step on. It leaves data with DownloadRequest, one or more
 * DataBlocks and DownloadEnd; finishDownload() checks the data and hands it to the server, and
 * mWasAccepted carries the outcome to the last reply.
 */
#include "server/desk/DeskS_Server_Connection.h"

#include "server/desk/DeskS_Message.h"
#include "server/desk/DeskS_Server.h"
#include "server/transport/Ntwk_Debug.h"
#include "server/transport/Ntwk_Utils.h"

using namespace DeskS_Message;

namespace
{
constexpr int cWatchTimer = 100, cWatchMs = 4000, cMaxTicks = 3;
constexpr size_t cMaxTraceBytes = 100;

juce::uint32 getChecksum (const juce::MemoryBlock& data)
{
    return Ntwk_Utils::checksum (data.getData(), static_cast<unsigned int> (data.getSize()));
}

void trace (const juce::String& text) { Ntwk_Debug::release_printf ("%s", text.toRawUTF8()); }
} // namespace

// Only records with a row here are handled; the rest are traced as unhandled. The name serves the
// error traces.
const DeskS_Server_Connection::Handler DeskS_Server_Connection::cHandlers[] = {
    { cHelloRequest, "HelloRequest", &DeskS_Server_Connection::receive_HelloRequest },
    { cStatusRequest, "StatusRequest", &DeskS_Server_Connection::receive_StatusRequest },
    { cUploadRequest, "UploadRequest", &DeskS_Server_Connection::receive_UploadRequest },
    { cUploadData, "UploadData", &DeskS_Server_Connection::receive_UploadData },
    { cUploadEnd, "UploadEnd", &DeskS_Server_Connection::receive_UploadEnd },
    { cGoodbye, "Goodbye", &DeskS_Server_Connection::receive_Goodbye },
    { cAbort, "Abort", &DeskS_Server_Connection::receive_Abort },
    { cDownloadRequest, "DownloadRequest", &DeskS_Server_Connection::receive_DownloadRequest },
    { cDownloadDataBlock, "DataBlock", &DeskS_Server_Connection::receive_DataBlock },
    { cDownloadEnd, "DownloadEnd", &DeskS_Server_Connection::receive_DownloadEnd }
};

DeskS_Server_Connection::DeskS_Server_Connection (DeskS_Server& server)
    : Ntwk_Socket (server, nullptr), mServer (server)
{
    startTimer (cWatchTimer, cWatchMs);
}

// Disconnecting here happens while this class's members still exist; in the base destructor they
// would be gone.
DeskS_Server_Connection::~DeskS_Server_Connection() { disconnect(); }

void DeskS_Server_Connection::messageReceived (const juce::MemoryBlock& message)
{
    if (message.isEmpty())
        return;

    // fromWire() works in place and the message is const, so a copy is converted.
    auto record = message;
    fromWire (record);
    trace ("RX - " + toString (record));

    // A message of fewer than 4 bytes reads as identifier 0, a HelloRequest, and then fails the
    // size check, which wants 12.
    const auto id = getWord (record, 0);
    const auto* handler = std::find_if (std::begin (cHandlers), std::end (cHandlers),
                                        [id] (const Handler& candidate) { return candidate.id == id; });

    if (handler == std::end (cHandlers))
    {
        Ntwk_Debug::release_printf (
            "DeskS_Server_Connection::messageReceived() ERROR: Unhandled Message ID = %d\n",
            static_cast<int> (id));
        return;
    }

    const auto size = record.getSize(), expected = getSize (id);

    // A DataBlock carries data behind its identifier, so 4 bytes is only its minimum. The other
    // records must match exactly; an UploadRequest, for example, has 8 bytes.
    if (id == cDownloadDataBlock ? size >= expected : size == expected)
        (this->*handler->receive) (record);
    else if (id == cUploadData || id == cDownloadDataBlock)
        Ntwk_Debug::release_printf ("DeskS_Server_Connection::receive_%s() ERROR: Size %s\n", handler->name,
                                    id == cUploadData ? "did not match" : "too small");
    else
        Ntwk_Debug::release_printf (
            "DeskS_Server_Connection::receive_%s() ERROR: Size of S%s did not match.  "
            "Expected = %d, Actual = %d\n",
            handler->name, handler->name, static_cast<int> (expected), static_cast<int> (size));
}

void DeskS_Server_Connection::timerCallback (int timerID)
{
    // Other timers belong to the base class and must reach it.
    if (timerID != cWatchTimer)
    {
        Ntwk_Socket::timerCallback (timerID);
        return;
    }

    // The count is compared before it is raised, so three calls pass and the fourth ends the wait.
    // At 4000 ms a call, that is about 12 to 16 seconds after setState().
    if (mState == idle || mTicks++ < cMaxTicks)
        return;

    Ntwk_Debug::release_printf ("DeskS_Server_Connection::timerCallback() ERROR: Request timed out\n");
    setState (idle);
    // Blocks that arrive after the timeout are dropped by receive_DataBlock().
    mIsDownloading = false;
}

void DeskS_Server_Connection::setState (EState state)
{
    mState = state;
    // Each change of state starts the count again, so a new wait gets its full time.
    mTicks = 0;
}

//==================================================================================================================

void DeskS_Server_Connection::receive_HelloRequest (const juce::MemoryBlock&)
{
    swapAndSendMessage (create (cHelloResponse, { 0 }));
}

void DeskS_Server_Connection::receive_StatusRequest (const juce::MemoryBlock&)
{
    constexpr char cReady[] = "Ready";
    // sizeof counts the final zero, so mSize is 6 and the whole record has 12 + 6 = 18 bytes.
    auto response = create (cStatusResponse, { 0, sizeof (cReady) });
    response.append (cReady, sizeof (cReady));
    swapAndSendMessage (response);
}

void DeskS_Server_Connection::receive_UploadRequest (const juce::MemoryBlock&)
{
    // Emptied first, so that nothing of an earlier fetch is left for receive_UploadData() to send.
    mUpload.reset();

    if (mServer.GetData (mUpload))
    {
        // Size and checksum describe the copy in mUpload, the same one that receive_UploadData()
        // sends, so they fit even if the session changes in between.
        swapAndSendMessage (create (
            cUploadResponse, { static_cast<juce::uint32> (mUpload.getSize()), getChecksum (mUpload) }));
        return;
    }

    Ntwk_Debug::release_printf (
        "DeskS_Server_Connection::receive_UploadRequest() ERROR: Unable to get the session data\n");
    sendAbortMessage();
}

void DeskS_Server_Connection::receive_UploadData (const juce::MemoryBlock&)
{
    Ntwk_Debug::release_printf ("DeskS_Server_Connection::receive_UploadData()\n");

    // Without a successful UploadRequest before it, there is nothing to send and the desk gets no
    // reply.
    if (mUpload.isEmpty())
        return;

    auto block = create (cUploadDataBlock);
    // All the data goes out in a single block. mUpload is kept, so a repeated UploadData sends it
    // again.
    block.append (mUpload.getData(), mUpload.getSize());
    swapAndSendMessage (block);
}

void DeskS_Server_Connection::receive_UploadEnd (const juce::MemoryBlock&)
{
    swapAndSendMessage (create (cUploadEndResponse, { 0 }));
}

void DeskS_Server_Connection::receive_Goodbye (const juce::MemoryBlock&)
{
    swapAndSendMessage (create (cGoodbyeResponse));
}

// Changes no state; it is here so that an Abort has a row and is not traced as unhandled.
void DeskS_Server_Connection::receive_Abort (const juce::MemoryBlock&) {}

//==================================================================================================================

void DeskS_Server_Connection::receive_DownloadRequest (const juce::MemoryBlock& record)
{
    // Word 1 is mSelector, which is not used here.
    mExpectedSize = getWord (record, 2);
    mExpectedChecksum = getWord (record, 3);
    // Cleared so that the reply to DownloadEnd can't report the success of an earlier transfer.
    mWasAccepted = false;
    mDownload.reset();
    // The limit itself is allowed: 67108864 bytes are accepted, one more leads to the abort below.
    mIsDownloading = mExpectedSize <= cMaxDataBytes;

    if (! mIsDownloading)
    {
        setState (idle);
        sendAbortMessage();
        return;
    }

    // From here the watch timer counts, until the first DataBlock comes.
    setState (waitingForData);
    swapAndSendMessage (create (cDownloadResponse));
}

void DeskS_Server_Connection::receive_DataBlock (const juce::MemoryBlock& record)
{
    const auto headSize = getSize (cDownloadDataBlock);
    // Can't wrap below zero, because messageReceived() lets no DataBlock through that is shorter
    // than its head.
    const auto size = record.getSize() - headSize;
    Ntwk_Debug::release_printf ("DeskS_Server_Connection::receive_DataBlock(): mSize=%d mAddress=%d\n",
                                static_cast<int> (size), static_cast<int> (mDownload.getSize()));
    setState (idle);

    // True only between an accepted DownloadRequest and the end of its transfer or a timeout;
    // other blocks are ignored.
    if (! mIsDownloading)
        return;

    mDownload.append (record.begin() + headSize, size);

    // Blocks may have any size, and the last may go past the expected total: with 10 expected, two
    // blocks of 6 finish with 12 bytes, and the checksum is taken over all 12.
    if (mDownload.getSize() >= mExpectedSize)
        finishDownload();
}

void DeskS_Server_Connection::finishDownload()
{
    Ntwk_Debug::release_printf (
        "DeskS_Server_Connection::receive_DataBlock(): Recieved entire data block.\n");
    mIsDownloading = false;

    // Takes the data out and leaves mDownload empty, so the memory is released when this method
    // returns.
    const auto data = std::exchange (mDownload, {});
    const auto checksum = getChecksum (data);

    // On a mismatch no abort is sent. mWasAccepted is still false from the request, so the desk
    // learns of it from the reply to DownloadEnd.
    if (checksum != mExpectedChecksum)
    {
        Ntwk_Debug::release_printf ("  ERROR: CheckSum Exp = 0x%08X Act = 0x%08X did not match\n",
                                    mExpectedChecksum, checksum);
        return;
    }

    Ntwk_Debug::release_printf ("  CheckSum Exp=0x%08X Act=0x%08X matched\n", checksum, checksum);
    // Also false when the server has no data handler.
    mWasAccepted = mServer.SetData (data);

    if (mWasAccepted)
        return;

    Ntwk_Debug::release_printf (
        "DeskS_Server_Connection::receive_DataBlock() ERROR: Unable to set the session data\n");
    sendAbortMessage();
}

void DeskS_Server_Connection::receive_DownloadEnd (const juce::MemoryBlock&)
{
    // The status is 0 for data that was accepted and 1 otherwise, which includes a DownloadEnd
    // without a finished transfer.
    swapAndSendMessage (create (cDownloadEndResponse, { 0, mWasAccepted ? 0u : 1u }));
}

//==================================================================================================================

void DeskS_Server_Connection::sendAbortMessage() { swapAndSendMessage (create (cServerAbort, { 0 })); }

// Takes its own copy, since toWire() changes it in place. The readable trace must come before the
// swap, while printMessage() shows the bytes as they are sent.
void DeskS_Server_Connection::swapAndSendMessage (juce::MemoryBlock record)
{
    trace ("TX - " + toString (record));
    toWire (record);
    printMessage (record);
    sendMessage (record);
}

void DeskS_Server_Connection::printMessage (const juce::MemoryBlock& record) const
{
    juce::String bytes;

    // Only the first 100 bytes are listed, which keeps large data blocks from flooding the trace.
    // The cast to uint8 shows 0xFF as 255 and not as -1.
    for (size_t i = 0; i < juce::jmin (record.getSize(), cMaxTraceBytes); ++i)
        bytes << ' ' << static_cast<int> (static_cast<juce::uint8> (record[i]));

    const auto host = getHostName();
    trace ((host.isNotEmpty() ? "TX(" + host + "):" : juce::String ("TX:")) + bytes);
}
