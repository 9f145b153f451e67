#include "usage/DelayedDataReporter.h"

#include "interface/ZTKPlugInterfaces.h"
#include "platform/ZTProgramEnd.h"
#include "plug/CZTKPlug.h"
#include "usage/LoadedPlugIns.h"

namespace
{
constexpr int loadedMs = 1000, outOfDSPMs = 1500, windowMs = 2000;

/** A tool of the maker's that nobody uses on a track. */
constexpr int unreportedPlugin = ZTKFourLetters ('G', 'C', 'T', 'Z');
} // namespace

DelayedDataReporter& DelayedDataReporter::getInstance()
{
    static DelayedDataReporter reporter;
    [[maybe_unused]] static const bool isToldOfTheEnd =
        atProgramEnd ([] (void* one) { static_cast<DelayedDataReporter*> (one)->stop(); }, &reporter);
    return reporter;
}

void DelayedDataReporter::stop()
{
    {
        const std::lock_guard<std::mutex> guard (lock);
        waiting.askToStop();
    }
    changed.notify_all();
    waiting.stop();
    DataReporter::stop();
}

void DelayedDataReporter::postLoadedPluginMessage (const CZTKPlug* plug, bool loading)
{
    std::unique_lock<std::mutex> held (lock);
    pending = { loading ? plug : nullptr };
    if (pending.plug != nullptr)
        pending = { plug, plug->GetPluginId(), DescribePlugIn (*plug) };
    isBurst = isBurst || isPending;
    isPending = true;

    if (loading)
        return startTimer (sendLoaded, loadedMs);
    timers[sendLoaded].reset(); // nobody is told that a plug-in has gone
    closeWindow();
}

void DelayedDataReporter::postOutOfDSPMessage()
{
    const std::lock_guard<std::mutex> held (lock);
    startTimer (sendOutOfDSP, outOfDSPMs);
}

void DelayedDataReporter::closeWindow()
{
    timers[endOfWindow].reset();
    isPending = isBurst = false;
}

//======================================================================================================================
void DelayedDataReporter::startTimer (TimerID timer, int milliseconds)
{
    timers[timer] = Clock::now() + std::chrono::milliseconds (milliseconds);
    waiting.start ([this] { runTimers(); });
    changed.notify_all();
}

void DelayedDataReporter::runTimers()
{
    std::unique_lock<std::mutex> held (lock);
    while (! waiting.mustStop())
    {
        auto* const next = std::min_element (
            std::begin (timers), std::end (timers),
            [] (auto& a, auto& b)
            { return a.value_or (Clock::time_point::max()) < b.value_or (Clock::time_point::max()); });
        if (! *next)
            changed.wait (held);
        else if (*next > Clock::now())
            changed.wait_until (held, next->value());
        else
        {
            next->reset();
            timerCallback (TimerID (next - timers), held);
        }
    }
}

/** Reports go out without the lock: the driver is asked for its units first. */
void DelayedDataReporter::timerCallback (TimerID timer, std::unique_lock<std::mutex>& held)
{
    if (timer == endOfWindow)
        return closeWindow();

    const bool isAlone = isPending && ! isBurst;
    LoadingPluginInfo loaded;
    if (timer == sendLoaded)
    {
        loaded = std::exchange (pending, {});
        startTimer (endOfWindow, windowMs);
    }

    held.unlock();
    if (isAlone && timer == sendOutOfDSP)
        sendOutOfDSPMessage();
    else if (isAlone && loaded.plug != nullptr && loaded.identifier != unreportedPlugin
             && ! IsLoadedAsRemote (loaded.plug))
        sendLoadedPluginMessage (&loaded.report, true);
    held.lock();
}

//======================================================================================================================
ZTK2Status ZTK_SendExceededResourceLimit (const char* resource)
{
    return resource != nullptr
               ? DelayedDataReporter::getInstance().sendExceededResourceLimitMessage (resource)
               : kZTK2ErrNullPointer;
}

ZTK2Status ZTK_AddDSPSpanInfo (int32_t type, int32_t count, const char* info)
{
    return info != nullptr ? DelayedDataReporter::getInstance().addDSPSpanInfo (
               DataReporter::DSPSpanInfoType (type), count, info)
                           : kZTK2ErrNullPointer;
}
