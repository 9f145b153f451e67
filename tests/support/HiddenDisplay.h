#pragma once

#include "support/ChildProgram.h"

#include <cstdlib>

/** A display that nobody sees, for this process and those that it starts. It doesn't run where there is no
    program for it. */
class HiddenDisplay : public ChildProgram
{
public:
    /** It outlives the toolkit, which still says goodbye to it. */
    static HiddenDisplay& get()
    {
        static HiddenDisplay display;
        return display;
    }

private:
    HiddenDisplay()
    {
        const std::string server = "/usr/bin/Xvfb";
        if (! std::filesystem::exists (server))
            return;

        const auto number = std::to_string (1000 + ::getpid() % 30000);
        start (server, { ":" + number, "-screen", "0", "1920x1080x24" });
        eventually ([&] { return ! isRunning() || std::filesystem::exists ("/tmp/.X11-unix/X" + number); });
        ::setenv ("DISPLAY", (":" + number).c_str(), 1);
    }
};
