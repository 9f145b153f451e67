#pragma once

#include "ZTToolkit.h"

class Ntwk_Socket;

/** Answers a peer's keep-alive text and, once enabled, watches the peer with pings of its own. */
class Ntwk_Socket_PingPong : private juce::Timer
{
public:
    explicit Ntwk_Socket_PingPong (Ntwk_Socket& socket);

    /** True when the message was a ping or a pong, which goes no further. */
    bool handlePingPong (const juce::MemoryBlock& message);

    /** Starts the watch, when the socket's owner allows it. */
    void enable();

    void sendPing();

    /** Gives the peer up at once. */
    void pongFailed();

    void timerCallback() override;

private:
    Ntwk_Socket& mSocket;
    int mState;
};
