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

/** The running instance has a working folder of its own. */
juce::String withAbsoluteFiles (const juce::String& commandLine)
{
    auto tokens = juce::StringArray::fromTokens (commandLine, true);
    for (auto& token : tokens)
        if (const auto file = juce::File::getCurrentWorkingDirectory().getChildFile (token.unquoted());
            ! token.startsWithChar ('-') && file.existsAsFile())
            token = file.getFullPathName().quoted();
    return tokens.joinIntoString (" ");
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

bool ZTInstanceLink::becomeFirst (std::function<void (const juce::String&)> secondLaunch)
{
    sockaddr_un address;
    if (! makeAddress (socketPath, address))
        return true;

    lock = ::open (lockPath.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (lock >= 0 && ::flock (lock, LOCK_EX | LOCK_NB) != 0)
        return false;

    onSecondLaunch = std::move (secondLaunch);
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

bool ZTInstanceLink::handOver (const juce::String& commandLine)
{
    sockaddr_un address;
    if (! makeAddress (socketPath, address))
        return false;

    // An instance that has only just started may not listen yet.
    const int connection = ::socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    bool connected = false;
    for (int attempt = 0; attempt < 20 && ! connected; ++attempt)
    {
        connected = ::connect (connection, (sockaddr*) &address, sizeof (address)) == 0;
        if (! connected)
            juce::Thread::sleep (100);
    }

    const auto text = withAbsoluteFiles (commandLine).toStdString();
    const bool sent =
        connected && ::send (connection, text.data(), text.size(), MSG_NOSIGNAL) == (ssize_t) text.size();
    ::close (connection);
    return sent;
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

    const auto commandLine = juce::String::fromUTF8 (text.data(), (int) text.size());
    close (connection);
    if (count == 0)
        onSecondLaunch (commandLine);
}

void ZTInstanceLink::close (int connection)
{
    juce::LinuxEventLoop::unregisterFdCallback (connection);
    received.erase (connection);
    ::close (connection);
}
