#include "server/transport/Ntwk_Client.h"

#include "server/transport/Ntwk_Debug.h"
#include "server/transport/Ntwk_ID.h"
#include "server/transport/Ntwk_Socket.h"

namespace
{
void logEvent (const char* event, const Ntwk_Socket& socket)
{
    if (Ntwk_Debug::shouldLog (cLogArea_ClientSockets))
        Ntwk_Debug::release_printf ("[%s] %s() - \"%s\"\n", cLogArea_ClientSockets, event,
                                    socket.getHostName().toRawUTF8());
}
} // namespace

Ntwk_Client::Ntwk_Client (bool sendConnectionInfo, bool pingPong, bool swapBytes, bool customSocket)
    : Ntwk_Socket_Owner ({}, customSocket, pingPong, swapBytes), mSendConnectionInfo (sendConnectionInfo)
{
    const juce::WeakReference<Ntwk_Client> madeBeforeOtherThreadsNeedIt (this);
}

Ntwk_Client::~Ntwk_Client() = default;

void Ntwk_Client::shutdownClient()
{
    if (mSocket == nullptr)
        return;

    mSocket->connectionLost();
    mSocket.reset();
}

std::unique_ptr<Ntwk_Browser> Ntwk_Client::CreateBrowser (Ntwk_BrowserOwner& owner)
{
    return mServiceType.isNotEmpty() ? Ntwk_Browser::create (owner, mServiceType) : nullptr;
}

void Ntwk_Client::SetServerInfo (const Ntwk_ServerInfo& info)
{
    if (juce::MessageManager::existsAndIsCurrentThread())
    {
        _SetServerInfo (info);
        return;
    }

    juce::MessageManager::callAsync (
        [self = juce::WeakReference<Ntwk_Client> (this), info]
        {
            if (self != nullptr)
                self->_SetServerInfo (info);
        });
}

void Ntwk_Client::_SetServerInfo (const Ntwk_ServerInfo& info)
{
    if (info == mServerInfo)
        return;

    shutdownClient();
    mServerInfo = info;
    mSocket.reset (createSocket (this, &mServerInfo));
    openConnection();
    ServerInfoChanged();
}

juce::StringArray Ntwk_Client::getHostsToTry() const
{
    juce::StringArray hosts;

    // asking a name server for this machine would take time, and could name another one
    if (mServerInfo.mHostName != "LOCAL")
        hosts.add (mServerInfo.mHostName);

    hosts.add (mServerInfo.mIPAddress);
    hosts.removeEmptyStrings();

    if (hosts.isEmpty())
        hosts.add ("127.0.0.1");

    return hosts;
}

bool Ntwk_Client::connectToSocket (Ntwk_Socket* socket)
{
    if (socket == nullptr)
        return false;

    socket->setBigEndian (swapsBytes());

    for (auto& host : getHostsToTry())
        if (socket->connectToSocket (host, mServerInfo.mPort, cConnectMs))
            return true;

    return false;
}

bool Ntwk_Client::IsConnected() const { return mSocket != nullptr && mSocket->isConnected(); }

void Ntwk_Client::connectionMade (Ntwk_Socket* socket)
{
    logEvent ("connectionMade", *socket);

    if (mSendConnectionInfo)
        sendConnectionInfoCommands();
}

void Ntwk_Client::connectionLost (Ntwk_Socket* socket) { logEvent ("connectionLost", *socket); }

void Ntwk_Client::sendConnectionInfoCommands()
{
    if (mSocket == nullptr)
        return;

    Ntwk_UpdateCommand ownID (juce::URL ("networkID"), Ntwk_ID::get());
    Ntwk_GetCommand peerID ("networkID"), peerProcess ("processID");

    for (Ntwk_Command* command : { static_cast<Ntwk_Command*> (&ownID), static_cast<Ntwk_Command*> (&peerID),
                                   static_cast<Ntwk_Command*> (&peerProcess) })
        mSocket->sendCommand (*command);
}
