/*
 * Lets programs reach driver services over a Unix socket. One thread accepts connections, turns
 * away users other than this one and root, and gives each connection a greeting and a first
 * worker. Workers take turns reading requests and carry them out side by side, except that posted
 * and told calls run in order while reading. Opening a service creates the user client, whose
 * buffers, descriptors and notifications travel back through the task on the same socket.
 * Connections live as long as their detached workers, so `stop` ends the acceptor, hangs up on
 * everyone and waits until the connections are gone.
 */
#include "driver/kernel/UserClientServer.h"

#include "driver/kernel/IOLog.h"
#include "driver/kernel/IOUserClient.h"
#include "platform/ZTUserClientFrame.h"
#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <map>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>
#include <utility>

namespace
{
using Frame = ZTUserClientFrame;

constexpr int kSendTimeoutSeconds = 5;
constexpr int kLongestClosingMs = 1000;
constexpr uint32_t kMaxWorkers = 512;
constexpr uint64_t kPageSize = 4096;

/** A program at the other end of a socket, and the addresses that it keeps free for shared buffers. */
class SocketTask final : public IOTask
{
public:
    explicit SocketTask (int connectedSocket) : socket (connectedSocket) {}
    ~SocketTask() override { ::close (socket); }

    void setArena (uint64_t base, uint64_t size)
    {
        const std::lock_guard<std::mutex> held (lock);
        freeRanges = { { base, size } };
    }

    // The address is chosen here and sent along with the descriptor. No answer is awaited, so a
    // result other than 0 says that the frame went out, not that the program has mapped the
    // buffer.
    uint64_t mapBuffer (int descriptor, uint64_t size) override
    {
        const uint64_t address = takeRange (size);
        if (address == 0)
            return 0;
        Frame::Header header;
        header.kind = Frame::kMapBuffer;
        header.value = address;
        header.value2 = size;
        return send (header, nullptr, descriptor) ? address : 0;
    }

    void unmapBuffer (uint64_t address, uint64_t size) override
    {
        Frame::Header header;
        header.kind = Frame::kUnmapBuffer;
        header.value = address;
        header.value2 = size;
        // The frame goes out before the range is free again, so a new buffer at this address is
        // announced only after the old one was taken away.
        send (header, nullptr);
        giveRange (address, size);
    }

    bool giveDescriptor (uint64_t name, int descriptor) override
    {
        Frame::Header header;
        header.kind = Frame::kGiveDescriptor;
        header.value = name;
        return send (header, nullptr, descriptor);
    }

    bool notify (const ZTUserClientNotification& notification) override
    {
        Frame::Header header;
        header.kind = Frame::kNotification;
        header.length = sizeof (notification);
        return send (header, &notification);
    }

    bool send (const Frame::Header& header, const void* data, int descriptor = -1)
    {
        const std::lock_guard<std::mutex> held (writeLock);
        if (Frame::write (socket, header, data, descriptor))
            return true;
        hangUp(); // a program that does not read keeps nobody waiting a second time
        return false;
    }

    // Shuts the socket down without closing it: a blocked read wakes up, while the descriptor
    // number stays taken until the task is destroyed.
    void hangUp() { ::shutdown (socket, SHUT_RDWR); }

    const int socket;

private:
    // Takes the first range that fits: with 0x10000 bytes free at 0x100000, a request for 0x3000
    // returns 0x100000 and leaves 0xD000 free at 0x103000. 0 means that no range is large enough;
    // it is never a real address, because `openService` refuses a base of 0.
    uint64_t takeRange (uint64_t size)
    {
        const std::lock_guard<std::mutex> held (lock);
        for (auto range = freeRanges.begin(); range != freeRanges.end(); ++range)
        {
            if (range->second < size)
                continue;
            const uint64_t address = range->first;
            const uint64_t rest = range->second - size;
            freeRanges.erase (range);
            if (rest > 0)
                freeRanges[address + size] = rest;
            return address;
        }
        return 0;
    }

    // Joins the range with its free neighbours, so that returned pieces can hold a large buffer
    // again. With 0x1000 bytes free at 0x1000 and at 0x3000, giving back 0x1000 at 0x2000 first
    // takes in the next range and is 0x2000 long, then the range at 0x1000 takes that in and is
    // 0x3000 long.
    void giveRange (uint64_t address, uint64_t size)
    {
        const std::lock_guard<std::mutex> held (lock);
        auto range = freeRanges.emplace (address, size).first;
        if (const auto next = std::next (range); next != freeRanges.end() && address + size == next->first)
        {
            range->second += next->second;
            freeRanges.erase (next);
        }
        if (range != freeRanges.begin())
            if (const auto previous = std::prev (range); previous->first + previous->second == range->first)
            {
                previous->second += range->second;
                freeRanges.erase (range);
            }
    }

    std::mutex writeLock; // one frame at a time

    std::mutex lock;                         // guards the ranges
    std::map<uint64_t, uint64_t> freeRanges; // address, size
};

/** One program's connection, kept alive by its workers. */
class Connection : public std::enable_shared_from_this<Connection>
{
public:
    /** `waitForOthers` is called before the program opens a service. */
    Connection (int connectedSocket, pid_t owner, std::function<void()> waitForOthers)
        : task (std::make_shared<SocketTask> (connectedSocket)), program (owner),
          waitBeforeOpening (std::move (waitForOthers))
    {
    }

    ~Connection()
    {
        // An open that was still under way when the program hung up can set `client` after `close`
        // has emptied it; that one is closed here.
        if (client != nullptr)
            client->clientClose();
    }

    void greet()
    {
        Frame::Header header;
        header.kind = Frame::kGreeting;
        task->send (header, nullptr);
    }

    void hangUp() { task->hangUp(); }

    /** True when that program has hung up, and what it left is not cleared away yet. */
    bool isClosing (pid_t ofProgram) const
    {
        // A timeout of 0 asks without waiting, and `POLLRDHUP` tells of the hang-up even while
        // unread requests remain.
        pollfd state{ task->socket, POLLRDHUP, 0 };
        return program == ofProgram && ! closed && ::poll (&state, 1, 0) > 0;
    }

    /** Called by many threads. Returns when the connection is over, or when enough others wait for
        requests. */
    void work()
    {
        Frame frame;
        for (;;)
        {
            std::unique_lock<std::mutex> reading (readLock, std::defer_lock);
            ++idleWorkers;
            reading.lock();
            const bool received = readRequest (frame);
            // The last idle worker starts another before it carries out its own request, or nobody
            // would read while it is busy. At `kMaxWorkers` reading pauses until a worker is done.
            if (received && --idleWorkers == 0 && numWorkers < kMaxWorkers)
                startWorker();
            if (! received)
            {
                // The condition above stopped at `received`, so the count is lowered here. The
                // first worker to get this far clears the client away, still holding `readLock`;
                // the others then find `ended` set and just leave.
                --idleWorkers;
                if (! std::exchange (ended, true))
                    close();
                return;
            }
            reading.unlock();
            handle (frame);
            // This thread is not in the count: with 5 others idle it leaves, with 4 it goes back
            // to reading.
            if (idleWorkers > kSpareWorkers)
                return;
        }
    }

    void startWorker()
    {
        ++numWorkers;
        std::thread (
            [self = shared_from_this()]
            {
                self->work();
                --self->numWorkers;
            })
            .detach();
    }

private:
    static constexpr uint32_t kSpareWorkers = 4;

    /** The next request that somebody waits for. Posted calls before it are carried out on the way, since their
        order counts. */
    bool readRequest (Frame& frame)
    {
        while (! ended && Frame::read (task->socket, frame))
        {
            if (frame.header.kind != Frame::kPost && frame.header.kind != Frame::kTell)
                return true;
            // Runs under `readLock`, so the next request is not even read until this call is done.
            handle (frame);
        }
        return false;
    }

    void close()
    {
        // The client is taken out under the lock but told outside it, so a slow `clientDied` does
        // not block `currentClient`. `closed` is set last, since the program's next connection
        // waits for the cleanup to be complete.
        std::shared_ptr<IOUserClient> closing;
        {
            const std::lock_guard<std::mutex> held (clientLock);
            std::swap (closing, client);
        }
        if (closing != nullptr)
            closing->clientDied();
        closed = true;
    }

    void handle (const Frame& frame)
    {
        if (frame.descriptor >= 0)
            ::close (frame.descriptor); // programs have none to send
        switch (frame.header.kind)
        {
            case Frame::kOpenService:
                reply (frame, openService (frame), nullptr, 0);
                break;
            case Frame::kGetProperty:
                replyProperty (frame);
                break;
            case Frame::kCall:
            case Frame::kPost:
            case Frame::kTell:
                replyCall (frame);
                break;
            default:
                hangUp();
                break;
        }
    }

    IOReturn openService (const Frame& frame)
    {
        waitBeforeOpening();
        const std::lock_guard<std::mutex> held (clientLock);
        const uint64_t base = frame.header.value, size = frame.header.value2;
        // A connection has one client at most. A base of 0 would look like a failure of
        // `mapBuffer`, and the last test keeps base + size within 64 bits. After a refusal
        // `client` stays null, so the program may try again.
        if (client != nullptr || base == 0 || base % kPageSize != 0 || size > UINT64_MAX - base)
            return kIOReturnBadArgument;
        service = IOService::find (std::string (frame.data.begin(), frame.data.end()));
        if (service == nullptr)
            return kIOReturnNoDevice;
        // The addresses must be there first, because the user client may map buffers while it
        // starts.
        task->setArena (base, size);
        client = IOUserClient::create (*service, task);
        return client != nullptr ? kIOReturnSuccess : kIOReturnNotAttached;
    }

    std::shared_ptr<IOUserClient> currentClient()
    {
        const std::lock_guard<std::mutex> held (clientLock);
        return client;
    }

    void replyProperty (const Frame& frame)
    {
        std::string value;
        // `service` is set before `client` under the same lock, so a client means that there is a
        // service to ask. Without one the reply is an empty string, still with success.
        if (currentClient() != nullptr)
            value = service->getProperty (std::string (frame.data.begin(), frame.data.end()));
        reply (frame, kIOReturnSuccess, value.data(), std::min<size_t> (value.size(), frame.header.capacity));
    }

    void replyCall (const Frame& frame)
    {
        const std::shared_ptr<IOUserClient> target = currentClient();
        // The extra byte in the allocation keeps a capacity of 0 from asking `calloc` for nothing,
        // which may give null and would pass for a lack of memory.
        size_t length = std::min (frame.header.capacity, Frame::kMaxLength);
        // Whoever asks for much room he doesn't need must not cost the others the time to clear it.
        const std::unique_ptr<uint8_t[], decltype (&std::free)> output (
            static_cast<uint8_t*> (std::calloc (length + 1, 1)), &std::free);
        const bool canCall = target != nullptr && output != nullptr;
        const IOReturn result = canCall
                                    ? target->callMethod (uint32_t (frame.header.value), frame.data.data(),
                                                          frame.data.size(), output.get(), length)
                                    : kIOReturnNotOpen;
        // The literal's three zeros and its terminator make four bytes, so only a successful reply
        // of four zero bytes is plain. A posted call stays silent then and reports any other
        // outcome; a told one gets no reply at all, and an ordinary call gets one either way.
        const bool isPlainSuccess = result == kIOReturnSuccess && length == sizeof (uint32_t)
                                    && std::equal (output.get(), output.get() + 4, "\0\0\0");
        if (frame.header.kind == Frame::kCall || (frame.header.kind == Frame::kPost && ! isPlainSuccess))
            reply (frame, result, output.get(), canCall ? length : 0);
    }

    void reply (const Frame& request, IOReturn result, const void* data, size_t size)
    {
        Frame::Header header;
        header.kind = Frame::kReply;
        // Workers finish in any order, so this number is what ties a reply to its request.
        header.callID = request.header.callID;
        header.value = result;
        header.length = uint32_t (size);
        task->send (header, data);
    }

    const std::shared_ptr<SocketTask> task;
    const pid_t program;
    const std::function<void()> waitBeforeOpening;
    std::atomic<bool> closed{ false };
    std::mutex readLock; // one worker at a time waits for the next request
    bool ended = false;
    std::atomic<uint32_t> idleWorkers{ 0 }, numWorkers{ 0 };

    std::mutex clientLock;
    std::shared_ptr<IOService> service;
    std::shared_ptr<IOUserClient> client;
};

bool fillAddress (const std::string& path, sockaddr_un& address)
{
    address = {};
    address.sun_family = AF_UNIX;
    // A path that fills `sun_path` is refused too, so that a zero is left to end the string: of
    // 108 bytes, 107 can be used.
    if (path.empty() || path.size() >= sizeof (address.sun_path))
        return false;
    std::memcpy (address.sun_path, path.c_str(), path.size());
    return true;
}

/** True when somebody listens on the path. What a killed driver left behind does not answer. */
bool isServed (const sockaddr_un& address)
{
    const int probe = ::socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const bool served =
        ::connect (probe, reinterpret_cast<const sockaddr*> (&address), sizeof (address)) == 0;
    ::close (probe);
    return served;
}

ucred peerOf (int socket)
{
    // These values stay when the query fails, and a uid of -1 matches neither root nor this user,
    // so `isAllowed` refuses.
    ucred peer{ 0, uid_t (-1), gid_t (-1) };
    socklen_t size = sizeof (peer);
    ::getsockopt (socket, SOL_SOCKET, SO_PEERCRED, &peer, &size);
    return peer;
}

/** Whoever reaches the driver can write to hardware: that is for this user, and for root. */
bool isAllowed (const ucred& peer) { return peer.uid == ::geteuid() || peer.uid == 0; }
} // namespace

struct UserClientServer::Connections
{
    std::mutex lock;
    std::vector<std::weak_ptr<Connection>> open;

    /** Levels that a program posted before it hung up must not come after those of its next connection, and its
        plug-ins would take the room of the new ones.
    */
    void waitForClosing (pid_t program)
    {
        const auto isClosing = [&]
        {
            const std::lock_guard<std::mutex> held (lock);
            return std::any_of (open.begin(), open.end(),
                                [program] (const auto& entry)
                                {
                                    const auto connection = entry.lock();
                                    return connection != nullptr && connection->isClosing (program);
                                });
        };
        // Gives up after about a second, so a slow cleanup delays the new connection but does not
        // shut it out. Each look takes the lock afresh, which lets `add` go on in between.
        for (int ms = 0; ms < kLongestClosingMs && isClosing(); ++ms)
            std::this_thread::sleep_for (std::chrono::milliseconds (1));
    }

    void add (const std::shared_ptr<Connection>& connection)
    {
        const std::lock_guard<std::mutex> held (lock);
        open.erase (
            std::remove_if (open.begin(), open.end(), [] (const auto& entry) { return entry.expired(); }),
            open.end());
        open.push_back (connection);
    }

    void closeAll()
    {
        std::vector<std::weak_ptr<Connection>> closing;
        {
            const std::lock_guard<std::mutex> held (lock);
            closing.swap (open);
        }
        // Hangs up on all of them before waiting for the first, so they wind down together. A
        // worker must not end up here: it would wait for its own connection.
        for (const auto& entry : closing)
            if (const auto connection = entry.lock())
                connection->hangUp();
        for (const auto& entry : closing)
            while (! entry.expired())
                std::this_thread::sleep_for (std::chrono::milliseconds (1));
    }
};

bool UserClientServer::start (const std::string& path, std::string& error)
{
    const auto fail = [&] (const std::string& reason)
    {
        error = "cannot listen on '" + path + "': " + reason;
        if (listener >= 0)
            ::close (std::exchange (listener, -1));
        return false;
    };

    sockaddr_un address;
    if (! fillAddress (path, address))
        return fail ("the path is empty or too long");
    // Asked before the `unlink` below, which would otherwise take the path away from a running
    // driver.
    anotherAnswers = isServed (address);
    if (anotherAnswers)
        return fail ("a driver is running there already");
    ::unlink (path.c_str());

    listener = ::socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    // With 0177 masked out `bind` creates the socket file as 0600, so there is no moment with
    // wider rights. The mask counts for the whole process and is put back at once.
    const mode_t previousMask = ::umask (0177);
    const bool bound = ::bind (listener, reinterpret_cast<sockaddr*> (&address), sizeof (address)) == 0;
    ::umask (previousMask);
    if (! bound || ::listen (listener, SOMAXCONN) != 0 || ::pipe (wakeUp) != 0)
        return fail (std::strerror (errno));

    socketPath = path;
    connections = std::make_shared<Connections>();
    acceptor = std::thread ([this] { acceptConnections(); });
    return true;
}

void UserClientServer::acceptConnections()
{
    pollfd events[] = { { listener, POLLIN, 0 }, { wakeUp[0], POLLIN, 0 } };
    bool toldOwnProcess = false;
    for (;;)
    {
        if (::poll (events, 2, -1) < 0 && errno != EINTR)
            return;
        if (events[1].revents != 0)
            return;
        const int socket = events[0].revents != 0 ? ::accept4 (listener, nullptr, nullptr, SOCK_CLOEXEC) : -1;
        if (socket < 0)
        {
            // Without a descriptor left, the program goes on waiting, and so does its event.
            constexpr int pauseMs = 100;
            // Waits on the pipe alone: the listener's event is still set and would make the loop
            // spin, while `stop` gets through during the pause.
            if (errno == EMFILE || errno == ENFILE || errno == ENOBUFS || errno == ENOMEM)
                ::poll (events + 1, 1, pauseMs);
            continue;
        }
        const ucred peer = peerOf (socket);
        if (! isAllowed (peer))
        {
            IOLog ("ZTK2System: a program of another user was turned away.\n");
            ::close (socket);
            continue;
        }
        if (! ownProcessMayCome && peer.pid == ::getpid())
        {
            if (! std::exchange (toldOwnProcess, true))
                IOLog ("ZTK2System: a card cannot be its own loudspeaker or microphone.\n");
            ::close (socket);
            continue;
        }
        const timeval timeout{ kSendTimeoutSeconds, 0 };
        ::setsockopt (socket, SOL_SOCKET, SO_SNDTIMEO, &timeout, sizeof (timeout));
        const auto connection = std::make_shared<Connection> (
            socket, peer.pid, [all = connections, peer] { all->waitForClosing (peer.pid); });
        // This thread never waits for anything, so only a frozen driver does not greet.
        connection->greet();
        // Listed before its worker starts, so `closeAll` and `waitForClosing` know of the
        // connection before a request is carried out.
        connections->add (connection);
        connection->startWorker();
    }
}

void UserClientServer::stop()
{
    if (! acceptor.joinable())
        return;
    const char byte = 0;
    // Nobody reads the byte, so the pipe stays readable and the acceptor finds it even if it is
    // busy with a new connection now.
    [[maybe_unused]] const ssize_t written = ::write (wakeUp[1], &byte, 1);
    // Must come before the rest: the thread still polls these descriptors, and could add a
    // connection that `closeAll` would miss.
    acceptor.join();
    ::unlink (socketPath.c_str());
    for (const int descriptor : { listener, wakeUp[0], wakeUp[1] })
        ::close (descriptor);
    listener = -1;
    connections->closeAll();
}
