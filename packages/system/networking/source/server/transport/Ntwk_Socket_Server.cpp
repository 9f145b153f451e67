#include "server/transport/Ntwk_Socket_Server.h"

#include "server/transport/Ntwk_Socket.h"
#include "server/transport/Ntwk_Socket_Owner.h"

void Ntwk_Sockets::listSockets (const juce::String& title) const
{
    std::printf ("[%s] Sockets:\n", title.toRawUTF8());
    int index = 0;

    for (auto* socket : *this)
        std::printf ("[%s]   [%d]: \"%s\" %s\n", title.toRawUTF8(), index++,
                     socket->getHostName().toRawUTF8(), socket->isConnected() ? "" : "NOT CONNECTED");
}

namespace
{
/** Each takes a thread and two descriptors, and the program needs some for its own files. */
constexpr size_t cMaxSockets = 1000;

/** From here on, each new peer takes the place of the oldest one that has never said anything. It had a moment for that,
    the shorter the less room there is. */
constexpr size_t cManySockets = 750;
constexpr juce::uint32 cSilentMs = 1000;

void dropOldestSilent (const Ntwk_Sockets& sockets)
{
    Ntwk_Socket* oldest = nullptr;
    const auto now = juce::Time::getMillisecondCounter();
    const auto room = cMaxSockets - juce::jmin (cMaxSockets, sockets.size());
    const auto patience = cSilentMs * room / (cMaxSockets - cManySockets);

    for (auto* socket : sockets)
        if (socket->isConnected() && ! socket->hasSettledFraming() && now - socket->getStart() >= patience
            && (oldest == nullptr || socket->getSocketID() < oldest->getSocketID()))
            oldest = socket;

    if (oldest != nullptr)
        oldest->giveUp();
}
} // namespace

Ntwk_Socket_Server::Ntwk_Socket_Server (Ntwk_Socket_Owner& owner) : mOwner (owner) {}

Ntwk_Socket_Server::~Ntwk_Socket_Server() { stop(); }

bool Ntwk_Socket_Server::startServer (int port, const juce::String& bindAddress)
{
    return mOwner.startServer (port) || beginWaitingForSocket (port, bindAddress);
}

ZTConnection* Ntwk_Socket_Server::createConnectionObject()
{
    {
        const std::lock_guard<std::mutex> guard (mLock); // whoever is in the list is not deleted meanwhile

        if (mSockets.size() >= cManySockets)
            dropOldestSilent (mSockets);
    }

    auto* socket = getSockets().size() < cMaxSockets ? mOwner.createSocket (nullptr, nullptr) : nullptr;

    if (socket == nullptr)
        return nullptr;

    socket->setBigEndian (mOwner.swapsBytes());

    const std::lock_guard<std::mutex> guard (mLock);
    mSockets.insert (socket);
    return socket;
}

void Ntwk_Socket_Server::deleteSocket (Ntwk_Socket* socket)
{
    {
        const std::lock_guard<std::mutex> guard (mLock);

        if (mSockets.erase (socket) == 0)
        {
            std::puts ("ERROR: Unabled to find socket to delete.");
            return;
        }
    }

    delete socket;
}

void Ntwk_Socket_Server::shutdown()
{
    stop();
    Ntwk_Sockets sockets;

    {
        const std::lock_guard<std::mutex> guard (mLock);
        sockets.swap (mSockets);
    }

    for (auto* socket : sockets)
    {
        socket->sayGoodbye();
        delete socket;
    }
}

Ntwk_Sockets Ntwk_Socket_Server::getSockets() const
{
    const std::lock_guard<std::mutex> guard (mLock);
    return mSockets;
}
