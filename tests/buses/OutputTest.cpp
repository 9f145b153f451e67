#include "buses/EngineWithUnits.h"
#include "engine/buses/CMxOutput.h"

#include <gtest/gtest.h>

using namespace DMixer;
using Sent = std::vector<std::pair<int, int>>;

class OutputTest : public testing::Test
{
protected:
    CMxOutput& output (IOType type, unsigned position = 0)
    {
        return *engine.Mixer (position).FindOutput (type);
    }

    /** What a set sends to the unit. */
    Sent sentBy (CMxOutput& to, Property property, float value)
    {
        engine.driver.ForgetCalls();
        if (g_PropertyDescriptions[(size_t) property].type == kPTFloat)
            to.SetFloat (property, value);
        else if (g_PropertyDescriptions[(size_t) property].type == kPTInt)
            to.SetInt (property, (int) value);
        else
            to.SetBool (property, value != 0);
        return engine.SentToUnit();
    }

    EngineWithUnits engine;
};

TEST_F (OutputTest, SendsMonitorSettingsAsTheUnitWantsThem)
{
    auto& monitor = output (kIOMonitor);
    struct Case
    {
        Property property;
        float value;
        Sent sent;
    };
    const Case cases[] = {
        { kPropCRMonitorLevel, -13.5f, { { 1, 165 } } },
        { kPropCRMonitorLevel, -20, { { 1, 152 } } },
        { kPropCRMonitorLevel, -95.5f, { { 1, 1 } } },
        { kPropCRMonitorLevel, -96, { { 1, 0 } } },
        { kPropCRMonitorLevel, 0, { { 1, 192 } } },
        { kPropMixToMono, 1, { { 3, 1 } } },
        { kPropMute, 1, { { 3, 3 } } },
        { kPropMixToMono, 0, { { 3, 2 } } },
        { kPropDimOn, 1, { { 68, 1 } } },
        { kPropMixInSource, 3, { { 4, 3 } } },
    };
    for (const auto& test : cases)
        EXPECT_EQ (sentBy (monitor, test.property, test.value), test.sent)
            << PropertyToCStr (test.property) << " " << test.value;
}

TEST_F (OutputTest, LevelAndKnobFollowEachOther)
{
    auto& monitor = output (kIOMonitor);
    monitor.SetFloat (kPropCRMonitorLevelTapered, 1);
    EXPECT_FLOAT_EQ (monitor.GetFloat (kPropCRMonitorLevel), 0);
    monitor.SetFloat (kPropCRMonitorLevel, -96);
    EXPECT_FLOAT_EQ (monitor.GetFloat (kPropCRMonitorLevelTapered), 0);

    // What the unit reports lags behind what the user has just set.
    monitor.SetCRMonitorLevelFromHardware (-30);
    EXPECT_FLOAT_EQ (monitor.GetFloat (kPropCRMonitorLevel), -96);
    juce::Thread::sleep (210);
    monitor.SetCRMonitorLevelFromHardware (-30);
    EXPECT_FLOAT_EQ (monitor.GetFloat (kPropCRMonitorLevel), -30);
}

TEST_F (OutputTest, SourcesAndDestinationsThatDoNotExistAreRefused)
{
    auto& cue = output (kIOCue);
    cue.SetInt (kPropMixInSource, 1);
    EXPECT_EQ (cue.GetInt (kPropMixInSource), 2);
    EXPECT_EQ (cue.SetInt (kPropOutputDestination, 7), kStatusRefused);
    EXPECT_EQ (cue.SetInt (kPropOutputDestination, 16), kStatusOk);
    EXPECT_EQ (cue.GetInt (kPropOutputDestination), 16);

    auto& line = output (kIOLine);
    EXPECT_EQ (line.SetBool (kPropMute, true), kStatusUnknownProperty);
}
