#pragma once

#include "platform/app/WindowProperty.h"
#include "support/HiddenDisplay.h"

#include <fstream>

/** Gives the keyboard to the window that its user clicks, and has no gestures of its own: all keys and drags reach the
    programs. Only for source files, as the window system's headers are. */
class WindowManager : public ChildProgram
{
public:
    /** False without a display, or where there is no program for it. */
    bool start()
    {
        const std::string program = "/usr/bin/openbox";
        if (! HiddenDisplay::get().isRunning() || ! std::filesystem::exists (program))
            return false;

        const auto settings = std::string (std::getenv ("HOME")) + "/window-manager.xml";
        std::ofstream (settings) << R"(<openbox_config xmlns="http://openbox.org/3.4/rc">
            <focus><focusNew>yes</focusNew><focusLast>yes</focusLast></focus>
            <desktops><number>1</number></desktops>
            <keyboard/>
            <mouse><context name="Client">
                <mousebind button="Left" action="Press"><action name="Focus"/><action name="Raise"/></mousebind>
            </context></mouse>
        </openbox_config>)";
        ChildProgram::start (program, { "--config-file", settings });

        auto* const display = ::XOpenDisplay (nullptr);
        const auto isReady = [display]
        {
            return ! readWindowProperty (display, DefaultRootWindow (display), "_NET_SUPPORTING_WM_CHECK",
                                         XA_WINDOW)
                         .empty();
        };
        const bool isThere = eventually (isReady);
        ::XCloseDisplay (display);
        std::this_thread::sleep_for (
            std::chrono::milliseconds (500)); // it looks round before it takes requests
        return isThere;
    }
};
