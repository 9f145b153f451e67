/*
 * Checks the records that describe a property, and the two features next to them: the enabled
 * state and the list of exported properties. InfoOf has GetInfo write into a slot and turns the
 * result into JSON text, so most tests compare whole records, key order included. The defaults and
 * states that a test puts into its TestNode beforehand decide which extra keys appear.
 */
#include "TestNode.h"

#include <gtest/gtest.h>

using namespace DMixer;

namespace
{

juce::String InfoOf (CMxBase& object, Property property)
{
    // Starts with a text of its own, so a property for which GetInfo writes nothing shows up as
    // "untouched" instead of passing for an empty record.
    juce::var record ("untouched");
    PropValue slot (record);
    object.GetInfo (property, slot);
    return juce::JSON::toString (record, true);
}

} // namespace

TEST (Info, RecordsFollowTheValueType)
{
    TestNode node (kInput);
    // The bounds are written as decimals even for an int, hence 65535.0, and types without a range
    // get no bounds at all.
    const std::pair<Property, const char*> cases[] = {
        { kPropGain, R"({"type": "float", "min": -144.0, "max": 65.0})" },
        { kPropMute, R"({"type": "bool"})" },
        { kPropSoloCount, R"({"type": "int", "min": 0.0, "max": 65535.0, "readonly": true})" },
        { kPropExportedProperties, R"({"type": "string", "readonly": true})" },
        { kPropEffectInstance, R"({"type": "pointer", "readonly": true})" },
        { kPropObjectID, R"("untouched")" },
        { kPropClockSourceListGetNames, R"("untouched")" },
    };
    for (const auto& [property, record] : cases)
        EXPECT_EQ (InfoOf (node, property), record) << property;
}

TEST (Info, DefaultsComeBeforeTheFlagsOfNumbersAndAfterThoseOfTexts)
{
    TestNode node (kInput);
    node.defaults[kPropSoloCount] = PropValue::FromInt (3);
    node.defaults[kPropCategories] = PropValue::FromString ("EQ");
    // An empty text counts as no default: the record below has no "default" key.
    node.defaults[kPropRemoteGUI] = PropValue::FromString ({});
    EXPECT_EQ (InfoOf (node, kPropSoloCount),
               R"({"type": "int", "min": 0.0, "max": 65535.0, "default": 3, "readonly": true})");
    EXPECT_EQ (InfoOf (node, kPropCategories), R"({"type": "string", "readonly": true, "default": "EQ"})");
    EXPECT_EQ (InfoOf (node, kPropRemoteGUI), R"({"type": "string", "readonly": true})");
}

TEST (Info, TypesAreListedByTheirPathWords)
{
    TestNode node (kInput);
    // Switched off on purpose: the record with the list of types does not mention the state,
    // unlike the one for gain further down.
    node.SetPropertyState (kPropType, false);
    const auto record = juce::JSON::parse (InfoOf (node, kPropType));
    // Ends the test on a wrong size, before entry 14 is read.
    ASSERT_EQ (record["values"].size(), 16);
    EXPECT_EQ (juce::JSON::toString (record["values"][14], true), R"({"value": 14, "string": "asioinput"})");
    EXPECT_FALSE (record.hasProperty ("enabled"));
}

TEST (Info, NeedsASlot)
{
    TestNode node (kInput);
    // Built without a variable behind it, so GetInfo has nowhere to write. Both the plain record
    // and the list of types have to notice that.
    PropValue empty;
    EXPECT_EQ (node.GetInfo (kPropGain, empty), kStatusMissingArgument);
    EXPECT_EQ (node.GetInfo (kPropType, empty), kStatusMissingArgument);
}

TEST (PropertyState, FirstOneIsSilentAndChangesAreHeard)
{
    TestNode node (kInput);
    // The bare subscript gives the node an entry for the property before anything listens.
    node.values[kPropGain];
    PropertyListener listener (node, kPropGain);
    EXPECT_TRUE (node.GetPropertyState (kPropGain));

    // The state reads true before it was ever set. Storing false is the first setting and stays
    // silent, the first true is a change and is heard, and the second true changes nothing, so one
    // call in total.
    node.SetPropertyState (kPropGain, false);
    EXPECT_TRUE (listener.heard.empty());
    EXPECT_EQ (InfoOf (node, kPropGain),
               R"({"type": "float", "min": -144.0, "max": 65.0, "enabled": false})");

    node.SetPropertyState (kPropGain, true);
    node.SetPropertyState (kPropGain, true);
    EXPECT_EQ (listener.heard.size(), 1u);
}

TEST (ExportedProperties, AreNumbersInOrder)
{
    struct Exporting : TestNode
    {
        using TestNode::TestNode;
        // Adds to the set of the base class, which contributes the 0. The set sorts by number, so
        // the order of insertion does not show in "0,5,16".
        void GetExportedProperties (std::set<Property>& properties) override
        {
            TestNode::GetExportedProperties (properties);
            properties.insert ({ kPropMute, kPropName });
        }
    };
    EXPECT_EQ (TestNode (kPreamp).GetString (kPropExportedProperties), "0");
    EXPECT_EQ (Exporting (kPreamp).GetString (kPropExportedProperties), "0,5,16");
}
