/*
 * Acts as the system bus and as its login service on a Unix socket, with sd-bus in the server's
 * role. No thread runs it: work() accepts programs and handles their messages, and only
 * isHeldBackBy() calls it. A program that asks to inhibit sleep gets one end of a pipe, and
 * closing that end counts as letting go. So a test first waits in isHeldBackBy() until the
 * programs hold on, then calls sleep() and wake().
 */
#pragma once

#include "support/Eventually.h"

#include <algorithm>
#include <cstdlib>
#include <fcntl.h>
#include <list>
#include <poll.h>
#include <string>
#include <sys/socket.h>
#include <sys/un.h>
#include <systemd/sd-bus.h>
#include <unistd.h>

/** A system bus with nothing on it but whoever sends the computer to sleep. Programs that start while it exists follow it. */
class SleepyComputer
{
public:
    SleepyComputer()
        : path ("/tmp/zt-bus-" + std::to_string (::getpid())),
          listener (::socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0))
    {
        sockaddr_un address{};
        address.sun_family = AF_UNIX;
        path.copy (address.sun_path, sizeof (address.sun_path) - 1);
        ::unlink (path.c_str());
        ::bind (listener, reinterpret_cast<sockaddr*> (&address), sizeof (address));
        ::listen (listener, SOMAXCONN);
        ::setenv ("DBUS_SYSTEM_BUS_ADDRESS", ("unix:path=" + path).c_str(), 1);
    }
    ~SleepyComputer()
    {
        for (auto& program : programs)
        {
            ::sd_bus_close_unref (program.bus);
            ::close (program.hold);
        }
        ::close (listener);
        ::unlink (path.c_str());
        ::unsetenv ("DBUS_SYSTEM_BUS_ADDRESS");
    }
    SleepyComputer (const SleepyComputer&) = delete;

    /** True when so many programs hold the sleep back until they have done their work. */
    bool isHeldBackBy (long numPrograms)
    {
        // Each try does the bus's pending work before it counts, as nothing else would answer the
        // programs meanwhile.
        return eventually (
            [&]
            {
                work();
                return std::count_if (programs.begin(), programs.end(),
                                      [] (const Program& program) { return program.hold >= 0; })
                       == numPrograms;
            });
    }

    /** False when somebody holds it back for good. */
    bool sleep()
    {
        // Reaches only programs that work() has accepted; one that still waits at the listener
        // gets no signal.
        tell (true);
        return isHeldBackBy (0);
    }
    void wake() { tell (false); }

private:
    struct Program
    {
        sd_bus* bus = nullptr;
        int hold = -1; ///< it has the other end of this pipe
        std::string name = {};
    };

    static int answer (sd_bus_message* message, void* context, sd_bus_error*)
    {
        auto& program = *static_cast<Program*> (context);
        // A client's first call on a bus is Hello, and the reply tells it its unique name.
        if (::sd_bus_message_is_method_call (message, nullptr, "Hello") > 0)
            return ::sd_bus_reply_method_return (message, "s", program.name.c_str());
        // Other method calls, such as those that add a match, get an empty reply and so succeed.
        if (::sd_bus_message_is_method_call (message, nullptr, "Inhibit") <= 0)
            return ::sd_bus_reply_method_return (message, "");

        int ends[2];
        if (::pipe2 (ends, O_CLOEXEC) != 0)
            return -1;
        ::close (std::exchange (program.hold, ends[0]));
        // The message takes its own duplicate of the descriptor. This copy has to be closed, or
        // the pipe would never hang up when the program lets go.
        const int status = ::sd_bus_reply_method_return (message, "h", ends[1]);
        ::close (ends[1]);
        return status;
    }

    void work()
    {
        for (int peer; (peer = ::accept4 (listener, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK)) >= 0;)
        {
            auto& program = programs.emplace_back();
            // Counted after the insertion, so the first program is \":1.1\". Programs stay listed
            // until the end, which keeps the names unique.
            program.name = ":1." + std::to_string (programs.size());
            ::sd_bus_new (&program.bus);
            ::sd_bus_set_fd (program.bus, peer, peer);
            ::sd_bus_set_server (program.bus, 1, { { 1 } });
            ::sd_bus_negotiate_fds (program.bus, 1);
            ::sd_bus_add_filter (program.bus, nullptr, answer, &program);
            ::sd_bus_start (program.bus);
        }
        for (auto& program : programs)
        {
            while (::sd_bus_process (program.bus, nullptr) > 0)
            {
            }
            // No events are asked for, as poll() reports a hang-up regardless. That comes once the
            // last copy of the program's end is closed, even by its exit.
            pollfd end{ program.hold, 0, 0 };
            if (program.hold >= 0 && ::poll (&end, 1, 0) > 0)
                ::close (std::exchange (program.hold, -1));
        }
    }

    void tell (bool goesToSleep)
    {
        // A bus daemon would fill in the sender; here the signal has to bring the service's name
        // itself, for programs that match on it.
        constexpr auto service = "org.freedesktop.login1";
        for (auto& program : programs)
        {
            sd_bus_message* signal = nullptr;
            ::sd_bus_message_new_signal (program.bus, &signal, "/org/freedesktop/login1",
                                         "org.freedesktop.login1.Manager", "PrepareForSleep");
            ::sd_bus_message_set_sender (signal, service);
            ::sd_bus_message_append (signal, "b", int (goesToSleep));
            ::sd_bus_send (program.bus, signal, nullptr);
            ::sd_bus_message_unref (signal);
            ::sd_bus_flush (program.bus);
        }
    }

    const std::string path;
    const int listener;
    // A list, because each bus keeps a pointer to its program for answer(), and that must outlast
    // later insertions.
    std::list<Program> programs;
};
