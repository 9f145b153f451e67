/*
 * Checks how objects are saved to XML and loaded back, and how old sessions are brought up to
 * date. Most tests load into the small tree of ObjectXml and then look at what its nodes kept.
 * Loading fills the nodes that are already there, so the fixture's references stay good from one
 * load to the next. The upgrade tests at the end need no nodes and work on the parsed XML alone.
 */
#include "TestNode.h"

#include "engine/model/SessionUpgrade.h"
#include "engine/model/StPellaneXMLMode.h"

#include <gtest/gtest.h>

using namespace DMixer;

namespace
{

// parseXML returns null for text that isn't well formed, and the callers dereference the result
// unchecked.
std::unique_ptr<juce::XmlElement> Parse (const juce::String& text) { return juce::parseXML (text); }

juce::String PropertyXml (const char* id, const char* type, const char* text)
{
    // The text goes in without escaping, so it must not contain markup characters.
    return juce::String ("<property id=\"") + id + "\" type=\"" + type + "\">" + text + "</property>";
}

struct ObjectXml : testing::Test
{
    ObjectXml()
    {
        SetupPropertyMaps();
        // Indexing the map creates an empty entry, and that is what makes TestNode keep the
        // property. The names used in these tests have no entry and go through CMxBase.
        input.values[kPropGain];
        input.values[kPropDeviceHwID];
    }

    // Wraps the properties in an input element and loads it straight into the fixture's input.
    // What earlier loads in the same test left there stays unless it is overwritten.
    Status Load (const juce::String& properties)
    {
        return input.FromXml (*Parse ("<mixer_object type=\"kInput\">" + properties + "</mixer_object>"),
                              false, 0);
    }

    // The order of these three members matters, since each node is added to the one declared
    // before it. NewTree sets a new root for each test, and the tree owns all three nodes.
    TestNode& root = TestNode::NewTree();
    TestNode& mixer = TestNode::AddTo (root, kMixer);
    TestNode& input = TestNode::AddTo (mixer, kInput);
};

} // namespace

TEST_F (ObjectXml, SavesTheTreeThatSessionsAreMadeOf)
{
    input.SetString (kPropName, "Vocals");
    const auto element = mixer.ToXml();
    EXPECT_EQ (
        element->toString (juce::XmlElement::TextFormat().singleLine().withoutHeader()),
        "<mixer_object type=\"kMixer\" relative_index=\"0\" version=\"3\">"
        "<property id=\"kPropName\" type=\"kPTString\">node</property>"
        "<mixer_object type=\"kInput\" relative_index=\"0\" version=\"3\">"
        "<property id=\"kPropName\" type=\"kPTString\">Vocals</property></mixer_object></mixer_object>");

    // Changed after saving, so the old name can only come back from the XML.
    input.SetString (kPropName, "Drums");
    EXPECT_EQ (mixer.FromXml (*element, false, 0), kStatusOk);
    EXPECT_EQ (input.GetString (kPropName), "Vocals");
}

TEST_F (ObjectXml, AppliesPropertiesByTheTypeInTheXml)
{
    struct Case
    {
        const char *id, *type, *text;
        float gain;
    };
    // The cases run in order on the same input. The first is limited from 80 to 65, the second
    // stores -3.5, and the others must leave that -3.5 alone: they have another type, an unknown
    // name or no number.
    const Case cases[] = {
        { "kPropGain", "kPTFloat", "80", 65 },     { "kPropGain", "kPTFloat", "-3.5", -3.5f },
        { "kPropGain", "kPTInt", "7", -3.5f },     { "kPropGain", "kPTObjectID", "7", -3.5f },
        { "kPropGain", "kPTString", "7", -3.5f }, // must not be taken for the bytes of a number
        { "kPropVolume", "kPTFloat", "7", -3.5f }, { "kPropGain", "kPTFloat", "nan", -3.5f },
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ (Load (PropertyXml (c.id, c.type, c.text)), kStatusOk);
        EXPECT_EQ (input.GetFloat (kPropGain), c.gain) << c.id << c.type << c.text;
    }
    // This is 2^64 - 1, which doesn't fit a signed 64-bit integer, so the text has to be read as
    // unsigned for all bits to arrive.
    Load (PropertyXml ("kPropDeviceHwID", "kPTInt64", "18446744073709551615"));
    EXPECT_EQ (input.GetInt64 (kPropDeviceHwID), ~0ull);
}

TEST_F (ObjectXml, IsolatedObjectsIgnoreSessionsButNotFragments)
{
    input.SetBool (kPropIsolate, 1);
    const auto name = PropertyXml ("kPropName", "kPTString", "new");
    Load (name);
    EXPECT_EQ (input.GetString (kPropName), "node");

    // From here to the end of the test the same XML counts as a fragment, and the isolated input
    // takes the name.
    const StPellaneXMLMode fragment;
    Load (name);
    EXPECT_EQ (input.GetString (kPropName), "new");
}

TEST_F (ObjectXml, RefusedValueStopsEverythingBehindIt)
{
    TestNode::AddTo (mixer, kInput);
    // Only the first input refuses, and only for the gain, the property here that has an entry in
    // values. Its own name and the second input would have accepted their values, so they stay
    // "node" only because loading stops.
    input.storeStatus = kStatusStopRestoring;
    const auto element =
        Parse ("<mixer_object type=\"kMixer\">"
               "<mixer_object type=\"kInput\" relative_index=\"0\">"
               + PropertyXml ("kPropGain", "kPTFloat", "3") + PropertyXml ("kPropName", "kPTString", "late")
               + "</mixer_object><mixer_object type=\"kInput\" relative_index=\"1\">"
               + PropertyXml ("kPropName", "kPTString", "later") + "</mixer_object></mixer_object>");
    EXPECT_EQ (mixer.FromXml (*element, false, 0), kStatusStopRestoring);
    EXPECT_EQ (input.GetString (kPropName), "node");
    EXPECT_EQ (mixer.FindChild (kInput, 1)->GetString (kPropName), "node");
}

TEST_F (ObjectXml, OnlyBuildsWhatSessionsAreMadeOf)
{
    const auto element =
        Parse ("<mixer_object type=\"kRoot\"><mixer_object type=\"kRoot\"/><mixer_object type=\"kInput\"/>"
               "<mixer_object type=\"kContainer\"/><mixer_object/></mixer_object>");
    // Neither the nested root nor the input may appear below the root, and the element without a
    // type must do no harm. The tree's root must still be the same node afterwards.
    EXPECT_EQ (root.FromXml (*element, true, 0), kStatusOk);
    EXPECT_EQ (root.NumChildrenOfType (kRoot) + root.NumChildrenOfType (kInput), 0);
    EXPECT_EQ (CMxMixerTree::get().GetRoot(), &root);
}

TEST_F (ObjectXml, MixersAreFoundByTheirUnit)
{
    auto& second = TestNode::AddTo (root, kMixer);
    mixer.values[kPropDeviceHwID].SetInt64 (40000);
    // The top bit is set on top of the number 50000. The loads below still find this mixer by
    // plain 50000, so that bit must not count in the comparison.
    second.values[kPropDeviceHwID].SetInt64 (50000 | 1ull << 63);

    // Resets both names, loads a single mixer saved under savedId, and returns both names, which
    // shows which of the two mixers took it.
    const auto load = [&] (const char* savedId, std::uint64_t wanted)
    {
        mixer.SetString (kPropName, "first");
        second.SetString (kPropName, "second");
        const StPellaneXMLMode nothingNew;
        root.FromXml (*Parse ("<mixer_object type=\"kRoot\"><mixer_object type=\"kMixer\">"
                              + PropertyXml ("kPropDeviceHwID", "kPTInt64", savedId)
                              + PropertyXml ("kPropName", "kPTString", "loaded")
                              + "</mixer_object></mixer_object>"),
                      false, wanted);
        return mixer.GetString (kPropName) + " " + second.GetString (kPropName);
    };
    EXPECT_EQ (load ("40000", 0), "loaded second");
    EXPECT_EQ (load ("50000", 0), "first loaded") << "the unit is away";
    // A wanted unit other than 0 takes precedence over the saved one: the XML says 40000, but the
    // mixer with 50000 is loaded.
    EXPECT_EQ (load ("40000", 50000), "first loaded");
    // No mixer has this number, so neither is changed.
    EXPECT_EQ (load ("60000", 0), "first second");
}

TEST_F (ObjectXml, NewerObjectsAreAskedAboutOnceBeforeAnythingChanges)
{
    // The version that is too new sits on the child, while the name belongs to the mixer above it.
    // The versions must therefore be checked through the whole tree before the first property is
    // applied.
    const auto element =
        Parse ("<mixer_object type=\"kMixer\" version=\"3\">" + PropertyXml ("kPropName", "kPTString", "new")
               + "<mixer_object type=\"kInput\" relative_index=\"0\" version=\"99\"/></mixer_object>");
    SetDisplayDialogOnSessionVersionMismatch (true);
    EXPECT_EQ (mixer.FromXml (*element, false, 0), kStatusBadXml) << "with nobody to ask, the answer is no";
    EXPECT_EQ (mixer.GetString (kPropName), "node");

    // The flag isn't set again, yet the same XML now loads: one question uses it up.
    EXPECT_EQ (mixer.FromXml (*element, false, 0), kStatusOk);
    EXPECT_EQ (mixer.GetString (kPropName), "new");
}

TEST_F (ObjectXml, OldestChannelsGetTheirInsertsAsObjects)
{
    auto channel = Parse (
        "<mixer_object type=\"kInput\">" + PropertyXml ("kPropEffect2Power", "kPTBoolean", "1")
        + "<insert_effect index=\"0\" name=\"EQ\"/><insert_effect index=\"-3\"/><insert_effect index=\"77\"/>"
        + PropertyXml ("kPropCustomIntegratedPreampPower", "kPTBoolean", "1") + "</mixer_object>");
    // Four effects come out, with indices 0 to 3. The inserts at -3 and 77 lie outside that range
    // and are dropped.
    input.translateEffectsInXML (*channel, false);

    juce::StringArray children;
    for (auto* child : channel->getChildIterator())
        children.add (child->toString (juce::XmlElement::TextFormat().singleLine().withoutHeader()));
    const auto effect = [] (int index, const char* content)
    {
        return "<mixer_object type=\"kEffect\" relative_index=\"" + juce::String (index) + "\" version=\"1\">"
               + content + "</mixer_object>";
    };
    const auto* empty = R"(<insert_effect version="1"/>)";
    EXPECT_EQ (children[0],
               R"(<property id="kPropCustomIntegratedPreampPower" type="kPTBoolean">1</property>)");
    EXPECT_EQ (children[1], effect (0, R"(<insert_effect index="0" name="EQ"/>)"));
    // The property counts effects from 1, so kPropEffect2Power becomes kPropPower of the effect
    // with index 1.
    EXPECT_EQ (children[2], effect (1, R"(<insert_effect version="1"/>)"
                                       R"(<property id="kPropPower" type="kPTBoolean">1</property>)"));
    EXPECT_EQ (children[3], effect (2, empty));
    // The place that the preamp's power had among the channel's elements.
    EXPECT_EQ (children[4], R"(<property id="kPropCustomIntegratedPreampName" type="kPTString"></property>)");
    EXPECT_EQ (children[5], effect (3, empty));
    EXPECT_EQ (children.size(), 6);
}

TEST (FragmentMode, EndsWithTheFirstGuardThatGoes)
{
    const StPellaneXMLMode outer;
    {
        const StPellaneXMLMode inner;
    }
    // The outer guard is still alive here. The mode isn't counted, so the inner guard's end has
    // already switched it off.
    EXPECT_FALSE (StPellaneXMLMode::Active());
}

//======================================================================================================================
TEST (SessionUpgrade, FirstVersionGetsAModelAndVirtualInputs)
{
    auto tree = Parse ("<mixer_tree version=\"1\"><mixer_object type=\"kRoot\"><mixer_object type=\"kMixer\">"
                       "<mixer_object type=\"kInput\"/></mixer_object><mixer_object "
                       "type=\"kMixer\"/></mixer_object></mixer_tree>");
    // The steps must run in this order, because the second one builds on what the first has added.
    ASSERT_EQ (ConvertCorvaneSessionFromV1ToV2 (*tree), kStatusOk);
    ASSERT_EQ (ConvertCorvaneSessionFromV2ToV3 (*tree), kStatusOk);
    EXPECT_EQ (tree->getIntAttribute ("version"), 3);

    auto* root = tree->getFirstChildElement();
    auto* mixer = root->getChildByName ("mixer_object");
    EXPECT_EQ (root->getChildByName ("property")->getStringAttribute ("id"), "kPropConverterMode");
    EXPECT_EQ (mixer->getNextElement()->getNumChildElements(), 0) << "only the first mixer is upgraded";

    juce::StringArray properties;
    for (auto* property : mixer->getChildWithTagNameIterator ("property"))
        properties.add (property->getStringAttribute ("id") + "=" + property->getAllSubText());
    // Joining the properties checks their order as well as the values that an upgraded mixer
    // starts with.
    EXPECT_EQ (properties.joinIntoString (" "),
               "kPropMixerTypeId=0 kPropDeviceHwID=0 kPropMultiUnitOrder=-1");

    // The virtual inputs are appended behind what the mixer had, so its last child is the fourth
    // of them.
    const auto* last = mixer->getChildElement (mixer->getNumChildElements() - 1);
    EXPECT_EQ (last->getIntAttribute ("relative_index"), 21);
    EXPECT_EQ (last->getNumChildElements(), 24);
    EXPECT_EQ (last->getChildElement (0)->getAllSubText(), "VIRTUAL 4");
    EXPECT_EQ (last->getChildElement (2)->getAllSubText(), "27");
}

TEST (SessionUpgrade, RefusesWhatIsNoSession)
{
    // The four texts fail one stage later each: wrong outermost tag, nothing inside it, an object
    // that isn't a root, and a root without a mixer.
    for (const auto* text :
         { "<mixer/>", "<mixer_tree/>", "<mixer_tree><mixer_object type=\"kMixer\"/></mixer_tree>",
           "<mixer_tree><mixer_object type=\"kRoot\"/></mixer_tree>" })
        EXPECT_EQ (ConvertCorvaneSessionFromV1ToV2 (*Parse (text)), kStatusBadXml) << text;
    EXPECT_EQ (ConvertCorvaneSessionFromV2ToV3 (*Parse ("<mixer/>")), kStatusBadXml);
}
