#pragma once

#include "ZTToolkit.h"

#include <avahi-client/client.h>
#include <avahi-common/thread-watch.h>

/** A connection to the discovery daemon, with a thread that calls back. Without a daemon it never calls back
    ready. */
class Ntwk_AvahiClient
{
public:
    virtual ~Ntwk_AvahiClient();

protected:
    Ntwk_AvahiClient() = default;

    /** Starts the thread, which alone waits for the daemon's answers. */
    void connect();
    /** Stops it once it has its answer. Whatever derived classes made on the client is gone then. */
    void disconnect();

    /** Called on the thread: the daemon is there, or has gone and taken everything registered with it. The
        next one comes with another client, so whatever was made on this one is to be freed. */
    virtual void daemonReady (AvahiClient* client) = 0;
    virtual void daemonLost() = 0;

private:
    void makeClient();
    static void firstCallback (AvahiTimeout*, void* context);
    static void clientCallback (AvahiClient* client, AvahiClientState state, void* context);

    AvahiThreadedPoll* mPoll = nullptr;
    AvahiClient* mClient = nullptr;

    JUCE_DECLARE_NON_COPYABLE (Ntwk_AvahiClient)
};
