#include "server/transport/Ntwk_Browser.h"

Ntwk_Browser::Ntwk_Browser (Ntwk_BrowserOwner& owner, const juce::String& serviceType)
    : mOwner (owner), mServiceType (serviceType)
{
    const juce::WeakReference<Ntwk_Browser> madeBeforeOtherThreadsNeedIt (this);
}

void Ntwk_Browser::restartSearch()
{
    const auto restart = [self = juce::WeakReference<Ntwk_Browser> (this)]
    {
        if (self != nullptr)
        {
            self->shutdown();
            self->initialize();
        }
    };

    if (juce::MessageManager::existsAndIsCurrentThread())
        restart();
    else
        juce::MessageManager::callAsync (restart);
}

void Ntwk_Browser::serverAdded (const Ntwk_ServerInfo& server)
{
    mServers[server.mName] = server;
    mOwner.serversChanged (this);
}

void Ntwk_Browser::serverRemoved (const Ntwk_ServerInfo& server)
{
    mServers.erase (server.mName);
    mOwner.serversChanged (this);
}

void Ntwk_Browser::clearServers()
{
    mServers.clear();
    mOwner.serversChanged (this);
}
