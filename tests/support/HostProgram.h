#pragma once

#include "support/ChildProgram.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/socket.h>

/** A recording program of its own, in which the recall plug-in lives. ProjectHost.cpp has what can be told to it. */
class HostProgram
{
public:
    HostProgram()
    {
        int ends[2] = {};
        EXPECT_EQ (::socketpair (AF_UNIX, SOCK_STREAM, 0, ends), 0);
        ::fcntl (ends[0], F_SETFD, FD_CLOEXEC);
        child.start ("test-project-host", { std::to_string (ends[1]) });
        ::close (ends[1]);
        socket = ends[0];
    }
    ~HostProgram()
    {
        ::close (socket);
        EXPECT_TRUE (child.endsWell());
    }

    /** False when the program has died. */
    bool tell (const std::string& command)
    {
        const auto line = command + "\n";
        char answer[8];
        return ::write (socket, line.data(), line.size()) > 0 && ::read (socket, answer, sizeof (answer)) > 0;
    }

private:
    ChildProgram child;
    int socket = -1;
};
