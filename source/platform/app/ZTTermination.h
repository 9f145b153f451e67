#pragma once

#include "ZTToolkit.h"

/** Turns the signals that end a program (SIGTERM, SIGINT, SIGHUP: kill, Ctrl-C, logout) into a call on the
    message thread, so that the whole shut-down runs. One instance at a time. */
class ZTTermination
{
public:
    explicit ZTTermination (std::function<void()> requested);
    ~ZTTermination();

private:
    int readEnd = -1;

    JUCE_DECLARE_NON_COPYABLE (ZTTermination)
};
