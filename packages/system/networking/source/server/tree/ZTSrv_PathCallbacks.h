#pragma once

#include "ZTToolkit.h"

#include <map>
#include <set>

class Ntwk_Socket;

/** Who wants to hear of which property path. Paths come without an ending such as "/value". */
class ZTSrv_PathCallbacks
{
public:
    void add (const juce::String& path, Ntwk_Socket* socket, bool isRoot);
    void remove (const juce::String& path, Ntwk_Socket* socket);
    bool exists (const juce::String& path, Ntwk_Socket* socket) const;
    void removePath (const juce::String& path);
    void removeSocket (Ntwk_Socket* socket);

    /** The sockets of a path, or null when nobody ever asked for it. */
    const std::set<Ntwk_Socket*>* findSockets (const juce::String& path) const;

    /** Forgets everything. */
    void shutdown();

    /** Forgets every path but those of the root object. */
    void unloadSession();

private:
    std::map<juce::String, std::set<Ntwk_Socket*>> mSockets;
    std::set<juce::String> mRootPaths;
};
