#pragma once

#include "usage/DataReporter.h"

#include <chrono>
#include <condition_variable>
#include <optional>

class CZTKPlug;

/** Reports what the user does with plug-ins, and leaves out what a host does: when a song is opened, many are loaded at
    once. So a report waits for a while, and two that come together are none. Any thread. */
class DelayedDataReporter : public DataReporter
{
public:
    /** The one of this process. */
    static DelayedDataReporter& getInstance();

    DelayedDataReporter() = default;
    ~DelayedDataReporter() { stop(); }

    /** As above; those that would have been sent later are dropped. */
    void stop();

    /** A plug-in has been loaded or is about to go. It may be deleted at any time afterwards. */
    void postLoadedPluginMessage (const CZTKPlug* plug, bool loading);

    /** A plug-in got no place on a DSP. */
    void postOutOfDSPMessage();

private:
    struct LoadingPluginInfo
    {
        const CZTKPlug* plug = nullptr; ///< a name, never looked at
        int identifier = -1;
        ReportedPlugIn report;
    };

    enum TimerID
    {
        sendLoaded,
        sendOutOfDSP,
        endOfWindow,
        numTimers
    };
    using Clock = std::chrono::steady_clock;

    void closeWindow();
    void startTimer (TimerID timer, int milliseconds);
    void runTimers();
    void timerCallback (TimerID timer, std::unique_lock<std::mutex>& held);

    std::mutex lock; ///< guards these
    std::condition_variable changed;
    std::optional<Clock::time_point> timers[numTimers];
    LoadingPluginInfo pending;
    bool isPending = false; ///< a plug-in came or went just now
    bool isBurst = false;   ///< and not alone

    BackgroundWork waiting;
};
