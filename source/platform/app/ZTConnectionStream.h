#pragma once

#include "platform/ZTPeerUser.h"
#include "ZTToolkit.h"

#include <atomic>
#include <sys/types.h>

/** The bytes below a ZTConnection: descriptors that never block and never raise a signal. */
class ZTConnectionStream
{
public:
    virtual ~ZTConnectionStream() = default;

    /** The descriptors to poll; the one for writing may be the same, or -1 while nobody reads at the other
        end. */
    virtual int getReadHandle() const = 0;
    virtual int getWriteHandle() const = 0;

    /** One whose failure tells that the peer has gone; -1 where the end of what can be read always does. */
    virtual int getPeerHandle() const { return -1; }

    /** Both work like the system calls: 0 from read() means that the peer has gone, -1 comes with errno. */
    virtual ssize_t read (void* destination, size_t maxBytes) = 0;
    virtual ssize_t write (const void* source, size_t numBytes) = 0;

    /** The host at the other end; empty when it is this machine's own business. */
    virtual juce::String getPeerName() const { return {}; }

    /** Whether a program of this user, on this machine, is at the other end just now. */
    virtual bool isPeerOfThisUser() const { return false; }

    /** Whether somebody is at the other end just now. */
    virtual bool hasPeer() { return true; }

    /** Called when the peer has gone; true when the stream now waits for the next one. */
    virtual bool waitForNextPeer() { return false; }
};

/** A connected TCP socket. */
class ZTSocketStream : public ZTConnectionStream
{
public:
    /** Takes over a connected descriptor. */
    ZTSocketStream (int connectedHandle, const juce::String& peerName);
    ~ZTSocketStream() override;

    /** Connects to a host, or returns null. Neither a slow name server nor a silent host takes longer than
        the time-out, nor much longer than until `isGivenUp`.

        What the host hasn't confirmed within a few seconds ends the connection, and never arrives. */
    static std::unique_ptr<ZTSocketStream> connect (const juce::String& hostName, int port, int timeOutMs,
                                                    const std::atomic<bool>& isGivenUp = cNeverGivenUp);

    int getReadHandle() const override { return mHandle; }
    int getWriteHandle() const override { return mHandle; }
    ssize_t read (void* destination, size_t maxBytes) override;
    ssize_t write (const void* source, size_t numBytes) override;
    juce::String getPeerName() const override { return mPeerName; }
    bool isPeerOfThisUser() const override { return ZTPeerUser::isThisUser (mHandle); }

private:
    static const std::atomic<bool> cNeverGivenUp;

    const int mHandle;
    const juce::String mPeerName;

    JUCE_DECLARE_NON_COPYABLE (ZTSocketStream)
};
