#include "RunningEngine.h"

#include "engine/buses/CMxIORoutes.h"
#include "engine/channels/IOTypes.h"
#include "engine/root/MixerServerUpdateTimer.h"
#include "engine/root/MixerSet.h"
#include "engine/settings/GlobalSettings.h"
#include "interface/ZTK2Models.h"
#include "server/mixer/CMxNtwk_Server.h"

#include <gtest/gtest.h>

namespace
{
constexpr std::uint64_t kUnit = 0x1000001, kOtherUnit = 0x1000002;

void PlugIn (RunningEngine& engine, std::uint64_t id)
{
    engine.driver.AddUnit (id, 5, 4).info.firmwareVersion = 9u << 24;
}

// The wait comes before the calls are dropped, so that late answers to the start are not counted
// as the effect of a test.
void StartAndSettle (RunningEngine& engine)
{
    PlugIn (engine, kUnit);
    engine.StartWithUnits();
    RunningEngine::RunFor (50);
    engine.driver.ForgetCalls();
}

// True if any of the noted calls fits, whatever came before or after it. The value is cut to a
// signed 32 bit number for the comparison, so a negative setting can be found too.
bool WasSent (RunningEngine& engine, std::uint64_t id, unsigned code, int value)
{
    const auto calls = engine.driver.CallsTo ("SetMixerOtherParam");
    return std::any_of (calls.begin(), calls.end(),
                        [=] (const RecordingDriver::Call& call)
                        {
                            return call.arguments[0] == id && call.arguments[1] == code
                                   && (std::int32_t) call.arguments[2] == value;
                        });
}
} // namespace

TEST (RootHardware, SystemSettingsReachTheUnit)
{
    RunningEngine engine;
    PlugIn (engine, kUnit);
    engine.StartWithUnits();
    engine.driver.ForgetCalls();

    engine.Root().SetInt (kPropClipHold, 4);
    EXPECT_TRUE (WasSent (engine, kUnit, 19, 4));
    engine.Root().SetInt (kPropPeakHold, 1);
    EXPECT_TRUE (WasSent (engine, kUnit, 20, 1));
    engine.Root().SetBool (kPropPostFaderMetering, true);
    EXPECT_TRUE (WasSent (engine, kUnit, 21, 1));
    engine.Root().SetBool (kPropMADI56, true);
    EXPECT_FALSE (WasSent (engine, kUnit, 53, 1)) << "this model has no MADI";
}

TEST (RootHardware, ARateGoesToTheUnitAndComesBackConfirmed)
{
    RunningEngine engine;
    StartAndSettle (engine);

    // The driver has the new rate at once. The acknowledgement follows when the engine has handled
    // the driver's event, which is why the test waits before it looks for it.
    engine.Root().SetInt (kPropSampleRate, 96000);
    EXPECT_EQ (engine.driver.SampleRate(), 96000u);
    RunningEngine::RunFor (50);
    EXPECT_EQ (engine.driver.CallsTo ("AckMixerSampleRateChange").size(), 1u);
    EXPECT_EQ (engine.Root().GetInt (kPropSampleRate), 96000);
}

TEST (RootHardware, AudioGoesOnWhileTheMixersAreMadeAnew)
{
    RunningEngine engine;
    StartAndSettle (engine);

    // Sending the rate again would interrupt it.
    engine.Mixer().FindChild (kInput, 0)->SetString (kPropName, "Kick");
    // The fader strips are made anew and lose the name, while the unit stays online and its rate
    // is not sent a second time.
    DMixer::NewMixer (kMixerTypeCorvane, 0, true);
    RunningEngine::RunFor (50);
    EXPECT_NE (engine.Mixer().FindChild (kInput, 0)->GetString (kPropName), "Kick") << "a new session is new";
    EXPECT_EQ (engine.Root().OnlineMixerCount(), 1);
    EXPECT_TRUE (engine.driver.CallsTo ("SetAudioSampleRate").empty());

    PlugIn (engine, kOtherUnit);
    engine.Root().CheckForDeviceListChange();
    EXPECT_EQ (engine.driver.CallsTo ("SetAudioSampleRate").size(), 1u) << "the new unit has to learn it";
}

TEST (RootHardware, AClockSourceThatIsNotKnownIsAnsweredOnce)
{
    RunningEngine engine;
    StartAndSettle (engine);

    // The driver insists on a source that the engine does not know. If every report were answered,
    // engine and driver could go on correcting each other without end, so one answer at most is
    // allowed for three reports.
    for (int i = 0; i < 3; ++i)
    {
        engine.driver.clockSource = 99;
        engine.driver.Notify (104);
        RunningEngine::RunFor (20);
    }
    EXPECT_LE (engine.driver.CallsTo ("SetAudioClock").size(), 1u);
    EXPECT_EQ (engine.Root().GetInt (kPropClockSource), 0);
}

TEST (RootHardware, TheComputerGetsTheChannelsOfAllUnits)
{
    RunningEngine engine;
    PlugIn (engine, kUnit);
    engine.StartWithUnits();
    auto& root = engine.Root();
    const int ofOne = root.GetInt (kPropDriverRouteTotInputRoutes);
    ASSERT_GT (ofOne, 0);
    // Index 1 of the routings holds the inputs, index 0 the outputs.
    EXPECT_EQ (engine.driver.routings[1].size(), (size_t) ofOne);
    EXPECT_EQ (root.FindChild (kInputRoute, 0)->GetInt64 (kPropDeviceHwID), kUnit);

    PlugIn (engine, kOtherUnit);
    root.CheckForDeviceListChange();
    const int ofBoth = root.GetInt (kPropDriverRouteTotInputRoutes);
    EXPECT_GT (ofBoth, ofOne);
    // The second unit's channels are added behind those of the first, so the routes that were
    // there keep their numbers. Only at the end do routes of the new unit appear.
    EXPECT_EQ (root.FindChild (kInputRoute, 0)->GetInt64 (kPropDeviceHwID), kUnit);
    EXPECT_EQ (root.FindChild (kInputRoute, (unsigned) ofBoth - 1)->GetInt64 (kPropDeviceHwID), kOtherUnit);
    EXPECT_TRUE (
        root.FindChild (kInputRoute, (unsigned) ofBoth - 1)->GetString (kPropName).startsWith ("B "));
}

TEST (RootHardware, ARouteThatAClientChangedGoesBackToTheDefaultWithUndo)
{
    RunningEngine engine;
    PlugIn (engine, kUnit);
    engine.StartWithUnits();
    auto& root = engine.Root();
    auto* route = root.FindChild (kInputRoute, 3);
    ASSERT_TRUE (root.GetBool (kPropIOMapUsingDefault));
    const auto name = route->GetString (kPropName);

    CMxNtwk_Server server;
    const auto client = std::make_unique<Ntwk_Socket> (server, nullptr);
    // While this object lives, changes count as made by the client. It is declared last of the
    // three, so it goes before the client and the server that it depends on.
    const ZTSrv_Server::StInSet inSet (client.get(), nullptr);
    const int steps = root.GetInt (kPropUndoRedo);
    EXPECT_EQ (route->SetString (kPropName, "Talk"), DMixer::kStatusOk);
    // Renaming the route also switches the default routes off, yet both together are one step, so
    // a single undo takes back the two of them.
    EXPECT_EQ (root.GetInt (kPropUndoRedo), steps + 1);

    // The second round checks the state that the redo at the end of the first has brought about.
    for (int round = 0; round < 2; ++round)
    {
        EXPECT_FALSE (root.GetBool (kPropIOMapUsingDefault));
        EXPECT_EQ (route->GetString (kPropName), "Talk");
        EXPECT_EQ (root.SetInt (kPropUndoRedo, steps), DMixer::kStatusOk);
        EXPECT_TRUE (root.GetBool (kPropIOMapUsingDefault));
        EXPECT_EQ (route->GetString (kPropName), name);
        EXPECT_EQ (root.SetInt (kPropUndoRedo, steps + 1), DMixer::kStatusOk);
    }
}

TEST (RootHardware, SavedRoutesOfAUnitThatIsGoneGoToOneOfItsKind)
{
    RunningEngine engine;
    PlugIn (engine, kUnit);
    engine.StartWithUnits();
    auto& settings = *DMixer::GetGlobalSettings();
    for (int direction : { 0, 1 })
    {
        // Emptying the map first makes the entry below the only one, which is why one input route
        // is expected at the end.
        settings.SetIOMapSize (direction, 0);
        SIOMapEntry entry;
        // No unit with this number is plugged in, but the unit that is there has the type named in
        // the next line. The route is therefore given to that unit.
        entry.hwID = "99999999";
        entry.hwType = "Corvane";
        entry.name = "Saved";
        entry.channelType = "Line";
        entry.channel = 2;
        // The index comes first and the direction second, while SetIOMapSize above takes the
        // direction first.
        settings.SetIOMapEntry (0, direction, entry);
    }

    engine.Root().PopulateSavedIORoutesMap (true);
    auto* route = engine.Root().FindChild (kInputRoute, 0);
    EXPECT_EQ (route->GetInt64 (kPropDeviceHwID), kUnit);
    EXPECT_EQ (route->GetString (kPropName), "Saved");
    // Just the live route points to the replacement. The stored entry keeps the old number, so the
    // original unit can get its route back.
    EXPECT_EQ (settings.GetIOMapEntry (0, 1)->hwID, "99999999") << "it may come back";
    EXPECT_EQ (engine.Root().GetInt (kPropDriverRouteTotInputRoutes), 1);
}

/** Who has asked while the driver was away knows nothing of them. */
TEST (RootHardware, RoutesAreToldAgainWhenTheirUnitIsBack)
{
    RunningEngine engine;
    PlugIn (engine, kUnit);
    engine.StartWithUnits();
    engine.driver.RemoveUnit (kUnit);
    engine.Root().CheckForDeviceListChange();

    // Starts at 0, so the number of the unit can only have come from the callback.
    std::uint64_t heard = 0, id = 0;
    engine.Root()
        .FindChild (kInputRoute, 0)
        ->SetPropertyChangeCallback (
            kPropDeviceHwID,
            [] (DMixer::Property, const DMixer::PropValue& value, void* context, DMixer::CMxObject*)
            {
                *static_cast<std::uint64_t*> (context) = value.GetInt64();
                return DMixer::kStatusOk;
            },
            &heard, id);
    PlugIn (engine, kUnit);
    engine.driver.ForgetCalls();
    engine.Root().CheckForDeviceListChange();
    EXPECT_EQ (heard, kUnit);
    // The limit keeps the engine from asking the driver anew for each single route that it
    // reports.
    EXPECT_LT (engine.driver.CallsTo ("GetDriverIoRoutings").size(), 12) << "all routes together";
}

TEST (RootHardware, WakingWithAUnitLessKeepsTheOthersRunning)
{
    RunningEngine engine;
    PlugIn (engine, kUnit);
    PlugIn (engine, kOtherUnit);
    engine.StartWithUnits();

    DMixer::SystemSleep();
    EXPECT_FALSE (MixerServerUpdateTimer::sInstance->areTimersRunning());
    // The unit disappears while the timers stand still, so the engine can learn of it at the
    // earliest when it wakes. The calls are dropped after that, and any bus parameters found below
    // were sent by the waking.
    engine.driver.RemoveUnit (kOtherUnit);
    engine.driver.ForgetCalls();
    DMixer::SystemWake();

    EXPECT_TRUE (MixerServerUpdateTimer::sInstance->areTimersRunning());
    EXPECT_EQ (engine.Root().OnlineMixerCount(), 1);
    EXPECT_FALSE (engine.driver.CallsTo ("SetMixerBusParams").empty()) << "its settings were not sent";
}

TEST (UpdateTimer, OnlyTheGuardThatStoppedItStartsItAgain)
{
    RunningEngine engine;
    engine.Start();
    const auto isRunning = [] { return MixerServerUpdateTimer::sInstance->areTimersRunning(); };
    {
        const MixerServerUpdateTimer::StDisable outer (true);
        EXPECT_FALSE (isRunning());
        {
            // This guard finds the timers stopped already. Its end must leave them so, because the
            // outer guard is still in force.
            const MixerServerUpdateTimer::StDisable inner (true);
        }
        EXPECT_FALSE (isRunning());
    }
    EXPECT_TRUE (isRunning());
}

TEST (RootHardware, AnotherApplicationAlsoGetsTheDiskChannels)
{
    RunningEngine engine;
    PlugIn (engine, kUnit);
    engine.StartWithUnits();
    auto& root = engine.Root();
    // A reference and not a copy, so the sizes below show what the driver holds at that moment.
    const auto& routings = engine.driver.routings[0];
    const int count = root.GetInt (kPropDriverRouteTotOutputRoutes);
    const int disk = root.GetNumAvailableLLMOutputs();
    ASSERT_GT (disk, 0);
    EXPECT_EQ (routings.size(), (size_t) count);

    const auto isDisk = [&] (int route)
    { return root.FindChild (kOutputRoute, (unsigned) route)->GetInt (kPropIOType) == DMixer::kIODisk; };

    // The disk channels are put behind the ordinary ones: routes 0 to count - 1 stay as they were,
    // and the first disk channel is at count.
    root.SetString (kPropOverridingApp, "Recorder");
    EXPECT_EQ (root.GetInt (kPropDriverRouteTotOutputRoutes), count) << "the disk's channels are not counted";
    EXPECT_EQ (routings.size(), (size_t) (count + disk));
    EXPECT_FALSE (isDisk (count - 1));
    EXPECT_TRUE (isDisk (count));

    // 192 routes are the limit. With 191 ordinary ones there is room for a single disk channel,
    // which gets index 191, and the others are left out.
    root.SetInt (kPropDriverRouteTotOutputRoutes, 191);
    EXPECT_EQ (routings.size(), 192u) << "one of them still fits";
    EXPECT_TRUE (isDisk (191));

    root.EndOverridingApp();
    EXPECT_EQ (routings.size(), (size_t) count);
}

TEST (RootHardware, OutputsAreMutedForAsManySlowTicks)
{
    RunningEngine engine;
    engine.Start();
    auto& root = engine.Root();
    const auto isMuted = [&] { return engine.Mixer().GetBool (kPropOutputsAttenuate) != 0; };

    // Two ticks are asked for: the first check leaves the outputs muted, the second one releases
    // them.
    root.MuteUntilSettleDown (2, false);
    EXPECT_TRUE (isMuted());
    root.CheckMuteUntilSettleDown();
    EXPECT_TRUE (isMuted());
    root.CheckMuteUntilSettleDown();
    EXPECT_FALSE (isMuted());
}
