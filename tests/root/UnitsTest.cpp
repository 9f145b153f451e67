#include "RunningEngine.h"

#include "engine/channels/IOTypes.h"
#include "engine/model/StMixerState.h"
#include "engine/model/StPellaneXMLMode.h"
#include "engine/root/MixerFactory.h"
#include "engine/root/MixerSet.h"
#include "engine/root/SessionTree.h"
#include "engine/services/DeviceList.h"
#include "interface/ZTK2Models.h"
#include "interface/ZTK2Selectors.h"
#include "vocabulary/HardwareIds.h"

#include <gtest/gtest.h>
#include <thread>

namespace
{
constexpr std::uint64_t kFirst = 0x1000001, kSecond = 0x1000002;
constexpr ZTK2DeviceType kCorvaneOnThunderbolt = 5;
constexpr std::uint32_t kDSPs = 4;

void PlugIn (RunningEngine& engine, std::uint64_t id, unsigned firmwareMajor = 9)
{
    engine.driver.AddUnit (id, kCorvaneOnThunderbolt, kDSPs).info.firmwareVersion = firmwareMajor << 24;
}

/** The engine looks at the units once a second. */
void LookAtUnits (RunningEngine& engine) { engine.Root().CheckForDeviceListChange(); }
} // namespace

TEST (Units, TheUnitThatIsThereGetsTheMixer)
{
    RunningEngine engine;
    PlugIn (engine, kFirst);
    engine.StartWithUnits();

    ASSERT_EQ (engine.Root().NumChildrenOfType (kMixer), 1);
    EXPECT_EQ (engine.Mixer().GetInt64 (kPropDeviceHwID), kFirst);
    EXPECT_EQ (engine.Mixer().GetInt (kPropMixerTypeId), kMixerTypeCorvane);
    EXPECT_EQ (engine.Mixer().GetBool (kPropDeviceOnline), 1);
}

TEST (Units, AUnitThatGoesKeepsItsMixerAndItsSettings)
{
    RunningEngine engine;
    PlugIn (engine, kFirst);
    engine.StartWithUnits();
    auto* input = engine.Mixer().FindChild (kInput, 0);
    input->SetFloat (kPropFaderLevel, -7.5f);

    engine.driver.RemoveUnit (kFirst);
    LookAtUnits (engine);
    ASSERT_EQ (engine.Root().NumChildrenOfType (kMixer), 1);
    EXPECT_EQ (engine.Mixer().GetBool (kPropDeviceOnline), 0);
    EXPECT_EQ (engine.Mixer().GetInt64 (kPropDeviceHwID), kFirst | HardwareIds::offlineBit);

    PlugIn (engine, kFirst);
    LookAtUnits (engine);
    ASSERT_EQ (engine.Root().NumChildrenOfType (kMixer), 1);
    EXPECT_EQ (engine.Mixer().GetBool (kPropDeviceOnline), 1);
    EXPECT_EQ (engine.Mixer().GetInt64 (kPropDeviceHwID), kFirst);
    EXPECT_FLOAT_EQ (input->GetFloat (kPropFaderLevel), -7.5f);
}

TEST (Units, ASecondUnitGetsAMixerOfItsOwn)
{
    RunningEngine engine;
    PlugIn (engine, kFirst);
    engine.StartWithUnits();
    engine.Root().SetFloat (kPropTempo, 97.0f);
    engine.Mixer().FindChild (kInput, 0)->SetFloat (kPropFaderLevel, -3.0f);
    engine.Mixer().SetBool (kPropAux1SendPostFader, false);

    PlugIn (engine, kSecond);
    LookAtUnits (engine);

    ASSERT_EQ (engine.Root().NumChildrenOfType (kMixer), 2);
    EXPECT_EQ (engine.Root().OnlineMixerCount(), 2);
    EXPECT_NE (engine.Root().GetMixerObjectFromDeviceHwId (kSecond), nullptr);
    EXPECT_EQ (engine.Root().MixerAt (0)->GetInt64 (kPropDeviceHwID), kFirst);
    EXPECT_EQ (engine.Root().MixerAt (1)->GetInt64 (kPropDeviceHwID), kSecond);
    EXPECT_FLOAT_EQ (engine.Root().GetFloat (kPropTempo), 97.0f) << "the session stays the user's";
    EXPECT_EQ (engine.Root().GetBool (kPropDirty), 1) << "unsaved changes stay unsaved";

    engine.Root().MixerAt (1)->SetInt (kPropMultiUnitOrder, 0);
    EXPECT_EQ (engine.Root().MixerAt (0)->GetInt64 (kPropDeviceHwID), kSecond);
    EXPECT_EQ (engine.Root().MixerAt (0)->GetBool (kPropAux1SendPostFader), 0) << "as on the first unit";
}

/** A channel's name says whose it is only while there are several units. */
TEST (Units, AllAreToldWhatTheChannelsAreCalledWhenOneGoes)
{
    RunningEngine engine;
    PlugIn (engine, kFirst);
    PlugIn (engine, kSecond);
    engine.StartWithUnits();
    ASSERT_EQ (engine.Root().NumChildrenOfType (kMixer), 2);

    juce::String heard[2];
    std::uint64_t id = 0;
    for (unsigned unit = 0; unit < 2; ++unit)
    {
        auto& channel = *engine.Root().MixerAt (unit)->FindChild (kIORoutesOutputs, 1);
        heard[unit] = channel.GetString (kPropName);
        EXPECT_TRUE (heard[unit].startsWith (unit == 0 ? "A " : "B "));
        channel.SetPropertyChangeCallback (
            kPropName,
            [] (DMixer::Property, const DMixer::PropValue& value, void* context, DMixer::CMxObject*)
            {
                *static_cast<juce::String*> (context) = value.GetString();
                return DMixer::kStatusOk;
            },
            &heard[unit], id);
    }

    engine.driver.RemoveUnit (kSecond);
    LookAtUnits (engine);
    for (unsigned unit = 0; unit < 2; ++unit)
        EXPECT_EQ (heard[unit],
                   engine.Root().MixerAt (unit)->FindChild (kIORoutesOutputs, 1)->GetString (kPropName));
}

/** The other units show the first one's post-fader switches as their own. */
TEST (Units, APostFaderSwitchIsToldOnAllUnits)
{
    RunningEngine engine;
    PlugIn (engine, kFirst);
    PlugIn (engine, kSecond);
    engine.StartWithUnits();

    auto& aux = *engine.Root().MixerAt (1)->FindChild (kAuxBus, 0);
    int heard = -1;
    std::uint64_t id = 0;
    aux.SetPropertyChangeCallback (
        kPropSendPostFader,
        [] (DMixer::Property, const DMixer::PropValue& value, void* context, DMixer::CMxObject*)
        {
            *static_cast<int*> (context) = value.GetInt();
            return DMixer::kStatusOk;
        },
        &heard, id);

    for (const bool on : { false, true })
    {
        engine.Root().MixerAt (0)->SetBool (kPropAux1SendPostFader, on);
        EXPECT_EQ (heard, on ? 1 : 0);
    }
    aux.SetBool (kPropSendPostFader, false);
    EXPECT_EQ (heard, aux.GetBool (kPropSendPostFader)) << "what it keeps, not what was asked for";
}

TEST (Units, ANewSessionChangesNoReferenceLevels)
{
    RunningEngine engine;
    PlugIn (engine, kFirst);
    engine.StartWithUnits();
    const auto input = [&] (unsigned index) -> CMxBase& { return *engine.Mixer().FindChild (kInput, index); };
    for (const unsigned index : { 0u, 4u })
        input (index).SetBool (kPropPad, true);

    DMixer::NewMixer (-1, 0, true);
    EXPECT_EQ (input (0).GetBool (kPropPad), 0) << "the pad of a microphone";
    EXPECT_EQ (input (4).GetBool (kPropPad), 1);
}

TEST (Units, AnOldFirmwareKeepsAUnitOffline)
{
    RunningEngine engine;
    PlugIn (engine, kFirst, 8);
    engine.StartWithUnits();

    EXPECT_EQ (engine.Root().OnlineMixerCount(), 0);
}

TEST (Units, FourAtMostAreOnline)
{
    RunningEngine engine;
    for (std::uint64_t id = kFirst; id < kFirst + 5; ++id)
        PlugIn (engine, id);
    engine.StartWithUnits();

    EXPECT_EQ (engine.Root().NumChildrenOfType (kMixer), 5);
    EXPECT_EQ (engine.Root().OnlineMixerCount(), 4);
}

TEST (Units, TheSameUnitsComeInTheSameOrder)
{
    constexpr std::uint64_t third = 0x1000003;
    RunningEngine engine;
    for (const auto id : { kFirst, kSecond, third })
        PlugIn (engine, id);
    engine.StartWithUnits();
    auto& root = engine.Root();

    const auto pull = [&] (std::uint64_t id)
    {
        engine.driver.RemoveUnit (id);
        LookAtUnits (engine);
    };
    pull (kSecond);
    root.GetMixerObjectFromDeviceHwId (third)->SetInt (kPropMultiUnitOrder, 0);
    pull (kFirst);
    pull (third);
    for (const auto id : { kSecond, kFirst })
        root.GetMixerObjectFromDeviceHwId (id | HardwareIds::offlineBit)->SetInt (kPropMultiUnitOrder, 0);

    PlugIn (engine, kFirst);
    PlugIn (engine, third);
    LookAtUnits (engine);
    EXPECT_EQ (root.MixerAt (0)->GetInt64 (kPropDeviceHwID), third);
    EXPECT_EQ (root.MixerAt (1)->GetInt64 (kPropDeviceHwID), kFirst);
}

TEST (Units, OrdersThatAreNoPermutationAreRenumbered)
{
    RunningEngine engine;
    PlugIn (engine, kFirst);
    PlugIn (engine, kSecond);
    engine.StartWithUnits();

    auto& root = engine.Root();
    auto* second = root.GetMixerObjectFromDeviceHwId (kSecond);
    second->SetInt (kPropMultiUnitOrder, 0);
    EXPECT_EQ (root.MixerAt (0), second) << "the user has made it the master";
    EXPECT_NE (root.MixerAt (1), nullptr);
    EXPECT_EQ (root.MixerAt (2), nullptr);
}

TEST (Units, TwoMixersNeverShareOne)
{
    RunningEngine engine;
    PlugIn (engine, kFirst);
    engine.StartWithUnits();
    auto& root = engine.Root();
    DMixer::AddMixer (kMixerTypeCorvane, 0);
    ASSERT_EQ (root.NumChildrenOfType (kMixer), 2);

    const auto expectApart = [&] (const char* after)
    {
        const StMixerState whole; // at its end the units are looked at again
        ASSERT_EQ (root.NumChildrenOfType (kMixer), 2) << after;
        const auto mixers = root.MixersInStorageOrder();
        EXPECT_EQ (mixers[0]->GetInt64 (kPropDeviceHwID), kFirst) << after;
        EXPECT_NE (HardwareIds::withoutOfflineBit (mixers[1]->GetInt64 (kPropDeviceHwID)), kFirst) << after;
    };

    const auto first = root.MixersInStorageOrder()[0]->ToXml();
    root.MixersInStorageOrder()[1]->FromXml (*first, false, 0);
    expectApart ("one was pasted onto the other");
    {
        const StPellaneXMLMode fragment;
        root.MixersInStorageOrder()[1]->FromXml (*first, false, 0);
    }
    expectApart ("one took the other's state");

    const auto session = DMixer::SaveToXml();
    auto* tree = session->getChildByName ("mixer_object");
    for (int i = 0; i < 2; ++i)
        tree->removeChildElement (tree->getChildByName ("mixer_object"), true);
    for (int i = 0; i < 2; ++i)
        tree->addChildElement (new juce::XmlElement (*first));
    ASSERT_EQ (DMixer::BuildMixerTreeFromXMLElement (*session), 0);
    expectApart ("a session had both");

    DMixer::ClearMixerTree();
    ASSERT_EQ (DMixer::BuildMixerTreeFromXMLElement (*session), 0);
    expectApart ("a session was read into an empty engine");
}

TEST (Units, AnIsolatedInputWaitsForItsUnitToComeBack)
{
    RunningEngine engine;
    PlugIn (engine, kFirst);
    engine.StartWithUnits();
    engine.Mixer().FindChild (kInput, 0)->SetFloat (kPropFaderLevel, -20.0f);
    engine.Mixer().FindChild (kInput, 0)->SetBool (kPropIsolate, true);

    // A session without that unit: its mixer goes, and the unit gets a new one.
    const auto other = juce::parseXML (MixerFactory::get().GetFactoryDefaultXml (kMixerTypeKelmoor));
    ASSERT_EQ (DMixer::BuildMixerTreeFromXML (*other), 0);

    const auto expectKept = [&] (const char* when)
    {
        auto* mixer = engine.Root().GetMixerObjectFromDeviceHwId (kFirst);
        ASSERT_NE (mixer, nullptr) << when;
        EXPECT_FLOAT_EQ (mixer->FindChild (kInput, 0)->GetFloat (kPropFaderLevel), -20.0f) << when;
        EXPECT_EQ (mixer->FindChild (kInput, 0)->GetBool (kPropIsolate), 1) << when;
    };
    expectKept ("the unit got a new mixer");

    DMixer::NewMixer (kMixerTypeCorvane, 0, true);
    expectKept ("the unit took a free mixer");
    EXPECT_EQ (engine.Root().GetBool (kPropDirty), 0);
}

TEST (Units, CueOutputsAreHeadphonesOnFireWire)
{
    RunningEngine engine;
    engine.Start();
    DMixer::NewMixer (kMixerTypeCorvane, 0, true);
    const auto hasOutput = [&] (const char* name)
    {
        for (auto* output : engine.Mixer().ChildrenOfType (kOutput))
            if (output->GetInt (kPropIOType) == DMixer::kIOCue
                && output->GetString (kPropName).startsWith (name))
                return true;
        return false;
    };

    EXPECT_TRUE (hasOutput ("CUE "));
    engine.Root().SetInt (kPropDeviceConnectionMode, 1);
    engine.Root().CheckDeviceListAndMixerList();
    EXPECT_TRUE (hasOutput ("HP "));
    EXPECT_FALSE (hasOutput ("CUE "));
}

TEST (Units, AUnitThatFitsNoConnectionModeSwitchesItOnce)
{
    constexpr ZTK2DeviceType satelliteOnFirewire = 9;
    RunningEngine engine;
    engine.Start();
    engine.driver.AddUnit (kFirst, satelliteOnFirewire, 2);

    std::vector<bool> switched;
    for (int look = 0; look < 3; ++look)
    {
        bool listChanged = false, modeChanged = false;
        DMixer::GetDeviceList()->UpdateDeviceList (listChanged, modeChanged);
        switched.push_back (modeChanged);
    }
    EXPECT_EQ (switched, (std::vector<bool>{ true, false, false }));
}

TEST (Units, StreamingThatStartsAndStopsIsToldOnTheMessageThread)
{
    RunningEngine engine;
    PlugIn (engine, kFirst);
    engine.StartWithUnits();

    const auto streamingAfter = [&] (std::vector<std::uint32_t> events)
    {
        const bool before = engine.Root().GetBool (kPropAudioStreaming) != 0;
        std::thread driver (
            [&]
            {
                for (const auto event : events)
                    engine.driver.Notify (event);
            });
        driver.join();
        EXPECT_EQ (engine.Root().GetBool (kPropAudioStreaming) != 0, before) << "set on the driver's thread";
        engine.RunFor (50);
        return engine.Root().GetBool (kPropAudioStreaming) != 0;
    };
    EXPECT_TRUE (streamingAfter ({ kZTK2EventStreamingStarted }));
    EXPECT_FALSE (streamingAfter (
        { kZTK2EventStreamingStopped, kZTK2EventStreamingStarted, kZTK2EventStreamingStopped }));
}

TEST (Units, HaveIdentifiersAboveThoseOfMixersWithoutOne)
{
    const std::pair<std::uint64_t, int> cases[] = { { 0, 0 },     { 1, 1 },     { 32766, 1 },
                                                    { 32767, 0 }, { 32768, 2 }, { ~0ull, 2 } };
    for (const auto& [id, type] : cases)
        EXPECT_EQ (DMixer::TypeOfDeviceHwID (id), type) << id;
}
