#pragma once

#include "ZTToolkit.h"

struct sd_bus;
struct sd_bus_message;

/** Tells of the computer going to sleep, and holds it back until the work before that is done.

    Without a system bus nothing is ever told. Message thread only.
*/
class ZTPowerEvents
{
public:
    ZTPowerEvents (std::function<void()> beforeSleep, std::function<void()> afterWake);
    ~ZTPowerEvents();

private:
    void process();
    void holdSleepBack();
    void letSleep();
    void prepareForSleep (bool goingToSleep);

    std::function<void()> beforeSleep, afterWake;
    sd_bus* bus = nullptr;
    int fd = -1;
    int inhibitor = -1;

    JUCE_DECLARE_NON_COPYABLE (ZTPowerEvents)
};
