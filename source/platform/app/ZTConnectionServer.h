#pragma once

#include "platform/app/ZTConnection.h"

/** Listens on a TCP port and makes a connection of every caller. The destructor of the most derived class
    calls stop(). */
class ZTConnectionServer
{
public:
    ZTConnectionServer();
    virtual ~ZTConnectionServer();

    /** Listens on an IPv4 address, on all of this machine's when it is empty. Port 0 takes a free one. False
        when the port can't be had. */
    bool beginWaitingForSocket (int port, const juce::String& bindAddress = {});

    /** Stops listening; the connections made so far stay. */
    void stop();

    /** The port it listens on, 0 when it doesn't. */
    int getBoundPort() const { return mPort; }

protected:
    /** Called on the listening thread for each caller; returns the connection to start, or null to turn the
        caller away. */
    virtual ZTConnection* createConnectionObject() = 0;

private:
    void run();

    std::thread mThread;
    int mListener = -1;
    const int mStopHandle;
    std::atomic<int> mPort{ 0 };

    JUCE_DECLARE_NON_COPYABLE (ZTConnectionServer)
};
