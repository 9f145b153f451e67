#pragma once

#include "support/ChildProgram.h"

#include <cstdlib>
#include <fstream>
#include <iterator>

/** A terminal that somebody has just opened on a desktop of Wayland. The display of our programs knows nothing of it. */
class Terminal
{
public:
    /** Whether the desktop is such a one. */
    static bool canOpen() { return std::getenv ("WAYLAND_DISPLAY") != nullptr; }

    Terminal()
    {
        static int count = 0;
        file = std::string (std::getenv ("XDG_RUNTIME_DIR")) + "/terminal-" + std::to_string (++count);
        const auto tellsOfKeyboard = "printf '\\033[?1004h'";
        program.start ("/usr/bin/foot",
                       { "--config=/dev/null", "sh", "-c",
                         std::string ("stty raw -echo; ") + tellsOfKeyboard + "; exec cat >" + file });
    }

    bool hasKeyboard() const
    {
        const auto typed = read();
        const auto got = typed.rfind ("\033[I"), lost = typed.rfind ("\033[O");
        return got != std::string::npos && (lost == std::string::npos || lost < got);
    }

    /** All that was typed there, with "/" for Return, also for each that comes while one is held. */
    std::string getText() const
    {
        std::string text;
        const auto typed = read();
        for (size_t i = 0; i < typed.size(); ++i)
            if (typed[i] == '\033')
                i += 2; // it has got the keyboard, or lost it
            else if (typed[i] == '\r' || typed[i] >= ' ')
                text += typed[i] == '\r' ? '/' : typed[i];
        return text;
    }

private:
    std::string read() const
    {
        std::ifstream stream (file, std::ios::binary);
        return { std::istreambuf_iterator<char> (stream), {} };
    }

    std::string file;
    ChildProgram program;
};
