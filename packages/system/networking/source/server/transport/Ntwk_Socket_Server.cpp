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
/** Of the places: from here on, each new peer takes that of the oldest one that has never said anything. It had a moment for
    that, the shorter the less room there is. */
constexpr double cMany = 0.75;
constexpr juce::uint32 cSilentMs = 1000;

/** From here on, the host with most peers makes room for each new one. Who has to go needs the message thread for that. */
constexpr double cNearlyAll = 0.98;
constexpr std::chrono::seconds cLeaveTime{ 1 };

/** By those who stay: others are about to leave in any case. */
bool areTaken (const Ntwk_Sockets& sockets, double part)
{
    const auto numStaying = std::count_if (sockets.begin(), sockets.end(),
                                           [] (const auto* socket) { return socket->isConnected(); });
    return static_cast<double> (numStaying) >= part * static_cast<double> (Ntwk_Socket_Server::sMaxSockets);
}

Ntwk_Socket* findOldestSilent (const Ntwk_Sockets& sockets)
{
    Ntwk_Socket* oldest = nullptr;
    const auto now = juce::Time::getMillisecondCounter();
    const auto most = static_cast<double> (Ntwk_Socket_Server::sMaxSockets);
    const auto room = juce::jmax (0.0, 1 - static_cast<double> (sockets.size()) / most);
    const auto patience = static_cast<juce::uint32> (cSilentMs * room / (1 - cMany));

    for (auto* socket : sockets)
        if (socket->isConnected() && ! socket->hasSettledFraming() && now - socket->getStart() >= patience
            && (oldest == nullptr || socket->getSocketID() < oldest->getSocketID()))
            oldest = socket;

    return oldest;
}

/** One that has hung up, if there is any. Else the one on which nothing has happened for longest, of the host with most peers;
    first those that follow nothing. As long as there are others, hosts with a few keep all that follow something. */
Ntwk_Socket* findQuietestOfLargestHost (const Ntwk_Sockets& sockets)
{
    constexpr size_t ofAStudio = 10;
    std::map<size_t, size_t> numOfHost;

    for (const auto* socket : sockets)
        numOfHost[socket->getHostNumber()] += socket->isConnected() ? 1 : 0;

    const auto now = juce::Time::getMillisecondCounter();
    const auto order = [&] (const Ntwk_Socket* socket)
    {
        const auto number = numOfHost[socket->getHostNumber()];
        const auto isFollowing = socket->isFollowing();
        return std::make_tuple (socket->isConnected(), socket->hasSaidAll(),
                                ! isFollowing || number > ofAStudio, number, ! isFollowing,
                                static_cast<juce::int32> (now - socket->getLastUse())); // some speak just now
    };
    const auto quietest = std::max_element (
        sockets.begin(), sockets.end(), [&] (const auto* a, const auto* b) { return order (a) < order (b); });
    return quietest != sockets.end() && (*quietest)->isConnected() ? *quietest : nullptr;
}

void makeRoom (const Ntwk_Sockets& sockets)
{
    auto* leaving = areTaken (sockets, cMany) ? findOldestSilent (sockets) : nullptr;

    if (leaving == nullptr && areTaken (sockets, cNearlyAll))
        leaving = findQuietestOfLargestHost (sockets);

    if (leaving != nullptr)
        leaving->giveUp();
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
        std::unique_lock<std::mutex> guard (mLock); // whoever is in the list is not deleted meanwhile
        makeRoom (mSockets);

        if (! mHasLeft.wait_for (guard, cLeaveTime, [this] { return mSockets.size() < sMaxSockets; }))
            return nullptr;
    }

    auto* socket = mOwner.createSocket (nullptr, nullptr);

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

    mHasLeft.notify_one();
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
