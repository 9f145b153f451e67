/*
 * Keeps a port open and announced, and looks after the sockets accepted on it. Two timers do the
 * upkeep every four seconds: one retries a port that couldn't be had and starts afresh after a
 * change of address, the other sweeps out dead sockets. A second listener on the loopback address
 * opens only when this program's own clients ask for a port that its server failed to get. The
 * sockets of both listeners are handled as one set. Servers enter themselves in a process-wide
 * list, which getPortWithinProgram() searches.
 */
#include "server/transport/Ntwk_Server.h"

#include "server/transport/Ntwk_Debug.h"
#include "server/transport/Ntwk_ServerListener.h"
#include "server/transport/Ntwk_Socket.h"

namespace
{
constexpr int cAddressTimer = 0, cSweepTimer = 1, cPeriodMs = 4000;
}

Ntwk_Server::Ntwk_Server (const juce::String& name, bool pingPong, bool swapBytes, bool customSocket)
    : Ntwk_Socket_Owner (name, customSocket, pingPong, swapBytes), mListener (*this), mListenerWithin (*this)
{
    Ntwk_ServerListener::GetServers().insert (this);
}

Ntwk_Server::~Ntwk_Server() { Ntwk_ServerListener::GetServers().erase (this); }

bool Ntwk_Server::initializeServer (const juce::String& serviceType, const juce::String& serviceName,
                                    int port, const juce::String& description, bool requiresLink)
{
    mServiceType = serviceType;
    mServiceName = serviceName;
    mPort = port;
    mDescription = description;
    mMustLink = requiresLink;
    return startServer();
}

bool Ntwk_Server::startServer()
{
    setRequiresLink (mMustLink);
    const auto isListening = listen();
    // The timers start even when listen() failed, since the address timer is what tries again.
    startTimer (cAddressTimer, cPeriodMs);
    startTimer (cSweepTimer, cPeriodMs);
    return isListening;
}

bool Ntwk_Server::listen()
{
    const auto isListening = mListener.startServer (mPort, mBindAddress);

    if (isListening && mBindAddress == "127.0.0.1")
        mService.reset(); // nobody else could reach it
    else if (isListening)
    {
        mService = Ntwk_Service::create();

        if (const auto name = mService->GetComputerName(); name.isNotEmpty())
            mServiceName = name;

        mService->initialize (mServiceType, mServiceName, mPort, mDescription);
    }

    // An empty optional differs from both true and false, so the first result is told too. After
    // that a port that stays busy for a minute gives no further line, despite some fifteen tries.
    if (mPort != 0 && mToldThatListening != isListening)
        std::fprintf (stderr,
                      isListening
                          ? "Port %d is open: clients reach \"%s\" there.\n"
                          : "Port %d is in use or not allowed: others can't reach \"%s\" until it is free.\n",
                      mPort, mServiceName.toRawUTF8());

    mToldThatListening = isListening;
    return isListening;
}

void Ntwk_Server::stopListening()
{
    Ntwk_Service::withdraw (std::move (mService));
    mListener.shutdown();
    // These are bare pointers, and the listener's sockets went with its shutdown. A suspect of the
    // inner listener merely has to be found dead twice again.
    mSuspects.clear();
}

void Ntwk_Server::shutdownServer()
{
    // A timer left running would open the port again.
    stopTimer (cAddressTimer);
    stopTimer (cSweepTimer);
    stopListening();
    mListenerWithin.shutdown();
}

void Ntwk_Server::timerCallback (int timerID)
{
    if (timerID == cSweepTimer)
        dropDeadSockets();
    else if (timerID == cAddressTimer && getBoundPort() == 0)
        listen();
    else if (timerID == cAddressTimer && mService != nullptr && mService->addressChanged())
    {
        // The inner listener stays open, as a new address doesn't concern loopback clients.
        stopListening();
        listen();
    }
}

/** A loss is normally reported at once; this finds the ones that were not. */
void Ntwk_Server::dropDeadSockets()
{
    std::vector<Ntwk_Socket*> lost;

    for (auto* socket : getSockets())
    {
        if (socket->isConnected())
            mSuspects.erase (socket);
        else if (! mSuspects.insert (socket).second)
            lost.push_back (socket);
    }

    for (auto* socket : lost)
    {
        mSuspects.erase (socket);
        connectionLost (socket);
    }
}

Ntwk_Sockets Ntwk_Server::getSockets() const
{
    auto sockets = mListener.getSockets();
    sockets.merge (mListenerWithin.getSockets());
    return sockets;
}

int Ntwk_Server::getPortWithinProgram (int port)
{
    for (auto* server : Ntwk_ServerListener::GetServers())
    {
        if (server->mPort != port)
            continue;

        auto& within = server->mListenerWithin;

        // An inner listener that is open keeps being used, even if the main one gets its port
        // later. If the main one holds the port, the loop runs out and the port is returned as it
        // came.
        if (within.getBoundPort() != 0
            || (server->getBoundPort() == 0 && within.startServer (0, "127.0.0.1")))
            return within.getBoundPort();
    }

    return port;
}

void Ntwk_Server::deleteSocket (Ntwk_Socket* socket)
{
    // A pointer left behind could match a new socket at the same address, which would then be
    // dropped at its first dead sweep.
    mSuspects.erase (socket);
    const auto isWithin = mListenerWithin.getSockets().count (socket) != 0;
    (isWithin ? mListenerWithin : mListener).deleteSocket (socket);
}

void Ntwk_Server::updateLinkedNetworkID()
{
    const auto& linked = getLinkedNetworkID();

    for (auto* socket : getSockets())
    {
        // Without a linked identity nobody is linked, not even a peer whose own identity is empty.
        const auto isLinked = linked.isNotEmpty() && socket->getPeerNetworkID() == linked;
        socket->setLinked (isLinked);

        // whoever knows the identity could claim it
        Ntwk_UpdateCommand update (juce::URL ("linked_networkID"), isLinked ? linked : juce::String());

        if (socket->hasSettledFraming())
            socket->sendCommand (update);
    }
}

void Ntwk_Server::connectionMade (Ntwk_Socket* socket)
{
    if (Ntwk_Debug::shouldLog (sLogArea_ServerSockets))
    {
        Ntwk_Debug::release_printf ("[%s] connectionMade() - \"%s\"\n", sLogArea_ServerSockets,
                                    socket->getHostName().toRawUTF8());
        getSockets().listSockets (sLogArea_ServerSockets);
    }

    Ntwk_ServerListener::ConnectionMade();
}

void Ntwk_Server::connectionLost (Ntwk_Socket* socket)
{
    // The name is needed for the log after the socket is deleted.
    const auto hostName = socket != nullptr ? socket->getHostName() : juce::String();

    if (socket != nullptr)
        deleteSocket (socket);

    if (Ntwk_Debug::shouldLog (sLogArea_ServerSockets))
        Ntwk_Debug::release_printf ("[%s] connectionLost() - \"%s\"\n", sLogArea_ServerSockets,
                                    hostName.toRawUTF8());

    Ntwk_ServerListener::ConnectionLost();
}
