/*
 * Checks the bus gauge in two halves: how the driver's figures for a bus become two marks and a
 * value, and how a gauge paints these from its four pictures. The first half sets up a MeterDriver
 * and reads the gauge after Update; the second sets the gauge by hand and looks for the pixels
 * where the colour changes.
 */
#include "look/ZTKLookAndFeel.h"
#include "meter/MeterDriver.h"
#include "meter/window/ZTK2BusBandwidthMeter.h"
#include "support/Picture.h"

#include <gtest/gtest.h>

namespace
{
// The maximum fills two fields of the bus info, so the cases never let these two differ.
ZTK2BusInfo fireWireBus (uint32_t maximum, uint32_t available, uint32_t allocated, uint32_t consumed)
{
    return { kZTK2BusFirewire, 1, 0, maximum, maximum, available, allocated, consumed };
}

TEST (BusMeter, ShowsWhoUsesTheBus)
{
    // In the first case 1000 - 600 = 400 are gone, which is 40 percent. Without the 250 allocated,
    // 150 remain, so markB is 15; the 100 consumed on top make markA 25. In the second case 600 +
    // 500 would make 55, but markA stays at 54, one below the value.
    const struct
    {
        const char* what;
        ZTK2BusInfo bus;
        bool hasHost;
        int markB, markA, value;
    } cases[] = {
        { "plug-ins use some of theirs", fireWireBus (1000, 600, 250, 100), true, 15, 25, 40 },
        { "they use all", fireWireBus (2000, 900, 500, 500), true, 30, 54, 55 },
        { "nobody runs any", fireWireBus (1000, 600, 250, 100), false, 15, 25, 80 },
        { "more is allocated than gone", fireWireBus (1000, 900, 200, 0), true, 0, 0, 20 },
        { "more than the bus has", fireWireBus (1000, 0, 500, 0), false, 50, 50, 100 },
        { "the bus carries nothing", fireWireBus (0, 0, 0, 0), true, 0, 0, 0 },
    };
    for (const auto& c : cases)
    {
        MeterDriver driver;
        driver.buses = { c.bus };
        // The meter's own session is there in each case and doesn't count as a host. Without a
        // host the same bus figures give 80 instead of 40.
        driver.sessions = { kZTK2SessionMeter };
        if (c.hasHost)
            driver.sessions.push_back (kZTK2SessionHost);

        const ZTK2InfoRef info;
        ZTK2BusBandwidthMeterComp meter ("Bus", {}, kZTK2BusFirewire, -1);
        meter.Update (info.get());
        EXPECT_EQ (meter.gauge.markB, c.markB) << c.what;
        EXPECT_EQ (meter.gauge.markA, c.markA) << c.what;
        EXPECT_EQ (meter.gauge.getValue(), c.value) << c.what;

        // Asks for a second bus where the driver has one, which must leave the gauge at 0.
        ZTK2BusBandwidthMeterComp second ("Bus 2", {}, kZTK2BusFirewire, 1);
        second.Update (info.get());
        EXPECT_EQ (second.gauge.getValue(), 0) << "there is only one";
    }
}

TEST (BusMeter, AGaugeIsCutOutOfItsPictures)
{
    ZTKLookAndFeel look;
    look.install();
    juce::Image colours[4];
    const juce::Colour names[] = { juce::Colours::black, juce::Colours::blue, juce::Colours::green,
                                   juce::Colours::orange };
    for (int i = 0; i < 4; ++i)
    {
        // Plain colours make each border a single change of pixel. The widths differ by one, so a
        // border also tells which picture was cut.
        colours[i] = juce::Image (juce::Image::RGB, i < 2 ? 253 : 254, 13, true);
        colours[i].clear (colours[i].getBounds(), names[i]);
    }
    ZTKGauge gauge ("Gauge", colours[0], colours[1], colours[2], colours[3]);
    gauge.setSize (ZTKGaugeMeter::width, ZTKGaugeMeter::height);
    gauge.setValue (65);

    // Where each colour ends, along the lower edge, which the text leaves free.
    const auto ends = [&]
    {
        const auto picture = takePicture (gauge, "gauge");
        std::vector<int> result;
        for (int x = 1; x < picture.getWidth(); ++x)
            if (picture.getPixelAt (x, 12) != picture.getPixelAt (x - 1, 12))
                result.push_back (x);
        return result;
    };
    // 65 percent of 253 is 164, cut to whole pixels.
    EXPECT_EQ (ends(), (std::vector<int>{ 164 }));
    gauge.markB = 10;
    gauge.markA = 30;
    // 10 and 30 percent of 253 are 25 and 75, while 65 percent of 254 is 165.
    EXPECT_EQ (ends(), (std::vector<int>{ 25, 75, 165 }));
    juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
}
} // namespace
