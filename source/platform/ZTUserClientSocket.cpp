/*
 * Talks to the driver over a Unix socket. A request enters its call in a list, writes its frame
 * through the outbox and then waits; one of the waiting threads reads frames for all of them, and
 * a thread of the connection's own reads while nobody waits. Frames are handled in the order in
 * which they come, so a buffer that is sent before a reply is mapped before the call returns.
 * Events go through a queue to a second thread. The call lock guards the list and is not held
 * while a socket is read or written.
 */
#include "platform/ZTGivenDescriptors.h"
#include "platform/ZTUserClient.h"
#include "platform/ZTUserClientFrame.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <condition_variable>
#include <csignal>
#include <cstring>
#include <deque>
#include <fcntl.h>
#include <linux/sockios.h>
#include <mutex>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <thread>
#include <unistd.h>
#include <unordered_map>
#include <utility>

namespace
{
using Frame = ZTUserClientFrame;

/** A driver that lives is never silent for so long when it is asked. */
constexpr std::chrono::milliseconds kPatience{ 1000 };

// A connection that has broken counts as readable too, so that the read that follows finds its
// end.
bool isReadable (int socket, std::chrono::milliseconds limit)
{
    pollfd readable{ socket, POLLIN, 0 };
    const timespec time{ limit.count() / 1000, limit.count() % 1000 * 1000000 };
    sigset_t signals; // would cut the wait short
    sigfillset (&signals);
    return ::ppoll (&readable, 1, &time, &signals) > 0;
}

constexpr int kNoDriver = -1, kFrozenDriver = -2; // in place of a connection

int connectTo (const std::string& path)
{
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    // A path must leave room for the closing zero, which the cleared address already has.
    if (path.empty() || path.size() >= sizeof (address.sun_path))
        return kNoDriver;
    std::memcpy (address.sun_path, path.c_str(), path.size());

    // Non-blocking just for connect(), which otherwise would wait while the driver's queue is
    // full. The fcntl() below makes the socket block again, as Frame::read() and Frame::write()
    // need it: they take EAGAIN for a broken connection.
    const int socket = ::socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    if (socket >= 0 && ::connect (socket, reinterpret_cast<sockaddr*> (&address), sizeof (address)) != 0)
    {
        // Read before close(), which may change errno.
        const bool isQueueFull = errno == EAGAIN;
        ::close (socket);
        return isQueueFull ? kFrozenDriver : kNoDriver;
    }
    ::fcntl (socket, F_SETFL, 0);
    return socket;
}

/** A new connection that the driver has greeted, or kNoDriver or kFrozenDriver. A frozen driver greets when it
    goes on: its connection is kept for the next to ask, so that only the first one waits.
*/
int connectToLivingDriver (const std::string& path)
{
    static std::mutex lock;
    // Never destroyed, so that it is still there while the program's static objects go.
    static auto& ungreeted = *new std::unordered_map<std::string, int>; // programs open the driver late, too
    // Held during the wait as well: others queue here, then find the kept connection and get their
    // answer without a wait of their own.
    const std::lock_guard<std::mutex> guard (lock);

    // A second round comes only after a kept connection has turned out to be dead; it then tries a
    // new one.
    for (;;)
    {
        const auto kept = ungreeted.find (path);
        const bool isKept = kept != ungreeted.end();
        const int socket = isKept ? kept->second : connectTo (path);
        if (socket < 0)
            return socket;
        if (! isReadable (socket, isKept ? std::chrono::milliseconds (0) : kPatience))
        {
            ungreeted[path] = socket;
            return kFrozenDriver;
        }
        // Leaves the map before it is read, since from here on it is either handed to the caller
        // or closed.
        ungreeted.erase (path);
        Frame greeting;
        if (Frame::read (socket, greeting) && greeting.header.kind == Frame::kGreeting)
            return socket;
        ::close (socket);
        if (! isKept)
            return kNoDriver; // else it died frozen, and another may be there
    }
}

/** A range of addresses kept free for the buffers that the driver shares. */
class Arena
{
public:
    ~Arena()
    {
        if (base != nullptr)
            ::munmap (base, size);
    }

    bool reserve (uint64_t wantedBase, uint64_t wantedSize)
    {
        // Without access rights the range takes up addresses but no memory.
        int flags = MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE;
        // Fails when something lies there already, where plain MAP_FIXED would replace it.
        if (wantedBase != 0)
            flags |= MAP_FIXED_NOREPLACE;

        // A process with an address limit gets a smaller one.
        for (size = wantedSize; size >= (uint64_t (1) << 20); size /= 4)
        {
            void* const range = ::mmap (reinterpret_cast<void*> (wantedBase), size, PROT_NONE, flags, -1, 0);
            if (range != MAP_FAILED)
            {
                base = static_cast<uint8_t*> (range);
                return true;
            }
        }
        return false;
    }

    bool map (uint64_t address, uint64_t length, int descriptor)
    {
        // MAP_FIXED replaces whatever lies at the address, so a range outside the arena must be
        // refused, or it would overwrite other memory of this process.
        return contains (address, length)
               && ::mmap (reinterpret_cast<void*> (address), length, PROT_READ | PROT_WRITE,
                          MAP_SHARED | MAP_FIXED, descriptor, 0)
                      != MAP_FAILED;
    }

    void unmap (uint64_t address, uint64_t length)
    {
        // Puts the empty reservation back instead of calling munmap(), which would leave a gap
        // where any other mapping of the process could land.
        if (contains (address, length))
            ::mmap (reinterpret_cast<void*> (address), length, PROT_NONE,
                    MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE | MAP_FIXED, -1, 0);
    }

    uint8_t* base = nullptr;
    uint64_t size = 0;

private:
    bool contains (uint64_t address, uint64_t length) const
    {
        const auto start = reinterpret_cast<uint64_t> (base);
        // Subtracts rather than adds, so that huge values can't overflow. With a size of 100 and a
        // length of 30, the offset may be 70 at most.
        return address >= start && length > 0 && length <= size && address - start <= size - length;
    }
};

/** The way to the driver, in order. */
class Outbox
{
public:
    explicit Outbox (int connectedSocket) : socket (connectedSocket) {}

    bool write (const Frame::Header& header, const void* data)
    {
        const std::lock_guard<std::mutex> lock (mutex);
        // What has been kept goes first, so a call can't overtake the posts before it.
        return sendWaiting() && Frame::write (socket, header, data);
    }

    /** Keeps the frame until the next one is written, or send() is called. */
    bool keep (const Frame::Header& header, const void* data)
    {
        constexpr size_t enough = 16384;
        const std::lock_guard<std::mutex> lock (mutex);
        const auto* start = reinterpret_cast<const uint8_t*> (&header);
        waiting.insert (waiting.end(), start, start + sizeof (header));
        start = static_cast<const uint8_t*> (data);
        waiting.insert (waiting.end(), start, start + header.length);
        // A limit for long gatherings: posts of 4 bytes take 36 with their header, so the 456th
        // sends them all. True may thus mean that the frame is still waiting.
        return waiting.size() < enough || sendWaiting();
    }

    void send()
    {
        const std::lock_guard<std::mutex> lock (mutex);
        sendWaiting();
    }

    /** Nothing is written any more: the socket is about to be closed. */
    void close()
    {
        const std::lock_guard<std::mutex> lock (mutex);
        sendWaiting();
        // A thread that still gathers may hold this outbox after the client is gone. Without this
        // it would write to a number that by then may belong to another file.
        socket = -1;
    }

private:
    bool sendWaiting()
    {
        size_t sent = 0;
        while (socket >= 0 && sent < waiting.size())
        {
            // May take only a part, so the loop goes on behind what was sent.
            const ssize_t count = ::send (socket, waiting.data() + sent, waiting.size() - sent, MSG_NOSIGNAL);
            if (count <= 0 && errno != EINTR)
                break;
            sent += size_t (std::max<ssize_t> (0, count));
        }
        // True with nothing waiting, too, as long as the outbox is open; write() relies on that.
        const bool isSent = socket >= 0 && sent == waiting.size();
        waiting.clear();
        return isSent;
    }

    std::mutex mutex;
    int socket;
    std::vector<uint8_t> waiting;
};

/** What a thread gathers, and for which connections. */
struct GatheredPosts
{
    int depth = 0;
    // Shared, because a client may be destroyed before the thread stops gathering.
    std::vector<std::shared_ptr<Outbox>> outboxes;
};
thread_local GatheredPosts gatheredPosts;

class SocketClient final : public ZTUserClient
{
public:
    SocketClient (int connectedSocket, std::string socketPath)
        : socket (connectedSocket), path (std::move (socketPath))
    {
    }

    // The order matters. The outbox sends what is left and closes, then the shutdown wakes a
    // reader that is blocked in the socket. Only after the reader has ended can no more events
    // arrive, and the notifier is stopped. The descriptor is closed last, when no thread of this
    // client uses its number any more.
    ~SocketClient() override
    {
        outbox->close();
        ::shutdown (socket, SHUT_RDWR);
        if (reader.joinable())
            reader.join();
        {
            const std::lock_guard<std::mutex> lock (notificationLock);
            stopping = true;
        }
        notificationArrived.notify_all();
        if (notifier.joinable())
            notifier.join();
        ::close (socket);
    }

    bool openService (const std::string& serviceClass, const SocketOptions& options)
    {
        // Comes first, since the request names the range, and the driver may send buffers for it
        // before it replies.
        if (! arena.reserve (options.arenaBase, options.arenaSize))
            return false;
        reader = std::thread ([this] { readWhenNobodyCalls(); });
        notifier = std::thread ([this] { deliverNotifications(); });

        Frame::Header header;
        header.kind = Frame::kOpenService;
        header.value = reinterpret_cast<uint64_t> (arena.base);
        // The size that was really reserved, which may be smaller than the one in the options.
        header.value2 = arena.size;
        return request (header, serviceClass.data(), serviceClass.size(), nullptr, nullptr)
               == kIOReturnSuccess;
    }

    ZTKernelReturn call (uint32_t selector, const void* input, size_t inputSize, void* output,
                         size_t* outputSize) override
    {
        Frame::Header header;
        header.kind = Frame::kCall;
        header.value = selector;
        return request (header, input, inputSize, output, outputSize);
    }

    ZTKernelReturn post (uint32_t selector, const void* input, size_t inputSize, uint32_t* status) override
    {
        PostFailure former;
        {
            const std::lock_guard<std::mutex> lock (callLock);
            // Takes the stored failure and leaves a fresh success, so each is told once. If post A
            // fails at the driver, a later post B returns A's result although B itself is sent.
            std::swap (former, postFailure);
        }
        *status = former.status;

        return sendInOrder (Frame::kPost, selector, input, inputSize, sizeof (*status))
                   ? former.result
                   : kIOReturnNotResponding;
    }

    void tell (uint32_t selector, const void* input, size_t inputSize, size_t replySize) override
    {
        sendInOrder (Frame::kTell, selector, input, inputSize, replySize);
    }

    std::string property (const std::string& name) override
    {
        Frame::Header header;
        header.kind = Frame::kGetProperty;
        std::string text (1024, 0);
        // Goes in as the room and comes back as the length of the text; a property is cut after
        // 1024 bytes.
        size_t length = text.size();
        if (request (header, name.data(), name.size(), text.data(), &length) != kIOReturnSuccess)
            return {};
        text.resize (length);
        return text;
    }

    int takeDescriptor (uint64_t name) override
    {
        const std::lock_guard<std::mutex> lock (callLock);
        return descriptors.take (name);
    }

    void setNotificationHandler (NotificationHandler newHandler) override
    {
        std::unique_lock<std::mutex> lock (notificationLock);
        handler = std::move (newHandler);
        // After this wait nothing runs the old handler, so what it refers to may be destroyed. On
        // the notifier's own thread `delivering` stays true until the handler returns, and the
        // wait would never end.
        if (std::this_thread::get_id() != notifier.get_id())
            notificationDone.wait (lock, [this] { return ! delivering; });
    }

    bool isConnected() const override { return connected; }

private:
    // Lives on the stack of request(), while `calls` holds a pointer to it. So it must be out of
    // that list before request() returns.
    struct PendingCall
    {
        uint32_t callID;
        void* output;
        size_t capacity;
        size_t written = 0;
        // Preset, so that a broken connection only has to set `done`.
        ZTKernelReturn result = kIOReturnNotResponding;
        bool done = false;
        std::condition_variable finished;
    };

    struct PostFailure
    {
        ZTKernelReturn result = kIOReturnSuccess;
        uint32_t status = 0;
    };

    bool sendInOrder (Frame::Kind kind, uint32_t selector, const void* input, size_t inputSize,
                      size_t replySize)
    {
        Frame::Header header;
        header.kind = kind;
        header.value = selector;
        header.length = uint32_t (inputSize);
        header.capacity = uint32_t (replySize);
        // The call ID stays 0, by which finishCall() knows the answer to a post. Nothing is
        // entered in `calls`, as nobody waits.
        return connected && (isGathering() ? keep (header, input) : outbox->write (header, input));
    }

    bool keep (const Frame::Header& header, const void* data)
    {
        auto& outboxes = gatheredPosts.outboxes;
        // Each outbox is listed once for this thread, and gatherPosts() sends it at the end.
        if (std::find (outboxes.begin(), outboxes.end(), outbox) == outboxes.end())
            outboxes.push_back (outbox);
        return outbox->keep (header, data);
    }

    ZTKernelReturn request (Frame::Header header, const void* data, size_t size, void* output,
                            size_t* outputSize)
    {
        if (size > Frame::kMaxLength)
            return kIOReturnBadArgument;

        // Without a buffer or without its size the room is 0, and nothing is copied.
        PendingCall call{ 0, output, outputSize != nullptr && output != nullptr ? *outputSize : 0 };
        if (outputSize != nullptr)
            *outputSize = 0;

        std::unique_lock<std::mutex> lock (callLock);
        if (! connected)
            return kIOReturnNotResponding;
        header.callID = call.callID = ++lastCallID;
        header.length = uint32_t (size);
        header.capacity = uint32_t (std::min<size_t> (call.capacity, Frame::kMaxLength));
        // Entered before it is sent, because another thread may read the reply before write() has
        // returned here.
        calls.push_back (&call);
        // A write may block until the driver reads. With the lock held, nobody could finish a call
        // meanwhile.
        lock.unlock();

        const bool sent = outbox->write (header, data);
        lock.lock();
        if (! sent)
        {
            calls.erase (std::remove (calls.begin(), calls.end(), &call), calls.end());
            return kIOReturnNotResponding;
        }
        // The first to come here reads for all, also replies to others, until its own call is
        // done. The rest sleep, each on its own condition, and one of them takes over when the
        // reader leaves.
        while (! call.done)
            if (reading)
                call.finished.wait (lock);
            else
                readNextFrame (lock);
        if (outputSize != nullptr)
            *outputSize = call.written;
        return call.result;
    }

    /** Reads and handles one frame without the lock. Whoever waits for a reply does this in turns, which saves
        a thread's wake-up on the way back. */
    void readNextFrame (std::unique_lock<std::mutex>& lock)
    {
        // Keeps other threads away from `incoming` while the lock is open. It has to be open: the
        // read may block, and handle() takes the same lock itself.
        reading = true;
        lock.unlock();
        const bool received = Frame::read (socket, incoming) && handle (incoming);
        lock.lock();
        reading = false;

        // Ends the connection for everybody: writers fail from now on, and each pending call
        // returns with its preset result.
        if (! received)
        {
            ::shutdown (socket, SHUT_RDWR);
            connected = false;
            for (auto* call : calls)
                call->done = true;
        }
        // All wake up, but the first to get the lock sets `reading` again, and the others go back
        // to sleep.
        for (auto* call : calls)
            call->finished.notify_one(); // one of them reads on
        if (! received)
            calls.clear();
    }

    // Events also arrive while no call is under way, and this thread fetches them. When there are
    // callers it leaves the socket to them and looks again after 1 ms; without that pause it would
    // spin, as the socket stays readable until a caller has read it. A second of silence leads to
    // the question whether the driver is frozen.
    void readWhenNobodyCalls()
    {
        while (connected)
        {
            if (! isReadable (socket, kPatience))
            {
                hangUpOnFrozenDriver();
                continue;
            }
            std::unique_lock<std::mutex> lock (callLock);
            if (connected && ! reading && calls.empty())
            {
                // What woke this thread may have been read by a caller.
                if (isReadable (socket, std::chrono::milliseconds (0)))
                    readNextFrame (lock);
                continue;
            }
            lock.unlock();
            std::this_thread::sleep_for (std::chrono::milliseconds (1));
        }
    }

    /** For a driver that has been silent for a while. Some calls take long, so it is asked by another way; who
        waits for a frozen one then goes on as if it had died.
    */
    void hangUpOnFrozenDriver()
    {
        // Counts what the driver has not taken from the socket yet. Posts don't appear in `calls`,
        // so this is the sign that one is stuck.
        int numUnreadBytes = 0;
        ::ioctl (socket, SIOCOUTQ, &numUnreadBytes);
        {
            const std::lock_guard<std::mutex> lock (callLock);
            // Nothing is asked and nothing is stuck, so silence is normal.
            if (calls.empty() && numUnreadBytes == 0)
                return;
        }
        // A living driver greets a new connection even while a long call runs, and that call just
        // goes on. After 1 s of silence and up to 1 s without a greeting, the shutdown wakes the
        // thread that is blocked in a read, which then ends all calls.
        const int answer = connectToLivingDriver (path);
        if (answer >= 0)
            ::close (answer);
        else if (answer == kFrozenDriver)
            ::shutdown (socket, SHUT_RDWR);
    }

    // False ends the connection, as after a frame of unknown kind.
    bool handle (Frame& frame)
    {
        const Frame::Header& header = frame.header;
        switch (header.kind)
        {
            case Frame::kReply:
                finishCall (frame);
                return true;
            case Frame::kNotification:
                queueNotification (frame);
                return true;
            case Frame::kUnmapBuffer:
                arena.unmap (header.value, header.value2);
                return true;
            case Frame::kMapBuffer:
            {
                // The mapping outlives its descriptor, which can be closed at once. A failure must
                // end the connection, or a later reply would name an address with nothing behind
                // it.
                const bool mapped = arena.map (header.value, header.value2, frame.descriptor);
                ::close (frame.descriptor);
                return mapped;
            }
            case Frame::kGiveDescriptor:
            {
                const std::lock_guard<std::mutex> lock (callLock);
                descriptors.put (header.value, frame.descriptor);
                return true;
            }
            default:
                return false;
        }
    }

    void finishCall (const Frame& frame)
    {
        const std::lock_guard<std::mutex> lock (callLock);
        if (frame.header.callID == 0)
        {
            postFailure.result = ZTKernelReturn (frame.header.value);
            // One word is the operation's status, and the result stays as the driver gave it.
            if (frame.data.size() == sizeof (postFailure.status))
                std::memcpy (&postFailure.status, frame.data.data(), sizeof (postFailure.status));
            else if (postFailure.result == kIOReturnSuccess)
                postFailure.result = kIOReturnError; // refused without a word
            return;
        }
        const auto found = std::find_if (calls.begin(), calls.end(),
                                         [&] (const auto* c) { return c->callID == frame.header.callID; });
        // Nobody waits for this reply, for instance because its request could not be written
        // completely. It is dropped, and the connection goes on.
        if (found == calls.end())
            return;
        PendingCall& call = **found;
        // With room for 16 bytes, a reply of 24 is cut, and the caller is told 16.
        call.written = std::min (call.capacity, frame.data.size());
        if (call.written > 0)
            std::memcpy (call.output, frame.data.data(), call.written);
        call.result = ZTKernelReturn (frame.header.value);
        calls.erase (found);
        call.done = true;
        // Notified with the lock held: once it is released, the caller may return, and the
        // condition is gone with its stack.
        call.finished.notify_one();
    }

    // Only queues the event. Run right here, a handler would hold up the thread that reads the
    // replies, and a call made by the handler would wait for itself.
    void queueNotification (const Frame& frame)
    {
        ZTUserClientNotification notification;
        // An event of another size is ignored without ending the connection.
        if (frame.data.size() != sizeof (notification))
            return;
        std::memcpy (&notification, frame.data.data(), sizeof (notification));
        {
            const std::lock_guard<std::mutex> lock (notificationLock);
            notifications.push_back (notification);
        }
        notificationArrived.notify_one();
    }

    void deliverNotifications()
    {
        std::unique_lock<std::mutex> lock (notificationLock);
        for (;;)
        {
            notificationArrived.wait (lock, [this] { return stopping || ! notifications.empty(); });
            // Stopping goes before delivery, so events still in the queue are dropped when the
            // client closes.
            if (stopping)
                return;
            const ZTUserClientNotification notification = notifications.front();
            notifications.pop_front();
            // A copy, since setNotificationHandler() may replace the member while this one runs
            // without the lock.
            const NotificationHandler current = handler;
            // Events that arrive without a handler are lost, not kept for a later one.
            if (! current)
                continue;
            delivering = true;
            lock.unlock();
            current (notification);
            lock.lock();
            delivering = false;
            notificationDone.notify_all();
        }
    }

    const int socket;
    const std::string path;
    Arena arena;
    std::thread reader, notifier;
    // Made from `socket`, so it has to be declared after it.
    const std::shared_ptr<Outbox> outbox = std::make_shared<Outbox> (socket);

    std::mutex callLock; // guards everything down to the calls
    // Atomic, as posts and the reader's loop look at it without the lock. Once false, it stays so.
    std::atomic<bool> connected{ true };
    bool reading = false; // one thread at a time, into this:
    Frame incoming;
    uint32_t lastCallID = 0;
    std::vector<PendingCall*> calls; // a handful at most; with room, since audio threads call
    PostFailure postFailure;         // not told yet
    ZTGivenDescriptors descriptors;

    std::mutex notificationLock;
    std::condition_variable notificationArrived, notificationDone;
    std::deque<ZTUserClientNotification> notifications;
    NotificationHandler handler;
    bool delivering = false, stopping = false;
};
} // namespace

void ZTUserClient::gatherPosts (bool gather)
{
    // Counts nested use: after on, on, off it is 1 and nothing leaves; the second off brings it to
    // 0 and sends everything.
    gatheredPosts.depth += gather ? 1 : -1;
    if (gatheredPosts.depth > 0)
        return;
    for (const auto& outbox : gatheredPosts.outboxes)
        outbox->send();
    gatheredPosts.outboxes.clear();
}

bool ZTUserClient::isGathering() { return gatheredPosts.depth > 0; }

std::unique_ptr<ZTUserClient> ZTUserClient::openSocket (const std::string& serviceClass,
                                                        const SocketOptions& options)
{
    const std::string path = options.path.empty() ? defaultSocketPath() : options.path;
    const int socket = connectToLivingDriver (path);
    if (socket < 0)
        return nullptr;
    // From here on the client owns the socket, and its destructor closes it when the service can't
    // be opened.
    auto client = std::make_unique<SocketClient> (socket, path);
    if (! client->openService (serviceClass, options))
        return nullptr;
    return client;
}
