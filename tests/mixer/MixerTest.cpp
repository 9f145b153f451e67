/*
 * Checks the mixer model through its properties. Tests on TestEngine do without a unit, those on
 * TestUnits add one to the fake driver and let its mixer follow. A value that is set may be
 * rounded, corrected or refused, so the tests read back what the model kept, and also what its
 * listeners were told. Listeners are plain callbacks without captures, which is why they count in
 * static variables.
 */
#include "mixer/TestUnits.h"

#include "engine/buses/CMxOutput.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
constexpr std::uint64_t kId = 0x00A1B2C3;

juce::var infoOf (CMxBase& object, Property property)
{
    // slot refers to info, so what GetInfo writes into it is what gets returned.
    juce::var info;
    PropValue slot (info);
    object.GetInfo (property, slot);
    return info;
}
} // namespace

TEST_F (TestEngine, AFreshMixerHasItsDefaults)
{
    CMxMixer mixer;
    EXPECT_EQ (mixer.GetInt (kPropMultiUnitOrder), -1);
    EXPECT_EQ (mixer.GetInt (kPropMixerTypeId), -1);
    EXPECT_EQ (mixer.GetInt (kPropCueBusCount), 2);
    EXPECT_TRUE (mixer.GetBool (kPropAux1SendPostFader));
    EXPECT_FALSE (mixer.GetBool (kPropHP1SendPostFader));
    EXPECT_EQ (mixer.GetInt (kPropMaxSpans), 0);
    EXPECT_TRUE (infoOf (mixer, kPropFuncSwitchMode)["values"].isArray());
    EXPECT_EQ (infoOf (mixer, kPropSurroundMonitorMode)["values"].size(), 0);
}

TEST_F (TestEngine, DiskChannelsAndSpansComeFromSmallPools)
{
    auto& mixer = AddMixer (kMixerTypeCorvane);
    const int all = mixer.availableLLMDiskChannels();
    int port = 0;
    juce::String name;
    for (int i = 0; i < all; ++i)
        EXPECT_EQ (mixer.AllocateLLMDiskChannel (&port, &name), i);
    EXPECT_EQ (mixer.AllocateLLMDiskChannel (&port, &name), -1);
    mixer.ReleaseLLMDiskChannel (1);
    // The channels are handed out from 0 upwards and -1 means that none is left. One that is
    // released is the next to be given.
    EXPECT_EQ (mixer.AllocateLLMDiskChannel (&port, &name), 1);
    mixer.ReleaseLLMDiskChannel (1);

    auto& input = Input (mixer, 0);
    input.SetBool (kPropStereo, true);
    EXPECT_EQ (input.SetBool (kPropLLMDiskEnabled, true),
               kStatusOutOfRange); // one channel is not enough for a pair
    // The refusal leaves the one free channel in the pool.
    EXPECT_EQ (mixer.availableLLMDiskChannels(), 1);
    EXPECT_FALSE (input.GetBool (kPropLLMDiskEnabled));

    auto& spanning = AddMixer (kMixerTypeDastrel);
    spanning.setMaxSpans (0);
    spanning.setMaxSpans (3);
    // 3 is rounded up to 4, while the 2 further down stays as it is.
    EXPECT_EQ (spanning.GetInt (kPropMaxSpans), 4);
    int eclipsed = 0;
    for (auto* channel : spanning.ChildrenOfType (kInput))
        if (channel->GetInt (kPropIOType) == kIOVirtual && ! channel->GetBool (kPropActive))
        {
            EXPECT_GE (channel->GetInt (kPropFWSynchIn), 28);
            ++eclipsed;
        }
    EXPECT_EQ (eclipsed, 4);

    Root().SetInt (kPropSampleRate, 192000);
    spanning.setMaxSpans (2);
    EXPECT_EQ (spanning.GetInt (kPropMaxSpans), 2) << "for when lower rates bring the channels back";
}

TEST_F (TestEngine, DirectOutputsAreOfferedWhileTheyAreFree)
{
    auto& mixer = AddMixer (kMixerTypeCorvane);
    auto& first = Input (mixer, 0);
    auto& second = Input (mixer, 1);
    first.SetInt (kPropOutputDestination, 18);

    const auto choice = [&second] (int output)
    {
        const auto values = infoOf (second, kPropOutputDestination)["values"];
        // Outputs that are taken are still listed, but not enabled; those that the model doesn't
        // offer give a void var.
        for (const auto& entry : *values.getArray())
            if (static_cast<int> (entry["value"]) == output)
                return entry;
        return juce::var();
    };
    EXPECT_TRUE (choice (16)["enabled"]);
    EXPECT_FALSE (choice (18)["enabled"]);
    EXPECT_TRUE (choice (5).isVoid());
    // The first input has one of eight outputs, which leaves 7. Its neighbour can't make a pair
    // alone, so 3 of 4 pairs are left.
    EXPECT_EQ (infoOf (second, kPropOutputDestination)["routes_available"], "7 Mono or 3 Stereo");

    Root().SetInt (kPropSampleRate, 176400); // four ADAT channels
    // Four channels from 16 on end at 19, so 20 is no longer offered at all.
    EXPECT_TRUE (choice (20).isVoid());
    EXPECT_FALSE (choice (19).isVoid());
}

TEST_F (TestEngine, SoloClearBringsBackTheSameSolos)
{
    auto& mixer = AddMixer (kMixerTypeKelmoor);
    Input (mixer, 1).SetBool (kPropSolo, true);
    Input (mixer, 4).SetBool (kPropSolo, true);
    EXPECT_EQ (mixer.GetInt (kPropSoloCount), 2);
    mixer.SoloClear (true);
    EXPECT_EQ (mixer.GetInt (kPropSoloCount), 0);
    mixer.SoloClear (false);
    EXPECT_EQ (mixer.GetInt (kPropSoloCount), 2);
    // Two solos could also be two other channels, so one of them is checked by itself.
    EXPECT_TRUE (Input (mixer, 4).IsSoloed());
}

TEST_F (TestEngine, UserNamesFollowTheUnitAndAreNeverEmptied)
{
    auto& mixer = AddMixer (kMixerTypeKelmoor);
    auto* settings = GetGlobalSettings();
    const auto id = mixer.GetDeviceHwID();
    Input (mixer, 0).SetString (kPropName, "Kick");
    settings->SetChannelNameForDevice (99, 1, false, "Snare");
    // 99 has a name for channel 1 alone. The mixer takes that over, and Kick stays stored under
    // the mixer's own id.
    mixer.UpdateChannelNames (99);
    EXPECT_EQ (settings->GetChannelNameForDevice (id, 0, false), "Kick");
    EXPECT_EQ (Input (mixer, 1).GetString (kPropName), "Snare");
}

TEST_F (TestEngine, ListenersHearWhatTheModelSaysWhateverWasSet)
{
    auto& mixer = AddMixer (kMixerTypeCorvane);
    auto* channel = mixer.FindChild (kIORoutesInputs, 3);
    const std::tuple<CMxBase*, Property, PropValue> cases[] = {
        { &mixer, kPropDefaultSpans, PropValue::FromInt (8) },
        { &mixer, kPropDSPSpanning, PropValue::FromInt (0) },
        { &mixer, kPropMultiUnitOrder, PropValue::FromInt (-1) },
        { channel, kPropDriverRouteChanIndex, PropValue::FromInt (77) },
    };
    for (const auto& [object, property, value] : cases)
    {
        static int heard;
        // Starts with the present value: a listener who isn't called is right if nothing has
        // changed.
        heard = object->GetInt (property);
        std::uint64_t id;
        const auto listen = [] (Property, const PropValue& told, void*, CMxObject*) -> Status
        {
            heard = told.GetInt();
            return 0;
        };
        object->SetPropertyChangeCallback (property, listen, nullptr, id);
        object->Set (property, value);
        PropValue kept;
        object->Get (property, kept);
        EXPECT_EQ (heard, kept.GetInt()) << property;
        // Makes sure that the model really corrected the value; had it been kept, the check above
        // would say little.
        EXPECT_NE (kept.GetInt(), value.GetInt()) << property;
    }
}

TEST_F (TestEngine, ManyRemoteMonitorsAreToldOnceEach)
{
    for (int i = 0; i < 12; ++i)
        AddMixer (kMixerTypeOrsena).SetInt (kPropMultiUnitOrder, i);
    auto& last = *Root().MixersInStorageOrder().back();
    last.SetBool (kPropRemoteMonitorController, true);

    static int heard;
    heard = 0;
    std::uint64_t id;
    const auto count = [] (Property, const PropValue&, void*, CMxObject*) -> Status
    {
        ++heard;
        return 0;
    };
    auto* monitor = last.FindOutput (kIOMonitor);
    monitor->SetPropertyChangeCallback (kPropMute, count, nullptr, id);
    last.SetPropertyChangeCallback (kPropAltMonSelection, count, nullptr, id);

    auto& master = *Root().MixerAt (0);
    master.FindOutput (kIOMonitor)->SetBool (kPropMute, true);
    master.SetInt (kPropAltMonSelection, 1);
    EXPECT_TRUE (monitor->GetBool (kPropMute));
    // Two properties, told at most once per mixer, make 24 calls. If each of the twelve told all
    // the others, there would be far more.
    EXPECT_LE (heard, 2 * 12);
}

TEST_F (TestUnits, ExpandersTapTheirSendsLikeTheMaster)
{
    AddUnit (kId, kDesktop);
    AddUnit (kId + 1, kDesktop);
    auto* master = Root().MixerAt (0);
    auto* expander = Root().MixerAt (1);
    expander->SetBool (kPropAux1SendPostFader, false);
    // The expander's own value doesn't count; it changes when the master's does.
    EXPECT_TRUE (expander->GetBool (kPropAux1SendPostFader));
    master->SetBool (kPropAux1SendPostFader, false);
    EXPECT_FALSE (expander->GetBool (kPropAux1SendPostFader));

    // The call succeeds, yet the mode stays stereo, so the status doesn't tell whether a value was
    // kept.
    EXPECT_EQ (master->SetInt (kPropSurroundMonitorMode, kSurround51), kStatusOk);
    EXPECT_EQ (master->GetInt (kPropSurroundMonitorMode), kSurroundStereo); // not on this model
}

TEST_F (TestUnits, AUserSelectionIsNotUndoneByAStaleFrontPanel)
{
    auto& mixer = AddUnit (kId, kTalvik16);
    mixer.SetInt (kPropAltMonSelection, 1);
    mixer.SetInt (kPropAltMonSelection, 2); // too soon
    // What the unit reports right after a choice may be older than the choice, so the 0 is
    // ignored. Once 210 ms have passed, its 2 is believed.
    mixer.SetAltMonSelectionFromHardware (0, false);
    EXPECT_EQ (mixer.GetInt (kPropAltMonSelection), 1);
    juce::Thread::sleep (210);
    mixer.SetAltMonSelectionFromHardware (2, false);
    EXPECT_EQ (mixer.GetInt (kPropAltMonSelection), 2);
}

TEST_F (TestUnits, AMixerBecomesTheModelOfItsUnit)
{
    auto& mixer = AddUnit (kId, { kMixerTypeFennick, 28, 2 });
    EXPECT_EQ (mixer.GetInt64 (kPropDeviceHwID), kId);
    // The type isn't simply that of the unit: Fennick with 28 and 2 behind it becomes Corvane
    // Dovra, which also gives the name.
    EXPECT_EQ (mixer.GetInt (kPropMixerTypeId), kMixerTypeCorvaneDovra);
    EXPECT_EQ (mixer.GetString (kPropDeviceName), "Corvane Dovra");
    mixer.SetString (kPropDeviceName, "Desk");
    EXPECT_EQ (mixer.GetString (kPropDeviceName), "Desk");

    auto& offline = TestEngine::AddMixer (kMixerTypeKelmoor);
    // The name belongs to a unit, so a mixer without one refuses it.
    EXPECT_EQ (offline.SetString (kPropDeviceName, "Nothing"), kStatusRefused);
}
