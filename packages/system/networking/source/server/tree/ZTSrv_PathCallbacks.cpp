#include "server/tree/ZTSrv_PathCallbacks.h"

void ZTSrv_PathCallbacks::add (const juce::String& path, Ntwk_Socket* socket, bool isRoot)
{
    auto& sockets = mSockets[path];

    if (sockets.insert (socket).second)
        mEntries[socket].insert (&sockets);

    if (isRoot)
        mRootPaths.insert (path);
    else
        mRootPaths.erase (path);
}

void ZTSrv_PathCallbacks::remove (const juce::String& path, Ntwk_Socket* socket)
{
    const auto found = mSockets.find (path);

    if (found != mSockets.end() && found->second.erase (socket) != 0)
        mEntries[socket].erase (&found->second);
}

bool ZTSrv_PathCallbacks::exists (const juce::String& path, Ntwk_Socket* socket) const
{
    const auto* sockets = findSockets (path);
    return sockets != nullptr && sockets->count (socket) != 0;
}

void ZTSrv_PathCallbacks::removePath (const juce::String& path)
{
    if (const auto found = mSockets.find (path); found != mSockets.end())
        erase (found);
}

void ZTSrv_PathCallbacks::removeSocket (Ntwk_Socket* socket)
{
    const auto entries = mEntries.extract (socket);

    if (! entries.empty())
        for (auto* sockets : entries.mapped())
            sockets->erase (socket);
}

const ZTSrv_PathCallbacks::Sockets* ZTSrv_PathCallbacks::findSockets (const juce::String& path) const
{
    const auto found = mSockets.find (path);
    return found != mSockets.end() ? &found->second : nullptr;
}

void ZTSrv_PathCallbacks::shutdown()
{
    mSockets.clear();
    mEntries.clear();
}

void ZTSrv_PathCallbacks::unloadSession()
{
    for (auto entry = mSockets.begin(); entry != mSockets.end();)
        entry = mRootPaths.count (entry->first) != 0 ? std::next (entry) : erase (entry);
}

ZTSrv_PathCallbacks::Paths::iterator ZTSrv_PathCallbacks::erase (Paths::iterator entry)
{
    for (auto* socket : entry->second)
        mEntries[socket].erase (&entry->second);

    return mSockets.erase (entry);
}
