#include "server/transport/Ntwk_AvahiClient.h"

#include <avahi-common/error.h>
#include <avahi-common/timeval.h>

Ntwk_AvahiClient::~Ntwk_AvahiClient() { disconnect(); }

void Ntwk_AvahiClient::connect()
{
    disconnect();
    mPoll = avahi_threaded_poll_new();

    if (mPoll == nullptr)
        return;

    // a daemon that hangs takes half a minute for each of the client's first questions
    const auto* poll = avahi_threaded_poll_get (mPoll);
    timeval now{};
    avahi_elapse_time (&now, 0, 0);
    poll->timeout_new (poll, &now, firstCallback, this);
    avahi_threaded_poll_start (mPoll);
}

void Ntwk_AvahiClient::firstCallback (AvahiTimeout* timeout, void* context)
{
    auto& self = *static_cast<Ntwk_AvahiClient*> (context);
    avahi_threaded_poll_get (self.mPoll)->timeout_free (timeout);
    self.makeClient();
}

void Ntwk_AvahiClient::makeClient()
{
    int error = 0;
    mClient = avahi_client_new (avahi_threaded_poll_get (mPoll), AVAHI_CLIENT_NO_FAIL, clientCallback, this,
                                &error);
}

void Ntwk_AvahiClient::disconnect()
{
    if (mPoll == nullptr)
        return;

    avahi_threaded_poll_stop (mPoll);

    if (mClient != nullptr)
        avahi_client_free (std::exchange (mClient, nullptr));

    avahi_threaded_poll_free (std::exchange (mPoll, nullptr));
}

void Ntwk_AvahiClient::clientCallback (AvahiClient* client, AvahiClientState state, void* context)
{
    auto& self = *static_cast<Ntwk_AvahiClient*> (context);

    if (state == AVAHI_CLIENT_S_RUNNING)
        self.daemonReady (client);
    else
        self.daemonLost();

    // a client waits for its first daemon, but not for the next one
    if (state == AVAHI_CLIENT_FAILURE && avahi_client_errno (client) == AVAHI_ERR_DISCONNECTED)
    {
        avahi_client_free (client);
        self.makeClient();
    }
}
