#include "server/tree/ZTSrv_PathCallbacks.h"

void ZTSrv_PathCallbacks::add (const juce::String& path, Ntwk_Socket* socket, bool isRoot)
{
    mSockets[path].insert (socket);

    if (isRoot)
        mRootPaths.insert (path);
    else
        mRootPaths.erase (path);
}

void ZTSrv_PathCallbacks::remove (const juce::String& path, Ntwk_Socket* socket)
{
    const auto found = mSockets.find (path);

    if (found != mSockets.end())
        found->second.erase (socket);
}

bool ZTSrv_PathCallbacks::exists (const juce::String& path, Ntwk_Socket* socket) const
{
    const auto* sockets = findSockets (path);
    return sockets != nullptr && sockets->count (socket) != 0;
}

void ZTSrv_PathCallbacks::removePath (const juce::String& path) { mSockets.erase (path); }

void ZTSrv_PathCallbacks::removeSocket (Ntwk_Socket* socket)
{
    for (auto& entry : mSockets)
        entry.second.erase (socket);
}

const std::set<Ntwk_Socket*>* ZTSrv_PathCallbacks::findSockets (const juce::String& path) const
{
    const auto found = mSockets.find (path);
    return found != mSockets.end() ? &found->second : nullptr;
}

void ZTSrv_PathCallbacks::shutdown() { mSockets.clear(); }

void ZTSrv_PathCallbacks::unloadSession()
{
    for (auto entry = mSockets.begin(); entry != mSockets.end();)
        entry = mRootPaths.count (entry->first) != 0 ? std::next (entry) : mSockets.erase (entry);
}
