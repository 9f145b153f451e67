#pragma once

#include "server/transport/Ntwk_ServerInfo.h"

#include <map>

class Ntwk_Browser;

/** Hears from a browser, on the message thread. */
class Ntwk_BrowserOwner
{
public:
    virtual ~Ntwk_BrowserOwner() = default;
    virtual void serversChanged (Ntwk_Browser* browser) = 0;
};

/** Looks for servers of one service type on the local network. */
class Ntwk_Browser
{
public:
    Ntwk_Browser (Ntwk_BrowserOwner& owner, const juce::String& serviceType);
    virtual ~Ntwk_Browser() = default;

    /** The browser of this platform; it finds nothing without a discovery daemon. */
    static std::unique_ptr<Ntwk_Browser> create (Ntwk_BrowserOwner& owner, const juce::String& serviceType);

    /** Starts looking, or starts again. */
    virtual void initialize() = 0;
    virtual void shutdown() = 0;

    /** Stops and starts again, from any thread. */
    void restartSearch();

    void serverAdded (const Ntwk_ServerInfo& server);
    void serverRemoved (const Ntwk_ServerInfo& server);
    void clearServers();

    /** What was found, by service name. */
    const std::map<juce::String, Ntwk_ServerInfo>& getServers() const { return mServers; }
    const juce::String& getServiceType() const { return mServiceType; }

private:
    Ntwk_BrowserOwner& mOwner;
    const juce::String mServiceType;
    std::map<juce::String, Ntwk_ServerInfo> mServers;

    JUCE_DECLARE_WEAK_REFERENCEABLE (Ntwk_Browser)
    JUCE_DECLARE_NON_COPYABLE (Ntwk_Browser)
};
