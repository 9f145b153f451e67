#pragma once

#include "server/transport/Ntwk_Browser.h"
#include "server/transport/Ntwk_Socket_Owner.h"

/** An endpoint that keeps one socket to one server. Derived classes try again while it isn't connected, with
    connectToSocket(), and their owner calls shutdownClient() before they go. Message thread, but for
    SetServerInfo(). */
class Ntwk_Client : public Ntwk_Socket_Owner
{
public:
    Ntwk_Client (bool sendConnectionInfo, bool pingPong, bool swapBytes, bool customSocket);
    ~Ntwk_Client() override;

    virtual Ntwk_ServerInfo GetLocalServerInfo() = 0;
    virtual void ServerInfoChanged() = 0;

    /** Keeps the service type that browsers look for. */
    void initializeClient (const juce::String& serviceType) { mServiceType = serviceType; }
    void shutdownClient();

    /** Null before a service type is known. */
    std::unique_ptr<Ntwk_Browser> CreateBrowser (Ntwk_BrowserOwner& owner);

    /** Changes to another server, from any thread. */
    void SetServerInfo (const Ntwk_ServerInfo& info);

    /** Tries the host name, then the address, 100 ms each. An empty or "LOCAL" name is this machine. */
    bool connectToSocket (Ntwk_Socket* socket);

    bool IsConnected() const;
    Ntwk_Socket* getSocket() const { return mSocket.get(); }
    const Ntwk_ServerInfo& getServerInfo() const { return mServerInfo; }

    void connectionMade (Ntwk_Socket* socket) override;
    void connectionLost (Ntwk_Socket* socket) override;

protected:
    /** Called when the client has a socket to a new server. This one connects at once, and waits for it. */
    virtual void openConnection() { connectToSocket (mSocket.get()); }

    /** Where to look for the server, in this order. */
    juce::StringArray getHostsToTry() const;

    static constexpr int cConnectMs = 100;

private:
    void _SetServerInfo (const Ntwk_ServerInfo& info);
    void sendConnectionInfoCommands();

    const bool mSendConnectionInfo;
    juce::String mServiceType;
    Ntwk_ServerInfo mServerInfo;
    std::unique_ptr<Ntwk_Socket> mSocket;

    JUCE_DECLARE_WEAK_REFERENCEABLE (Ntwk_Client)
};
