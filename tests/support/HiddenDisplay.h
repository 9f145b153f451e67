#pragma once

#include "support/ChildProgram.h"

#include <cstdlib>

/** A display that nobody sees, for this process and those that it starts. It doesn't run where there is no
    program for it. */
class HiddenDisplay : public ChildProgram
{
public:
    static inline std::string size = "1920x1080"; ///< of the screen, for who asks first
    /** Where keys and the mouse go, also when $DISPLAY names the one that a desktop has inside it; empty before it runs. */
    static inline std::string name;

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

        // A number of this process's own: others take display 0 for theirs when nobody has named one. The program
        // says when it takes clients.
        const auto own = ":" + std::to_string (1000 + ::getpid() % 50000);
        int number[2];
        if (::pipe (number) != 0)
            return;
        start (server,
               { own, "-displayfd", std::to_string (number[1]), "-screen", "0", size + "x24", "-noreset" });
        ::close (number[1]);
        name = ":";
        for (char digit; ::read (number[0], &digit, 1) == 1 && digit != '\n';)
            name += digit;
        ::close (number[0]);
        ::setenv ("DISPLAY", name.c_str(), 1);
        ::unsetenv ("WAYLAND_DISPLAY"); // that of who runs the tests
    }
};
