/*
 * Runs the driver as a child process and talks to it over a Unix socket. The constructor settles
 * the arguments and puts the socket path into the environment, so it has to run before anything in
 * this process opens the driver. start() then launches the program and waits until its control
 * socket accepts; control() opens a new connection for each command.
 */
#pragma once

#include "support/ChildProgram.h"

#include <cstdlib>
#include <cstring>
#include <sstream>
#include <string>
#include <sys/socket.h>
#include <sys/un.h>

/** The driver program with virtual cards, one if nothing else is said, reached by whoever opens the driver in this process.
    They are Corvanes, or what $ZT_WALK_CARDS names, with blanks between them. */
class DriverProcess : public ChildProgram
{
public:
    /* Unit 0 becomes "corvane:00A1B2C3" by default and unit 1 ends in C4. The process number in
       the paths keeps tests that run at the same time apart. */
    explicit DriverProcess (int numUnits = 1)
        : folder ("/tmp/zt-driver-" + std::to_string (::getpid())), socketPath (folder + ".sock"),
          controlPath (folder + ".control")
    {
        for (int unit = 0; unit < numUnits; ++unit)
            for (const auto& argument :
                 { std::string ("--card"), modelOf (unit) + ":00A1B2C" + std::to_string (3 + unit) })
                arguments.push_back (argument);

        for (const auto& argument :
             { std::string ("--socket"), socketPath, std::string ("--control"), controlPath })
            arguments.push_back (argument);

        ::setenv ("ZTK2_SOCKET", socketPath.c_str(), 1);
    }
    ~DriverProcess()
    {
        /* The driver has to be gone before its socket files are removed; the base class then finds
           nothing left to kill. */
        kill();
        ::unlink (socketPath.c_str());
        ::unlink (controlPath.c_str());
    }

    /** The last name counts for all further units. */
    static std::string modelOf (int unit)
    {
        const char* const names = std::getenv ("ZT_WALK_CARDS");
        std::istringstream all (names != nullptr ? names : "");
        std::string model = "corvane";
        /* A failed read leaves model as it was: with "a b", unit 0 gets a, and units 1 and 2 get
           b. */
        for (int i = 0; i <= unit && all >> model; ++i)
        {
        }
        return model;
    }

    /** True when the driver answers. */
    bool start()
    {
        ChildProgram::start ("ztk2-system", arguments);
        return eventually (
            [this]
            {
                const int connection = connect (controlPath);
                return connection >= 0 && ::close (connection) == 0;
            });
    }

    /** Carries out a command for the virtual cards and returns the answer. */
    std::string control (const std::string& command) const
    {
        const int connection = connect (controlPath);
        if (connection < 0)
            return "error: no driver";
        const std::string line = command + "\n", end = "\n.\n";
        /* The answer ends with a line that holds only a dot. The newline in front lets an answer
           of nothing but that line match too; it stays in the returned text, as does the end mark. */
        std::string answer = "\n";
        ssize_t got = ::write (connection, line.data(), line.size());
        char buffer[4096];
        while (got > 0
               && (answer.size() < end.size()
                   || answer.compare (answer.size() - end.size(), end.size(), end) != 0))
        {
            /* Zero or an error ends the loop, and what has come so far is returned. */
            got = ::read (connection, buffer, sizeof (buffer));
            answer.append (buffer, got > 0 ? size_t (got) : 0);
        }
        ::close (connection);
        return answer;
    }

private:
    static int connect (const std::string& path)
    {
        sockaddr_un address{};
        address.sun_family = AF_UNIX;
        /* The path must be shorter than sun_path; the zeroed struct supplies its terminating null. */
        std::memcpy (address.sun_path, path.c_str(), path.size());
        const int connection = ::socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
        if (::connect (connection, reinterpret_cast<sockaddr*> (&address), sizeof (address)) == 0)
            return connection;
        ::close (connection);
        return -1;
    }

    /* The folder comes first, because the other two are built from it in this order. */
    const std::string folder, socketPath, controlPath;
    std::vector<std::string> arguments;
};
