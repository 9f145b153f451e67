#pragma once

#include "ZTToolkit.h"

#include <set>

class Ntwk_Server;

/** Hears, as long as it exists, that the connections of some server changed. */
class Ntwk_ServerListener
{
public:
    Ntwk_ServerListener();
    virtual ~Ntwk_ServerListener();

    virtual void ConnectionsChanged() {}

    /** Tell every listener. */
    static void ConnectionMade();
    static void ConnectionLost();

    /** Every server of this process. Each puts itself in. */
    static std::set<Ntwk_Server*>& GetServers();

    JUCE_DECLARE_NON_COPYABLE (Ntwk_ServerListener)
};
