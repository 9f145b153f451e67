#include "RunningEngine.h"

#include "engine/channels/IOTypes.h"
#include "engine/channels/TypedChildren.h"
#include "engine/model/StPellaneXMLMode.h"
#include "engine/root/MixerSet.h"
#include "engine/root/SessionTree.h"
#include "engine/settings/GlobalSettings.h"
#include "interface/ZTK2MixerWords.h"
#include "interface/ZTK2Models.h"
#include "support/Eventually.h"
#include "support/ToolkitLoop.h"
#include "vocabulary/HardwareIds.h"

#include <gtest/gtest.h>

namespace
{
constexpr std::uint64_t a = 0x1000001, b = 0x1000002, c = 0x1000003, d = 0x1000004;
constexpr unsigned outputWithLevel = 5;

/** Corvanes that come and go. Each mix is known by the gain and the phantom power of its first inputs. */
class Arrivals : public testing::Test
{
protected:
    void plug (std::uint64_t id)
    {
        engine.driver.AddUnit (id, 5, 4).info.firmwareVersion = 0x09000000;
        look();
    }
    void pull (std::uint64_t id)
    {
        engine.driver.RemoveUnit (id);
        look();
    }
    void look()
    {
        if (DMixer::GetRoot() != nullptr)
            engine.Root().CheckForDeviceListChange();
    }

    CMxMixer& mixerOf (std::uint64_t id)
    {
        for (auto* mixer : engine.Root().MixersInStorageOrder())
            if (HardwareIds::withoutOfflineBit (mixer->GetStoredDeviceHwID()) == id)
                return *mixer;
        throw std::runtime_error ("no mixer for " + std::to_string (id));
    }
    CMxBase& input (std::uint64_t id, unsigned index = 0) { return *mixerOf (id).FindChild (kInput, index); }

    void make (std::uint64_t id, float gain)
    {
        input (id).SetFloat (kPropGain, gain);
        input (id).SetBool (kProp48VEnable, true);
        input (id).SetString (kPropName, nameFor (id));
    }
    static juce::String nameFor (std::uint64_t id) { return "MIC OF " + juce::String (id); }

    void expectMade (std::uint64_t id, float gain)
    {
        EXPECT_FLOAT_EQ (input (id).GetFloat (kPropGain), gain) << id;
        EXPECT_TRUE (input (id).GetBool (kProp48VEnable)) << id;
        EXPECT_EQ (input (id).GetString (kPropName), nameFor (id));
        for (int waited = 0; waited < 2000 && lastPhantomPower (id) != 1; waited += 100)
        {
            // The preamps switch. Their panels show nothing here, which after some ticks would count as somebody's hand.
            juce::Thread::sleep (100);
            engine.RunFor (20);
        }
        EXPECT_EQ (lastPhantomPower (id), 1) << id;
    }

    /** What the unit was told last of its first input, -1 for nothing. */
    int lastPhantomPower (std::uint64_t id) const
    {
        int last = -1;
        for (const auto& call : engine.driver.CallsTo ("SetMixerInputParam"))
            if (call.arguments[0] == id && call.arguments[1] == 0 && call.arguments[2] == kZTK2Input48V)
                last = static_cast<int> (call.arguments[3]);
        return last;
    }
    bool hadPhantomPower (std::uint64_t id) const
    {
        for (const auto& call : engine.driver.CallsTo ("SetMixerInputParam"))
            if (call.arguments[0] == id && call.arguments[2] == kZTK2Input48V && call.arguments[3] != 0)
                return true;
        return false;
    }
    int count() { return engine.Root().NumChildrenOfType (kMixer); }

    void restart()
    {
        engine.Stop();
        engine.Start();
        look();
    }

    RunningEngine engine;
};
} // namespace

TEST_F (Arrivals, AStandInPlaysTheMixWithoutPhantomPowerAndTheAbsentUnitKeepsItsOwn)
{
    plug (a);
    engine.StartWithUnits();
    make (a, 45);

    pull (a);
    plug (c);
    EXPECT_EQ (count(), 1) << "the mix goes along";
    EXPECT_FLOAT_EQ (input (c).GetFloat (kPropGain), 45);
    EXPECT_EQ (input (c).GetString (kPropName), nameFor (a));
    EXPECT_FALSE (input (c).GetBool (kProp48VEnable));
    EXPECT_FALSE (hadPhantomPower (c)) << "not for a moment";

    input (c).SetFloat (kPropGain, 20);
    plug (a);
    ASSERT_EQ (count(), 2);
    expectMade (a, 45);
    EXPECT_FLOAT_EQ (input (c).GetFloat (kPropGain), 20);
}

TEST_F (Arrivals, AStandInIsForTheUnitThatWentLast)
{
    for (const auto id : { a, b, c })
        plug (id);
    engine.StartWithUnits();
    for (const auto id : { a, b, c })
        make (id, 20 + static_cast<float> (id - a));

    pull (a); // sold long ago
    pull (b);
    plug (d);
    EXPECT_EQ (input (d).GetString (kPropName), nameFor (b));
    plug (b);
    plug (a);
    for (const auto id : { a, b, c })
        expectMade (id, 20 + static_cast<float> (id - a));
}

TEST_F (Arrivals, ASingleMixFollowsFromStudioToStudioAndBack)
{
    plug (a);
    engine.StartWithUnits();
    make (a, 45);
    float gain = 45;
    for (const auto& [from, to] : std::vector<std::pair<std::uint64_t, std::uint64_t>>{
             { a, b }, { b, a }, { a, c }, { c, b }, { b, a } })
    {
        pull (from);
        restart();
        plug (to);
        ASSERT_EQ (count(), 1) << to;
        EXPECT_FLOAT_EQ (input (to).GetFloat (kPropGain), gain) << "with all that was changed meanwhile";
        EXPECT_EQ (input (to).GetBool (kProp48VEnable), to == a) << to;
        input (to).SetFloat (kPropGain, ++gain);
    }
}

TEST_F (Arrivals, AllHaveTheirOwnInWhateverOrderTheyCome)
{
    const std::vector<std::uint64_t> units{ a, b, c };
    for (const auto id : units)
        plug (id);
    engine.StartWithUnits();
    for (const auto id : units)
        make (id, 20 + static_cast<float> (id - a));

    auto order = units;
    do
    {
        for (const auto id : units)
            pull (id);
        if (order[0] == b)
            restart();
        engine.driver.ForgetCalls();
        for (const auto id : order)
            plug (id);
        ASSERT_EQ (count(), 3);
        for (const auto id : units)
            expectMade (id, 20 + static_cast<float> (id - a));
    } while (std::next_permutation (order.begin(), order.end()));
}

TEST_F (Arrivals, AStrangerWhoComesFirstTakesNobodysMix)
{
    plug (a);
    plug (b);
    engine.StartWithUnits();
    make (a, 31);
    make (b, 32);
    pull (a);
    pull (b);
    engine.driver.ForgetCalls();
    plug (c);
    restart();
    plug (a);
    plug (b);
    expectMade (a, 31);
    expectMade (b, 32);
    EXPECT_FALSE (hadPhantomPower (c));
    EXPECT_EQ (count(), 3);
}

TEST_F (Arrivals, WhatWasPreparedGoesToTheFirstUnitThatHasNone)
{
    plug (a);
    engine.StartWithUnits();
    make (a, 45);
    DMixer::AddMixer (kMixerTypeCorvane);
    DMixer::AddMixer (kMixerTypeCorvane);
    ASSERT_EQ (count(), 3);
    const auto prepared = [this] (unsigned place) -> CMxMixer&
    { return *engine.Root().BaseFindMixer (place); };
    const auto level = [&] (unsigned place) -> CMxBase&
    { return *prepared (place).FindChild (kOutput, outputWithLevel); };

    level (1).SetBool (kPropPad, true);
    prepared (1).FindChild (kInput, 1)->SetString (kPropName, "PREPARED");
    EXPECT_FALSE (level (2).GetBool (kPropPad)) << "the other one is new";

    pull (a);
    restart();
    ASSERT_EQ (count(), 3);
    EXPECT_TRUE (level (1).GetBool (kPropPad));
    EXPECT_FALSE (level (2).GetBool (kPropPad));

    plug (b);
    EXPECT_EQ (count(), 3);
    EXPECT_EQ (&mixerOf (b), &prepared (1));
    EXPECT_TRUE (level (1).GetBool (kPropPad));
    EXPECT_EQ (input (b, 1).GetString (kPropName), "PREPARED");

    DMixer::DeleteMixer (&prepared (2));
    DMixer::AddMixer (kMixerTypeCorvane);
    EXPECT_FALSE (level (2).GetBool (kPropPad)) << "nothing of one that was removed";
    plug (a);
    expectMade (a, 45);
}

TEST_F (Arrivals, TheComputersChannelsStayWithTheirUnits)
{
    plug (a);
    plug (b);
    engine.StartWithUnits();
    engine.Root().SetBool (kPropIOMapUsingDefault, false);
    const auto routes = [this]
    {
        juce::String text; // a letter for each unit, and how many routes lead to it one after the other
        for (const auto type : { kInputRoute, kOutputRoute })
        {
            std::uint64_t last = 0;
            int length = 0;
            const auto end = [&]
            {
                text << (length > 0 ? juce::String::charToString ((juce::juce_wchar) ('A' + last - a))
                                          + juce::String (length) + " "
                                    : juce::String());
            };
            for (auto* route : engine.Root().ChildrenOfType (type))
            {
                const auto id = route->GetInt64 (kPropDeviceHwID);
                if (id != last)
                {
                    end();
                    length = 0;
                }
                last = id;
                ++length;
            }
            end();
        }
        return text;
    };
    const auto before = routes();
    ASSERT_TRUE (before.contains ("B")) << before;

    for (const auto id : { a, b })
    {
        pull (id);
        restart();
        plug (id);
        EXPECT_EQ (routes(), before) << id;
    }

    pull (a);
    plug (c);
    EXPECT_EQ (routes(), before.replace ("A", "C"));
    engine.Root().FindChild (kInputRoute, 0)->SetString (kPropName, "VOX");
    plug (a);
    EXPECT_EQ (routes(), before);
    EXPECT_EQ (engine.Root().FindChild (kInputRoute, 0)->GetString (kPropName), "VOX");

    // The monitors are another unit's now, and so is what the computer records and plays there.
    DMixer::GetGlobalSettings()->SetIOMapPresetFile ("Stage");
    mixerOf (b).SetInt (kPropMultiUnitOrder, 0);
    const auto ledByB = routes();
    EXPECT_NE (ledByB, before);
    EXPECT_EQ (DMixer::GetGlobalSettings()->GetIOMapPresetFile(), "Stage") << "nobody has moved a route";
    restart();
    EXPECT_EQ (routes(), ledByB);
}

TEST_F (Arrivals, ASoloOfAnAbsentUnitSilencesNobody)
{
    plug (a);
    plug (b);
    engine.StartWithUnits();
    const auto isHeard = [this]
    {
        std::uint64_t last = 0;
        for (const auto& call : engine.driver.CallsTo ("SetMixerBusParams"))
            if (const auto& p = call.arguments; p[0] == b && p[1] == 0)
                for (size_t i = 3; i + 2 < p.size(); i += 3)
                    if (p[i] == 0 && p[i + 1] == 0)
                        last = p[i + 2];
        return (last >> 31 & 1) == 0; // the level of a silenced channel is negative
    };

    input (a).SetBool (kPropSolo, true);
    EXPECT_FALSE (isHeard());
    pull (a);
    EXPECT_TRUE (runUntil (isHeard));
    input (b, 1).SetBool (kPropSolo, true);
    EXPECT_FALSE (isHeard()) << "the first one that is heard";
    input (b, 1).SetBool (kPropSolo, false);
    EXPECT_TRUE (runUntil (isHeard));
    plug (a);
    EXPECT_FALSE (isHeard());
}

TEST (Placeholder, GoesWhenTheFirstUnitComesUnlessSomebodyHasChangedIt)
{
    for (const bool changed : { false, true })
    {
        RunningEngine engine;
        engine.Start();
        ASSERT_FALSE (engine.Mixer().GetBool (kPropDirty));
        if (changed)
            engine.Mixer().FindChild (kInput, 0)->SetFloat (kPropFaderLevel, -7);
        EXPECT_EQ (engine.Mixer().GetBool (kPropDirty), changed ? 1 : 0);

        engine.driver.AddUnit (a, 5, 4).info.firmwareVersion = 0x09000000;
        engine.Root().CheckForDeviceListChange();
        ASSERT_EQ (engine.Root().NumChildrenOfType (kMixer), changed ? 2 : 1);
        EXPECT_FALSE (engine.Root().MixerAt (0)->HasBeenChanged());
    }
}

TEST_F (Arrivals, AStandInOfAnotherModelLeavesTheAbsentUnitWhatItHas)
{
    engine.driver.AddUnit (a, kZTK2CorvaneBlack, 4).info.firmwareVersion = 0x09000000;
    engine.StartWithUnits();
    const int model = mixerOf (a).GetMixerTypeId();
    ASSERT_NE (model, kMixerTypeCorvane);
    make (a, 45);

    pull (a);
    plug (b);
    ASSERT_EQ (count(), 1);
    EXPECT_EQ (mixerOf (b).GetMixerTypeId(), kMixerTypeCorvane);
    EXPECT_FLOAT_EQ (input (b).GetFloat (kPropGain), 45);
    EXPECT_EQ (input (b).GetString (kPropName), nameFor (a));
    EXPECT_FALSE (hadPhantomPower (b));

    engine.driver.AddUnit (a, kZTK2CorvaneBlack, 4).info.firmwareVersion = 0x09000000;
    look();
    ASSERT_EQ (count(), 2);
    EXPECT_EQ (mixerOf (a).GetMixerTypeId(), model);
    expectMade (a, 45);
}

TEST_F (Arrivals, ASessionsMixOfAnAbsentUnitOutlivesALoadBesideItsStandIn)
{
    plug (a);
    plug (b);
    engine.StartWithUnits();
    make (a, 31);
    make (b, 32);
    const auto session = DMixer::SaveToXml();
    make (b, 45); // what is put aside before the load has to go

    pull (b);
    plug (c);
    input (c).SetBool (kProp48VEnable, true); // somebody has seen what hangs there
    const auto* mixer = &mixerOf (c);
    engine.driver.ForgetCalls();
    for (int times = 0; times < 2; ++times)
    {
        input (c).SetFloat (kPropGain, 20);
        ASSERT_EQ (DMixer::BuildMixerTreeFromXMLElement (*session), 0);
        EXPECT_FLOAT_EQ (input (c).GetFloat (kPropGain), 32);
    }
    EXPECT_EQ (&mixerOf (c), mixer) << "nobody falls silent";
    EXPECT_TRUE (input (c).GetBool (kProp48VEnable));
    EXPECT_NE (lastPhantomPower (c), 0) << "not for a moment";

    const auto later = DMixer::SaveToXml();
    plug (b);
    expectMade (b, 32);
    pull (b);
    pull (c);
    ASSERT_EQ (DMixer::BuildMixerTreeFromXMLElement (*later), 0);
    plug (b);
    EXPECT_FLOAT_EQ (input (b).GetFloat (kPropGain), 32);
    expectMade (a, 31);
}

TEST_F (Arrivals, WhoIsThereGetsItsOwnMixOutOfASessionWhereAnotherStoodIn)
{
    plug (a);
    plug (b);
    engine.StartWithUnits();
    make (a, 31);
    make (b, 32);
    pull (b);
    plug (c);
    input (c).SetFloat (kPropGain, 20);
    const auto session = DMixer::SaveToXml(); // a, and c with b's

    plug (b);
    input (b).SetFloat (kPropGain, 40);
    input (b, 1).SetString (kPropName, "DRUMS");
    pull (a); // so that as many are there as the session has mixes
    for (const bool cIsThere : { true, false })
    {
        if (! cIsThere)
            pull (c);
        ASSERT_EQ (DMixer::BuildMixerTreeFromXMLElement (*session), 0);
        look();
        EXPECT_FLOAT_EQ (input (b).GetFloat (kPropGain), cIsThere ? 32 : 20) << "its own, or its old mixer's";
        EXPECT_EQ (input (b).GetString (kPropName), nameFor (b));
        EXPECT_NE (input (b, 1).GetString (kPropName), "DRUMS");
    }
    plug (c);
    EXPECT_FLOAT_EQ (input (c).GetFloat (kPropGain), 20);
    plug (a);
    expectMade (a, 31);
}

TEST_F (Arrivals, NamesAndPadsOfMicrophonesComeHomeWithTheMix)
{
    plug (a);
    engine.StartWithUnits();
    input (a, 1).SetString (kPropName, "VOX");
    pull (a);
    plug (b);
    input (b, 1).SetString (kPropName, "LEAD VOX");
    input (b, 1).SetBool (kPropPad, true);
    pull (b);
    plug (a);
    EXPECT_EQ (input (a, 1).GetString (kPropName), "LEAD VOX");
    EXPECT_TRUE (input (a, 1).GetBool (kPropPad));
}

TEST_F (Arrivals, MadeUpSessionsAreReadAsFarAsTheyMakeSense)
{
    plug (a);
    engine.StartWithUnits();
    auto session = DMixer::SaveToXml();
    auto* absent = session->createNewChildElement ("absent_units");
    for (int i = 0; i < 100000; ++i)
    {
        auto* unit = new juce::XmlElement ("absent_unit");
        absent->prependChildElement (unit);
        unit->setAttribute ("hwID", i % 3 == 0 ? "77" : juce::String (0x2000000 + i / 2));
        unit->setAttribute ("mixer", i * 1000);
        if (i % 5 != 0)
            unit->createNewChildElement ("mixer_object");
    }
    ASSERT_EQ (DMixer::BuildMixerTreeFromXMLElement (*session), 0);
    EXPECT_LE (DMixer::SaveToXml()->getChildByName ("absent_units")->getNumChildElements(), 16);
    plug (0x2000000 + 1);
    EXPECT_EQ (count(), 2) << "a unit with an empty mix gets one, too";
}

TEST_F (Arrivals, AMicrophoneHasOnlyThePhantomPowerThatSomebodyGaveToThisVeryOne)
{
    plug (a);
    plug (b);
    engine.StartWithUnits();
    make (b, 32);
    const auto ofBoth = DMixer::SaveToXml();
    pull (b);
    plug (c);
    input (c).SetBool (kProp48VEnable, true);
    const auto besideStandIn = DMixer::SaveToXml();
    plug (b);
    ASSERT_TRUE (input (b).GetBool (kProp48VEnable));
    input (b).SetBool (kProp48VEnable, false); // a ribbon microphone takes its place

    for (const auto* session : { ofBoth.get(), besideStandIn.get() })
    {
        pull (b);
        if (session == ofBoth.get())
            pull (c);
        ASSERT_EQ (DMixer::BuildMixerTreeFromXMLElement (*session), 0);
        engine.driver.ForgetCalls();
        plug (b);
        engine.RunFor (200);
        EXPECT_FLOAT_EQ (input (b).GetFloat (kPropGain), 32);
        EXPECT_FALSE (input (b).GetBool (kProp48VEnable));
        EXPECT_FALSE (hadPhantomPower (b));
        restart(); // which asks nobody what its state says
        EXPECT_FALSE (hadPhantomPower (b));
    }

    // Whatever else moves a strip to another microphone.
    input (b).SetBool (kProp48VEnable, true);
    input (b).SetInt (kPropFWSynchIn, 3);
    input (b).UpdateHardwareState (kProp48VEnable);
    EXPECT_FALSE (input (b).GetBool (kProp48VEnable));
    for (const auto& call : engine.driver.CallsTo ("SetMixerInputParam"))
        EXPECT_FALSE (call.arguments[1] == 3 && call.arguments[2] == kZTK2Input48V && call.arguments[3] != 0);
}

TEST_F (Arrivals, WhoHasPhantomPowerKeepsItWithASongThatDoesNotKnowTheUnit)
{
    plug (a);
    engine.StartWithUnits();
    make (a, 31);
    const auto song = DMixer::SaveToXml();
    plug (b);
    make (b, 32);
    engine.RunFor (200);
    engine.driver.ForgetCalls();
    for (int times = 0; times < 2; ++times)
    {
        ASSERT_EQ (DMixer::BuildMixerTreeFromXMLElement (*song), 0);
        look();
        ASSERT_EQ (count(), 2);
        EXPECT_NE (input (b).GetFloat (kPropGain), 32);
        EXPECT_TRUE (input (b).GetBool (kProp48VEnable));
        engine.RunFor (200);
    }
    EXPECT_EQ (lastPhantomPower (b), 1);
    for (const auto& call : engine.driver.CallsTo ("SetMixerInputParam"))
        EXPECT_FALSE (call.arguments[1] == 0 && call.arguments[2] == kZTK2Input48V && call.arguments[3] == 0)
            << "not for a moment";
}

/** Another microphone may hang there when the mixer is back. */
TEST_F (Arrivals, PhantomPowerThatWasSwitchedOffIsOffAfterACrash)
{
    plug (a);
    engine.StartWithUnits();
    const auto isSaved = [this] (bool on, int seconds) // without the panel, which shows nothing here
    {
        const juce::String entry ("\"kProp48VEnable\" type=\"kPTBoolean\">1");
        return eventually (
            [&]
            {
                engine.sessions->KeepChangedState();
                return engine.sessions->GetLastUsedSessionFile (false).loadFileAsString().contains (entry)
                       == on;
            },
            std::chrono::milliseconds (1000 * seconds));
    };
    input (a).SetBool (kProp48VEnable, true);
    ASSERT_TRUE (isSaved (true, 10));
    input (a).SetBool (kProp48VEnable, false);
    EXPECT_TRUE (isSaved (false, 1)) << "other changes have two seconds";
}

TEST_F (Arrivals, AMixThatIsNotTakenUpAgainIsAmongTheModifiedSessions)
{
    plug (a);
    plug (b);
    engine.StartWithUnits();
    input (a).SetFloat (kPropFaderLevel, -11);
    input (b).SetFloat (kPropFaderLevel, -22);
    const auto copies = [this]
    {
        std::vector<juce::File> files;
        engine.sessions->GetModifiedSessions (files);
        return files;
    };
    const auto returns = [this] (std::uint64_t guest)
    {
        pull (guest);
        plug (b);
    };

    for (const int model : { kZTK2Corvane, kZTK2CorvaneBlack })
        for (int times = 0; times < 3; ++times) // loose cables, and a guest who only brings his microphones
        {
            pull (b);
            plug (b);
            pull (b);
            engine.driver.AddUnit (c, model, 4).info.firmwareVersion = 0x09000000;
            look();
            ASSERT_EQ (count(), 2);
            input (c).SetString (kPropName, "GUEST " + juce::String (times));
            input (c).SetBool (kPropPad, true);
            input (c).SetBool (kProp48VEnable, true);
            returns (c);
            EXPECT_TRUE (copies().empty());
        }

    pull (b);
    plug (c);
    input (c).SetFloat (kPropFaderLevel, -35);
    returns (c);
    EXPECT_EQ (input (b).GetFloat (kPropFaderLevel), -35) << "it goes on";
    ASSERT_EQ (copies().size(), 1u);
    EXPECT_EQ (engine.sessions->Open (copies().front(), false), 0);
    EXPECT_EQ (input (b).GetFloat (kPropFaderLevel), -22);
    EXPECT_EQ (input (a).GetFloat (kPropFaderLevel), -11);
    EXPECT_EQ (count(), 2);
    EXPECT_TRUE (engine.Root().GetBool (kPropDirty)) << "else it would be gone after the next session";

    // The guest saves his evening, and leaves when another session is open.
    const juce::File folder (ZTFolders::documents());
    const auto evening = folder.getChildFile ("Evening.ztkmix"), other = folder.getChildFile ("Other.ztkmix");
    ASSERT_TRUE (engine.sessions->Save (other));
    pull (b);
    plug (c);
    input (c).SetFloat (kPropFaderLevel, -36);
    ASSERT_TRUE (engine.sessions->Save (evening));
    EXPECT_EQ (engine.sessions->Open (other, false), 0);
    returns (c);
    const auto before = copies().size();
    for (int times = 0; times < 2; ++times)
    {
        EXPECT_EQ (engine.sessions->Open (evening, false), 0);
        EXPECT_EQ (input (b).GetFloat (kPropFaderLevel), -36);
        runFor (200);
        ASSERT_EQ (copies().size(), before + 1) << times;
    }
    EXPECT_EQ (copies().front().getFileNameWithoutExtension(), "Evening");
    EXPECT_EQ (engine.sessions->Open (copies().front(), false), 0);
    EXPECT_EQ (input (b).GetFloat (kPropFaderLevel), -22);
}

TEST_F (Arrivals, AMixerStaysWithItsUnitWhateverStateItTakes)
{
    plug (a);
    plug (b);
    engine.StartWithUnits();
    auto& mixer = mixerOf (a);
    const StPellaneXMLMode fragment;
    auto state = mixer.ToXml();
    for (const auto property : { kPropDeviceIndex, kPropDeviceHwID })
        CMxBase::AddPropertyXmlElement (state.get(), property,
                                        property == kPropDeviceIndex ? "1" : juce::String (b));
    mixer.FromXml (*state, false, 0);
    EXPECT_EQ (&mixerOf (a), &mixer);
    EXPECT_NE (&mixerOf (b), &mixer);
}

/** Their loudspeakers are other ones. */
TEST_F (Arrivals, AUnitInAnotherOnesMixerPlaysAsLoudAsItDidLast)
{
    plug (a);
    engine.StartWithUnits();
    const auto level = [this]() -> CMxBase&
    {
        for (auto* output : engine.Mixer().ChildrenOfType (kOutput))
            if (output->GetInt (kPropIOType) == DMixer::kIOMonitor)
                return *output;
        throw std::runtime_error ("no monitors");
    };
    level().SetFloat (kPropCRMonitorLevel, -12);
    auto present = a;
    for (const auto& [unit, comesWith, isTurnedTo] : std::vector<std::tuple<std::uint64_t, float, float>>{
             { c, -30, -3 }, { a, -12, -45 }, { d, -45, -20 }, { c, -3, -3 }, { a, -45, -45 } })
    {
        pull (present);
        restart();
        plug (unit);
        EXPECT_EQ (level().GetFloat (kPropCRMonitorLevel), comesWith) << unit;
        level().SetFloat (kPropCRMonitorLevel, isTurnedTo);
        present = unit;
    }
    plug (c);
    EXPECT_EQ (level().GetFloat (kPropCRMonitorLevel), -45) << "nobody who plays gets louder";
}
