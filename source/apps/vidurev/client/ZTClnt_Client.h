#pragma once

#include "client/ZTClnt_PathListener.h"
#include "server/transport/Ntwk_Client.h"
#include "server/transport/Ntwk_Command.h"
#include "server/transport/Ntwk_Socket_SetMgr.h"

#include <set>
#include <thread>

class ZTConnectionStream;

/** The client of one object-tree server: subscribes once to each path that anybody follows, hands updates to
    those who follow them, and connects again when the server has gone.

    Without a connection every request is dropped; resetPathListeners() brings all back. Message thread only.
*/
class ZTClnt_Client : public Ntwk_Client, private juce::Timer
{
public:
    explicit ZTClnt_Client (ZTClnt_Application&);
    ~ZTClnt_Client() override;

    /** From then on the listener is asked for its paths after each connection. */
    void registerPathListener (ZTClnt_PathListener*);
    void unregisterPathListener (ZTClnt_PathListener*);

    void addPathListener (const juce::String& path, ZTClnt_PathListener*, ZTClnt_ESubscribe);
    void removePathListener (const juce::String& path, ZTClnt_PathListener*);
    bool pathListenerExists (const juce::String& path, ZTClnt_PathListener*) const;

    void getValue (const juce::String& path);
    void setValue (const juce::String& path, const juce::var& value, bool echo);
    void emulateSetValue (const juce::String& path, const juce::var& value);
    void postCommand (const juce::String& path, const juce::var& arguments);

    /** Tells the server that nobody looks, so that it saves itself the meters. */
    void SetSleepMode (bool asleep);
    /** Returns the state before. Without power the identity is "Offline". */
    bool SetPower (bool on);
    juce::String getNetworkID() const;
    /** Whether the server is part of this very process; also true without a connection. */
    bool isSameProcessAsSocket() const;
    /** The server's host name, or its address when it has none. */
    juce::String getCurrentHostStr() const;

    /** Stops or starts trying to connect again. */
    void startOfflineCheck (bool stop);
    virtual void unitOrderChanged() {}
    void shutdown();

    void connectionMade (Ntwk_Socket*) override;
    void connectionLost (Ntwk_Socket*) override;
    void commandReceived (Ntwk_Socket*, Ntwk_Command&) override;

protected:
    /** Looks for the server on a thread of its own, so that nobody waits for a host that doesn't answer. */
    void openConnection() override;

    virtual void onlineSocketChanged() = 0;
    virtual void updatePathInt (const juce::String& path, const juce::var& data, const juce::var& parameters);
    virtual void handleUpdate (const Ntwk_UpdateCommand&, Ntwk_Socket*) = 0;
    virtual void handleError (const Ntwk_Command&, Ntwk_Socket*) {}
    virtual void handleLog (const Ntwk_Command&, Ntwk_Socket*) {}
    /** How something that the server sends a value for is called on this side; empty when it isn't known here. */
    virtual juce::String getPathHere (const juce::String& path) const { return path; }
    /** Whether a path leads to the same as before when the others are to be added anew. */
    virtual bool staysFollowed (const juce::String&) const { return false; }
    /** True while nobody can tell what the path leads to. Then nothing is sent; whoever says so sees to the value. */
    virtual bool putsOff (const juce::String&, const juce::var&) { return false; }

    void updatePath (const Ntwk_UpdateCommand&, Ntwk_Socket*);
    void sendGet (const juce::String& text);
    void sendSubscribe (const juce::String& text);

    void ClientConnected();
    void ClientLoaded();

    /** The number that a request carried and its answer echoes; 0 without one. */
    static int getCmdID (const Ntwk_UpdateCommand&);

private:
    friend class ZTClnt_SubscribeCache;
    friend class ZTClnt_UnsubscribeCache;

    struct Path
    {
        std::vector<ZTClnt_PathListener*> listeners;
        bool isSubscribed = false;
    };

    /** Paths that leave in one request, in the order in which they came. */
    class Batch
    {
    public:
        bool isOpen = false;

        void add (const juce::String& path);
        bool remove (const juce::String& path);
        /** The request's text, empty when there is nothing to ask for. The batch is empty afterwards. */
        juce::String take();

    private:
        std::vector<juce::String> order;
        Ntwk_PathMap<size_t> places;
    };

    void timerCallback() override;
    void useConnection (std::unique_ptr<ZTConnectionStream>);
    void subscribe (const juce::String& path);
    void unsubscribe (const juce::String& path);
    void closeBatch (Batch&, bool wasOpen);
    void updateMultiplePaths (const juce::var& data);
    void sendUpdateToListeners (const juce::String& path, const juce::var& data, const juce::var& parameters);
    void resetPathListeners();
    void shutdownPathListeners();
    void forEachPathListener (const std::function<void (ZTClnt_PathListener&)>&);
    void UpdateSleepMode();

    ZTClnt_Application& application;
    bool power = true, sleepMode = false;
    Ntwk_Socket_SetMgr setManager{ *this };
    Ntwk_PathMap<Path> paths;
    std::set<ZTClnt_PathListener*> registeredListeners;
    Batch subscribeCache, unsubscribeCache;
    std::thread connector;
    bool isConnecting = false;
    Ntwk_ServerInfo tried; ///< by the connector
    std::atomic<bool> isGivenUp{ false };

    JUCE_DECLARE_WEAK_REFERENCEABLE (ZTClnt_Client)
};

/** As long as one lives, new subscriptions are collected; they leave in one request with the outermost. */
class ZTClnt_SubscribeCache
{
public:
    explicit ZTClnt_SubscribeCache (ZTClnt_Client& c) : client (c), wasOpen (c.subscribeCache.isOpen)
    {
        client.subscribeCache.isOpen = true;
    }
    ~ZTClnt_SubscribeCache() { client.closeBatch (client.subscribeCache, wasOpen); }

private:
    ZTClnt_Client& client;
    const bool wasOpen;

    JUCE_DECLARE_NON_COPYABLE (ZTClnt_SubscribeCache)
};

/** The same for paths that nobody follows any more. */
class ZTClnt_UnsubscribeCache
{
public:
    explicit ZTClnt_UnsubscribeCache (ZTClnt_Client& c) : client (c), wasOpen (c.unsubscribeCache.isOpen)
    {
        client.unsubscribeCache.isOpen = true;
    }
    ~ZTClnt_UnsubscribeCache() { client.closeBatch (client.unsubscribeCache, wasOpen); }

private:
    ZTClnt_Client& client;
    const bool wasOpen;

    JUCE_DECLARE_NON_COPYABLE (ZTClnt_UnsubscribeCache)
};
