#include "RunningEngine.h"

#include "engine/channels/CMxChannel.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/model/StMixerState.h"
#include "engine/plugins/CMxPlugIn.h"
#include "engine/root/CMxMixerManager.h"
#include "engine/root/MixerSet.h"

#include <gtest/gtest.h>

using namespace DMixer;

namespace
{

struct EngineTree : testing::Test
{
    EngineTree() { engine.Start(); }

    RunningEngine engine;
};

} // namespace

TEST_F (EngineTree, EveryObjectHasAPathThatLeadsBackToIt)
{
    int count = 0;
    const std::function<void (CMxBase&)> visit = [&] (CMxBase& object)
    {
        ++count;
        EXPECT_EQ (CMxPathConverter::PathToObject (CMxPathConverter::ObjectToPath (&object)), &object);
        EXPECT_EQ (FindObject (object.GetObjectID()), &object);
        for (int type = kRoot; type < kObjectTypeCount; ++type)
            for (auto* child : object.ChildrenOfType (static_cast<ObjectType> (type)))
                visit (*child);
    };
    visit (engine.Root());
    EXPECT_GT (count, 50);
}

TEST_F (EngineTree, EveryPropertyThatClientsSeeCanBeReadAndDescribed)
{
    std::set<juce::String> broken;
    const std::function<void (CMxBase&)> visit = [&] (CMxBase& object)
    {
        std::set<Property> exported;
        object.GetExportedProperties (exported);
        exported.erase (kPropVendorSpecific); // read with parameters only
        for (const auto property : exported)
        {
            juce::var record;
            PropValue value, slot (record);
            const auto where =
                CMxPathConverter::TypeToString (object.GetType()) + " " + GetPropertyName (property);
            if (object.Get (property, value) != kStatusOk)
                broken.insert (where + " can't be read");
            if (object.GetInfo (property, slot) != kStatusOk || ! record.isObject())
                broken.insert (where + " isn't described");
        }
        for (int type = kRoot; type < kObjectTypeCount; ++type)
            for (auto* child : object.ChildrenOfType (static_cast<ObjectType> (type)))
                visit (*child);
    };
    visit (engine.Root());

    // Clients know these as places that stay empty.
    for (const auto* empty : { "aux kPropGain", "aux kPropGainTapered", "send kPropPan" })
        broken.erase (juce::String (empty) + " can't be read");
    for (const auto& text : broken)
        ADD_FAILURE() << text;
}

TEST_F (EngineTree, WhatSomebodySetsOnAChannelIsInItsSession)
{
    // These follow from others, or the studio keeps them.
    const std::set<Property> notInSessions{ kPropFaderLevelTapered,
                                            kPropGainTapered,
                                            kPropPan,
                                            kPropPan2,
                                            kPropPreset,
                                            kPropTalkbackEnabled,
                                            kPropIsolate,
                                            kPropSoloSafe,
                                            kPropLLMDiskMix,
                                            kPropLLMDiskEnabled,
                                            kPropLLMDiskSwitch,
                                            kPropLLMDiskTrimLevel,
                                            kPropLLMDiskTrimLevelTapered };
    for (const auto type : { kInput, kAuxBus })
    {
        auto& channel = *engine.Mixer().FindChild (type, 0);
        const auto session = channel.ToXml();
        std::set<Property> exported;
        channel.GetExportedProperties (exported);
        for (const auto property : exported)
            if (PropValue value;
                (g_PropertyDescriptions[property].flags & (PropDesc::kUndoable | PropDesc::kTracked)) != 0
                && notInSessions.count (property) == 0 && channel.Get (property, value) == kStatusOk)
                EXPECT_NE (FindPropertyElement (*session, property), nullptr)
                    << GetPropertyName (property) << " is lost with the session: does it want kSaved?";
    }
}

TEST_F (EngineTree, UndoTakesTheOuterChangeOnly)
{
    auto& input = *engine.Mixer().FindChild (kInput, 0);
    const auto before = input.GetFloat (kPropFaderLevel);
    const auto state = engine.Root().GetInt (kPropUndoRedo);

    input.SetFloat (kPropFaderLevelTapered, 0.5f);
    EXPECT_NE (input.GetFloat (kPropFaderLevel), before);
    EXPECT_EQ (engine.Root().GetInt (kPropUndoRedo), state + 1);

    engine.Root().SetInt (kPropUndoRedo, state);
    EXPECT_NEAR (input.GetFloat (kPropFaderLevel), before, 1e-4);
}

TEST_F (EngineTree, MixerStateComesBackWithTheOutermostGuard)
{
    auto& root = engine.Root();
    {
        StMixerState outer;
        outer.SetMixerState (kMixerStateBuilding);
        StMixerState().SetMixerState (kMixerStateUnloaded);
        EXPECT_EQ (root.GetInt (kPropMixerState), kMixerStateUnloaded);
    }
    EXPECT_EQ (root.GetInt (kPropMixerState), kMixerStateReady);
}

TEST_F (EngineTree, MixersGetNamesAndIdentifiersOfTheirOwn)
{
    auto* manager = CMxMixerManager::get();
    auto& first = engine.Mixer (0);
    const auto name = manager->getNameForMixer (&first);
    EXPECT_NE (name, "Unknown");
    EXPECT_EQ (manager->getNameForMixer (nullptr), "Unknown");

    AddMixer (first.GetInt (kPropMixerTypeId));
    ASSERT_EQ (engine.Root().NumChildrenOfType (kMixer), 2);
    EXPECT_EQ (manager->getNameForMixer (engine.Root().MixerAt (0)), name + " - 1");
    EXPECT_EQ (manager->getNameForMixer (engine.Root().MixerAt (1)), name + " - 2");
    EXPECT_NE (first.GetInt64 (kPropDeviceHwID), engine.Mixer (1).GetInt64 (kPropDeviceHwID));

    EXPECT_EQ (manager->createSoftwareDeviceHwID (nullptr), 0u);
    const auto id = manager->createSoftwareDeviceHwID (&first);
    EXPECT_EQ (TypeOfDeviceHwID (id), 1);
    EXPECT_NE (manager->createSoftwareDeviceHwID (&first), id);
}

TEST_F (EngineTree, ClientsHearOfMixersInANewOrder)
{
    auto& root = engine.Root();
    std::vector<int> states;
    std::uint64_t id = 0;
    root.SetPropertyChangeCallback (
        kPropMixerState,
        [] (Property, const PropValue& value, void* context, CMxObject*)
        {
            static_cast<std::vector<int>*> (context)->push_back (value.GetInt());
            return kStatusOk;
        },
        &states, id);
    const auto hasPulse = [&]
    { return std::count (states.begin(), states.end(), kMixerStateOrderChanged) == 1; };

    AddMixer (root.MixerAt (0)->GetInt (kPropMixerTypeId));
    EXPECT_FALSE (hasPulse()) << "another mixer is no new order";

    auto* second = root.MixerAt (1);
    second->SetMultiUnitOrder (0);
    EXPECT_EQ (root.MixerAt (0), second);
    EXPECT_TRUE (hasPulse());
    EXPECT_EQ (states.back(), kMixerStateReady);
    root.RemovePropertyChangeCallback (kPropMixerState, id);
}

TEST_F (EngineTree, ChannelStripPresetsStayInTheirFolder)
{
    auto& input = dynamic_cast<CMxChannel&> (*engine.Mixer().FindChild (kInput, 0));
    const juce::File folder (CMxPlugIn::GetPresetFolderBasePath ("Channel Strip"));
    const auto preset =
        R"(<channel_strip version="1"><mixer_object type="kInput" start_effect="-7" stop_effect="99">
        <mixer_object type="kEffect" relative_index="1"><property id="kPropName" type="kPTString">loaded</property></mixer_object>
        <mixer_object type="kEffect" relative_index="-1"/><mixer_object type="kEffect" relative_index="55"/>
        </mixer_object></channel_strip>)";
    ASSERT_TRUE (folder.getChildFile ("Vocals/Soft.ztkchannel").create());
    folder.getChildFile ("Vocals/Soft.ztkchannel").replaceWithText (preset);
    folder.getSiblingFile ("Outside.ztkchannel").replaceWithText (preset);

    auto& effect = *input.FindChild (kEffect, 1);
    const auto before = effect.GetString (kPropName);
    for (const auto* name : { "../Outside", "Missing", "", "/etc/passwd" })
    {
        input.SetChannelStripPreset (PropValue::FromString (name));
        EXPECT_EQ (effect.GetString (kPropName), before) << name;
    }
    input.SetChannelStripPreset (PropValue::FromString ("Vocals/Soft"));
    EXPECT_EQ (effect.GetString (kPropName), "loaded");
}
