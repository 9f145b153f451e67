#include "server/tree/ZTSrv_PathCallbacks.h"

#include "server/transport/Ntwk_Socket.h"

void ZTSrv_PathCallbacks::add (const juce::String& path, Ntwk_Socket* socket, bool isRoot)
{
    auto& entry = mPaths[path];
    entry.isRoot = isRoot;

    if (entry.sockets.insert (socket).second)
        mEntries[socket].insert (&entry.sockets);
    socket->setFollowing (true);
}

void ZTSrv_PathCallbacks::remove (const juce::String& path, Ntwk_Socket* socket)
{
    const auto found = mPaths.find (path);

    if (found == mPaths.end() || found->second.sockets.erase (socket) == 0)
        return;

    auto& entries = mEntries[socket];
    entries.erase (&found->second.sockets);
    socket->setFollowing (! entries.empty());
}

bool ZTSrv_PathCallbacks::exists (const juce::String& path, Ntwk_Socket* socket) const
{
    const auto* sockets = findSockets (path);
    return sockets != nullptr && sockets->count (socket) != 0;
}

void ZTSrv_PathCallbacks::removePath (const juce::String& path)
{
    if (const auto found = mPaths.find (path); found != mPaths.end())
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
    const auto found = mPaths.find (path);
    return found != mPaths.end() ? &found->second.sockets : nullptr;
}

void ZTSrv_PathCallbacks::shutdown()
{
    mPaths.clear();
    mEntries.clear();
}

void ZTSrv_PathCallbacks::unloadSession (const Sockets& staying)
{
    for (auto entry = mPaths.begin(); entry != mPaths.end();)
    {
        auto& [sockets, isRoot] = entry->second;

        for (auto socket = sockets.begin(); ! isRoot && socket != sockets.end();)
        {
            if (staying.count (*socket) == 0)
            {
                mEntries[*socket].erase (&sockets);
                socket = sockets.erase (socket);
            }
            else
                ++socket;
        }

        entry = sockets.empty() ? mPaths.erase (entry) : std::next (entry);
    }
}

void ZTSrv_PathCallbacks::erase (Paths::iterator entry)
{
    for (auto* socket : entry->second.sockets)
        mEntries[socket].erase (&entry->second.sockets);

    mPaths.erase (entry);
}
