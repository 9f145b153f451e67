#pragma once

#include "platform/app/ZTFdListener.h"
#include "platform/power/ZTSleepSignal.h"

/** Tells of the computer going to sleep, on the message thread. */
class ZTPowerEvents
{
public:
    ZTPowerEvents (std::function<void()> beforeSleep, std::function<void()> afterWake);

private:
    void process();

    ZTSleepSignal signal;
    ZTFdListener listener;

    JUCE_DECLARE_NON_COPYABLE (ZTPowerEvents)
};
