// What the console makes gestures of, and what the mixer takes back: two tables, which have to say the same.

#include "../root/LocalServer.h"
#include "../root/RunningEngine.h"
#include "client/MxClnt_ValueTable.h"
#include "client/TestMixer.h"
#include "engine/model/PropertyVar.h"
#include "engine/root/SessionTree.h"

namespace
{
using namespace DMixer;

/** They replace what this test goes through, or are the history itself. */
const std::set<Property> notForSetting{ kPropSessionFile,
                                        kPropModifiedSessions,
                                        kPropSnapshot,
                                        kPropUndoRedo,
                                        kPropUndoRecording,
                                        kPropMixerState,
                                        kPropDriverRouteTotInputRoutes,
                                        kPropDriverRouteTotOutputRoutes };

/** Values that differ from the present one, as clients would choose them. */
std::vector<PropValue> getOthers (CMxBase& object, Property property)
{
    juce::var info;
    PropValue slot (info);
    object.GetInfo (property, slot);

    std::vector<PropValue> others;
    if (const auto* choices = info["values"].getArray())
        for (const auto& choice : *choices)
            if (PropValue value;
                choice.getProperty ("enabled", true)
                && setPropertyValueFromVar (property, choice.getProperty ("value", choice), value))
                others.push_back (value);

    switch (g_PropertyDescriptions[(size_t) property].type)
    {
        case kPTBoolean:
            return { PropValue::FromBool (! object.GetBool (property)) };
        case kPTFloat:
            return { PropValue::FromFloat (0.25f), PropValue::FromFloat (-6), PropValue::FromFloat (100) };
        case kPTString:
            others.push_back (PropValue::FromString ("Another"));
            return others;
        case kPTInt:
            for (const int number : { 0, 1, 2 })
                others.push_back (PropValue::FromInt (number));
            return others;
        default:
            return others;
    }
}

class UndoableValues : public testing::Test
{
protected:
    UndoableValues()
    {
        engine.driver.AddUnit (0x1000001, 5, 4).info.firmwareVersion = 9u << 24;
        engine.StartWithUnits();
        server = std::make_unique<LocalServer>();
        console.connectTo (server->getBoundPort());
        EXPECT_TRUE (waitUntil ([this] { return console.numLoads > 0; }, 20000));
    }

    juce::var read (CMxBase& object, Property property)
    {
        PropValue value;
        juce::var result;
        if (object.Get (property, value) == kStatusOk)
            getPropertyValueVar (property, value, result);
        return result;
    }

    /** Changes the value within a recording; false when nothing could change it. */
    bool change (CMxBase& object, Property property)
    {
        const auto before = read (object, property);
        for (const auto& value : getOthers (object, property))
        {
            const ZTSrv_Client::StRequest request (client);
            engine.Root().SetBool (kPropUndoRecording, true);
            object.Set (property, value);
            engine.Root().SetBool (kPropUndoRecording, false);
            if (read (object, property) != before)
                return true;
        }
        return false;
    }

    int steps() { return engine.Root().GetInt (kPropUndoRedo); }

    RunningEngine engine;
    std::unique_ptr<LocalServer> server;
    TestMixer console;
    ZTSrv_Client::Ptr client = std::make_shared<ZTSrv_Client>();
};
} // namespace

TEST_F (UndoableValues, AreThoseThatTheConsoleMakesGesturesOf)
{
    struct Place
    {
        juce::String path;
        CMxBase* object;
    };

    // all places of each value, on each kind of object
    std::map<std::tuple<int, ObjectType, Property>, std::vector<Place>> places;
    for (const auto& [path, value] : console.mixer.getValueList().getPaths())
    {
        ZTSrv_Property property = -1;
        auto* object = CMxNtwk_Maps::toMixerObject (server->getMaps()->getObjectAndProperty (
            path.upToLastOccurrenceOf ("/value", false, false), property));
        if (object != nullptr && path.endsWith ("/value") && notForSetting.count ((Property) property) == 0
            && MxClnt_ValueInfo::get (value->getID()).call != nullptr)
            places[{ value->getID(), object->GetType(), (Property) property }].push_back ({ path, object });
    }

    std::set<int> gestures;
    for (const auto& [key, all] : places)
    {
        const auto [id, type, property] = key;
        for (const auto& [path, object] : all)
        {
            const auto before = read (*object, property);
            const int start = steps();
            if (! change (*object, property))
                continue; // another place may have what this one lacks

            // the volume in the control room is no part of the mix
            const bool isGesture = MxClnt_ValueInfo::get (id).isGesture && property != kPropCRMonitorLevel
                                   && property != kPropCRMonitorLevelTapered;
            EXPECT_EQ (steps(), start + (isGesture ? 1 : 0)) << path << ", value " << id;
            if (isGesture)
            {
                gestures.insert (id);
                engine.Root().SetInt (kPropUndoRedo, steps() - 1);
                EXPECT_EQ (read (*object, property), before) << path << ", value " << id;
            }
            break;
        }
    }

    EXPECT_EQ (gestures.count (kValueSRConvert) + gestures.count (kValueFlexRoute)
                   + gestures.count (kValueIsolation),
               3u);
    EXPECT_GT (gestures.size(), 30u) << "the others need plug-ins, or other units";
}

TEST_F (UndoableValues, CtrlZTakesBackWhatHasEndedAMomentAgo)
{
    auto& input = *engine.Root().MixersInStorageOrder().front()->FindChild (kInput, 0u);
    const auto level = read (input, kPropFaderLevel);
    const auto isUndoneTo = [this] (int state)
    {
        juce::var info;
        PropValue slot (info);
        engine.Root().GetInfo (kPropUndoRedo, slot);
        return steps() == state && info["values"][2]["enabled"];
    };
    const int start = steps();
    console.mixer.SetGain (kAreaInput, 0, 0.25f);
    console.mixer.SetMute (kAreaInput, 0, true);

    console.mixer.Undo();
    console.mixer.Undo();
    EXPECT_TRUE (waitUntil ([&] { return isUndoneTo (start); }));
    EXPECT_EQ (read (input, kPropFaderLevel), level);
    EXPECT_FALSE (input.GetBool (kPropMute));

    console.mixer.Redo();
    EXPECT_TRUE (waitUntil ([&] { return isUndoneTo (start + 1); }));
    EXPECT_NE (read (input, kPropFaderLevel), level);
    EXPECT_FALSE (input.GetBool (kPropMute));
}

/** What the mixer offers depends on who asks: nobody else has anything to undo here. */
TEST_F (UndoableValues, CtrlZTakesBackWhatTheHandIsStillAt)
{
    auto& input = *engine.Root().MixersInStorageOrder().front()->FindChild (kInput, 0u);
    const auto level = read (input, kPropFaderLevel);
    console.mixer.SetUndoRecording (true);
    console.mixer.SetGain (kAreaInput, 0, 0.25f);
    EXPECT_TRUE (waitUntil ([&] { return console.mixer.undoAvailable.Get(); }));
    EXPECT_NE (read (input, kPropFaderLevel), level);

    bool knowsWhere = false;
    console.mixer.onHistoryMoved = [&]
    { knowsWhere = console.mixer.GetGain (kAreaInput, 0) == input.GetFloat (kPropFaderLevelTapered); };
    console.mixer.Undo();
    EXPECT_TRUE (waitUntil ([&] { return ! console.mixer.IsGoingThroughHistory(); }));
    EXPECT_TRUE (knowsWhere);
    EXPECT_EQ (read (input, kPropFaderLevel), level);

    console.mixer.SetGain (kAreaInput, 0, 0.5f);
    console.mixer.SetUndoRecording (false);
    EXPECT_TRUE (waitUntil ([&] { return ! console.mixer.redoAvailable.Get(); }));
}

/** All that its control remembers belongs to the session before. */
TEST_F (UndoableValues, AHandGoesOnFromWhereAnotherSessionHasPutItsControl)
{
    auto& input = *engine.Root().MixersInStorageOrder().front()->FindChild (kInput, 0u);
    const auto session = SaveToXml();
    console.mixer.SetUndoRecording (true);
    console.mixer.SetGain (kAreaInput, 0, 0.25f);
    EXPECT_TRUE (waitUntil ([&] { return console.mixer.undoAvailable.Get(); }));

    std::optional<float> place;
    console.mixer.onHistoryMoved = [&] { place = console.mixer.GetGain (kAreaInput, 0); };
    ASSERT_EQ (BuildMixerTreeFromXMLElement (*session), kStatusOk);
    EXPECT_TRUE (waitUntil ([&] { return place.has_value(); }));
    EXPECT_EQ (place, input.GetFloat (kPropFaderLevelTapered));
    EXPECT_FALSE (console.mixer.undoAvailable.Get());
}
