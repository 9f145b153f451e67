#include "platform/app/ZTInstanceLink.h"

#include "platform/ZTFolders.h"

#include <csignal>
#include <fcntl.h>
#include <sys/epoll.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace
{
constexpr size_t maxCommandLine = 65536;

/** An instance that starts with several units, or ends, needs some seconds. */
constexpr int patienceSeconds = 10;

/** The first answer to a command line. */
enum Taken : char
{
    takenForGood,    ///< nothing more comes
    takenWithResult, ///< messages follow
};

/** What a launch hears afterwards: text, and its exit code as the last. */
struct Message
{
    uint8_t stream; ///< 0 for the exit code
    uint8_t exitCode;
    uint16_t size; ///< of the text that follows
};

/** Goes into the socket as a whole or not at all. */
constexpr size_t maxText = 4096;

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

bool receive (int connection, void* data, size_t size)
{
    return size == 0 || ::recv (connection, data, size, MSG_WAITALL) == (ssize_t) size;
}

/** Prints what the running instance says to this launch; false when it ends without a result. */
bool hearResult (int connection, int& exitCode)
{
    const timeval noLimit{};
    ::setsockopt (connection, SOL_SOCKET, SO_RCVTIMEO, &noLimit, sizeof (noLimit));
    for (const int signal : { SIGTERM, SIGINT, SIGHUP })
        std::signal (signal, SIG_DFL); // whoever handles them needs a message loop

    char taken = takenForGood;
    bool isOver = receive (connection, &taken, 1) && taken == takenForGood;
    Message message;
    while (! isOver && receive (connection, &message, sizeof (message)))
    {
        std::string text (message.size, 0);
        if (! receive (connection, text.data(), text.size()))
            break;
        isOver = message.stream == 0;
        if (isOver)
            exitCode = message.exitCode;
        auto* const output = message.stream == STDOUT_FILENO ? stdout : stderr;
        std::fwrite (text.data(), 1, text.size(), output);
        std::fflush (output);
    }
    ::close (connection);
    return isOver;
}

void tell (int connection, Message message, const std::string& text = {})
{
    message.size = (uint16_t) text.size();
    const auto whole = std::string ((const char*) &message, sizeof (message)) + text;
    ::send (connection, whole.data(), whole.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
}

/** The toolkit reads on behind a text that ends within a letter. The names of files may hold anything else. */
bool endsWell (const std::string& text)
{
    constexpr size_t longestRest = 3;
    const auto last = text.end() - (std::ptrdiff_t) std::min (text.size(), longestRest);
    return text.find ('\0') == text.npos
           && (std::all_of (last, text.end(), [] (char c) { return c > 0; })
               || juce::CharPointer_UTF8::isValidString (text.data(), (int) text.size()));
}
} // namespace

ZTInstanceLink::Caller::~Caller() { ::close (connection); }

void ZTInstanceLink::Caller::write (int stream, const std::string& text) const
{
    for (size_t done = 0; done < text.size(); done += maxText)
        tell (connection, { (uint8_t) stream, 0, 0 }, text.substr (done, maxText));
}

void ZTInstanceLink::Caller::answer (int exitCode) const { tell (connection, { 0, (uint8_t) exitCode, 0 }); }

//======================================================================================================================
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
        socketListener.stop();
        ::close (sockets);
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
    int unused = 0;
    return launch (commandLine, unused);
}

ZTInstanceLink::Launch
ZTInstanceLink::launch (const juce::String& commandLine,
                        std::function<void (const juce::String&, std::unique_ptr<Caller>)> laterLaunch,
                        int& exitCode)
{
    onLaterWork = std::move (laterLaunch);
    return launch (commandLine, exitCode);
}

ZTInstanceLink::Launch ZTInstanceLink::launch (const juce::String& commandLine, int& exitCode)
{
    const auto end = juce::Time::getMillisecondCounter() + patienceSeconds * 1000;
    while (! becomeFirst())
    {
        if (const int connection = handOver (commandLine); connection >= 0)
            return hearResult (connection, exitCode) ? Launch::handedOver : Launch::abandoned;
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

    // The toolkit may still use what was taken away while another message loop ran inside of a call. So this one
    // stays, whatever connections come and go.
    sockets = ::epoll_create1 (EPOLL_CLOEXEC);
    watch (listener);
    socketListener.start (sockets, [this] { serve(); });
    return true;
}

void ZTInstanceLink::watch (int socket) const
{
    epoll_event event{};
    event.events = EPOLLIN;
    event.data.fd = socket;
    ::epoll_ctl (sockets, EPOLL_CTL_ADD, socket, &event);
}

/** One at a time: whoever gets a command line may serve the others meanwhile. */
void ZTInstanceLink::serve()
{
    epoll_event event{};
    if (::epoll_wait (sockets, &event, 1, 0) != 1)
        return;
    if (event.data.fd == listener)
        accept();
    else
        read (event.data.fd);
}

/** The connection to the running instance once that has taken the command line, else -1. One that ends hangs up
    instead. */
int ZTInstanceLink::handOver (const juce::String& commandLine) const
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
                       && ::shutdown (connection, SHUT_WR) == 0
                       && ::recv (connection, &answer, 1, MSG_PEEK) == 1;
    if (taken)
        return connection;
    ::close (connection);
    return -1;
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
    watch (connection);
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
    const char answer = onLaterWork != nullptr ? takenWithResult : takenForGood;
    const bool taken = count == 0 && endsWell (text)
                       && ! juce::MessageManager::getInstance()->hasStopMessageBeenSent()
                       && ::send (connection, &answer, 1, MSG_NOSIGNAL) == 1;
    const auto commandLine = juce::String::fromUTF8 (text.data(), (int) text.size());
    if (taken && onLaterWork != nullptr)
    {
        ::epoll_ctl (sockets, EPOLL_CTL_DEL, connection, nullptr);
        received.erase (connection);
        return onLaterWork (commandLine, std::make_unique<Caller> (connection));
    }
    close (connection);
    if (taken)
        onLaterLaunch (commandLine);
}

void ZTInstanceLink::close (int connection)
{
    received.erase (connection);
    ::close (connection);
}
