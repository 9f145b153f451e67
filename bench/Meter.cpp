// What the meter program costs while it is watched: a tick with eight units and the control panel open, and what many
// ticks and units that come and go leave behind.

#include "library/ZTK2PluginSupport.h"
#include "meter/ZTKMeterApp.h"
#include "support/DriverProcess.h"
#include "support/HiddenDisplay.h"
#include "support/PrivateHome.h"
#include "support/RecordingDriver.h"
#include "support/ToolkitLoop.h"

namespace
{
double now() { return juce::Time::getMillisecondCounterHiRes(); }

/** The real driver behind a stopwatch. */
class TimedDriver : public RecordingDriver
{
public:
    // Opens the real driver itself and owns it: the destructor releases what is opened here.
    TimedDriver() : real (static_cast<IZTK2Driver*> (OpenZTK2Driver2 ("ZTK Meter", 8, nullptr, 1))) {}
    ~TimedDriver() override { real->Release(); }

    double milliseconds = 0;
    int calls = 0;
    // While false, the system reports no devices and a look-up by hardware ID fails, as if all
    // units had been unplugged, though the driver process runs on.
    bool hasUnits = true;

    ZTK2Status GetSystemInfo (ZTK2SystemInfo* info, uint32_t size) override
    {
        const auto status = timed (&IZTK2Driver::GetSystemInfo, info, size);
        // The real call is made and timed in either case, and only its count of devices is
        // replaced afterwards.
        info->numDevices = hasUnits ? info->numDevices : 0;
        return status;
    }
    ZTK2Status GetSessionInfo (uint32_t session, ZTK2SessionInfo* info, uint32_t size) override
    {
        return timed (&IZTK2Driver::GetSessionInfo, session, info, size);
    }
    ZTK2Status GetDeviceInfo (uint32_t unit, ZTK2DeviceInfo* info, uint32_t size) override
    {
        return timed (&IZTK2Driver::GetDeviceInfo, unit, info, size);
    }
    ZTK2Status GetDeviceInfoForHwID (uint64_t id, ZTK2DeviceInfo* info, uint32_t size) override
    {
        // Without units the driver isn't asked at all, so such a call adds neither time nor a
        // count.
        return hasUnits ? timed (&IZTK2Driver::GetDeviceInfoForHwID, id, info, size)
                        : kZTK2ErrInvalidHardwareID;
    }
    ZTK2Status GetDSPInfo (uint32_t unit, uint32_t dsp, ZTK2DSPInfo* info, uint32_t size) override
    {
        return timed (&IZTK2Driver::GetDSPInfo, unit, dsp, info, size);
    }
    ZTK2Status GetBusInfo (uint32_t bus, ZTK2BusInfo* info, uint32_t size) override
    {
        return timed (&IZTK2Driver::GetBusInfo, bus, info, size);
    }
    uint32_t FirewireDevicePresent() override { return timed (&IZTK2Driver::FirewireDevicePresent); }

private:
    // Passes a call on to the real driver and adds its wall time and one call to the totals.
    // Parameters and arguments are separate packs, so each argument converts as in a direct call.
    template <class Result, class... Parameters, class... Arguments>
    Result timed (Result (IZTK2Driver::*operation) (Parameters...), Arguments... arguments)
    {
        const auto start = now();
        const auto result = (real->*operation) (arguments...);
        milliseconds += now() - start;
        ++calls;
        return result;
    }

    IZTK2Driver* const real;
};

/** What the program holds in memory, in KB. */
int getMemory()
{
    // The line gives the resident memory in kB, and the number is read up to its unit: "VmRSS:
    // 20480 kB" gives 20480.
    const auto status = juce::File ("/proc/self/status").loadFileAsString();
    return status.fromFirstOccurrenceOf ("VmRSS:", false, false).getIntValue();
}

/** All that a second brings: reading, the check for new units, and painting what has changed. */
void tick (ZTKMeterApp& app)
{
    // The callbacks are called directly and pending repaints are forced, so that all the work
    // falls within the caller's stopwatch instead of waiting for the message loop.
    app.timerCallback (0);
    app.CheckForDeviceChange();
    for (int i = 0; i < juce::ComponentPeer::getNumPeers(); ++i)
        juce::ComponentPeer::getPeer (i)->performAnyPendingRepaintsNow();
}

// The driver is declared before the program, so it is still there while the program is destroyed.
void run (int numTicks)
{
    TimedDriver driver;
    ZTKMeterApp app;
    app.initialise ({});
    for (const auto page : { kPageSystemInfo, kPageConfiguration })
    {
        app.ShowSettingsPage (page);
        // Opening the page brings work of its own, which is done before the totals are cleared.
        runFor (1000);
        driver.milliseconds = driver.calls = 0;
        constexpr int count = 100;
        const auto start = now();
        for (int i = 0; i < count; ++i)
            tick (app);
        // Averages for one tick, where the whole includes the driver's part: 3 ms with 2 ms in the
        // driver prints 1.50 times. The calls are divided as integers, so 250 calls in 100 ticks
        // print as 2.
        const auto whole = (now() - start) / count, inDriver = driver.milliseconds / count;
        std::printf (
            "a tick with page %d open: %6.2f ms, %6.2f ms of it in %d calls of the driver: %.2f times\n",
            page, whole, inDriver, driver.calls / count, whole / inDriver);
    }

    app.ShowSettingsPage (kPageSystemInfo);
    for (int i = 1; i <= 500; ++i)
    {
        // The first pass takes the units away and each even pass brings them back. Both readings,
        // at 50 and 500, thus see the units present and can be compared, and the ticks below start
        // with units.
        driver.hasUnits = ! driver.hasUnits;
        app.CheckForDeviceChange();
        // Gives the message loop a chance to handle what the change has posted before the next one
        // comes.
        runFor (1);
        if (i == 50 || i == 500)
            std::printf ("memory after units came or went %3d times: %6d KB\n", i, getMemory());
    }
    // The reading at 50 is the base for the one at the end. With fewer than 50 ticks only the last
    // is printed, with none neither.
    for (int i = 1; i <= numTicks; ++i)
    {
        tick (app);
        if (i % 100 == 0)
            runFor (1);
        if (i == 50 || i == numTicks)
            std::printf ("memory after %6d ticks: %6d KB\n", i, getMemory());
    }
    // Must come while the driver still exists, which it does until the end of this function.
    app.shutdown();
}
} // namespace

// An optional argument sets the number of ticks. Text that is no number counts as 0 and leaves
// that part out.
int main (int argc, char** argv)
{
    const PrivateHome home;
    DriverProcess driver (8);
    if (! HiddenDisplay::get().isRunning() || ! driver.start())
    {
        std::fprintf (stderr, "There is no hidden display or no driver.\n");
        return 1;
    }
    // As in a program of its own, the window system's complaints end nothing.
    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    juce::ScopedJuceInitialiser_GUI toolkit;
    run (argc > 1 ? std::atoi (argv[1]) : 1000);
    return 0;
}
