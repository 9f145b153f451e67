/*
 * Declares the server's end of one desk connection: a socket that picks a receive method by the
 * record's identifier and keeps what must last from one record to the next. The two directions
 * have separate buffers, and mState with mTicks serves only the watch timer.
 */
#pragma once

#include "server/transport/Ntwk_Socket.h"

class DeskS_Server;

/** One desk: fetches the server's data ("upload", as the server sees it) and leaves data of its own
    ("download"). */
class DeskS_Server_Connection : public Ntwk_Socket
{
public:
    explicit DeskS_Server_Connection (DeskS_Server& server);
    ~DeskS_Server_Connection() override;

    void messageReceived (const juce::MemoryBlock& message) override;
    void timerCallback (int timerID) override;

    /** The most a desk may leave. */
    static constexpr juce::uint32 cMaxDataBytes = 64u << 20;

private:
    enum EState
    {
        idle = 0,
        waitingForData = 1
    };

    /* The receive method gets the record in machine order, with its size already checked. */
    struct Handler
    {
        juce::uint32 id;
        const char* name;
        void (DeskS_Server_Connection::*receive) (const juce::MemoryBlock&);
    };

    static const Handler cHandlers[];

    void receive_HelloRequest (const juce::MemoryBlock& record);
    void receive_StatusRequest (const juce::MemoryBlock& record);
    void receive_UploadRequest (const juce::MemoryBlock& record);
    void receive_UploadData (const juce::MemoryBlock& record);
    void receive_UploadEnd (const juce::MemoryBlock& record);
    void receive_Goodbye (const juce::MemoryBlock& record);
    void receive_Abort (const juce::MemoryBlock& record);
    void receive_DownloadRequest (const juce::MemoryBlock& record);
    void receive_DataBlock (const juce::MemoryBlock& record);
    void receive_DownloadEnd (const juce::MemoryBlock& record);

    void finishDownload();
    void setState (EState state);
    /* Expects machine order and does the swap itself. */
    void swapAndSendMessage (juce::MemoryBlock record);
    void sendAbortMessage();
    void printMessage (const juce::MemoryBlock& record) const;

    /* Not owned; the server must outlive the connection. */
    DeskS_Server& mServer;
    EState mState = idle;
    /* Timer calls counted since the last setState(). */
    int mTicks = 0;

    juce::MemoryBlock mUpload;

    /* mIsDownloading stays true across all blocks of a transfer, whereas mState is idle again
       after the first one. */
    bool mIsDownloading = false, mWasAccepted = false;
    juce::uint32 mExpectedSize = 0, mExpectedChecksum = 0;
    juce::MemoryBlock mDownload;
};
