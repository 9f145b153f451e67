#include "platform/app/ZTConnectionStream.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>

const std::atomic<bool> ZTSocketStream::cNeverGivenUp{ false };

namespace
{
/** A fader that was moved on a dead line must not jump when the line is back, long after. */
constexpr int cMaxUnconfirmedMs = 5000;

/** Waits in short steps, till one of them returns true. */
template <typename Step>
bool waitFor (int timeOutMs, const std::atomic<bool>& isGivenUp, Step step)
{
    constexpr int cStepMs = 50;

    for (int left = timeOutMs; left > 0 && ! isGivenUp; left -= cStepMs)
        if (step (std::min (left, cStepMs)))
            return true;

    return false;
}

std::optional<in_addr> lookUp (const std::string& hostName)
{
    addrinfo hints{};
    hints.ai_family = AF_INET;
    hints.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;

    if (::getaddrinfo (hostName.c_str(), nullptr, &hints, &found) != 0 || found == nullptr)
        return {};

    const auto address = reinterpret_cast<const sockaddr_in*> (found->ai_addr)->sin_addr;
    ::freeaddrinfo (found);
    return address;
}

/** A name server may take half a minute to say no, so the question is asked on a thread that can be left
    behind. */
std::optional<in_addr> findAddress (const juce::String& hostName, int timeOutMs,
                                    const std::atomic<bool>& isGivenUp)
{
    in_addr numeric{};

    if (::inet_pton (AF_INET, hostName.toRawUTF8(), &numeric) == 1)
        return numeric;

    struct Question
    {
        std::mutex lock;
        std::condition_variable answered;
        bool done = false;
        std::optional<in_addr> answer;
    };

    auto question = std::make_shared<Question>();

    std::thread (
        [question, name = hostName.toStdString()]
        {
            const auto answer = lookUp (name);
            const std::lock_guard<std::mutex> guard (question->lock);
            question->answer = answer;
            question->done = true;
            question->answered.notify_one();
        })
        .detach();

    std::unique_lock<std::mutex> guard (question->lock);
    waitFor (timeOutMs, isGivenUp,
             [&] (int stepMs)
             {
                 return question->answered.wait_for (guard, std::chrono::milliseconds (stepMs),
                                                     [&] { return question->done; });
             });
    return question->answer;
}

bool finishConnecting (int handle, int timeOutMs, const std::atomic<bool>& isGivenUp)
{
    pollfd waiting{ handle, POLLOUT, 0 };

    if (! waitFor (timeOutMs, isGivenUp, [&] (int stepMs) { return ::poll (&waiting, 1, stepMs) == 1; }))
        return false;

    int error = 0;
    socklen_t size = sizeof (error);
    return ::getsockopt (handle, SOL_SOCKET, SO_ERROR, &error, &size) == 0 && error == 0;
}
} // namespace

ZTSocketStream::ZTSocketStream (int connectedHandle, const juce::String& peerName)
    : mHandle (connectedHandle), mPeerName (peerName)
{
    // a tablet that has left the network says nothing: ask it every few seconds, and give it up after a while
    constexpr std::array<int, 3> cOptions[] = { { IPPROTO_TCP, TCP_NODELAY, 1 },
                                                { SOL_SOCKET, SO_KEEPALIVE, 1 },
                                                { IPPROTO_TCP, TCP_KEEPIDLE, 10 },
                                                { IPPROTO_TCP, TCP_KEEPINTVL, 5 },
                                                { IPPROTO_TCP, TCP_USER_TIMEOUT, 30000 } };

    for (auto& [level, option, value] : cOptions)
        ::setsockopt (mHandle, level, option, &value, sizeof (value));

    ::fcntl (mHandle, F_SETFL, ::fcntl (mHandle, F_GETFL) | O_NONBLOCK);
}

ZTSocketStream::~ZTSocketStream() { ::close (mHandle); }

std::unique_ptr<ZTSocketStream> ZTSocketStream::connect (const juce::String& hostName, int port,
                                                         int timeOutMs, const std::atomic<bool>& isGivenUp)
{
    const auto address = findAddress (hostName, timeOutMs, isGivenUp);

    if (! address || port <= 0 || port > 65535)
        return {};

    const int handle = ::socket (AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);

    if (handle < 0)
        return {};

    sockaddr_in target{};
    target.sin_family = AF_INET;
    target.sin_port = htons (static_cast<uint16_t> (port));
    target.sin_addr = *address;

    if (::connect (handle, reinterpret_cast<const sockaddr*> (&target), sizeof (target)) == 0
        || (errno == EINPROGRESS && finishConnecting (handle, timeOutMs, isGivenUp)))
    {
        auto stream = std::make_unique<ZTSocketStream> (handle, hostName);
        ::setsockopt (handle, IPPROTO_TCP, TCP_USER_TIMEOUT, &cMaxUnconfirmedMs, sizeof (cMaxUnconfirmedMs));
        return stream;
    }

    ::close (handle);
    return {};
}

ssize_t ZTSocketStream::read (void* destination, size_t maxBytes)
{
    return ::recv (mHandle, destination, maxBytes, 0);
}

ssize_t ZTSocketStream::write (const void* source, size_t numBytes)
{
    return ::send (mHandle, source, numBytes, MSG_NOSIGNAL);
}
