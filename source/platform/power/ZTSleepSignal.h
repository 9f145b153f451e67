#pragma once

#include <functional>
#include <string>

struct sd_bus;

/** Hears from the system when the computer goes to sleep, wakes or shuts down, and holds the sleep back until the work
    before it is done.

    Without a system bus nothing is ever told. One thread at a time: whoever owns it calls process() when the descriptor
    is readable.
*/
class ZTSleepSignal
{
public:
    struct Work
    {
        std::function<void()> beforeSleep, afterWake, beforeShutDown;
    };

    /** `program` and `reason` are shown to whoever asks what holds the computer awake. */
    ZTSleepSignal (std::string program, std::string reason, Work work);
    ~ZTSleepSignal();
    ZTSleepSignal (const ZTSleepSignal&) = delete;
    ZTSleepSignal& operator= (const ZTSleepSignal&) = delete;

    int descriptor() const { return fd; } // -1: there is no bus

    /** False when the bus is gone. */
    bool process();

private:
    void holdSleepBack();
    void letSleep();
    void prepareForSleep (bool goingToSleep);

    const std::string programName, reasonText;
    const Work toDo;
    sd_bus* bus = nullptr;
    int fd = -1;
    int inhibitor = -1;
};
