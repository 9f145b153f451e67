#include "platform/app/ZTConnectionServer.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

namespace
{
/** Accepting fails at once, and again, while the process has no descriptor left. */
constexpr int cPauseAfterFailureMs = 100;
} // namespace

ZTConnectionServer::ZTConnectionServer() : mStopHandle (::eventfd (0, EFD_CLOEXEC | EFD_NONBLOCK)) {}

ZTConnectionServer::~ZTConnectionServer()
{
    jassert (! mThread.joinable());
    stop();
    ::close (mStopHandle);
}

bool ZTConnectionServer::beginWaitingForSocket (int port, const juce::String& bindAddress)
{
    stop();

    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons (static_cast<uint16_t> (port));
    address.sin_addr.s_addr = htonl (INADDR_ANY);

    if (bindAddress.isNotEmpty() && ::inet_pton (AF_INET, bindAddress.toRawUTF8(), &address.sin_addr) != 1)
        return false;

    mListener = ::socket (AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    const int on = 1;
    ::setsockopt (mListener, SOL_SOCKET, SO_REUSEADDR, &on, sizeof (on));

    auto* bound = reinterpret_cast<sockaddr*> (&address);
    socklen_t size = sizeof (address);

    if (::bind (mListener, bound, size) != 0 || ::listen (mListener, SOMAXCONN) != 0
        || ::getsockname (mListener, bound, &size) != 0)
    {
        stop();
        return false;
    }

    mPort = ntohs (address.sin_port);
    mThread = std::thread ([this] { run(); });
    return true;
}

void ZTConnectionServer::stop()
{
    juce::uint64 count = 1;
    juce::ignoreUnused (::write (mStopHandle, &count, sizeof (count)));

    if (mThread.joinable())
        mThread.join();

    juce::ignoreUnused (::read (mStopHandle, &count, sizeof (count)));

    if (mListener >= 0)
        ::close (std::exchange (mListener, -1));

    mPort = 0;
}

void ZTConnectionServer::run()
{
    for (;;)
    {
        pollfd handles[] = { { mStopHandle, POLLIN, 0 }, { mListener, POLLIN, 0 } };
        ::poll (handles, 2, -1);

        if (handles[0].revents != 0)
            return;

        sockaddr_in caller{};
        socklen_t size = sizeof (caller);
        const int handle = ::accept4 (mListener, reinterpret_cast<sockaddr*> (&caller), &size, SOCK_CLOEXEC);

        if (handle < 0)
        {
            if (errno == EMFILE || errno == ENFILE || errno == ENOBUFS || errno == ENOMEM)
                ::poll (handles, 1, cPauseAfterFailureMs);

            continue;
        }

        char name[INET_ADDRSTRLEN] = "";
        ::inet_ntop (AF_INET, &caller.sin_addr, name, sizeof (name));
        auto stream = std::make_unique<ZTSocketStream> (handle, name);

        if (auto* connection = createConnectionObject())
        {
            connection->setStranger();
            connection->start (std::move (stream));
        }
    }
}
