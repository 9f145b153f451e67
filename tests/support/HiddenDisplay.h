#pragma once

#include "support/ChildProgram.h"

#include <cstdlib>
#include <sys/socket.h>
#include <sys/un.h>

/** A display that nobody sees, for this process and those that it starts. It doesn't run where there is no
    program for it. */
class HiddenDisplay : public ChildProgram
{
public:
    static inline std::string size = "1920x1080"; ///< of the screen, for who asks first

    /** It outlives the toolkit, which still says goodbye to it. */
    static HiddenDisplay& get()
    {
        static HiddenDisplay display;
        return display;
    }

private:
    /** A display that was killed leaves its socket behind, so that it exists says nothing. The probe would be the
        last client to leave, which by itself sets the display back: hence -noreset. */
    static bool accepts (const std::string& path)
    {
        sockaddr_un address{ AF_UNIX, {} };
        path.copy (address.sun_path, sizeof (address.sun_path) - 1);
        const int probe = ::socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
        const bool isAccepted =
            ::connect (probe, reinterpret_cast<sockaddr*> (&address), sizeof (address)) == 0;
        ::close (probe);
        return isAccepted;
    }

    HiddenDisplay()
    {
        const std::string server = "/usr/bin/Xvfb";
        if (! std::filesystem::exists (server))
            return;

        const auto number = std::to_string (1000 + ::getpid() % 30000);
        start (server, { ":" + number, "-screen", "0", size + "x24", "-noreset" });
        eventually ([&] { return ! isRunning() || accepts ("/tmp/.X11-unix/X" + number); });
        ::setenv ("DISPLAY", (":" + number).c_str(), 1);
    }
};
