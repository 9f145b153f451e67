#include "platform/app/ZTInstanceLink.h"

#include "platform/ZTFolders.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace
{
constexpr size_t maxCommandLine = 65536;

/** An instance that starts with several units, or ends, needs some seconds. */
constexpr int patienceSeconds = 10;

std::string inRuntimeFolder (const juce::String& name)
{
    const auto folder = ZTFolders::runtime();
    return folder.empty() ? std::string() : folder + "/" + name.toStdString();
}

bool makeAddress (const std::string& path, sockaddr_un& address)
{
    address = {};
    address.sun_family = AF_UNIX;
    if (path.empty() || path.size() >= sizeof (address.sun_path))
        return false;
    path.copy (address.sun_path, path.size());
    return true;
}
} // namespace

ZTInstanceLink::ZTInstanceLink (const juce::String& programName)
    : socketPath (inRuntimeFolder (programName + ".sock")), lockPath (inRuntimeFolder (programName + ".lock"))
{
}

ZTInstanceLink::~ZTInstanceLink()
{
    while (! received.empty())
        close (received.begin()->first);
    if (listener >= 0)
    {
        juce::LinuxEventLoop::unregisterFdCallback (listener);
        ::close (listener);
        ::unlink (socketPath.c_str());
    }
    if (lock >= 0)
        ::close (lock);
}

ZTInstanceLink::Launch ZTInstanceLink::launch (const juce::String& commandLine,
                                               std::function<void (const juce::String&)> laterLaunch)
{
    onLaterLaunch = std::move (laterLaunch);
    const auto end = juce::Time::getMillisecondCounter() + patienceSeconds * 1000;
    while (! becomeFirst())
    {
        if (handOver (commandLine))
            return Launch::handedOver;
        if (juce::Time::getMillisecondCounter() >= end)
            return Launch::unanswered;
        juce::Thread::sleep (20);
    }
    return Launch::first;
}

bool ZTInstanceLink::becomeFirst()
{
    sockaddr_un address;
    if (! makeAddress (socketPath, address))
        return true;

    if (lock < 0)
        lock = ::open (lockPath.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (lock >= 0 && ::flock (lock, LOCK_EX | LOCK_NB) != 0)
        return false;

    ::unlink (socketPath.c_str());
    listener = ::socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    if (::bind (listener, (sockaddr*) &address, sizeof (address)) != 0 || ::listen (listener, 8) != 0)
    {
        std::fprintf (stderr, "Later launches cannot reach this one: no socket %s.\n", socketPath.c_str());
        ::close (listener);
        listener = -1;
        return true;
    }
    juce::LinuxEventLoop::registerFdCallback (listener, [this] (int) { accept(); });
    return true;
}

/** True when the running instance has taken the command line. One that ends hangs up instead. */
bool ZTInstanceLink::handOver (const juce::String& commandLine)
{
    sockaddr_un address;
    makeAddress (socketPath, address);
    const int connection = ::socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const timeval patience{ patienceSeconds, 0 };
    ::setsockopt (connection, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof (patience));
    ::setsockopt (connection, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof (patience));

    const auto text = commandLine.toStdString();
    char answer;
    const bool taken = ::connect (connection, (sockaddr*) &address, sizeof (address)) == 0
                       && ::send (connection, text.data(), text.size(), MSG_NOSIGNAL) == (ssize_t) text.size()
                       && ::shutdown (connection, SHUT_WR) == 0 && ::recv (connection, &answer, 1, 0) == 1;
    ::close (connection);
    return taken;
}

void ZTInstanceLink::accept()
{
    const int connection = ::accept4 (listener, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK);
    if (connection < 0)
        return;

    ucred peer{};
    socklen_t size = sizeof (peer);
    if (::getsockopt (connection, SOL_SOCKET, SO_PEERCRED, &peer, &size) != 0 || peer.uid != ::geteuid())
    {
        ::close (connection);
        return;
    }
    received[connection];
    juce::LinuxEventLoop::registerFdCallback (connection, [this] (int fd) { read (fd); });
}

void ZTInstanceLink::read (int connection)
{
    char buffer[4096];
    auto& text = received[connection];
    const auto count = ::read (connection, buffer, sizeof (buffer));
    if (count < 0 && (errno == EAGAIN || errno == EINTR))
        return;
    if (count > 0 && text.size() < maxCommandLine)
    {
        text.append (buffer, (size_t) count);
        return;
    }

    // A launch that has given up, or is about to take this one's place, must not be obeyed as well.
    const bool taken = count == 0 && ! juce::MessageManager::getInstance()->hasStopMessageBeenSent()
                       && ::send (connection, "", 1, MSG_NOSIGNAL) == 1;
    const auto commandLine = juce::String::fromUTF8 (text.data(), (int) text.size());
    close (connection);
    if (taken)
        onLaterLaunch (commandLine);
}

void ZTInstanceLink::close (int connection)
{
    juce::LinuxEventLoop::unregisterFdCallback (connection);
    received.erase (connection);
    ::close (connection);
}
