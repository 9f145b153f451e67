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

constexpr ZTK2DeviceType orsena = 26; // a model that can control the monitor of another unit

TEST (MonitorSectionTest, RemoteMonitorsFollowTheMasterAndControlIt)
{
    EngineWithUnits engine (3, orsena);
    std::vector<CMxOutput*> monitors;
    for (unsigned i = 0; i < 3; ++i)
    {
        auto* mixer = engine.Root().MixerAt (i);
        ASSERT_NE (mixer, nullptr) << i;
        monitors.push_back (mixer->FindOutput (kIOMonitor));
        ASSERT_NE (monitors.back(), nullptr) << i;
    }
    for (unsigned i = 1; i < 3; ++i)
        engine.Root().MixerAt (i)->SetBool (kPropRemoteMonitorController, true);

    static std::map<CMxObject*, float> heard;
    std::uint64_t id;
    const auto listen = [] (Property, const PropValue& value, void*, CMxObject* object) -> Status
    {
        heard[object] = value.GetFloat();
        return 0;
    };
    for (auto* monitor : monitors)
        monitor->SetPropertyChangeCallback (kPropCRMonitorLevel, listen, nullptr, id);

    // Whoever turns the knob, by level or by position, everybody hears of it and all units are sent it.
    for (auto* turned : monitors)
        for (auto property : { kPropCRMonitorLevel, kPropCRMonitorLevelTapered })
        {
            heard.clear();
            engine.driver.ForgetCalls();
            turned->SetFloat (property, property == kPropCRMonitorLevel ? -40.0f : 0.75f);
            const float level = turned->GetFloat (kPropCRMonitorLevel);
            EXPECT_EQ (heard.size(), 3u);
            for (const auto& [object, announced] : heard)
                EXPECT_FLOAT_EQ (announced, level);
            for (unsigned i = 0; i < 3; ++i)
                EXPECT_FALSE (engine.SentToUnit (EngineWithUnits::firstUnit + i).empty()) << i;
        }

    for (auto property : { kPropMute, kPropDimOn, kPropMixToMono })
        for (auto* switched : monitors)
        {
            const bool on = ! switched->GetBool (property);
            switched->SetBool (property, on);
            for (auto* monitor : monitors)
                EXPECT_EQ (monitor->GetBool (property) != 0, on) << PropertyToCStr (property);
        }
}
