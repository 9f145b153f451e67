#include "platform/ZTPeerUser.h"

#include <cstdio>
#include <fstream>
#include <netinet/in.h>
#include <string>
#include <sys/socket.h>
#include <unistd.h>

namespace
{
/** The kernel's lists, and how each begins an address of ours. Programs may reach it with a socket for both kinds. */
struct List
{
    const char* file;
    const char* prefix;
};
constexpr List lists[] = { { "/proc/net/tcp", "" }, { "/proc/net/tcp6", "0000000000000000FFFF0000" } };

std::string written (const List& list, const sockaddr_in& end)
{
    char text[16];
    std::snprintf (text, sizeof (text), "%08X:%04X ", end.sin_addr.s_addr, ntohs (end.sin_port));
    return list.prefix + std::string (text);
}

/** What follows both ends: state, queues, timer, retransmissions, user, time-out, inode. */
bool isOpenAndOfThisUser (const char* rest)
{
    unsigned user = 0;
    unsigned long inode = 0;
    return std::sscanf (rest, "%*s %*s %*s %*s %u %*s %lu", &user, &inode) == 2 && inode != 0
           && user == ::geteuid();
}
} // namespace

bool ZTPeerUser::isThisUser (int connectedSocket)
{
    sockaddr_in own{}, peer{};
    socklen_t ownSize = sizeof (own), peerSize = sizeof (peer);
    if (::getsockname (connectedSocket, reinterpret_cast<sockaddr*> (&own), &ownSize) != 0
        || ::getpeername (connectedSocket, reinterpret_cast<sockaddr*> (&peer), &peerSize) != 0
        || own.sin_family != AF_INET || peer.sin_family != AF_INET)
        return false;

    for (const auto& list : lists)
    {
        const auto ends = written (list, peer) + written (list, own);
        std::ifstream connections (list.file);
        for (std::string line; std::getline (connections, line);)
            if (const auto place = line.find (ends); place != std::string::npos)
                return isOpenAndOfThisUser (line.c_str() + place + ends.size());
    }
    return false;
}
