/*
 * Plays the driver's side of the user client's protocol over a Unix socket. One thread runs
 * accept(), which greets each connection and starts a thread with serve() for it; that one notes
 * calls, looks up the scripted answer and writes the reply. `lock` guards the connections, calls,
 * answers and refusals, and is also held while replies and notifications are written, so that
 * their frames do not mix. Answers have to be set before the program makes the call they are for.
 */
#pragma once

#include "interface/ZTK2Records.h"
#include "interface/ZTK2Selectors.h"
#include "platform/ZTUserClient.h"
#include "platform/ZTUserClientFrame.h"
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <sys/socket.h>
#include <sys/un.h>
#include <thread>
#include <unistd.h>
#include <utility>
#include <vector>

/** A driver that notes every call and answers as the test says. While it lives, $ZTK2_SOCKET leads to it.

    Calls without an answer of their own are answered with four bytes of 0, a status that says success.
*/
class ScriptedDriver
{
public:
    using Bytes = std::vector<uint8_t>;
    using Words = std::vector<uint32_t>;

    struct Call
    {
        uint32_t selector;
        Bytes input;
        uint32_t capacity;

        Words words() const
        {
            /* Bytes after the last whole word are dropped: an input of 10 bytes gives 2 words. */
            Words result (input.size() / 4);
            std::copy_n (input.begin(), result.size() * 4, reinterpret_cast<uint8_t*> (result.data()));
            return result;
        }
    };
    using Answer = std::function<Bytes (const Call&)>;

    ScriptedDriver()
    {
        /* The process number in the name allows one driver at a time in a process. A socket file
           left under that name would make bind() fail, so it goes first. */
        path = "/tmp/zt-scripted-" + std::to_string (::getpid()) + ".sock";
        ::unlink (path.c_str());
        sockaddr_un address{};
        address.sun_family = AF_UNIX;
        /* The path is copied without its final zero; the address was zeroed above and supplies it. */
        std::memcpy (address.sun_path, path.c_str(), path.size());
        listener = ::socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
        if (::bind (listener, reinterpret_cast<sockaddr*> (&address), sizeof (address)) != 0
            || ::listen (listener, 8) != 0)
            std::abort();
        ::setenv ("ZTK2_SOCKET", path.c_str(), 1);
        threads.emplace_back ([this] { accept(); });
    }

    ~ScriptedDriver()
    {
        ::shutdown (listener, SHUT_RDWR);
        /* Ends the reads that serve() threads wait in, as the shutdown of the listener ends
           accept4(). Without both, the joins below would wait for ever. */
        hangUp();
        /* The first thread is the one in accept(), which can add others until it is joined. So the
           size is read anew in each round, after which the deque no longer grows. */
        for (size_t i = 0; i < threads.size(); ++i)
            threads[i].join();
        ::close (listener);
        ::unlink (path.c_str());
    }

    /* Replaces an earlier answer for the selector. The function runs on a serve() thread with
       `lock` held, so it must not call answer(), takeCalls() or another method here that locks. */
    void answer (uint32_t selector, Answer reply)
    {
        const std::lock_guard<std::mutex> guard (lock);
        answers[selector] = std::move (reply);
    }

    void answer (uint32_t selector, const Words& words) { answer (selector, bytesOf (words)); }
    void answer (uint32_t selector, const Bytes& bytes)
    {
        answer (selector, [bytes] (const Call&) { return bytes; });
    }

    /** Calls of this selector fail. */
    void refuse (uint32_t selector)
    {
        /* The call is still noted and its answer's data still sent; only the status changes.
           Nothing takes a refusal back. */
        const std::lock_guard<std::mutex> guard (lock);
        refused[selector] = true;
    }

    std::vector<Call> takeCalls()
    {
        const std::lock_guard<std::mutex> guard (lock);
        /* Leaves the list empty, so that each call is handed out once. */
        return std::exchange (calls, {});
    }

    void notify (uint32_t event)
    {
        ZTUserClientNotification notification;
        notification.result = event;
        ZTUserClientFrame::Header header;
        header.kind = ZTUserClientFrame::kNotification;
        header.length = sizeof (notification);
        const std::lock_guard<std::mutex> guard (lock);
        for (const int connection : connections)
            ZTUserClientFrame::write (connection, header, &notification);
    }

    /** What programs see when the driver dies. */
    void hangUp()
    {
        const std::lock_guard<std::mutex> guard (lock);
        for (const int connection : connections)
            ::shutdown (connection, SHUT_RDWR);
    }

    static Bytes bytesOf (const Words& words)
    {
        const auto* const start = reinterpret_cast<const uint8_t*> (words.data());
        return Bytes (start, start + words.size() * 4);
    }

    template <class Record>
    static Bytes bytesOfRecord (const Record& record)
    {
        const auto* const start = reinterpret_cast<const uint8_t*> (&record);
        return Bytes (start, start + sizeof (record));
    }

private:
    void accept()
    {
        for (;;)
        {
            const int connection = ::accept4 (listener, nullptr, nullptr, SOCK_CLOEXEC);
            if (connection < 0)
                return;
            ZTUserClientFrame::Header greeting;
            greeting.kind = ZTUserClientFrame::kGreeting;
            /* The greeting goes out before the connection is listed, so no notification can come
               ahead of it. */
            ZTUserClientFrame::write (connection, greeting, nullptr);
            const std::lock_guard<std::mutex> guard (lock);
            connections.push_back (connection);
            threads.emplace_back ([this, connection] { serve (connection); });
        }
    }

    void serve (int connection)
    {
        ZTUserClientFrame frame;
        while (ZTUserClientFrame::read (connection, frame))
        {
            ZTUserClientFrame::Header reply;
            reply.kind = ZTUserClientFrame::kReply;
            reply.callID = frame.header.callID;
            Bytes data;
            const std::lock_guard<std::mutex> guard (lock);
            const bool isPost = frame.header.kind == ZTUserClientFrame::kPost;
            const bool isTold = frame.header.kind == ZTUserClientFrame::kTell;
            /* Opening is neither noted nor scripted; it gets a reply without data. */
            if ((frame.header.kind == ZTUserClientFrame::kCall && frame.header.value != kZTK2SelOpen)
                || isPost || isTold)
            {
                const Call call{ uint32_t (frame.header.value), frame.data, frame.header.capacity };
                calls.push_back (call);
                const auto found = answers.find (call.selector);
                data = found != answers.end() ? found->second (call) : Bytes (4);
                /* Cuts the data to what the caller has room for: 16 bytes for a capacity of 8
                   become the first 8. */
                data.resize (std::min<size_t> (data.size(), call.capacity));
                reply.value = refused[call.selector] ? kIOReturnError : kIOReturnSuccess;
            }
            /* A tell is never replied to. A post is passed over only if it succeeds with four
               bytes of 0; any other outcome is sent. */
            if (isTold || (isPost && data == Bytes (4) && reply.value == kIOReturnSuccess))
                continue;
            reply.length = uint32_t (data.size());
            ZTUserClientFrame::write (connection, reply, data.data());
        }
        /* Delisting and closing share one lock, so notify() and hangUp() cannot reach a descriptor
           number that the system has given to something else. */
        const std::lock_guard<std::mutex> guard (lock);
        connections.erase (std::find (connections.begin(), connections.end(), connection));
        ::close (connection);
    }

    std::string path;
    int listener = -1;
    std::mutex lock;
    std::deque<std::thread> threads;
    std::vector<int> connections;
    std::vector<Call> calls;
    std::map<uint32_t, Answer> answers;
    std::map<uint32_t, bool> refused;
};
