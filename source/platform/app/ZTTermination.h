#pragma once

#include "platform/app/ZTFdListener.h"

/** Turns the signals that end a program (SIGTERM, SIGINT, SIGHUP: kill, Ctrl-C, logout) into a call on the
    message thread, so that the whole shut-down runs. A reader of the program's messages that goes away doesn't
    end it, and a display that does, doesn't end it on the spot. One instance at a time.

    A program with many windows can't shut down without its display: what they all still tell it breaks the window
    system's library. Such a one says how it saves what must not be lost, and ends right after that. */
class ZTTermination
{
public:
    explicit ZTTermination (std::function<void()> requested, std::function<void()> saveAtLossOfDisplay = {});
    ~ZTTermination();

    /** The window system's library ends a program on the spot when the display has gone, as it does at a
        logout. Not over this connection: the toolkit ends the message loop, and the shut-down runs. */
    static void surviveLossOf (void* display);

private:
    int readEnd = -1;
    ZTFdListener listener;

    JUCE_DECLARE_NON_COPYABLE (ZTTermination)
};
