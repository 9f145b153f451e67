/*
 * Holds the process-wide list of listeners and set of servers; a connection made and one lost both
 * reach the listeners as ConnectionsChanged().
 */
#include "server/transport/Ntwk_ServerListener.h"

namespace
{
juce::ListenerList<Ntwk_ServerListener>& getListeners()
{
    // Made at first use, so it exists even for a listener constructed during static
    // initialization.
    static juce::ListenerList<Ntwk_ServerListener> listeners;
    return listeners;
}
} // namespace

Ntwk_ServerListener::Ntwk_ServerListener() { getListeners().add (this); }
Ntwk_ServerListener::~Ntwk_ServerListener() { getListeners().remove (this); }

void Ntwk_ServerListener::ConnectionMade() { getListeners().call (&Ntwk_ServerListener::ConnectionsChanged); }
void Ntwk_ServerListener::ConnectionLost() { getListeners().call (&Ntwk_ServerListener::ConnectionsChanged); }

std::set<Ntwk_Server*>& Ntwk_ServerListener::GetServers()
{
    static std::set<Ntwk_Server*> servers;
    return servers;
}
