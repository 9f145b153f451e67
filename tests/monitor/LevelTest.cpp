/*
 * Checks the arithmetic and texts of the monitor views through their static functions, so no
 * window or mixer is needed.
 */
#include "monitor/Rack_CalibratePopover.h"
#include "monitor/Rack_MonitorPopover.h"
#include "monitor/Rack_MonitorSection.h"

#include <gtest/gtest.h>

TEST (MonitorLevel, IsClosedOnlyBelowTheLowestNumber)
{
    EXPECT_EQ (Rack_MonitorSection::GetLevelText (-95.9f), "-95.9 dB");
    // Halfway to -96.0 the text changes to -INF, while -95.9 is still shown as a number.
    EXPECT_EQ (Rack_MonitorSection::GetLevelText (-95.95f), "-INF");
    EXPECT_EQ (Rack_MonitorSection::GetLevelText (-10.0f), "-10.0 dB");
    // Rounding must not leave a minus sign in front of zero.
    EXPECT_EQ (Rack_MonitorSection::GetLevelText (-0.03f), "0.0 dB");
}

TEST (MonitorCalibration, ReadsSoundPressureFromTheSetPointOn)
{
    // The result is the offset plus the distance from the set point: 85 + (-30 - -20) = 75. In the
    // last case 85 - 90 would be -5, which is raised to 0.
    EXPECT_FLOAT_EQ (Rack_CalibratePopover::getdbSPL (85, -20, -30), 75);
    EXPECT_FLOAT_EQ (Rack_CalibratePopover::getdbSPL (92, -30, -42.5f), 79.5f);
    EXPECT_FLOAT_EQ (Rack_CalibratePopover::getdbSPL (85, 0, -90), 0);
}

TEST (MonitorCalibration, KeepsNothingThatIsNoSoundPressure)
{
    // A number that is too high gives the default of 85, but a negative one gives 0.
    for (const auto& [typed, taken] : { std::pair (92.5, 92.5f), { 200, 85 }, { -3, 0 }, { 0, 0 } })
        EXPECT_FLOAT_EQ (Rack_CalibratePopover::getTypedOffset (typed), taken) << typed;
}

TEST (SpeakerPlan, HasEachSpeakerInItsPlace)
{
    // The places follow the numbering of ESurroundChannels, which the loop casts its index to.
    const juce::Point<int> places[] = { { 37, 9 },    { 169, 9 }, { 100, 5 },  { 100, 169 }, { 37, 157 },
                                        { 169, 157 }, { 30, 81 }, { 180, 81 }, { 97, 77 } };
    for (int i = 0; i < 9; ++i)
        EXPECT_EQ (
            Rack_MonitorPopover::GetSpeakerPosition (Rack_SurroundMode::ESurroundChannels (i), 220, 230),
            places[i])
            << i;
}
