#pragma once

#include "server/transport/Ntwk_PathMap.h"

#include <set>
#include <unordered_set>

class Ntwk_Socket;

/** Who wants to hear of which property path. Paths come without an ending such as "/value". */
class ZTSrv_PathCallbacks
{
public:
    using Sockets = std::set<Ntwk_Socket*>;

    void add (const juce::String& path, Ntwk_Socket* socket, bool isRoot);
    void remove (const juce::String& path, Ntwk_Socket* socket);
    bool exists (const juce::String& path, Ntwk_Socket* socket) const;
    void removePath (const juce::String& path);
    void removeSocket (Ntwk_Socket* socket);

    /** The sockets of a path, or null when nobody ever asked for it. */
    const Sockets* findSockets (const juce::String& path) const;

    /** Forgets everything. */
    void shutdown();

    /** Forgets every path but those of the root object. Who stays keeps all of his. */
    void unloadSession (const Sockets& staying);

private:
    struct Entry
    {
        Sockets sockets;
        bool isRoot = false;
    };
    using Paths = Ntwk_PathMap<Entry>;

    void erase (Paths::iterator entry);

    Paths mPaths;
    std::unordered_map<Ntwk_Socket*, std::unordered_set<Sockets*>> mEntries; ///< where each stands
};
