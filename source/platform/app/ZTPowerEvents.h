#pragma once

#include "platform/power/ZTSleepSignal.h"
#include "ZTToolkit.h"

/** Tells of the computer going to sleep, on the message thread. */
class ZTPowerEvents
{
public:
    ZTPowerEvents (std::function<void()> beforeSleep, std::function<void()> afterWake);
    ~ZTPowerEvents();

private:
    void process();
    void stopListening();

    ZTSleepSignal signal;
    int fd = -1;

    JUCE_DECLARE_NON_COPYABLE (ZTPowerEvents)
};
