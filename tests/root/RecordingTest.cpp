/*
 * Checks what the engine refuses, delays or leaves alone while audio is streaming. The fixture
 * works with a driver that notes calls, and a take begins and ends with the driver's streaming
 * events. The last test uses the driver process instead and records through a program stream, so
 * that rate and channel count can also be read from the recorder's side.
 */
#include "engine/buses/CMxIORoutes.h"
#include "engine/root/MixerSet.h"
#include "engine/settings/GlobalSettings.h"
#include "EngineWithDriver.h"
#include "interface/ZTK2Selectors.h"
#include "stream/ProgramStream.h"

namespace
{
constexpr std::uint64_t unit = 0x1000001;

struct Recording : testing::Test
{
    void SetUp() override
    {
        engine.driver.AddUnit (unit, 5, 4).info.firmwareVersion = 9u << 24;
        engine.StartWithUnits();
        engine.RunFor (50);
        engine.Root().SetBool (kPropIOMapUsingDefault, true);
    }
    // No audio flows here: the event alone makes the engine believe in a take. The wait lets it
    // handle the event before the test goes on.
    void record (bool begins)
    {
        engine.driver.Notify (begins ? kZTK2EventStreamingStarted : kZTK2EventStreamingStopped);
        engine.RunFor (50);
    }

    RunningEngine engine;
};
} // namespace

TEST_F (Recording, ChangesThatWouldInterruptItAreRefusedBeforeTheyBegin)
{
    auto& root = engine.Root();
    const struct
    {
        DMixer::Property property;
        int value;
    } cases[] = { { kPropSampleRate, 96000 },
                  { kPropDriverRouteTotInputRoutes, 8 },
                  { kPropDriverRouteTotOutputRoutes, 8 },
                  { kPropIOMapUsingDefault, 0 },
                  { kPropPTMode, 1 } };
    record (true);
    // Calls from the start are dropped, so that the checks for empty call lists below cover the
    // refused changes alone.
    engine.driver.ForgetCalls();
    for (const auto& [property, value] : cases)
    {
        SCOPED_TRACE (property);
        DMixer::PropValue before, after;
        root.Get (property, before);
        EXPECT_EQ (root.Set (property, DMixer::PropValue::FromInt (value)), DMixer::kStatusRefused);
        // Setting the value that is already there is accepted even during a take, because nothing
        // would be interrupted.
        EXPECT_EQ (root.Set (property, before, DMixer::kSetUnchanged), DMixer::kStatusOk);
        root.Get (property, after);
        EXPECT_EQ (after.GetInt(), before.GetInt());
    }
    EXPECT_TRUE (engine.driver.CallsTo ("SetAudioSampleRate").empty());
    EXPECT_TRUE (engine.driver.CallsTo ("SetDriverIoRoutingCount").empty());
    EXPECT_FALSE (engine.Mixer().GetBool (kPropOutputsAttenuate)) << "muted for a rate that never came";

    // The same values are accepted once the take is over, which shows that the streaming was the
    // reason for the refusals and not the values.
    record (false);
    for (const auto& [property, value] : cases)
        EXPECT_EQ (root.Set (property, DMixer::PropValue::FromInt (value)), DMixer::kStatusOk) << property;
}

TEST_F (Recording, AnotherUnitLeadsTheClockAfterItsEnd)
{
    constexpr std::uint64_t second = unit + 1;
    engine.driver.AddUnit (second, 5, 4).info.firmwareVersion = 9u << 24;
    engine.Root().CheckForDeviceListChange();
    engine.RunFor (50);
    const auto masters = [this] { return engine.driver.CallsTo ("SetAudioClockMaster"); };
    engine.Mixer (0).SetInt (kPropMultiUnitOrder, 0);

    record (true);
    engine.driver.ForgetCalls();
    // The new order is accepted during the take, but the clock master stays. The call follows when
    // streaming stops, and its first argument is the second unit.
    engine.Mixer (1).SetInt (kPropMultiUnitOrder, 0);
    engine.RunFor (50);
    EXPECT_TRUE (masters().empty());
    record (false);
    ASSERT_FALSE (masters().empty());
    EXPECT_EQ (masters().back().arguments[0], second);
}

/** Only those steps that would interrupt it, and the history stays. */
TEST_F (Recording, AnUndoWaitsForItsEnd)
{
    auto& root = engine.Root();
    auto* const input = engine.Mixer().FindChild (kInput, 0);
    root.SetBool (kPropIOMapUsingDefault, false);
    input->SetFloat (kPropFaderLevelTapered, 0.25f);
    // The two changes above are the last two steps: going to steps - 1 takes back the fader, and
    // going to steps - 2 also takes back the switch away from the default routes.
    const int steps = root.GetInt (kPropUndoRedo);

    record (true);
    EXPECT_EQ (root.SetInt (kPropUndoRedo, steps - 1), DMixer::kStatusOk);
    EXPECT_NE (input->GetFloat (kPropFaderLevelTapered), 0.25f);
    EXPECT_EQ (root.SetInt (kPropUndoRedo, steps - 2), DMixer::kStatusRefused);
    EXPECT_FALSE (root.GetBool (kPropIOMapUsingDefault));

    record (false);
    EXPECT_EQ (root.SetInt (kPropUndoRedo, steps - 2), DMixer::kStatusOk);
    EXPECT_TRUE (root.GetBool (kPropIOMapUsingDefault));
    record (true);
    // Redo is held to the same rule as undo, since this step would switch the default routes off
    // again.
    EXPECT_EQ (root.SetInt (kPropUndoRedo, steps - 1), DMixer::kStatusRefused);
    record (false);
    EXPECT_EQ (root.SetInt (kPropUndoRedo, steps), DMixer::kStatusOk);
    EXPECT_EQ (root.SetInt (kPropUndoRedo, steps + 1), DMixer::kStatusOk);
}

/** With other settings than the unit has. */
TEST (RecordingStart, AnEngineThatStartsInATakeLeavesRateAndRoutesAlone)
{
    EngineWithDriver engine;
    // The engine gets time to settle before and after the changes, so that 48000 and 16 are in
    // force in the driver before it stops.
    engine.RunFor (500);
    engine.Root().SetInt (kPropSampleRate, 48000);
    engine.Root().SetInt (kPropDriverRouteTotInputRoutes, 16);
    engine.RunFor (500);
    engine.Stop();

    const auto recorder = ProgramStream::open (ProgramStream::kRecord);
    ASSERT_NE (recorder, nullptr);
    ASSERT_TRUE (recorder->allocate (2, 256, 8192));
    recorder->start();
    // The stored settings are changed while no engine runs. They now ask for 96000 and 8 input
    // routes, against the 48000 and 16 that the recorder is using.
    DMixer::GetGlobalSettings()->Init();
    DMixer::GetGlobalSettings()->SetSampleRate (96000);
    DMixer::GetGlobalSettings()->SetIOMapSize (1, 8);
    DMixer::GetGlobalSettings()->Cleanup();

    engine.StartWithUnits();
    engine.RunFor (1500);
    EXPECT_EQ (recorder->state(), ProgramStream::kFine);
    EXPECT_TRUE (engine.Root().GetBool (kPropAudioStreaming));
    EXPECT_EQ (engine.Root().GetInt (kPropSampleRate), 48000);
    EXPECT_EQ (engine.Root().GetInt (kPropDriverRouteTotInputRoutes), 16);

    recorder->stop();
    engine.RunFor (1000);
    EXPECT_FALSE (engine.Root().GetBool (kPropAudioStreaming));
    EXPECT_EQ (recorder->format().numChannels[1], 16u);
    EXPECT_EQ (engine.Root().SetInt (kPropSampleRate, 96000), DMixer::kStatusOk);
    engine.RunFor (500);
    EXPECT_EQ (recorder->format().sampleRate, 96000u);
}
