#pragma once

#include "support/ChildProgram.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <optional>
#include <sys/socket.h>

/** A recording program of its own, in which plug-ins live. ProjectHost.cpp and TypingHost.cpp have what can be told to it. */
class HostProgram
{
public:
    explicit HostProgram (const std::string& name = "test-project-host")
    {
        int ends[2] = {};
        EXPECT_EQ (::socketpair (AF_UNIX, SOCK_STREAM, 0, ends), 0);
        ::fcntl (ends[0], F_SETFD, FD_CLOEXEC);
        child.start (name, { std::to_string (ends[1]) });
        ::close (ends[1]);
        socket = ends[0];
    }
    ~HostProgram()
    {
        ::close (socket);
        EXPECT_TRUE (isKilled || child.endsWell());
    }

    /** The line that it answers with; none when the program has died. */
    std::optional<std::string> ask (const std::string& command)
    {
        const auto line = command + "\n";
        if (::write (socket, line.data(), line.size()) <= 0)
            return std::nullopt;

        std::string answer;
        for (char letter; ::read (socket, &letter, 1) == 1; answer += letter)
            if (letter == '\n')
                return answer;
        return std::nullopt;
    }

    /** False when it can't be done, or the program has died. */
    bool tell (const std::string& command)
    {
        const auto answer = ask (command);
        return answer.has_value() && answer->rfind ("d", 0) == 0;
    }

    pid_t id() const { return child.id(); }

    /** With all that is open in it. */
    void kill()
    {
        isKilled = true;
        child.kill();
    }

private:
    ChildProgram child;
    int socket = -1;
    bool isKilled = false;
};
