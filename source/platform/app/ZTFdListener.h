#pragma once

#include "ZTToolkit.h"

/** Calls back on the message thread whenever a file descriptor has something to read, and never after its own end. The
    toolkit alone doesn't promise that: it collects a round's callbacks before it calls the first of them, which may be a
    message that deletes the owner of the next. */
class ZTFdListener
{
public:
    ZTFdListener() = default;
    ~ZTFdListener() { stop(); }

    void start (int descriptor, std::function<void()> hasData);

    /** To be called before the descriptor is closed. */
    void stop();

private:
    int fd = -1;
    std::shared_ptr<std::function<void()>> callback;

    JUCE_DECLARE_NON_COPYABLE (ZTFdListener)
};
