#include "server/transport/Ntwk_Socket_PingPong.h"

#include "server/transport/Ntwk_Socket.h"
#include "server/transport/Ntwk_Socket_Owner.h"

#include <cstring>

namespace
{
constexpr char cPing[] = "ZT Ping";
constexpr char cPong[] = "ZT Pong";
constexpr int cTickMs = 1000;

enum State
{
    initial = 0,
    pongReceived = 1,
    idle = 2,
    waiting = 3,
    givenUp = 8
};

template <size_t size>
bool holds (const juce::MemoryBlock& message, const char (&text)[size])
{
    return message.getSize() == size && std::memcmp (message.getData(), text, size) == 0;
}
} // namespace

Ntwk_Socket_PingPong::Ntwk_Socket_PingPong (Ntwk_Socket& socket) : mSocket (socket), mState (initial) {}

bool Ntwk_Socket_PingPong::handlePingPong (const juce::MemoryBlock& message)
{
    if (holds (message, cPing))
    {
        mSocket.sendMessage ({ cPong, sizeof (cPong) });
        return true;
    }

    if (! holds (message, cPong))
        return false;

    mState = pongReceived;
    return true;
}

void Ntwk_Socket_PingPong::enable()
{
    if (! isTimerRunning() && mSocket.getOwner().usesPingPong())
        startTimer (cTickMs);
}

void Ntwk_Socket_PingPong::sendPing()
{
    mState = waiting;
    mSocket.sendMessage ({ cPing, sizeof (cPing) });
}

void Ntwk_Socket_PingPong::pongFailed()
{
    mState = idle;
    mSocket.reportLostLater();
}

void Ntwk_Socket_PingPong::timerCallback()
{
    if (mState == idle)
        sendPing();
    else if (mState >= waiting && mState < givenUp)
        ++mState;
    else if (mState == givenUp)
        pongFailed();
    else
        mState = mState == initial || mState == pongReceived ? idle : initial;
}
