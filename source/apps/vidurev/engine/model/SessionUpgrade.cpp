#include "engine/model/SessionUpgrade.h"

#include <string_view>
#include <unordered_map>

using namespace DMixer;

namespace
{

struct SavedProperty
{
    const char* id;
    const char* type;
    int value;
};

/** What the virtual inputs of an upgraded mixer start with, after their name, I/O type and channel. */
constexpr SavedProperty kVirtualInputProperties[] = {
    { "kPropStereo", "kPTBoolean", 0 },         { "kPropPhaseInvert", "kPTBoolean", 0 },
    { "kPropMute", "kPTBoolean", 0 },           { "kPropSolo", "kPTBoolean", 0 },
    { "kPropCRPanPosition", "kPTFloat", 0 },    { "kPropCRPanPosition2", "kPTFloat", 0 },
    { "kPropHP1PanPosition", "kPTFloat", 0 },   { "kPropHP2PanPosition", "kPTFloat", 0 },
    { "kPropAux1PanPosition", "kPTFloat", 0 },  { "kPropAux2PanPosition", "kPTFloat", 0 },
    { "kPropFaderLevel", "kPTFloat", 0 },       { "kPropAux1SendLevel", "kPTFloat", -144 },
    { "kPropAux2SendLevel", "kPTFloat", -144 }, { "kPropHP1SendLevel", "kPTFloat", -144 },
    { "kPropHP2SendLevel", "kPTFloat", -144 },  { "kPropHP1Bypass", "kPTBoolean", 0 },
    { "kPropHP2Bypass", "kPTBoolean", 0 },      { "kPropEffect1Power", "kPTBoolean", 0 },
    { "kPropEffect2Power", "kPTBoolean", 0 },   { "kPropEffect3Power", "kPTBoolean", 0 },
    { "kPropEffect4Power", "kPTBoolean", 0 }
};

constexpr int kVirtualIOType = 7;

bool s_shouldDisplayDialogOnSessionVersionMismatch = true;

void Add (juce::XmlElement& element, const SavedProperty& property)
{
    AddPropertyChild (element, property.id, property.type, juce::String (property.value));
}

/** The first object in the element, when it is of that type. */
juce::XmlElement* FirstObject (juce::XmlElement& element, const char* type)
{
    auto* object = element.getChildByName ("mixer_object");
    return object != nullptr && object->getStringAttribute ("type") == type ? object : nullptr;
}

void AddVirtualInput (juce::XmlElement& mixer, int number)
{
    auto* input = mixer.createNewChildElement ("mixer_object");
    input->setAttribute ("type", "kInput");
    input->setAttribute ("relative_index", 17 + number);
    input->setAttribute ("version", 2);

    AddPropertyChild (*input, "kPropName", "kPTString", "VIRTUAL " + juce::String (number));
    Add (*input, { "kPropIOType", "kPTInt", kVirtualIOType });
    Add (*input, { "kPropFWSynchIn", "kPTInt", 23 + number });
    for (const auto& property : kVirtualInputProperties)
        Add (*input, property);
}

bool IsNewer (const juce::XmlElement& object)
{
    const auto type = GetObjectTypeMap().getIntValue (object.getStringAttribute ("type"), -1);
    if (object.getIntAttribute ("version") > XmlVersion (static_cast<ObjectType> (type)))
        return true;

    for (const auto* child : object.getChildWithTagNameIterator ("mixer_object"))
        if (IsNewer (*child))
            return true;
    return false;
}

} // namespace

//======================================================================================================================
std::unique_ptr<juce::XmlElement> CreatePropertyElement (const juce::String& id, const juce::String& type,
                                                         const juce::String& value)
{
    // A session has tens of thousands, and to look a name up takes as long as all the rest.
    static const juce::Identifier tagName ("property"), idName ("id"), typeName ("type");
    auto element = std::make_unique<juce::XmlElement> (tagName);
    element->setAttribute (idName, id);
    element->setAttribute (typeName, type);
    element->addTextElement (value);
    return element;
}

Property PropertyOf (const juce::XmlElement& element)
{
    static const std::unordered_map<std::string_view, Property> properties{
#define MX_PROPERTY(name, pathName, type, minimum, maximum, standard, flags) { #name, name },
#include "vocabulary/PropertyTable.inc"
#undef MX_PROPERTY
    };
    const auto found = properties.find (element.getStringAttribute ("id").toRawUTF8());
    return found != properties.end() ? found->second : static_cast<Property> (-1);
}

bool IsPropertyElement (const juce::XmlElement& element, Property property)
{
    return element.hasTagName ("property") && element.getStringAttribute ("id") == PropertyToCStr (property);
}

juce::XmlElement* FindPropertyElement (const juce::XmlElement& object, Property property)
{
    for (auto* child : object.getChildIterator())
        if (IsPropertyElement (*child, property))
            return child;
    return nullptr;
}

void AddPropertyChild (juce::XmlElement& parent, const juce::String& id, const juce::String& type,
                       const juce::String& value)
{
    parent.addChildElement (CreatePropertyElement (id, type, value).release());
}

bool DMixer::GetDisplayDialogOnSessionVersionMismatch()
{
    return s_shouldDisplayDialogOnSessionVersionMismatch;
}

void DMixer::SetDisplayDialogOnSessionVersionMismatch (bool display)
{
    s_shouldDisplayDialogOnSessionVersionMismatch = display;
}

bool MayLoadObject (const juce::XmlElement& object)
{
    if (! GetDisplayDialogOnSessionVersionMismatch() || ! IsNewer (object))
        return true;

    SetDisplayDialogOnSessionVersionMismatch (false);
    std::fprintf (
        stderr, "What was to be loaded was saved in a newer version of the software. It is loaded when that "
                "is asked for again.\n");
    return false;
}

bool IsFromNewerVersion (const juce::XmlElement& document)
{
    const auto* tree = document.getChildByName ("mixer_tree");
    const auto* top = tree != nullptr ? tree->getChildByName ("mixer_object") : nullptr;
    return top != nullptr && GetDisplayDialogOnSessionVersionMismatch() && IsNewer (*top);
}

//======================================================================================================================
Status ConvertCorvaneSessionFromV1ToV2 (juce::XmlElement& mixerTree)
{
    if (! mixerTree.hasTagName ("mixer_tree"))
        return kStatusBadXml;
    mixerTree.setAttribute ("version", 2);

    auto* root = FirstObject (mixerTree, "kRoot");
    if (root == nullptr)
        return kStatusBadXml;
    Add (*root, { "kPropConverterMode", "kPTInt", 0 });

    auto* mixer = FirstObject (*root, "kMixer");
    if (mixer == nullptr)
        return kStatusBadXml;
    Add (*mixer, { "kPropMixerTypeId", "kPTInt", 0 });
    Add (*mixer, { "kPropDeviceHwID", "kPTInt64", 0 });
    Add (*mixer, { "kPropMultiUnitOrder", "kPTInt", -1 });

    for (int number = 1; number <= 4; ++number)
        AddVirtualInput (*mixer, number);
    return kStatusOk;
}

Status ConvertCorvaneSessionFromV2ToV3 (juce::XmlElement& mixerTree)
{
    if (! mixerTree.hasTagName ("mixer_tree"))
        return kStatusBadXml;
    mixerTree.setAttribute ("version", 3);
    return kStatusOk;
}
