#pragma once

#include "support/Eventually.h"
#include "support/ScreenHand.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>
#include <X11/keysym.h>

/** The terminal on the desktop that WindowManager starts as "wayland". The display of our programs knows nothing of it. */
class Terminal
{
public:
    static bool isHere() { return std::getenv ("WAYLAND_DISPLAY") != nullptr; }

    /** As with Alt Tab, until it has it. */
    bool takeKeyboard()
    {
        return eventually (
            [&]
            {
                if (! hasKeyboard())
                    hand.strike ({ XK_Alt_L, XK_Shift_L, XK_Tab });
                return eventually ([&] { return hasKeyboard(); }, std::chrono::milliseconds (300));
            },
            std::chrono::seconds (10));
    }
    bool hasKeyboard() const
    {
        const auto typed = read ("typed");
        const auto got = typed.rfind ("\033[I"), lost = typed.rfind ("\033[O");
        return got != std::string::npos && (lost == std::string::npos || lost < got);
    }

    /** Lies below all other windows then. It has to have the keyboard, and keeps it. */
    void stepBack() { hand.strike ({ XK_Alt_L, XK_Shift_L, XK_Next }); }

    /** All that was typed there, with "/" for Return, also for each that comes while one is held. */
    std::string getText() const
    {
        std::string text;
        const auto typed = read ("typed");
        for (size_t i = 0; i < typed.size(); ++i)
            if (typed[i] == '\033')
                i += 2; // it has got the keyboard, or lost it
            else if (typed[i] == '\r' || typed[i] >= ' ')
                text += typed[i] == '\r' ? '/' : typed[i];
        return text;
    }

    /** What starts it. Its desktop ends with it. */
    static std::vector<std::string> getCommand()
    {
        const auto script = "stty raw -echo; printf '%s %s .' \"$DISPLAY\" \"$XAUTHORITY\" >"
                            + pathOf ("display") + "; printf '\\033[?1004h'; exec cat >" + pathOf ("typed");
        return { "foot", "--config=/dev/null", "--title=Terminal", "sh", "-c", script };
    }

    /** For a desktop that is about to start: the keys above. */
    static void bindKeys()
    {
        const auto folder = std::string (std::getenv ("XDG_CONFIG_HOME")) + "/glib-2.0/settings";
        std::filesystem::create_directories (folder);
        std::ofstream (folder + "/keyfile")
            << "[org/gnome/desktop/wm/keybindings]\nlower=['<Alt><Shift>Next']\n";
        ::setenv ("GSETTINGS_BACKEND", "keyfile", 1);
    }

    /** Has this process and those that it starts show their windows beside it; false before it is there. */
    static bool shareDesktop()
    {
        std::ifstream file (pathOf ("display"));
        std::string display, authority, end;
        if (! (file >> display >> authority >> end))
            return false;
        ::setenv ("DISPLAY", display.c_str(), 1);
        ::setenv ("XAUTHORITY", authority.c_str(), 1);
        ::setenv ("WAYLAND_DISPLAY", "wayland-0", 1);
        return true;
    }

private:
    static std::string pathOf (const std::string& file)
    {
        return std::string (std::getenv ("XDG_RUNTIME_DIR")) + "/terminal-" + file;
    }
    static std::string read (const std::string& name)
    {
        std::ifstream file (pathOf (name), std::ios::binary);
        return { std::istreambuf_iterator<char> (file), {} };
    }

    ScreenHand hand;
};
