/*
 * Checks how a meter value rises and falls over time, and which changes a meter announces to its
 * listeners. Tables of steps feed inputs and tick counts straight into one value, while the second
 * test drives a whole meter and records its callbacks in a shared list. That list keeps call
 * order, so it has to be emptied before the next group of announcements is checked.
 */
#include "engine/buses/CMxMeter.h"
#include "engine/buses/ZTKMeterValue.h"

#include <gtest/gtest.h>

TEST (MeterValueTest, FallsAndHolds)
{
    constexpr float decay = 0.993f;
    struct Step
    {
        // The count may wrap: from 0xffffffc0 to 40 is 104 ticks, so a hold of 100 has run out,
        // and the first fall shows one interval later, at 56.
        std::uint32_t now;
        float input, shown;
    };
    struct Case
    {
        const char* what;
        std::uint32_t interval;
        int hold;
        std::vector<Step> steps;
    };
    // A fall blends the input in once per interval: 0 * 0.993 - 77 * 0.007 = -0.539, then -0.539 *
    // 0.993 - 0.539 = -1.0742. The tick at 40 is only 8 after the last fall, so nothing moves. A
    // louder input shows at once.
    const Case cases[] = {
        { "level",
          16,
          0,
          { { 0, 0, 0 },
            { 16, -77, -0.5390f },
            { 32, -77, -1.0742f },
            { 40, -77, -1.0742f },
            { 48, -0.5f, -0.5f } } },
        { "peak", 16, 1000, { { 0, -3, -3 }, { 999, -77, -3 }, { 1000, -77, -3 }, { 1016, -77, -3.518f } } },
        { "peak until cleared", 16, -1, { { 0, -3, -3 }, { 1000000, -77, -3 }, { 1000016, -1, -1 } } },
        { "clip", 0, 1000, { { 0, 0, 0 }, { 999, -77, 0 }, { 1000, -77, -77 } } },
        { "clip without hold", 0, 0, { { 0, 0, 0 }, { 16, -77, -77 } } },
        { "counter wraps",
          16,
          100,
          { { 0xffffffc0u, -3, -3 }, { 10, -77, -3 }, { 40, -77, -3 }, { 56, -77, -3.518f } } },
    };
    for (const auto& test : cases)
    {
        ZTKMeterValue value (test.interval);
        value.SetHoldTime (test.hold);
        for (const auto& step : test.steps)
            EXPECT_NEAR (value.Update (step.input, step.now, decay), step.shown, 1e-3)
                << test.what << " at " << step.now;
    }
}

namespace
{
std::vector<std::pair<DMixer::Property, float>> heard;

DMixer::Status listen (DMixer::Property property, const DMixer::PropValue& value, void*, DMixer::CMxObject*)
{
    heard.emplace_back (property, property == kPropMeterClip ? (float) value.GetInt() : value.GetFloat());
    return 0;
}
} // namespace

TEST (MeterTest, AnnouncesEachChangeOnceWhoeverReads)
{
    CMxMeter meter ("Main A");
    std::uint64_t id;
    for (auto property : { kPropMeterLevel, kPropMeterPeakLevel, kPropMeterClip })
        meter.SetPropertyChangeCallback (property, listen, nullptr, id);

    meter.Update (-77, 0, false, -1, -1);
    EXPECT_TRUE (heard.empty()) << "silence from the start is no change";

    // Above 0 dB, which is more than clients can show, for several ticks.
    for (std::uint32_t now = 16; now < 160; now += 16)
        meter.Update (3, now, true, -1, -1);
    EXPECT_EQ (heard, (decltype (heard){
                          { kPropMeterLevel, 0 }, { kPropMeterPeakLevel, 0 }, { kPropMeterClip, 1 } }));

    heard.clear();
    meter.Clear (kPropClearPeak);
    meter.GetFloat (kPropMeterPeakLevel);
    // The peak stood at 0, so -20 can only be announced because the clear took effect.
    meter.Update (-20, 160, true, -1, -1);
    EXPECT_EQ (heard.back(), (std::pair{ kPropMeterPeakLevel, -20.0f }))
        << "a read does not swallow the cleared peak";
}
