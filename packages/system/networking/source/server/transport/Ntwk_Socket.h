#pragma once

#include "server/transport/Ntwk_Command.h"
#include "server/transport/Ntwk_Connection.h"
#include "server/transport/Ntwk_ServerInfo.h"
#include "server/transport/Ntwk_Socket_PingPong.h"

class Ntwk_Socket_Owner;

/** A connection that speaks the text protocol. It answers what belongs to the transport itself (identities,
    link, ping) and hands everything else to its owner, on the message thread. */
class Ntwk_Socket : public Ntwk_Connection
{
public:
    /** The server information may be null. */
    Ntwk_Socket (Ntwk_Socket_Owner& owner, const Ntwk_ServerInfo* info);
    ~Ntwk_Socket() override;

    /** Sends a command; false when there is no connection or it has just ended. A URL takes the place of an
        update's own. */
    bool sendCommand (Ntwk_Command& command, const juce::URL* url = nullptr);

    bool sendMessage (const juce::MemoryBlock& message) override;

    /** The same for what all peers get, which says nothing about this one. */
    bool sendAsToAll (const juce::MemoryBlock& message) { return Ntwk_Connection::sendMessage (message); }

    void connectionMade() override;
    void connectionLost() override;
    void messageReceived (const juce::MemoryBlock& message) override;
    virtual void commandReceived (Ntwk_Command& command);
    void httpGetReceived (const juce::String& url) override;
    bool useCustomSocket() override;

    /** Tells the owner that this connection is lost, once the present call has returned. */
    void reportLostLater();

    /** Asks the server at the other end to link itself to this process. */
    void linkToServer();

    /** True when the owner requires no link, too. */
    bool isLinked() const;
    void setLinked (bool isLinked) { mIsLinked = isLinked; }

    juce::String getHostName() const;

    /** When the peer came, in the toolkit's milliseconds. */
    juce::uint32 getStart() const { return mStart; }

    /** When the peer has last said something, or was told something, in the toolkit's milliseconds. */
    juce::uint32 getLastUse() const { return mLastUse; }

    /** Whether the peer wants to hear of changes. */
    bool isFollowing() const { return mIsFollowing; }
    void setFollowing (bool isFollowing) { mIsFollowing = isFollowing; }

    /** Counts up from 1 in each process. */
    int getSocketID() const { return mSocketID; }

    Ntwk_Socket_Owner& getOwner() const { return mOwner; }
    const Ntwk_ServerInfo& getServerInfo() const { return mServerInfo; }
    const juce::String& getPeerNetworkID() const { return mPeerNetworkID; }
    const juce::String& getPeerProcessID() const { return mPeerProcessID; }

private:
    void takeCommand (int code, Ntwk_Command& command, const juce::MemoryBlock& message);
    bool answerGet (const juce::String& path);
    bool takeSet (const Ntwk_Command& command, const juce::String& path);
    void takeUpdate (const Ntwk_Command& command, const juce::String& path);
    void refuseUnlinked();

    Ntwk_Socket_Owner& mOwner;
    Ntwk_Socket_PingPong mPingPong;
    const Ntwk_ServerInfo mServerInfo;
    bool mIsLinked = false;
    juce::String mPeerNetworkID, mPeerProcessID;
    const juce::uint32 mStart = juce::Time::getMillisecondCounter();
    std::atomic<juce::uint32> mLastUse{ mStart };
    std::atomic<bool> mIsFollowing{ false };
    const int mSocketID;

    JUCE_DECLARE_WEAK_REFERENCEABLE (Ntwk_Socket)
    JUCE_DECLARE_NON_COPYABLE (Ntwk_Socket)
};
