#pragma once

#include "server/transport/Ntwk_ServerInfo.h"

class Ntwk_Client;
class Ntwk_Command;
class Ntwk_Socket;

/** The base of every endpoint that owns protocol sockets; it receives their events on the message thread. */
class Ntwk_Socket_Owner
{
public:
    /** With a custom socket, one port takes texts, WebSocket and HTTP; without, the toolkit's framing.
        Ping-pong allows the keep-alive watch. */
    Ntwk_Socket_Owner (const juce::String& name, bool customSocket, bool pingPong, bool swapBytes);
    virtual ~Ntwk_Socket_Owner() = default;

    virtual void updateLinkedNetworkID() {}
    virtual void connectionMade (Ntwk_Socket*) {}
    virtual void connectionLost (Ntwk_Socket*) {}
    virtual void commandReceived (Ntwk_Socket*, Ntwk_Command&) {}

    /** A message that is no command. */
    virtual void messageReceived (Ntwk_Socket*, const juce::MemoryBlock&) {}

    /** Answers an HTTP GET; this one says that the page is missing. */
    virtual void httpGetReceived (Ntwk_Socket*, const juce::String& url);

    /** True when the owner listens by itself. */
    virtual bool startServer (int port) { return false; }

    /** Makes a socket that the caller owns; null turns a caller away. */
    virtual Ntwk_Socket* createSocket (Ntwk_Client* client, const Ntwk_ServerInfo* info);

    /** With a link, only the peer whose identity is the linked one may set anything. */
    void setRequiresLink (bool requiresLink);
    void setLinkedNetworkID (const juce::String& id);

    const juce::String& getName() const { return mName; }
    const juce::String& getLinkedNetworkID() const { return mLinkedNetworkID; }
    bool requiresLink() const { return mRequiresLink; }
    bool usesCustomSocket() const { return mCustomSocket; }
    bool usesPingPong() const { return mPingPong; }
    bool swapsBytes() const { return mSwapBytes; }

private:
    juce::File getLinkFile() const;

    const juce::String mName;
    juce::String mLinkedNetworkID;
    bool mRequiresLink = false;
    const bool mCustomSocket, mPingPong, mSwapBytes;

    JUCE_DECLARE_NON_COPYABLE (Ntwk_Socket_Owner)
};
