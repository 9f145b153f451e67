// Sessions and values come from files and from any program on the network: whatever they hold, the mixer goes on.

#include "RunningEngine.h"

#include "engine/root/SessionTree.h"
#include "support/SessionDamage.h"

#include <gtest/gtest.h>

using namespace DMixer;

namespace
{

/** Visits the object and two children of each type at every level, those that are still there when their turn
    comes. */
void Visit (CMxBase& object, const std::function<void (CMxBase&)>& action)
{
    std::vector<juce::WeakReference<CMxBase>> children;
    for (int type = kRoot; type < kObjectTypeCount; ++type)
        for (unsigned i = 0; i < 2; ++i)
            children.emplace_back (object.FindChild (static_cast<ObjectType> (type), i));

    action (object);
    for (const auto& child : children)
        if (child != nullptr)
            Visit (*child, action);
}

/** The ends of each value type. Pointers and lists can't be set from outside. */
std::vector<PropValue> ExtremeValues (PropertyType type)
{
    switch (type)
    {
        case kPTFloat:
            return { PropValue::FromFloat (-1e30f), PropValue::FromFloat (1e30f),
                     PropValue::FromFloat (std::nanf ("")) };
        case kPTString:
            return { PropValue::FromString ({}),
                     PropValue::FromString (juce::String::repeatedString ("%s/../", 400)) };
        case kPTInt64:
            return { PropValue::FromInt64 (0), PropValue::FromInt64 (~0ull), PropValue::FromInt64 (40000) };
        case kPTPointer:
        case kPTList:
        case kPTDictionary:
            return {};
        default:
            return { PropValue::FromInt (std::numeric_limits<int>::min()),
                     PropValue::FromInt (std::numeric_limits<int>::max()), PropValue::FromInt (0),
                     PropValue::FromInt (1) };
    }
}

} // namespace

TEST (AnyValue, IsSurvivedByEveryObject)
{
    RunningEngine engine;
    engine.Start();
    for (const auto& [property, pathName, type, minimum, maximum, standard, flags] : g_PropertyDescriptions)
        for (const auto& value : ExtremeValues (type))
            Visit (engine.Root(), [&, p = property] (CMxBase& object) { object.Set (p, value); });

    engine.RunFor (1100);
    EXPECT_GT (engine.Root().NumChildrenOfType (kMixer), 0);
}

TEST (AnyValue, OfABooleanReachesBothChannelsOfAPair)
{
    RunningEngine engine;
    engine.Start();
    for (auto* input : engine.Mixer().ChildrenOfType (kInput))
    {
        const auto isOffered = input->SetBool (kPropSRCActive, 3) == kStatusOk;
        EXPECT_EQ (input->GetBool (kPropSRCActive), isOffered ? 1 : 0);
    }
}

TEST (AnySession, LeavesARunningMixer)
{
    RunningEngine engine;
    engine.Start();
    const auto sound = SaveToXml();
    SessionDamage damage;
    for (int round = 0; round < 60; ++round)
    {
        auto session = *sound;
        damage.Apply (session);
        BuildMixerTreeFromXMLElement (session);
        EXPECT_EQ (engine.Root().GetInt (kPropMixerState), 1);
    }
    EXPECT_EQ (BuildMixerTreeFromXMLElement (*sound), kStatusOk);
    EXPECT_EQ (engine.Root().NumChildrenOfType (kMixer), 1);
}
