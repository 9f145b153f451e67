#include "mixer/TestUnits.h"

#include "engine/buses/CMxOutput.h"
#include "engine/commands/CMxUndoManager.h"
#include "engine/root/MixerSet.h"
#include "engine/settings/GlobalSettings.h"
#include "support/PropertyListener.h"

using namespace DMixer;

namespace
{
constexpr std::uint64_t kId = 0x00A1B2C3;
constexpr std::uint64_t kSilencedBySolo = 0xB089705F;

std::uint64_t bits (float level) { return static_cast<std::uint32_t> (ChannelMath::floatBits (level)); }

CMxInput& inputOn (CMxMixer& mixer, int hardwareChannel)
{
    for (auto* input : mixer.ChildrenOfType (kInput))
        if (input->GetInt (kPropFWSynchIn) == hardwareChannel)
            return static_cast<CMxInput&> (*input);
    throw std::runtime_error ("no such input");
}

class UnitsWithPreamps : public TestUnits
{
protected:
    UnitsWithPreamps() : TestUnits ({ "ZTK Preamp 1" }) {}
};
} // namespace

TEST_F (TestUnits, FadersPansAndSolosFeedTheMainMix)
{
    auto& mixer = AddUnit (kId, kDesktop);
    auto& adat = inputOn (mixer, 13);
    adat.SetFloat (kPropFaderLevel, -6);
    EXPECT_EQ (Feed (13, 0), (Numbers{ 0x3EB572FB, 0x3EB572FB }));

    auto& other = inputOn (mixer, 0);
    other.SetBool (kPropSolo, true);
    EXPECT_EQ (Feed (13, 0), (Numbers{ 0xBEB572FB, 0xBEB572FB }));
    adat.SetFloat (kPropPan, -1);
    EXPECT_EQ (Feed (13, 0), (Numbers{ bits (-0.5011872f), kSilencedBySolo }));
    adat.SetBool (kPropSoloSafe, true);
    EXPECT_EQ (Feed (13, 0), (Numbers{ bits (0.5011872f), 0 }));

    other.SetBool (kPropSolo, false);
    adat.SetBool (kPropMute, true);
    EXPECT_EQ (Feed (13, 0), (Numbers{ 0, 0 }));
}

/** All would be silent, and no strip would show why. */
TEST_F (TestUnits, ASoloThatNobodySeesSilencesNobody)
{
    constexpr int digital = 2, optical = 3;
    auto& mixer = AddUnit (kId, kDesktop);
    mixer.SetInt (kPropTOSLINKType, optical);
    auto& heard = inputOn (mixer, 0);
    auto& soloed = inputOn (mixer, 15);
    heard.SetFloat (kPropFaderLevel, -6);
    const auto sound = Feed (0, 0);
    soloed.SetBool (kPropSolo, true);
    const auto silence = Feed (0, 0);
    ASSERT_NE (silence, sound);

    mixer.SetInt (kPropTOSLINKType, digital);
    ASSERT_FALSE (soloed.GetBool (kPropActive));
    EXPECT_EQ (Feed (0, 0), sound);
    heard.SetBool (kPropSolo, true);
    heard.SetBool (kPropSolo, false);
    EXPECT_EQ (Feed (0, 0), sound);

    mixer.SetInt (kPropTOSLINKType, optical);
    EXPECT_EQ (Feed (0, 0), silence) << "its strip is back";
}

TEST_F (TestUnits, TheLeftChannelFeedsForItsPair)
{
    auto& mixer = AddUnit (kId, kDesktop);
    auto& left = inputOn (mixer, 12);
    left.SetFloat (kPropPan2, 1); // as a strip that was copied from a pair has it
    left.SetBool (kPropStereo, true);
    EXPECT_EQ (Feed (13, 0), (Numbers{ bits (1.6155446e-15f), bits (1) }));
    left.SetFloat (kPropFaderLevel, -20);
    driver.ForgetCalls();
    left.SetFloat (kPropFaderLevel, 0);
    EXPECT_EQ (Feed (12, 0), (Numbers{ bits (1), 0 }));
    EXPECT_EQ (Feed (13, 0), (Numbers{ bits (1.6155446e-15f), bits (1) }));
    EXPECT_EQ (Feed (12, 3), (Numbers{ 0, 0 })); // aux sends follow the fader and are down

    inputOn (mixer, 13).SetFloat (kPropFaderLevel, -20); // as a script may, which knows of no pairs
    EXPECT_EQ (Feed (12, 0), (Numbers{ bits (0.1f), 0 }));
    EXPECT_EQ (Feed (13, 0)[1], bits (0.1f));
}

TEST_F (TestUnits, ALinkedPairHasTheGainOfItsLeftChannel)
{
    auto& mixer = AddUnit (kId, kCorvane);
    auto& left = inputOn (mixer, 4);
    left.SetFloat (kPropGain, -6);
    left.SetBool (kPropStereo, true);
    EXPECT_EQ (InputParam (5, 5), bits (0.5011872f));
    mixer.PushEntireMixerTreeToHardware();
    EXPECT_EQ (InputParam (5, 5), bits (0.5011872f));
    left.SetBool (kPropStereo, false);
    EXPECT_EQ (InputParam (5, 5), bits (1));
}

TEST_F (TestUnits, APairThatIsTakenApartHasItsOwnPads)
{
    auto& mixer = AddUnit (kId, { kMixerTypeTalvik16, 23, 4 });
    auto& left = inputOn (mixer, 2);
    left.SetBool (kPropPad, true);
    inputOn (mixer, 3).SetBool (kPropPad, false);
    left.SetBool (kPropStereo, true);
    EXPECT_EQ (InputParam (3, 1), 1u);
    left.SetBool (kPropStereo, false);
    EXPECT_EQ (InputParam (3, 1), (std::uint64_t) inputOn (mixer, 3).GetBool (kPropPad));
}

TEST_F (TestUnits, LinkedMicrophonesHaveOnePad)
{
    auto& mixer = AddUnit (kId, kDesktop);
    auto& left = inputOn (mixer, 0);
    left.SetBool (kPropPad, true);
    left.SetBool (kPropStereo, true);
    EXPECT_EQ (InputParam (1, 1), 1u) << "now, not when the unit is switched on again";
    EXPECT_TRUE (inputOn (mixer, 1).GetBool (kPropPad));
}

TEST_F (TestUnits, APairIsToldOfWhenItIsLinked)
{
    auto& mixer = AddUnit (kId, kDesktop);
    auto& left = inputOn (mixer, 0);
    left.SetFloat (kPropGain, 30);
    inputOn (mixer, 1).SetBool (kProp48VEnable, true);
    driver.ForgetCalls();
    left.SetBool (kPropStereo, true);
    EXPECT_EQ (InputParam (0, 19), 0x3FFFFu);
    EXPECT_EQ (InputParam (1, 6), 21u);
    EXPECT_EQ (InputParam (1, 3), 0u);

    mixer.SetBool (kPropDeviceOnline, false);
    driver.ForgetCalls();
    ComeBack (mixer);
    EXPECT_EQ (InputParam (0, 19), 0x3FFFFu);
    EXPECT_EQ (InputParam (1, 6), 21u);
    left.SetBool (kPropStereo, false);
    EXPECT_EQ (InputParam (0, 19), 0x1FFFFu);
    EXPECT_EQ (InputParam (1, 6), 1u);
}

/** Its unit knows nothing of the other microphone. */
TEST_F (TestUnits, AHandAtOneMicrophoneOfAPairMovesBoth)
{
    auto& mixer = AddUnit (kId, kDesktop);
    auto& left = inputOn (mixer, 0);
    auto& panel = driver.units.front().readback;
    const auto tick = [&mixer] { mixer.CallTimerCallbacks (MixerTimerPriority::high); };
    constexpr std::uint64_t nothing = ~std::uint64_t (0);
    Root().SetInt (kPropMixerState, 1);
    left.SetBool (kPropStereo, true);
    panel[0] = 1 << 2 | 1 << 8;
    for (int i = 0; i < 12; ++i) // the unit settles
        tick();
    juce::Thread::sleep (210);
    tick();

    for (const unsigned hand : { 1, 0 })
    {
        driver.ForgetCalls();
        panel[0] ^= 1 << (6 * hand + 3);
        tick();
        EXPECT_EQ (left.GetBool (kProp48VEnable), hand == 1);
        EXPECT_EQ (InputParam (1 - hand, 3), hand);
        EXPECT_EQ (InputParam (hand, 3), nothing) << "the unit has it";
        panel[0] = hand == 1 ? panel[0] | 1 << 3 : panel[0] & ~(1 << 9);
        juce::Thread::sleep (210);
        tick();

        driver.ForgetCalls();
        panel[3] = (11 + hand) << 6 * hand;
        tick();
        EXPECT_EQ (left.GetFloat (kPropGain), 20 + hand);
        EXPECT_EQ (InputParam (1 - hand, 6), 11 + hand);
        EXPECT_EQ (InputParam (hand, 6), nothing);
        juce::Thread::sleep (210);
    }
}

/** Or what an insert damps is heard plain until the new mixers have their plug-ins. */
TEST_F (UnitsWithPreamps, AreSentSilenceBeforeTheirMixersAreMadeAnew)
{
    auto& mixer = AddUnit (kId, kCorvane);
    auto& input = inputOn (mixer, 4);
    auto& aux = *mixer.FindChild (kAuxBus, 0);
    for (auto* channel : std::initializer_list<CMxBase*>{ &input, &aux })
        channel->FindChild (kEffect, 0)->SetString (kPropEffectName, "ZTK Preamp 1");
    const std::uint64_t channels[] = { 4, (std::uint64_t) aux.GetInt (kPropFWSynchIn) };

    driver.ForgetCalls();
    NewMixer (kCorvane.mixerType, kId, true);
    for (const auto channel : channels)
    {
        const auto calls = driver.CallsTo ("SetMixerBusParams");
        const auto first = std::find_if (calls.begin(), calls.end(),
                                         [channel] (auto& call)
                                         { return call.arguments[1] == channel && call.arguments[3] == 0; });
        ASSERT_NE (first, calls.end()) << channel;
        EXPECT_EQ ((Numbers{ first->arguments[5], first->arguments[8] }), (Numbers{ 0, 0 })) << channel;
    }
}

TEST_F (TestUnits, WhatAUnitHasNoRoomForIsUndoneToo)
{
    auto& mixer = AddUnit (kId, kCorvane);
    CMxUndoManager undo;
    SetUndoManager (&undo);
    constexpr int mostDirectOutputs = 8;
    for (int i = 0; i < mostDirectOutputs; ++i)
        ASSERT_EQ (inputOn (mixer, i).SetInt (kPropOutputDestination, 8 + i), kStatusOk);

    auto& next = inputOn (mixer, mostDirectOutputs);
    EXPECT_EQ (next.SetInt (kPropOutputDestination, 16), kStatusOutOfRange);
    EXPECT_EQ (next.GetInt (kPropOutputDestination), 16);
    Root().SetInt (kPropUndoRedo, Root().GetInt (kPropUndoRedo) - 1);
    EXPECT_EQ (next.GetInt (kPropOutputDestination), -1);
    EXPECT_EQ (inputOn (mixer, mostDirectOutputs - 1).GetInt (kPropOutputDestination), 15);
    SetUndoManager (nullptr);
}

TEST_F (TestUnits, SendsAreTappedWhereTheMixerSays)
{
    auto& mixer = AddUnit (kId, kDesktop);
    auto& input = inputOn (mixer, 13);
    input.SetFloat (kPropHP2SendLevel, 0);
    input.SetFloat (kPropFaderLevel, -144);
    EXPECT_EQ (Feed (13, 2)[0], bits (0.70710677f));

    Root().SetInt (kPropMixerState, 1);
    Root().SetBool (kPropDirty, false);
    mixer.SetBool (kPropHP2SendPostFader, true);
    EXPECT_EQ (Feed (13, 2)[0], 0u);
    EXPECT_TRUE (Root().HasMixerTreeBeenModified()) << "sessions keep it";

    input.SetInt (kPropHP2SendPostFaderOverride, 0);
    EXPECT_EQ (Feed (13, 2)[0], bits (0.70710677f));
}

TEST_F (TestUnits, PreampsGetTheirCodes)
{
    auto& mixer = AddUnit (kId, kDesktop);
    auto& mic = inputOn (mixer, 0);
    for (auto [dB, step] : { std::pair{ 30.0f, 21u }, { 51.0f, 42u }, { 65.0f, 56u } })
    {
        mic.SetFloat (kPropGain, dB);
        EXPECT_EQ (InputParam (0, 6), step) << dB << " dB";
    }
    mic.SetBool (kProp48VEnable, true);
    EXPECT_EQ (InputParam (0, 3), 1u);
    mic.SetBool (kPropPhaseInvert, true);
    EXPECT_EQ (InputParam (0, 5) & 0xFFFFFFFF, 0xBF800000u);
    mic.SetInt (kPropHiZImpedance, 33999);
    EXPECT_EQ (InputParam (0, 17), 7u);
    mic.SetBool (kPropStereo, true);
    mic.SetBool (kPropLowCut, true);
    EXPECT_EQ (InputParam (1, 4), 1u);
}

TEST_F (TestUnits, PreampsSwitchSideBySideAndGetTheirTime)
{
    auto& mixer = AddUnit (kId, kCorvane);
    mixer.SetBool (kPropDeviceOnline, false);
    driver.ForgetCalls();
    const auto start = juce::Time::getMillisecondCounterHiRes();
    mixer.SetBool (kPropDeviceOnline, true);

    std::string order; // of switches and gains
    const auto tick = [&]
    {
        mixer.CallTimerCallbacks (MixerTimerPriority::high);
        order.clear();
        for (const auto& call : driver.CallsTo ("SetMixerInputParam"))
            if (const auto code = call.arguments[2]; code == 8 || code == 6)
                order += code == 8 ? 's' : 'g';
    };
    for (tick(); std::count (order.begin(), order.end(), 'g') < 4; tick())
    {
        ASSERT_LT (juce::Time::getMillisecondCounterHiRes() - start, 20000);
        juce::Thread::sleep (1);
    }
    EXPECT_GE (juce::Time::getMillisecondCounterHiRes() - start, 80);
    EXPECT_EQ (order.substr (0, 4), "ssss");
}

/** Until its preamps have switched, a unit has the gain that it came with. */
TEST_F (TestUnits, AFaderAtAUnitThatHasJustComeWaitsForItsPreamp)
{
    auto& mixer = AddUnit (kId, kCorvane);
    auto& mic = inputOn (mixer, 0);
    mixer.SetBool (kPropDeviceOnline, false);
    driver.ForgetCalls();
    mixer.SetBool (kPropDeviceOnline, true);
    mic.SetFloat (kPropFaderLevel, -6);
    EXPECT_EQ (Feed (0, 0), Numbers());

    Settle (mixer);
    EXPECT_EQ (InputParam (0, 6), 1u);
    EXPECT_EQ (Feed (0, 0).size(), 2u);
}

TEST_F (UnitsWithPreamps, GetTheGainOfThePlugInWhenTheyComeBack)
{
    auto& mixer = AddUnit (kId, kCorvane);
    auto& mic = inputOn (mixer, 0);
    ASSERT_EQ (mic.SetString (kPropCustomIntegratedPreampName, "Preamp 1"), kStatusOk);
    mic.SetFloat (kPropPreampInputPGAGain, 30); // as the plug-in does
    EXPECT_EQ (InputParam (0, 8), 0u) << "the unit's own gain goes first";
    EXPECT_EQ (InputParam (0, 6), 0u);
    Settle (mixer);
    EXPECT_EQ (InputParam (0, 8), 1u);
    EXPECT_EQ (InputParam (0, 6), 21u);

    mixer.SetBool (kPropDeviceOnline, false);
    driver.ForgetCalls();
    ComeBack (mixer);
    EXPECT_EQ (InputParam (0, 8), 1u);
    EXPECT_EQ (InputParam (0, 6), 21u);
}

TEST_F (TestUnits, DirectOutputsHoldOneOfEightSignals)
{
    auto& mixer = AddUnit (kId, kCorvane);
    auto& mono = inputOn (mixer, 0);
    mono.SetInt (kPropOutputDestination, 8);
    EXPECT_EQ (InputParam (0, 19), 0x10800u);
    mono.SetBool (kPropDirectOutputMonitorMixEnable, false);
    EXPECT_EQ (InputParam (0, 19), 0x800u);
    mono.SetInt (kPropOutputDestination, -1);
    EXPECT_EQ (InputParam (0, 19), 0x1FFFFu) << "or it would be heard nowhere";

    mono.SetBool (kPropStereo, true);
    mono.SetInt (kPropOutputDestination, 8);
    EXPECT_EQ (InputParam (1, 19), 0x10900u);
    EXPECT_EQ (InputParam (0, 19), 0x30801u);
    EXPECT_EQ (mono.SetInt (kPropOutputDestination, 23),
               kStatusOutOfRange); // the right channel would have none
    EXPECT_EQ (mono.GetInt (kPropOutputDestination), 8);

    for (int i = 0; i < 6; ++i)
        EXPECT_NE (mixer.AllocateDirectOutputSignal(), CMxMixer::noDirectOutputSignal);
    EXPECT_EQ (inputOn (mixer, 2).SetInt (kPropOutputDestination, 12), kStatusOutOfRange);
}

TEST_F (TestUnits, ChannelsWithoutAChoiceOfOutputsStayInTheMonitors)
{
    auto& desktop = inputOn (AddUnit (kId, kDesktop), 12);
    auto& rack = inputOn (AddUnit (kId + 1, kCorvane), 13);
    rack.SetBool (kPropDirectOutputMonitorMixEnable, false, kSetOthersToo);
    desktop.UpdateHardwareState (kPropDirectOutputMonitorMixEnable);
    EXPECT_EQ (InputParam (13, 19), 0xFFFFu);
    EXPECT_EQ (InputParam (12, 19), 0x1FFFFu);
}

TEST_F (TestUnits, EachUnitLearnsItsPlaceAndModes)
{
    std::vector<CMxMixer*> units;
    for (std::uint64_t id = kId; units.size() < 3; ++id)
    {
        units.push_back (&AddUnit (id, kDastrel));
        units.back()->SetInt (kPropTOSLINKType, 3);
        units.back()->SetInt (kPropTOSLINKOutputType, 2);
    }
    const auto modeAt = [this] (unsigned position)
    {
        driver.ForgetCalls();
        Root().MixerAt (position)->PushDeviceMode();
        return OtherParam (33);
    };
    EXPECT_EQ (modeAt (1), 82u);

    units.push_back (&AddUnit (kId + 3, kDastrel));
    Root().MixerAt (3)->SetInt (kPropTOSLINKType, 3);
    Root().MixerAt (3)->SetInt (kPropTOSLINKOutputType, 3);
    EXPECT_EQ (modeAt (3), 217u);

    Root().MixerAt (3)->SetBool (kPropDeviceOnline, false);
    Root().MixerAt (2)->SetBool (kPropDeviceOnline, false);
    Root().SetInt (kPropConverterMode, 2);
    EXPECT_EQ (modeAt (1), 105u);
}

TEST_F (TestUnits, WhoeverListensToAnyUnitHearsOfASettingOfAll)
{
    auto& mixer = AddUnit (kId, kDesktop);
    auto& other = AddUnit (kId + 1, kDesktop);
    const PropertyListener listener (other, kPropDimAttenuation);
    mixer.SetInt (kPropDimAttenuation, 30);
    ASSERT_FALSE (listener.heard.empty());
    EXPECT_EQ (listener.heard.back().GetInt(), 30);
    EXPECT_EQ (other.GetInt (kPropDimAttenuation), 30);
}

TEST_F (TestUnits, DimHasEightSteps)
{
    auto& mixer = AddUnit (kId, kDesktop);
    const std::pair<int, unsigned> cases[] = { { 4, 0 },  { 5, 1 },  { 20, 2 }, { 21, 2 }, { 22, 3 },
                                               { 30, 4 }, { 38, 4 }, { 39, 5 }, { 55, 6 }, { 56, 7 } };
    for (auto [dB, step] : cases)
    {
        mixer.SetInt (kPropDimAttenuation, dB, kSetUnchanged);
        EXPECT_EQ (OtherParam (67), step) << dB << " dB";
    }
}

TEST_F (TestUnits, TheFrontPanelMovesTheConsole)
{
    auto& mixer = AddUnit (kId, kDesktop);
    auto& mic = inputOn (mixer, 0);
    auto& panel = driver.units.front().readback;
    const auto tick = [&mixer] { mixer.CallTimerCallbacks (MixerTimerPriority::high); };
    Root().SetInt (kPropMixerState, 1);
    mic.SetFloat (kPropGain, 40);
    juce::Thread::sleep (210);
    tick(); // the first record only says where things are
    EXPECT_EQ (mic.GetFloat (kPropGain), 40.0f);

    driver.ForgetCalls();
    panel[0] = 1 << 3; // 48 V on the first input
    tick();
    EXPECT_TRUE (mic.GetBool (kProp48VEnable));
    EXPECT_EQ (InputParam (0, 3), ~std::uint64_t (0)) << "must not go back to the unit";

    for (int i = 0; i < 10; ++i)
        tick(); // the unit settles
    panel[3] = 5;
    tick();
    EXPECT_EQ (mic.GetFloat (kPropGain), 14.0f);
    panel[3] = 60;
    tick();
    EXPECT_EQ (mic.GetFloat (kPropGain), 65.0f);

    panel[2] = 152 | 1 << 16;
    tick();
    auto* monitor = mixer.FindOutput (kIOMonitor);
    EXPECT_EQ (monitor->GetFloat (kPropCRMonitorLevel), -20.0f);
    EXPECT_TRUE (monitor->GetBool (kPropMute));
}

/** Pulled out and plugged in again between two records. */
TEST_F (TestUnits, AUnitThatKnowsNothingMovesNothing)
{
    auto& mixer = AddUnit (kId, kDesktop);
    auto* monitor = mixer.FindOutput (kIOMonitor);
    auto& panel = driver.units.front().readback;
    const auto tick = [&mixer] { mixer.CallTimerCallbacks (MixerTimerPriority::high); };
    Root().SetInt (kPropMixerState, 1);
    panel[0] = 1;
    panel[2] = 132;
    tick();
    monitor->SetFloat (kPropCRMonitorLevel, -30);
    inputOn (mixer, 0).SetInt (kPropIOType, kIOLine);
    juce::Thread::sleep (210);

    panel[0] = panel[2] = 0;
    for (int i = 0; i < 3; ++i)
        tick();
    EXPECT_EQ (monitor->GetFloat (kPropCRMonitorLevel), -30.0f);
    EXPECT_EQ (inputOn (mixer, 0).GetInt (kPropIOType), kIOLine);

    bool isAway = false, modeChanged = false;
    GetDeviceList()->UpdateDeviceList (isAway, modeChanged);
    EXPECT_TRUE (isAway) << "or it would not get its settings again";
}

TEST_F (TestUnits, AStaleFrontPanelUndoesNothing)
{
    auto& mixer = AddUnit (kId, kDesktop);
    auto& left = inputOn (mixer, 0);
    auto& right = inputOn (mixer, 1);
    auto* monitor = mixer.FindOutput (kIOMonitor);
    auto& panel = driver.units.front().readback;
    const auto tick = [&mixer] { mixer.CallTimerCallbacks (MixerTimerPriority::high); };
    Root().SetInt (kPropMixerState, 1);
    tick();

    left.SetBool (kPropStereo, true);
    left.SetBool (kPropStereo, false);
    right.SetFloat (kPropFaderLevel, -20);
    monitor->SetBool (kPropMute, true);
    monitor->SetBool (kPropMute, false);
    panel[0] = 1 << 2 | 1 << 8 | 1 << 4; // still linked, and somebody has just pressed low cut
    panel[2] = 1 << 16;
    juce::Thread::sleep (210); // a plug-in is loaded, and the unit keeps its report until somebody reads it
    tick();
    EXPECT_FALSE (left.IsStereo());
    EXPECT_FALSE (monitor->GetBool (kPropMute));

    panel[0] = 1 << 4;
    panel[2] = 0;
    juce::Thread::sleep (210);
    tick();
    EXPECT_EQ (right.GetFloat (kPropFaderLevel), -20.0f);
    EXPECT_TRUE (left.GetBool (kPropLowCut)) << "what was pressed meanwhile counts afterwards";
}

/** Switched off at the unit before that could once report it as on. */
TEST_F (TestUnits, AHandThatIsFasterThanAReportCounts)
{
    auto& mixer = AddUnit (kId, kDesktop);
    auto& mic = inputOn (mixer, 0);
    const auto tickOften = [&mixer]
    {
        for (int i = 0; i < 10; ++i)
            mixer.CallTimerCallbacks (MixerTimerPriority::high);
    };
    Root().SetInt (kPropMixerState, 1);
    tickOften();

    driver.takesSettings = false;
    mic.SetBool (kProp48VEnable, true);
    juce::Thread::sleep (210);
    tickOften();
    EXPECT_TRUE (mic.GetBool (kProp48VEnable)) << "the unit has still to take it";
    driver.takesSettings = true;
    tickOften();
    EXPECT_FALSE (mic.GetBool (kProp48VEnable));
}

TEST_F (TestUnits, AUnitThatLeavesKeepsItsMixer)
{
    auto& mixer = AddUnit (kId, kDesktop);
    EXPECT_TRUE (mixer.IsOnline());
    mixer.SetBool (kPropDeviceOnline, false);
    EXPECT_EQ (mixer.GetInt64 (kPropDeviceHwID), kId | HardwareIds::offlineBit);

    driver.ForgetCalls();
    inputOn (mixer, 13).SetFloat (kPropFaderLevel, -10);
    EXPECT_TRUE (driver.CallsTo ("SetMixerBusParams").empty());
    mixer.SetBool (kPropDeviceOnline, true);
    EXPECT_EQ (Feed (13, 0)[0], bits (ChannelMath::panLaw (0).left * ChannelMath::linearGain (-10)));
}

TEST_F (TestUnits, WhoeverFollowsAMixerHearsOfItsUnitAndOfThatOnesSettings)
{
    auto& mixer = AddUnit (kId, kDesktop);
    auto* first = mixer.FindChild (kInput, 0);
    const bool pad = first->GetBool (kPropPad);
    GetGlobalSettings()->SetPad (kId + 1, false, 0, ! pad);
    mixer.SetBool (kPropDeviceOnline, false);

    const PropertyListener ids (mixer, kPropDeviceHwID), pads (*first, kPropPad);
    mixer.SetInt64 (kPropDeviceHwID, kId + 1); // as a session does, whose unit isn't there
    ASSERT_FALSE (ids.heard.empty() || pads.heard.empty());
    EXPECT_EQ (ids.heard.back().GetInt64(), (kId + 1) | HardwareIds::offlineBit);
    EXPECT_EQ (pads.heard.back().GetBool(), ! pad);
}

TEST_F (TestUnits, AUnitThatHasGoneBeforeItsTurnIsToldOfToo)
{
    auto& mixer = AddUnit (kId, kDesktop);
    const PropertyListener online (mixer, kPropDeviceOnline), dsps (mixer, kPropDSPCount);
    driver.RemoveUnit (kId);
    bool changed, modeChanged;
    GetDeviceList()->UpdateDeviceList (changed, modeChanged);
    mixer.GetDeviceHwID(); // as anybody asks who looks at all mixers

    mixer.PushEntireMixerTreeToHardware();
    Root().CheckDeviceListAndMixerList();
    ASSERT_FALSE (online.heard.empty() || dsps.heard.empty());
    EXPECT_FALSE (online.heard.back().GetBool());
    EXPECT_EQ (dsps.heard.back().GetInt(), 0);
}

TEST_F (TestUnits, AUnitThatComesBackFindsItsPairsAsTheyWereLeft)
{
    auto& mixer = AddUnit (kId, kDesktop);
    auto& left = inputOn (mixer, 0);
    auto& right = inputOn (mixer, 1);
    auto& panel = driver.units.front().readback;
    const auto tick = [&mixer] { mixer.CallTimerCallbacks (MixerTimerPriority::high); };
    Root().SetInt (kPropMixerState, 1);
    left.SetBool (kPropStereo, true);
    panel[0] = 1 << 2 | 1 << 8;
    tick();
    tick();

    mixer.SetBool (kPropDeviceOnline, false);
    left.SetBool (kProp48VEnable, true);
    left.SetFloat (kPropGain, 40);
    right.SetFloat (kPropFaderLevel, -20);
    panel[0] = 0; // switched off and on again, and not yet told anything when this was written
    ComeBack (mixer);
    for (unsigned side : { 0, 1 })
    {
        EXPECT_EQ (InputParam (side, 3), 1u);
        EXPECT_EQ (InputParam (side, 6), 31u);
    }
    tick();
    panel[0] = 1 << 2 | 1 << 8 | 1 << 3 | 1 << 9;
    tick();
    EXPECT_TRUE (left.IsStereo());
    EXPECT_TRUE (left.GetBool (kProp48VEnable));
    EXPECT_EQ (right.GetFloat (kPropFaderLevel), -20.0f);
}
