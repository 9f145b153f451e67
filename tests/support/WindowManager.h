#pragma once

#include "platform/app/WindowProperty.h"
#include "support/HiddenDisplay.h"

#include <fstream>

/** What gives the keyboard to the window that its user clicks. Only for source files, as the window system's headers are. */
class WindowManager : public ChildProgram
{
public:
    /** False without a display, or where a program for it is missing. The desktops are
        - "openbox", which has no gestures of its own: all keys and drags reach the programs;
        - "mutter", GNOME's on X;
        - "wayland", the same one as GNOME starts it otherwise. Then $DISPLAY names another display from here on, which it has
          for our programs; keys and the mouse still go to HiddenDisplay. Others' are a Terminal there. */
    bool start (const std::string& desktop = "openbox")
    {
        if (! HiddenDisplay::get().isRunning() || ! findMissing (desktop).empty())
            return false;
        if (desktop == "wayland")
            return startWayland();
        if (desktop == "openbox")
            ChildProgram::start ("/usr/bin/openbox", { "--config-file", writeSettings() });
        else
            ChildProgram::start ("/usr/bin/mutter", { "--x11" });
        return isReady();
    }

    /** The Debian package that such a desktop wants; empty when all are there. */
    static std::string findMissing (const std::string& desktop)
    {
        static constexpr struct
        {
            const char *desktop, *program, *package;
        } needs[] = { { "openbox", "openbox", "openbox" }, { "mutter", "mutter", "mutter" },
                      { "wayland", "mutter", "mutter" },   { "wayland", "Xwayland", "xwayland" },
                      { "wayland", "foot", "foot" },       { "wayland", "dbus-daemon", "dbus-daemon" } };
        for (const auto& need : needs)
            if (desktop == need.desktop
                && ! std::filesystem::exists (std::string ("/usr/bin/") + need.program))
                return need.package;
        return {};
    }

private:
    static std::string writeSettings()
    {
        const auto settings = std::string (std::getenv ("HOME")) + "/window-manager.xml";
        std::ofstream (settings) << R"(<openbox_config xmlns="http://openbox.org/3.4/rc">
            <focus><focusNew>yes</focusNew><focusLast>yes</focusLast></focus>
            <desktops><number>1</number></desktops>
            <keyboard/>
            <mouse><context name="Client">
                <mousebind button="Left" action="Press"><action name="Focus"/><action name="Raise"/></mousebind>
            </context></mouse>
        </openbox_config>)";
        return settings;
    }

    static bool isReady()
    {
        auto* const display = ::XOpenDisplay (nullptr);
        if (display == nullptr)
            return false;
        const auto isThere = [display]
        {
            return ! readWindowProperty (display, DefaultRootWindow (display), "_NET_SUPPORTING_WM_CHECK",
                                         XA_WINDOW)
                         .empty();
        };
        const bool isManaged = eventually (isThere);
        ::XCloseDisplay (display);
        std::this_thread::sleep_for (
            std::chrono::milliseconds (500)); // it looks round before it takes requests
        return isManaged;
    }

    static bool startWayland()
    {
        // They go with this process, whose toolkit still says goodbye to their display.
        static auto &bus = *new ChildProgram, &desktop = *new ChildProgram;

        const std::string address = "unix:path=" + std::string (std::getenv ("XDG_RUNTIME_DIR")) + "/bus";
        bus.start ("/usr/bin/dbus-daemon",
                   { "--session", "--nofork", "--nopidfile", "--address=" + address });
        ::setenv ("DBUS_SESSION_BUS_ADDRESS", address.c_str(), 1);
        ::setenv ("MUTTER_DEBUG_DUMMY_MODE_SPECS", HiddenDisplay::size.c_str(), 1);
        ::setenv ("LIBGL_ALWAYS_SOFTWARE", "1", 1);

        // It tells the programs that it starts where their windows go.
        const auto file = std::string (std::getenv ("XDG_RUNTIME_DIR")) + "/desktop";
        const auto script = "printf '%s %s %s .' $DISPLAY $XAUTHORITY $WAYLAND_DISPLAY >" + file
                            + "; exec tail --pid=$PPID -f /dev/null";
        desktop.start ("/usr/bin/mutter", { "--wayland", "--nested", "--", "sh", "-c", script });
        return eventually ([&] { return takeEnvironment (file) || ! desktop.isRunning(); }) && isReady();
    }

    static bool takeEnvironment (const std::string& file)
    {
        std::ifstream stream (file);
        std::string display, authority, wayland, end;
        if (! (stream >> display >> authority >> wayland >> end))
            return false;
        ::setenv ("DISPLAY", display.c_str(), 1);
        ::setenv ("XAUTHORITY", authority.c_str(), 1);
        ::setenv ("WAYLAND_DISPLAY", wayland.c_str(), 1);
        return true;
    }
};
