/*
 * Runs the meter against a driver in a process of its own, which the test kills, restarts, freezes
 * and relieves of its unit, waiting each time for the text that should show. Meanwhile a timer in
 * the same message loop measures how long that loop stood still.
 */
#include "meter/RunningMeter.h"
#include "support/DriverProcess.h"

#include <gtest/gtest.h>

namespace
{
/** How long the program was deaf at most. */
struct LongestPause : private juce::Timer
{
    // Callbacks come from the message loop, so a call that blocks it widens the gap between two of
    // them. A gap counts only once the next callback has come.
    LongestPause() { startTimer (10); }
    void timerCallback() override
    {
        const auto now = juce::Time::getMillisecondCounterHiRes();
        longestMs = std::max (longestMs, now - last);
        last = now;
    }
    double last = juce::Time::getMillisecondCounterHiRes(), longestMs = 0;
};

const auto gauges = "ZTK-2 Load Information";
const auto noDriver = "Driver Not Installed Correctly";

TEST (MeterProgram, SaysWhatBecomesOfTheDriverAndNeverStandsStill)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";

    DriverProcess driver;
    ASSERT_TRUE (driver.start());
    RunningMeter meter;
    EXPECT_TRUE (meter.findShown (gauges) != nullptr);
    meter.app.ShowSettingsPage (kPageSystemInfo);
    runFor (100);

    LongestPause pause;
    const auto becomes = [&] (const char* shown)
    { return runUntil ([&] { return meter.findShown (shown) != nullptr; }); };
    driver.kill();
    EXPECT_TRUE (becomes (noDriver));
    ASSERT_TRUE (driver.start());
    EXPECT_TRUE (becomes (gauges));
    driver.control ("unplug 00A1B2C3");
    EXPECT_TRUE (becomes ("No Devices Found"));
    driver.control ("plug corvane 00A1B2C3");
    EXPECT_TRUE (becomes (gauges));

    ::kill (driver.id(), SIGSTOP);
    // A stopped process still exists but answers nothing. It stays so for 3000 ms after the text
    // appears, so a call that waited for it all along would break the limit of 2000 ms.
    EXPECT_TRUE (becomes (noDriver));
    runFor (3000);
    ::kill (driver.id(), SIGCONT);
    EXPECT_TRUE (becomes (gauges));
    EXPECT_LT (pause.longestMs, 2000);
}
} // namespace
