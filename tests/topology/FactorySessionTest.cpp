/*
 * Parses the factory default XML of the mixer models and checks that its properties are known,
 * well typed and in range, that channels do not share a place or hardware channel, and that chosen
 * inputs keep fixed values. A Session parses the XML of one model and points at the mixer inside
 * it; the tests then pick channels by type and read their properties as text. SetupPropertyMaps
 * has to run before expectLoadable, which looks names and types up in the property maps.
 */
#include "engine/topology/FactorySession.h"
#include "engine/topology/MixerTypeBase.h"
#include "engine/topology/MixerTypes.h"
#include "vocabulary/Vocabulary.h"

#include <gtest/gtest.h>

namespace
{

/** The value of a property of a session object, "(none)" when it has no such property. */
juce::String valueOf (const juce::XmlElement& object, const char* property)
{
    // Only direct children are searched, so a property of a nested channel is not mistaken for one
    // of the object itself.
    const auto* element = object.getChildByAttribute ("id", property);
    return element != nullptr ? element->getAllSubText() : juce::String ("(none)");
}

// Keeps document order, which lets the tests address an input by its position. The pointers belong
// to the parsed document and are valid only while it lives.
std::vector<const juce::XmlElement*> childrenOfType (const juce::XmlElement& object, const char* type)
{
    std::vector<const juce::XmlElement*> found;
    for (auto* child : object.getChildWithTagNameIterator ("mixer_object"))
        if (child->getStringAttribute ("type") == type)
            found.push_back (child);
    return found;
}

// root and mixer point into the tree that document owns. Moving a Session keeps them valid,
// because the unique_ptr hands over the same tree.
struct Session
{
    // XML that does not parse or lacks a level leaves the later pointers null. A mixer that is set
    // therefore implies that root and document are set too.
    explicit Session (const MixerTypeBase& type) : document (juce::parseXML (type.GetFactoryDefaultXml()))
    {
        if (document != nullptr && document->getChildByName ("mixer_tree") != nullptr)
            root = document->getChildByName ("mixer_tree")->getChildByName ("mixer_object");
        if (root != nullptr)
            mixer = root->getChildByName ("mixer_object");
    }

    std::unique_ptr<juce::XmlElement> document;
    const juce::XmlElement* root = nullptr;
    const juce::XmlElement* mixer = nullptr;
};

Session sessionOf (int typeId)
{
    // The Session is built before the temporary list of models is destroyed and keeps no reference
    // to its model.
    for (auto& type : CreateMixerTypes())
        if (type->GetMixerType() == typeId)
            return Session (*type);
    throw std::out_of_range ("no such model");
}

/** Each property exists, has its own value type and lies within its bounds. */
void expectLoadable (const juce::XmlElement& object)
{
    for (auto* element : object.getChildWithTagNameIterator ("property"))
    {
        const auto name = element->getStringAttribute ("id");
        // The id becomes an index below, so an unknown name, which yields -1, has to stop here.
        // ASSERT_GE leaves only this call; the caller goes on with its next child.
        const int id = DMixer::GetPropertiesMap().getIntValue (name, -1);
        ASSERT_GE (id, 0) << name;

        const auto& description = g_PropertyDescriptions[static_cast<size_t> (id)];
        EXPECT_EQ (DMixer::GetPropertyTypesMap().getIntValue (element->getStringAttribute ("type"), -1),
                   description.type)
            << name;
        if (description.type == kPTFloat || description.type == kPTInt)
        {
            EXPECT_GE (element->getAllSubText().getFloatValue(), description.minimum) << name;
            EXPECT_LE (element->getAllSubText().getFloatValue(), description.maximum) << name;
        }
    }

    // Descends to any depth, so a call on the root covers the mixer and its channels as well.
    for (auto* child : object.getChildWithTagNameIterator ("mixer_object"))
        expectLoadable (*child);
}

} // namespace

TEST (FactorySessions, HoldOneLoadableMixerOfTheirModel)
{
    SetupPropertyMaps();
    for (auto& type : CreateMixerTypes())
    {
        SCOPED_TRACE (type->GetMixerName());
        const Session session (*type);
        ASSERT_NE (session.mixer, nullptr);
        EXPECT_EQ (valueOf (*session.mixer, "kPropMixerTypeId"), juce::String (type->GetMixerType()));
        expectLoadable (*session.root);
    }
}

TEST (FactorySessions, GiveEachChannelAPlaceAndAHardwareChannelOfItsOwn)
{
    for (auto& type : CreateMixerTypes())
    {
        SCOPED_TRACE (type->GetMixerName());
        const Session session (*type);
        for (const auto& [kind, hardwareChannel] :
             { std::pair ("kInput", "kPropFWSynchIn"), { "kOutput", "kPropSynchOut" } })
        {
            // A set drops duplicates, so its size matches the number of objects only if no two
            // share a value. Two objects without the property would both give "(none)" and count
            // as duplicates.
            std::set<juce::String> places, channels;
            const auto objects = childrenOfType (*session.mixer, kind);
            for (auto* object : objects)
            {
                places.insert (object->getStringAttribute ("relative_index"));
                channels.insert (valueOf (*object, hardwareChannel));
            }
            EXPECT_EQ (places.size(), objects.size());
            EXPECT_EQ (channels.size(), objects.size());
        }
    }
}

TEST (FactorySessions, KeepWhatOldSessionsReferTo)
{
    struct Case
    {
        int typeId;
        size_t input; ///< in document order
        const char *property, *value;
    };
    // The first row says that input 5, the sixth, of model 5 is named "ANALOG 5". A value of
    // "(none)" demands that the property be absent, as on input 24 of model 0, where model 4 holds
    // "1".
    const Case cases[] = { { 5, 5, "kPropName", "ANALOG 5" },
                           { 10, 5, "kPropName", "ANALOG 5" },
                           { 11, 5, "kPropName", "ANALOG 6" },
                           { 14, 0, "kPropName", "ORSENA ANALOG 1" },
                           { 0, 24, "kPropEnabledByUser", "(none)" },
                           { 4, 24, "kPropEnabledByUser", "1" },
                           { 7, 16, "kPropEnabledByUser", "0" },
                           { 7, 20, "kPropFWSynchIn", "2" },
                           { 13, 20, "kPropFWSynchIn", "10" },
                           { 1, 15, "kPropFWSynchIn", "23" },
                           { 7, 20, "kPropHP2SendLevel", "-6" },
                           { 7, 21, "kPropFaderLevel", "-144" },
                           { 7, 0, "kPropOutputDestination", "(none)" },
                           { 9, 0, "kPropOutputDestination", "-1" } };
    for (const auto& c : cases)
    {
        const auto session = sessionOf (c.typeId);
        EXPECT_EQ (valueOf (*childrenOfType (*session.mixer, "kInput").at (c.input), c.property), c.value)
            << "type " << c.typeId << ", input " << c.input << ", " << c.property;
    }

    const auto fennick = sessionOf (8);
    EXPECT_EQ (childrenOfType (*fennick.mixer, "kInput").back()->getIntAttribute ("relative_index"), 19);
}

TEST (FactorySessions, SupplyTheTalkbackInputThatOldSessionsLack)
{
    const auto fragment = juce::parseXML (DefaultMixerResources::kelmoor_talkback_channels_xml());
    ASSERT_NE (fragment, nullptr);

    const auto session = sessionOf (2);
    // The fragment has to match the 21st input of model 2 in full; true makes the comparison
    // ignore the order of attributes.
    EXPECT_TRUE (fragment->isEquivalentTo (childrenOfType (*session.mixer, "kInput").at (20), true));
}
