/*
 * Checks that two units of one model keep the right settings when they swap roles, are unplugged
 * and come back. TwoUnits starts the engine with both and collects what the driver was told in a
 * map that keeps the last value for each target. AreUpToDate compares that map with the result of
 * sending the whole mixer again, so a setting that was missed on the way shows up as a difference.
 * The tests change settings, move or pull units, and then look at this map or at the mixer's
 * properties.
 */
#include "RunningEngine.h"

#include "engine/buses/CMxOutput.h"
#include "engine/channels/ChannelSends.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/IOTypes.h"
#include "engine/channels/TypedChildren.h"
#include "engine/root/MixerSet.h"
#include "engine/settings/GlobalSettings.h"
#include "interface/ZTK2Models.h"
#include "support/PlugInsInPlace.h"

#include <gtest/gtest.h>

namespace
{
constexpr std::uint64_t kFirst = 0x1000001, kSecond = 0x1000002;

struct Model
{
    ZTK2DeviceType deviceType;
    int mixerType;
};
constexpr Model kCorvane{ 5, kMixerTypeCorvane }, kDastrel{ 14, kMixerTypeDastrel },
    kTalvik8{ 22, kMixerTypeTalvik8 }, kKelmoor{ 18, kMixerTypeKelmoor };

/** Two units of a model, with one as the master of the other, and what they have been told up to now. */
class TwoUnits
{
public:
    explicit TwoUnits (const Model& m) : model (m)
    {
        PlugIn (kFirst);
        PlugIn (kSecond);
        engine.StartWithUnits();
        EXPECT_EQ (Master().GetInt (kPropMixerTypeId), model.mixerType);
    }

    CMxRoot& Root() { return engine.Root(); }
    // Goes by position and not by unit: after a swap or a pull it can return another mixer than
    // before. A reference that was taken earlier stays with its mixer.
    CMxMixer& Master() { return *Root().MixerAt (0); }
    CMxMixer& Expander() { return *Root().MixerAt (1); }

    void PlugIn (std::uint64_t id)
    {
        engine.driver.AddUnit (id, model.deviceType, 4).info.firmwareVersion = 9u << 24;
    }

    void Pull (std::uint64_t id)
    {
        engine.driver.RemoveUnit (id);
        Root().CheckForDeviceListChange();
    }

    void PlugInAgain (std::uint64_t id)
    {
        PlugIn (id);
        Root().CheckForDeviceListChange();
    }

    /** Every level and setting with the value it was sent last. */
    using Told = std::map<std::vector<std::uint64_t>, std::uint64_t>;
    // Adds the calls noted since the last time to the map and returns a copy. The second number of
    // a key tells the two kinds of call apart. Bus parameters come as groups of three from index 3
    // on: the arguments { id, 0, n, 4, 1, 70 } would set the key { id, 1, 0, 4, 1 } to 70. The map
    // is not emptied when a unit is pulled, so it also holds what was sent to it before.
    Told Listen()
    {
        for (const auto& [operation, a] : engine.driver.calls)
            if (operation == "SetMixerOtherParam")
                told[{ a[0], 0, a[1] }] = a[2];
            else if (operation == "SetMixerBusParams")
                for (size_t i = 3; i < a.size(); i += 3)
                    told[{ a[0], 1, a[1], a[i], a[i + 1] }] = a[i + 2];
        // Without this the next call would go through the old calls again.
        engine.driver.ForgetCalls();
        return told;
    }

    Told SendEverything()
    {
        for (auto* mixer : Root().MixersByPosition())
            mixer->PushEntireMixerTreeToHardware();
        return Listen();
    }

    /** The units work as if they had been sent everything just now. */
    testing::AssertionResult AreUpToDate()
    {
        EXPECT_TRUE (untilPlugInsAreInPlace());
        // This has to be taken before everything is sent, because SendEverything writes into the
        // same map. A key that is missing here counts as a failure too: the unit was never told
        // that value.
        const auto before = Listen();
        for (const auto& [what, value] : SendEverything())
            if (const auto found = before.find (what); found == before.end() || found->second != value)
                return testing::AssertionFailure()
                       << testing::PrintToString (what) << " is "
                       << (found != before.end() ? found->second : 0) << " and should be " << value;
        return testing::AssertionSuccess();
    }

    RunningEngine engine;

private:
    const Model model;
    Told told;
};
} // namespace

class Roles : public testing::TestWithParam<Model>
{
};
INSTANTIATE_TEST_SUITE_P (, Roles, testing::Values (kCorvane, kDastrel, kTalvik8, kKelmoor),
                          [] (const auto& test) { return "Model" + std::to_string (test.param.mixerType); });

TEST_P (Roles, UnitsFollowWhoIsTheMaster)
{
    TwoUnits units (GetParam());
    auto& master = units.Master();
    for (auto* mixer : units.Root().MixersInStorageOrder())
        for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
            for (const auto& send : kChannelSends)
                input->SetFloat (send.level, -6);
    // Turning the flags over makes them differ from what they were, whatever the default of the
    // model is.
    for (auto property : { kPropAux1SendPostFader, kPropHP1SendPostFader, kPropHP2SendPostFader })
        master.SetBool (property, ! master.GetBool (property));
    for (auto* output : TypedChildren<CMxOutput> (master, kOutput))
    {
        output->SetBool (kPropAltMonEnabled, true);
        output->SetFloat (kPropAltMonTrim, -10);
    }
    master.SetInt (kPropFuncSwitchMode, 2);
    master.FindOutput (DMixer::kIOMonitor)->SetFloat (kPropCRMonitorLevel, -20);
    master.SetInt (kPropAltMonSelection, 1);
    ASSERT_TRUE (units.AreUpToDate());

    // Position 0 for the second unit makes it the master and pushes the first one back. Expander()
    // then finds the first unit, so the same line further down reverses the swap.
    units.Expander().SetInt (kPropMultiUnitOrder, 0);
    EXPECT_EQ (units.Master().GetInt64 (kPropDeviceHwID), kSecond);
    EXPECT_TRUE (units.AreUpToDate()) << "after they changed places";
    units.Expander().SetInt (kPropMultiUnitOrder, 0);
    EXPECT_TRUE (units.AreUpToDate()) << "after they changed back";

    // Pulling the first unit leaves the second one to act as master, and pulling the second leaves
    // the first alone, so both cases are covered.
    for (const auto id : { kFirst, kSecond })
    {
        units.Pull (id);
        EXPECT_TRUE (units.AreUpToDate()) << "without " << id;
        EXPECT_TRUE (units.Master().GetBool (kPropHP1SendPostFader)) << "whoever the master is";
        units.PlugInAgain (id);
        EXPECT_TRUE (units.AreUpToDate()) << "with " << id << " again";
    }
}

TEST (MonitorSection, StaysAsItIsWhenUnitsComeAndGo)
{
    TwoUnits units (kTalvik8);
    auto& master = units.Master();
    master.SetInt (kPropSurroundMonitorMode, kSurround51);
    // The pointers are kept while the other unit comes and goes. The test relies on the master's
    // outputs not being made anew by that.
    std::vector<CMxOutput*> speakers;
    for (auto* output : TypedChildren<CMxOutput> (master, kOutput))
        if (output->GetBool (kPropSurroundOutputEnabled))
            speakers.push_back (output);
    // The 5.1 format has five full channels and one for low frequencies.
    ASSERT_EQ (speakers.size(), 6u);
    speakers[1]->SetBool (kPropSurroundMute, true);
    speakers[2]->SetFloat (kPropSurroundTrimLevel, -3);

    units.Pull (kSecond);
    units.PlugInAgain (kSecond);
    EXPECT_TRUE (speakers[1]->GetBool (kPropSurroundMute));
    EXPECT_EQ (speakers[2]->GetFloat (kPropSurroundTrimLevel), -3.0f);
    EXPECT_TRUE (units.AreUpToDate());

    master.SetInt (kPropSurroundMonitorMode, kSurround71);
    EXPECT_FALSE (speakers[1]->GetBool (kPropSurroundMute)) << "another format starts afresh";
}

TEST (MonitorSection, ItsSettingsBelongToTheMaster)
{
    TwoUnits units (kDastrel);
    units.Expander().SetInt (kPropFuncSwitchMode, 2);
    EXPECT_EQ (units.Master().GetInt (kPropFuncSwitchMode), 2);
    // The setting was made at the expander but is sent to the first unit as well. The extra
    // parentheses are needed because the macro would otherwise split its argument at the commas
    // inside the braces.
    EXPECT_EQ ((units.Listen()[{ kFirst, 0, 66 }]), 2u);

    auto* monitor = units.Master().FindOutput (DMixer::kIOMonitor);
    monitor->SetHardwareUpdatesSuspended (true); // as when somebody turns the master's own knob
    monitor->SetFloat (kPropCRMonitorLevel, -20);
    monitor->SetHardwareUpdatesSuspended (false);
    // (-20 + 96) * 2 = 152. The second unit has to get the level although updates were suspended
    // for the monitor of the first.
    EXPECT_EQ ((units.Listen()[{ kSecond, 0, 1 }]), 152u) << "half decibels above -96";

    monitor->SetBool (kPropCRPGABypass, true);
    monitor->SetBool (kPropDimOn, true);
    units.Listen();
    units.Pull (kSecond);
    units.PlugInAgain (kSecond);
    EXPECT_TRUE (monitor->GetBool (kPropCRPGABypass));
    EXPECT_TRUE (monitor->GetBool (kPropDimOn));
}

TEST (MonitorSection, TheSecondAlternateMonitorStaysOnWithoutTheFirst)
{
    TwoUnits units (kCorvane);
    std::vector<CMxOutput*> alternates;
    // The answer is a number and not a flag: outputs that return something other than 2 are not
    // wanted here.
    for (auto* output : TypedChildren<CMxOutput> (units.Master(), kOutput))
        if (output->SupportsAltMonEnabled() == 2)
            alternates.push_back (output);
    ASSERT_FALSE (alternates.empty());
    alternates.front()->SetBool (kPropAltMonEnabled, true);

    units.Pull (kSecond);
    EXPECT_TRUE (alternates.front()->GetBool (kPropAltMonEnabled));
}

TEST (DirectOutputs, StayWhereTheUserHasPutThem)
{
    TwoUnits units (kCorvane);
    // Looks the input up afresh each time, so no pointer is kept while a unit is pulled.
    const auto input = [&units] (int i) { return units.Master().FindChild (kInput, (unsigned) i); };
    input (12)->SetBool (kPropStereo, true);
    input (12)->SetInt (kPropOutputDestination, 16);
    // Inputs 0 to 7 go to 8 to 15, next to the stereo input at 16, so no two inputs are given the
    // same destination.
    for (int i = 0; i < 8; ++i)
        input (i)->SetInt (kPropOutputDestination, 8 + i);

    units.Pull (kSecond);
    EXPECT_EQ (input (12)->GetInt (kPropOutputDestination), 16);
    for (int i = 0; i < 8; ++i)
        EXPECT_EQ (input (i)->GetInt (kPropOutputDestination), 8 + i);

    // The input is moved to 6 first, which is the output that the monitor claims with the next
    // line. The input loses it and reads -1, which stands for no destination.
    input (7)->SetInt (kPropOutputDestination, 6);
    units.Master().FindOutput (DMixer::kIOMonitor)->SetBool (kPropCRToSPDIF, true);
    EXPECT_EQ (input (7)->GetInt (kPropOutputDestination), -1) << "the monitor needs it, and says so at once";
}

/** A cue of the first unit needs that output, and the other one has the cues meanwhile. */
TEST (DirectOutputs, ComeBackWithTheFirstUnit)
{
    constexpr int lineOne = 8;
    TwoUnits units (kCorvane);
    // The pointer is taken now, since Expander() goes by position and the units may change places
    // below.
    auto* const input = units.Expander().FindChild (kInput, 0);
    units.Master().FindOutput (DMixer::kIOCue)->SetInt (kPropOutputDestination, lineOne);
    input->SetInt (kPropOutputDestination, lineOne);

    units.Pull (kFirst);
    EXPECT_EQ (input->GetInt (kPropOutputDestination), -1);
    units.PlugInAgain (kFirst);
    EXPECT_EQ (input->GetInt (kPropOutputDestination), lineOne);

    units.Pull (kFirst);
    // A choice made while the first unit is away replaces the remembered one. So the input stays
    // at 12 afterwards and does not return to 8.
    input->SetInt (kPropOutputDestination, lineOne + 4);
    units.PlugInAgain (kFirst);
    EXPECT_EQ (input->GetInt (kPropOutputDestination), lineOne + 4) << "somebody has chosen another one";
}

TEST (RemoteMonitor, StaysOffWhenTheUserWantsItOff)
{
    TwoUnits units (kKelmoor);
    // The controller is on without anybody having set it. The first round shows that replugging
    // keeps it on, the second that replugging does not bring back this default over the user's
    // choice.
    EXPECT_TRUE (units.Expander().GetBool (kPropRemoteMonitorController));
    units.Pull (kSecond);
    units.PlugInAgain (kSecond);
    EXPECT_TRUE (units.Expander().GetBool (kPropRemoteMonitorController));

    units.Expander().SetBool (kPropRemoteMonitorController, false);
    units.Pull (kSecond);
    units.PlugInAgain (kSecond);
    EXPECT_FALSE (units.Expander().GetBool (kPropRemoteMonitorController));
}

TEST (Units, ARemovedMixerTakesItsSolosAlong)
{
    TwoUnits units (kCorvane);
    // Looking up a key that is missing gives 0 in the returned copy, so the wait below ends with
    // the first level other than 0 that the unit is sent.
    const auto levelOfFirstInput = [&units] { return units.Listen()[{ kFirst, 1, 0, 0, 0 }]; };
    ASSERT_TRUE (runUntil ([&] { return levelOfFirstInput() != 0; }));
    const auto before = levelOfFirstInput();
    units.Expander().FindChild (kInput, 0)->SetBool (kPropSolo, true);
    EXPECT_NE (levelOfFirstInput(), before);

    // Pulling takes the unit offline but its mixer stays in place, which is why Expander() still
    // finds it. Its solo has to end with the deletion, and the first unit's level then returns to
    // the earlier value.
    units.Pull (kSecond);
    DMixer::DeleteMixer (&units.Expander());
    EXPECT_TRUE (runUntil ([&] { return levelOfFirstInput() == before; }));
}

TEST (Sleep, LeavesTheUndoHistoryAlone)
{
    TwoUnits units (kCorvane);
    auto* input = units.Master().FindChild (kInput, 0);
    input->SetFloat (kPropFaderLevel, -20);
    // Read after the fader change, so the history is not empty. Sleep and wake must neither add a
    // step to it nor move within it.
    const int state = units.Root().GetInt (kPropUndoRedo);

    DMixer::SystemSleep();
    DMixer::SystemWake();
    EXPECT_EQ (units.Root().GetInt (kPropUndoRedo), state);
}
