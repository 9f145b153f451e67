/*
 * Sets properties on mixer outputs and checks what reaches the unit, what the outputs read back
 * and which listeners hear of it. A driver in the test engine records the calls, so a test forgets
 * the earlier ones, makes one change and compares the control and value pairs that were sent.
 * Other tests cover refused values, outputs that switch or follow one another, and what a saved
 * session may restore. Setup comes before the recording or listening starts, because its own
 * traffic would otherwise be counted.
 */
#include "buses/EngineWithUnits.h"
#include "engine/buses/CMxOutput.h"
#include "engine/channels/TypedChildren.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"

#include <gtest/gtest.h>

using namespace DMixer;
using Sent = std::vector<std::pair<int, int>>;

class OutputTest : public testing::Test
{
protected:
    // The mixer must have an output of this type, since the result is dereferenced without a
    // check.
    CMxOutput& output (IOType type, unsigned position = 0)
    {
        return *engine.Mixer (position).FindOutput (type);
    }

    /** What a set sends to the unit. */
    Sent sentBy (CMxOutput& to, Property property, float value)
    {
        // Only calls made by the set below may be left in the result. The setter is then picked by
        // the described type of the property, so one table of floats can serve level, switch and
        // source properties alike.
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
    // Levels go out in half dB steps above -96: (-13.5 + 96) * 2 = 165, and 0 dB gives 192. Mono
    // and mute share control 3 as bits 1 and 2, so the order of these rows matters: mono gives 1,
    // adding mute gives 3, and dropping mono leaves 2.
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
    // The knob runs from 0 to 1, and its ends must meet the ends of the level range, 0 dB at 1 and
    // -96 at 0.
    monitor.SetFloat (kPropCRMonitorLevelTapered, 1);
    EXPECT_FLOAT_EQ (monitor.GetFloat (kPropCRMonitorLevel), 0);
    monitor.SetFloat (kPropCRMonitorLevel, -96);
    EXPECT_FLOAT_EQ (monitor.GetFloat (kPropCRMonitorLevelTapered), 0);

    // What the unit reports lags behind what the user has just set.
    monitor.SetCRMonitorLevelFromHardware (-30);
    EXPECT_FLOAT_EQ (monitor.GetFloat (kPropCRMonitorLevel), -96);
    // The same report of -30 is ignored right after the user's change and accepted after this
    // wait, so the pause has to outlast the time for which the user's value takes precedence.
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

TEST_F (OutputTest, TheSecondAlternateMonitorGoesOffWithTheFirst)
{
    // Indexed by what SupportsAltMonEnabled returns: 1 and 2 are the first and second alternate,
    // and slot 0 takes the outputs that are neither. Each alternate must have two outputs.
    std::vector<CMxOutput*> alternates[3];
    for (auto* output : TypedChildren<CMxOutput> (engine.Mixer(), kOutput))
        alternates[output->SupportsAltMonEnabled()].push_back (output);
    ASSERT_EQ (alternates[1].size(), 2u);
    ASSERT_EQ (alternates[2].size(), 2u);

    alternates[2].front()->SetBool (kPropAltMonEnabled, true);
    engine.Mixer().DidBecomeMixMaster(); // as at every start
    EXPECT_TRUE (alternates[2].front()->GetBool (kPropAltMonEnabled)) << "it can be on alone";

    alternates[1].front()->SetBool (kPropAltMonEnabled, true);
    engine.Mixer().SetInt (kPropAltMonSelection, 2);

    // Static because a lambda passed as a plain callback cannot capture locals. A set counts each
    // output once, however often it announces the change.
    static std::set<CMxObject*> heard;
    const auto listen = [] (Property, const PropValue& value, void*, CMxObject* object) -> Status
    {
        EXPECT_FALSE (value.GetBool());
        heard.insert (object);
        return 0;
    };
    std::uint64_t id;
    for (int number : { 1, 2 })
        for (auto* output : alternates[number])
            output->SetPropertyChangeCallback (kPropAltMonEnabled, listen, nullptr, id);

    // Switching off one output of the first alternate sends three controls, in this order, and
    // silences the second alternate as well.
    EXPECT_EQ (sentBy (*alternates[1].front(), kPropAltMonEnabled, 0),
               (Sent{ { 58, 0 }, { 60, 0 }, { 59, 0 } }));
    // The second alternate was selected, so the selection has to fall back to 0 once it is off.
    EXPECT_EQ (engine.Mixer().GetInt (kPropAltMonSelection), 0);
    EXPECT_EQ (heard.size(), 4u) << "left and right of both";
}

TEST (SurroundTest, TrimsAboveZeroTravelAsAttenuationOfTheOthers)
{
    constexpr ZTK2DeviceType talvik8 = 22;
    EngineWithUnits engine (1, talvik8);
    engine.Mixer().SetInt (kPropSurroundMonitorMode, 1);
    auto& settings = *GetGlobalSettings();
    ASSERT_EQ (settings.GetSurroundMonitorModeChannelCount(), 3u);
    settings.SetSurroundTrimLevel (0, -2);
    settings.SetSurroundTrimLevel (1, 0);

    // Keeps the outputs of the third channel only, index 2, as the other two channels got their
    // trims through the settings above.
    std::vector<CMxOutput*> surround;
    for (auto* output : TypedChildren<CMxOutput> (engine.Mixer(), kOutput))
        if (output->SupportsSurroundOutput (true)
            && output->GetTopology()->GetSurroundChannelIndex (output) == 2)
            surround.push_back (output);
    ASSERT_FALSE (surround.empty());

    engine.driver.ForgetCalls();
    surround.front()->SetFloat (kPropSurroundTrimLevel, 3);
    // With trims of -2, 0 and 3, the highest becomes the reference and the others are lowered
    // against it, in tenths of a dB: 3 - (-2) = 5 gives 50, 3 - 0 gives 30, and 3 - 3 gives 0.
    // Control 100 carries the 3 dB above zero as 30.
    EXPECT_EQ (engine.SentToUnit(), (Sent{ { 75, 50 }, { 76, 30 }, { 77, 0 }, { 100, 30 } }));
}

TEST (OutputXmlTest, OldNamesAndSilencingSettingsAreLeftBehind)
{
    RunningEngine engine;
    engine.Start(); // a Kelmoor, which has the first two cue mixes at sockets of their own
    struct Case
    {
        int synchOut;
        const char* saved;
        const char* restored;
    };
    // At the sockets 2 and 4 an old cue name gives way to the name of the socket, and at 2 so does
    // a name of the user's own. "CUE for the singer" survives because starting with CUE is not
    // enough to make it an old name.
    for (const auto& [synchOut, saved, restored] :
         { Case{ 2, "CUE 1", "HP" }, Case{ 2, "My phones", "HP" }, Case{ 4, "CUE 2", "LINE 3/4" },
           Case{ 4, "CUE for the singer", "CUE for the singer" }, Case{ 24, "Anything", "Anything" } })
    {
        auto* output = engine.Mixer().FindOutput (kIOCue);
        output->SetInt (kPropSynchOut, synchOut);
        output->SetString (kPropName, saved);
        const auto xml = output->ToXml();
        CMxBase::AddPropertyXmlElement (xml.get(), kPropMixInSource, "0");
        // Name and source are changed after saving, so the checks can tell a restored value from
        // one that was simply still there. The name must come back from the XML, while the source
        // must stay 2 despite the saved 0.
        output->SetString (kPropName, "");
        output->SetInt (kPropMixInSource, 2);
        output->FromXml (*xml, false, 0);
        EXPECT_EQ (output->GetString (kPropName), restored);
        EXPECT_EQ (output->GetInt (kPropMixInSource), 2) << "the engine's settings outlive sessions";
    }

    auto* monitor = engine.Mixer().FindOutput (kIOMonitor);
    const auto xml = monitor->ToXml();
    CMxBase::AddPropertyXmlElement (xml.get(), kPropMute, "1");
    monitor->FromXml (*xml, false, 0);
    EXPECT_FALSE (monitor->GetBool (kPropMute));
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
    // Unit 0 stays the master, and the other two become remote controllers of its monitor.
    for (unsigned i = 1; i < 3; ++i)
        engine.Root().MixerAt (i)->SetBool (kPropRemoteMonitorController, true);

    // Holds the last level announced by each monitor, so three entries mean that all three were
    // heard.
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
            // Both records start empty for each turn, or an announcement or a call from the turn
            // before could hide one that is missing now.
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
            // Each monitor flips the state that the one before it left behind, so every set is a
            // real change, and both switching on and switching off are tried from a different
            // unit.
            const bool on = ! switched->GetBool (property);
            switched->SetBool (property, on);
            for (auto* monitor : monitors)
                EXPECT_EQ (monitor->GetBool (property) != 0, on) << PropertyToCStr (property);
        }
}
