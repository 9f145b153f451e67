/*
 * Starts the meter program inside the test with a MeterDriver as its driver and checks gauges,
 * window size, menu and position. The tests change the driver's fields while the program runs and
 * wait up to five seconds for the window to follow. Gauges and window are looked up by name among
 * the parts that are showing, so window() and menu() need a running meter.
 */
#include "meter/MeterDriver.h"
#include "meter/RunningMeter.h"
#include "support/Picture.h"

#include <gtest/gtest.h>

namespace
{
constexpr ZTK2DeviceType corvane = 5;

/** The three loads in percent, with 4000 for all of a memory. */
ZTK2DSPInfo dspWith (uint32_t load, uint32_t program, uint32_t memory)
{
    // A full load is 10000, so 30 percent is 3000. Program and memory are parts of 4000, so 20
    // percent is 20 * 40 = 800.
    ZTK2DSPInfo info{};
    info.load = load * 100;
    info.codeSize = info.sdram.size = 4000;
    info.codeUsed = program * 40;
    info.sdram.used = memory * 40;
    return info;
}

struct MeterWindow : testing::Test
{
    void SetUp() override
    {
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";
    }

    static juce::String textOf (const char* gauge)
    {
        auto* const slider = dynamic_cast<juce::Slider*> (RunningMeter::findShown (gauge));
        // The slider's own conversion makes the text. A hidden gauge gives words that match no
        // percentage, so a check fails instead of crashing.
        return slider != nullptr ? slider->getTextFromValue (slider->getValue()) : "not there";
    }

    static ZTKMeterMainWindow& window()
    {
        return *dynamic_cast<ZTKMeterMainWindow*> (RunningMeter::findShown ("ZTK Meter"));
    }

    static juce::StringArray menu()
    {
        juce::StringArray items;
        const auto menu = window().MakeMenu();
        for (juce::PopupMenu::MenuItemIterator item (menu); item.next();)
            items.add (item.getItem().text);
        return items;
    }

    MeterDriver driver;
};

TEST_F (MeterWindow, EachUnitCountsByItsDSPs)
{
    driver.AddUnit (1, corvane, 2);
    driver.AddUnit (2, corvane, 8);
    driver.AddUnit (3, corvane, 0);
    driver.loads = { dspWith (30, 10, 0), dspWith (80, 20, 100), dspWith (99, 99, 99) };
    const RunningMeter meter;
    // Each unit weighs as much as it has DSPs: load (2 * 30 + 8 * 80) / 10 = 70, program (2 * 10 +
    // 8 * 20) / 10 = 18, memory (2 * 0 + 8 * 100) / 10 = 80. The third unit has no DSPs, so its 99
    // percent must not count.
    EXPECT_EQ (textOf ("ZTK2CPUSLIDER"), "70%");
    EXPECT_EQ (textOf ("ZTK2PGMSLIDER"), "18%");
    EXPECT_EQ (textOf ("ZTK2MEMSLIDER"), "80%");

    // The second unit is now at 100 percent: (2 * 30 + 8 * 100) / 10 = 86.
    driver.loads[1].load = 10000;
    EXPECT_TRUE (runUntil ([] { return textOf ("ZTK2CPUSLIDER") == "86%"; }, 5000));
    takePicture (window(), "meter-loads");
}

TEST_F (MeterWindow, GrowsAndShrinksWithWhatThereIs)
{
    const RunningMeter meter;
    const auto becomes = [] (const char* part, int height)
    {
        return runUntil (
            [&]
            {
                // The part is asked for first, because window() dereferences what it finds.
                return RunningMeter::findShown (part) != nullptr
                       && window().getBounds().withZeroOrigin() == juce::Rectangle<int> (344, height);
            },
            5000);
    };
    const juce::StringArray always{ "System Info...", "Configuration...", "Help...", "Always on top" };
    EXPECT_TRUE (becomes ("No Devices Found", 72));
    EXPECT_EQ (menu(), always);
    takePicture (window(), "meter-none");

    driver.buses = { { kZTK2BusFirewire, 1, 0, 2000, 2000, 900, 500, 500 } };
    for (uint64_t unit = 1; unit <= 8; ++unit)
        driver.AddUnit (unit, corvane, 4);
    driver.loads.assign (8, dspWith (45, 12, 30));
    EXPECT_TRUE (becomes ("ZTK2FBWSLIDER-Meter", 87));
    auto all = always;
    all.insert (2, "FireWire...");
    all.add ("Revert Corvane to FireWire connectivity...");
    EXPECT_EQ (menu(), all);
    takePicture (window(), "meter-firewire");

    driver.buses.clear();
    driver.units.resize (1);
    // The height is the same as with no unit at all, so only the gauge tells the two states apart.
    EXPECT_TRUE (becomes ("ZTK2CPUSLIDER", 72));
}

TEST_F (MeterWindow, ComesBackWhereItWasAndWholeOnTheScreen)
{
    const auto startAndMoveTo = [] (int x, int y)
    {
        RunningMeter meter;
        // Taken before the move, so it tells where this run opened. The meter shuts down as the
        // lambda returns, and the next run has to open where this one was left.
        const auto place = window().getPosition();
        window().setTopLeftPosition (x, y);
        return place;
    };
    const auto middle = startAndMoveTo (100, 200);
    EXPECT_GT (middle.x, 500);
    EXPECT_EQ (startAndMoveTo (1900, 1070), juce::Point<int> (100, 200));
    // At (1900, 1070) most of the window would be off a screen of 1920 by 1080, so it has to open
    // moved in to (1576, 1008).
    const auto inTheCorner = startAndMoveTo (0, 0);
    EXPECT_EQ (inTheCorner, juce::Point<int> (1920 - 344, 1080 - 72));
}
} // namespace
