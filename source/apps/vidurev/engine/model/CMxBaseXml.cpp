// How an object writes itself as XML and restores itself from it.

#include "engine/model/CMxBase.h"

#include "engine/model/CMxMixerTree.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/model/StDisableUndo.h"
#include "engine/model/StLastUsedSession.h"
#include "engine/model/StPellaneXMLMode.h"
#include "vocabulary/HardwareIds.h"

using namespace DMixer;

namespace
{

constexpr auto kObjectTag = "mixer_object";
constexpr auto kPropertyTag = "property";
constexpr auto kInsertTag = "insert_effect";

ObjectType TypeOf (const juce::XmlElement& element)
{
    // A missing or unknown type name becomes -1, which MayHold turns down.
    return static_cast<ObjectType> (GetObjectTypeMap().getIntValue (element.getStringAttribute ("type"), -1));
}

/** Identifiers use all 64 bits, and some files have them as negative numbers. */
std::uint64_t Int64Of (const juce::String& text) { return std::strtoull (text.toRawUTF8(), nullptr, 10); }

/** Session XML comes from files and other programs, so only the objects that sessions are made of are
    built. */
bool MayHold (ObjectType parent, ObjectType child)
{
    // These pairs allow root, mixer, channel or bus, and effect, in that order. This also limits
    // how deep ChildrenFromXml can go, however deeply the XML is nested.
    switch (child)
    {
        case kMixer:
            return parent == kRoot;
        case kInput:
        case kAuxBus:
        case kOutput:
            return parent == kMixer;
        case kEffect:
            return parent == kInput || parent == kAuxBus || parent == kOutput;
        default:
            return false;
    }
}

} // namespace

//======================================================================================================================
std::unique_ptr<juce::XmlElement> CMxBase::ToXml()
{
    // Writes the object's state first, then its saved properties, then its children by calling
    // itself on each. A property is left out when the type doesn't offer it or Get fails.
    static const juce::Identifier tag (kObjectTag);
    auto element = std::make_unique<juce::XmlElement> (tag);
    SaveStateToXml (element.get());
    for (const auto& description : g_PropertyDescriptions)
        if (PropValue value; (description.flags & PropDesc::kSaved) != 0 && description.IsOfferedBy (type)
                             && Get (description.property, value) == kStatusOk)
            AddPropertyXmlElement (element.get(), description.property, GetAsText (description.property));

    // Children have to be written in the order of their indices, because ChildrenFromXml adds a
    // missing one only when it is the next.
    for (int childType = kMixer; childType < kObjectTypeCount; ++childType)
        for (auto* child : ChildrenOfType (static_cast<ObjectType> (childType)))
            if (auto childElement = child->ToXml())
                element->addChildElement (childElement.release());
    return element;
}

Status CMxBase::SaveStateToXml (juce::XmlElement* element)
{
    static const juce::Identifier typeName ("type"), indexName ("relative_index"), versionName ("version");
    element->setAttribute (typeName, ObjectTypeToCStr (type));
    element->setAttribute (indexName, relativeIndex);
    element->setAttribute (versionName, version);

    AddPropertyXmlElement (element, kPropName, name);
    // Isolation is written only while StLastUsedSession is active; other XML has no such property,
    // so loading it leaves isolation as it is.
    if (StLastUsedSession::Active())
        AddPropertyXmlElement (element, kPropIsolate, isolated ? "1" : "0");
    return kStatusOk;
}

juce::String CMxBase::GetAsText (Property property)
{
    PropValue value;
    // The status is ignored here; ToXml calls this only after the same Get has succeeded.
    Get (property, value);
    switch (g_PropertyDescriptions[property].type)
    {
        case kPTFloat:
            return juce::String (value.GetFloat());
        case kPTString:
            return value.GetString();
        default:
            return juce::String (value.GetInt());
    }
}

juce::XmlElement* CMxBase::AddPropertyXmlElement (juce::XmlElement* parent, Property property,
                                                  const juce::String& text, int position)
{
    // The type names are the map's keys picked by position, so the map must list them in the order
    // of the type numbers.
    const auto& types = GetPropertyTypesMap().getAllProperties().getAllKeys();
    auto* element =
        CreatePropertyElement (GetPropertyName (property), types[g_PropertyDescriptions[property].type], text)
            .release();
    // The parent owns the element from here on and the returned pointer is only borrowed. A
    // position of -1 appends it.
    parent->insertChildElement (element, position);
    return element;
}

//======================================================================================================================
Status CMxBase::FromXml (const juce::XmlElement& source, bool createNew, std::uint64_t hardwareId)
{
    if (! MayLoadObject (source))
        return kStatusBadXml;

    // A deep copy, because UpdateXml may change the tree and the caller's must stay as it is.
    // Children then work on parts of this copy, without copying again.
    auto element = source;
    return FromOwnXml (element, createNew, hardwareId);
}

Status CMxBase::FromOwnXml (juce::XmlElement& element, bool createNew, std::uint64_t hardwareId)
{
    const StDisableUndo noUndo;
    // An isolated object keeps its settings and those of everything below it. It reports success
    // so that the load goes on with its siblings.
    if (GetBool (kPropIsolate) != 0 && ! StPellaneXMLMode::Active())
        return kStatusOk;

    // Has to come before anything is read, since the steps below expect the updated form.
    if (const auto status = UpdateXml (element); status != kStatusOk)
        return status;
    if (! StPellaneXMLMode::Active() && GetString (kPropPreset).isNotEmpty())
    {
        NamePreset ({}); // the settings that it names go
        DoPropertyChangeCallbacks (kPropPreset);
    }
    // Only kStatusStopRestoring ends the load here; it skips the children and is passed up through
    // the parents.
    if (RestoreStateFromXml (element) == kStatusStopRestoring)
        return kStatusStopRestoring;
    return ChildrenFromXml (element, createNew, hardwareId);
}

Status CMxBase::RestoreStateFromXml (const juce::XmlElement& element)
{
    for (const auto* child : element.getChildWithTagNameIterator (kPropertyTag))
    {
        const auto property = PropertyOf (*child);
        auto text = child->getAllSubText();
        // The text is passed by reference, so an override can change it as well as refuse the
        // property. A property that can't be set is skipped, and the rest are still restored.
        if (ShouldLoadPropertyOnRestoreState (property, text)
            && RestoreProperty (property, child->getStringAttribute ("type"), text) == kStatusStopRestoring)
            return kStatusStopRestoring;
    }
    return kStatusOk;
}

Status CMxBase::RestoreProperty (Property property, const juce::String& typeName, const juce::String& text)
{
    // The type named in the XML chooses the setter, not the property's description. An unknown
    // name gives kStatusBadXml, which RestoreStateFromXml passes over.
    switch (GetPropertyTypesMap().getIntValue (typeName, -1))
    {
        case kPTBoolean:
            return SetBool (property, text.getIntValue());
        case kPTInt:
            return SetInt (property, text.getIntValue());
        case kPTFloat:
            return SetFloat (property, text.getFloatValue());
        case kPTString:
            return SetString (property, text);
        case kPTInt64:
            return SetInt64 (property, Int64Of (text));
        default:
            return kStatusBadXml;
    }
}

bool CMxBase::ShouldLoadPropertyOnRestoreState (Property, juce::String&) { return true; }

//======================================================================================================================
Status CMxBase::ChildrenFromXml (juce::XmlElement& element, bool createNew, std::uint64_t hardwareId)
{
    // Updates the children that are there and adds those that are missing; a child of a type that
    // doesn't belong here is skipped without an error.
    for (auto* child : element.getChildWithTagNameIterator (kObjectTag))
    {
        const auto childType = TypeOf (*child);
        if (! MayHold (type, childType))
            continue;

        const auto index = child->getIntAttribute ("relative_index", -1);
        CMxBase* existing = nullptr;
        // Mixers are matched by hardware identifier, as their order may differ, and other children
        // by index. With createNew nothing is matched, so every child is added as a new one.
        if (! createNew)
            existing = childType == kMixer ? FindMixerObjectForXML (*child, hardwareId)
                                           : FindChild (childType, static_cast<unsigned> (index));

        // What an object that is there lacks can only be its next child.
        const auto hasPlace = createNew || childType == kMixer || index == NumChildrenOfType (childType);
        auto status = kStatusOk;
        if (existing != nullptr)
            status = existing->FromOwnXml (*child, createNew, 0);
        else if (! StPellaneXMLMode::Active() && hasPlace)
            status = NewChildFromXml (childType, *child, createNew);

        // The first failure ends the loop, but children handled before it stay as they were
        // loaded.
        if (status != kStatusOk)
            return status;
    }
    return kStatusOk;
}

Status CMxBase::NewChildFromXml (ObjectType childType, juce::XmlElement& element, bool createNew)
{
    auto* root = CMxMixerTree::get().GetRoot();
    auto newChild = root != nullptr ? root->CreateObject (childType) : nullptr;
    // When no object can be made, the child is left out and the load goes on.
    if (newChild == nullptr)
        return kStatusOk;

    auto* child = newChild.get();
    child->SetCompareBeforeSet (false);
    // Adding comes before restoring, so the child is already in the tree while its properties are
    // set. Ownership moves to this object, hence the plain pointer kept above.
    AddChild (std::move (newChild));
    const auto status = child->FromOwnXml (element, createNew, 0);
    // Switched back on after a failure too, and before the removal below, after which the child
    // must not be used.
    child->SetCompareBeforeSet (true);

    if (status != kStatusOk)
        RemoveChild (childType, static_cast<unsigned> (child->relativeIndex));
    return status;
}

CMxBase* CMxBase::FindMixerObjectForXML (const juce::XmlElement& mixerElement, std::uint64_t hardwareId)
{
    // An identifier given by the caller wins over the one in the XML. Without either no mixer
    // matches, and the caller treats the element as a new one.
    if (hardwareId == 0)
    {
        for (const auto* property : mixerElement.getChildWithTagNameIterator (kPropertyTag))
            if (PropertyOf (*property) == kPropDeviceHwID)
            {
                hardwareId = Int64Of (property->getAllSubText());
                break;
            }
        if (hardwareId == 0)
            return nullptr;
    }

    // A unit that is away keeps its identifier with the top bit set, while sessions are saved without it.
    for (auto* mixer : ChildrenOfType (kMixer))
        if (HardwareIds::withoutOfflineBit (mixer->GetInt64 (kPropDeviceHwID))
            == HardwareIds::withoutOfflineBit (hardwareId))
            return mixer;
    return nullptr;
}

//======================================================================================================================
Status CMxBase::translateEffectsInXML (juce::XmlElement& channel, bool noPreampName)
{
    // Turns the flat layout, with inserts and effect powers directly under the channel, into one
    // effect object per insert slot, which ChildrenFromXml can load.
    const auto numInserts = GetNumInserts();
    std::map<int, std::unique_ptr<juce::XmlElement>> inserts, powers;
    auto preampPosition = -1;
    auto hasPreamp = false;

    // The pointers are collected first, because taking elements out while iterating would break
    // the iterator.
    std::vector<juce::XmlElement*> elements;
    for (auto* element : channel.getChildIterator())
        elements.push_back (element);

    const auto takeOut = [&] (juce::XmlElement* element, auto& into, int position)
    {
        // Passing false takes the element out without deleting it, so the map can own it. If two
        // have the same index, the later one replaces and deletes the earlier.
        channel.removeChildElement (element, false);
        into[position].reset (element);
    };

    for (std::size_t position = 0; position < elements.size(); ++position)
    {
        auto* element = elements[position];
        if (element->hasTagName (kInsertTag))
            takeOut (element, inserts, element->getIntAttribute ("index"));
        else if (element->hasTagName ("preamp_effect"))
            hasPreamp = true;
        else if (element->hasTagName (kPropertyTag))
        {
            const auto property = PropertyOf (*element);
            if (property == kPropCustomIntegratedPreampPower)
                preampPosition = static_cast<int> (position);
            else if (property >= kPropEffect1Power && property <= kPropEffect5Power)
            {
                // Inside its own effect object the property is simply that object's power; the
                // slot lives on in the map's key, 0 for kPropEffect1Power.
                element->setAttribute ("id", PropertyToCStr (kPropPower));
                takeOut (element, powers, property - kPropEffect1Power);
            }
        }
    }

    // A channel with neither kind is left alone. Otherwise every slot gets an object, with an
    // empty insert where none was found, and elements for slots beyond numInserts are deleted with
    // the maps.
    if (! inserts.empty() || ! powers.empty())
        for (int i = 0; i < numInserts; ++i)
        {
            auto* effect = channel.createNewChildElement (kObjectTag);
            effect->setAttribute ("type", ObjectTypeToCStr (kEffect));
            effect->setAttribute ("relative_index", i);
            effect->setAttribute ("version", 1);

            if (auto* insert = inserts[i].release())
                effect->addChildElement (insert);
            else
                effect->createNewChildElement (kInsertTag)->setAttribute ("version", 1);
            if (auto* power = powers[i].release())
                effect->addChildElement (power);
        }

    if (! hasPreamp && ! noPreampName && ! StPellaneXMLMode::Active())
        AddPropertyXmlElement (&channel, kPropCustomIntegratedPreampName, {}, preampPosition);
    return kStatusOk;
}
