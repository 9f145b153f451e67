/*
 * Translates the paths and names that clients use into mixer objects, property numbers and
 * commands, and back. Paths go through CMxPathConverter; the type and name of a property come from
 * g_PropertyDescriptions, with the property number as index.
 */
#include "server/mixer/CMxNtwk_Maps.h"

#include "engine/model/CMxPathConverter.h"
#include "engine/model/PropertyVar.h"
#include "server/mixer/OutsideAccess.h"

namespace
{
CMxNtwk_Maps* sMxNtwkMaps = nullptr;

bool isProperty (ZTSrv_Property property)
{
    return DMixer::IsProperty (static_cast<DMixer::Property> (property));
}

// The number is used as an index unchecked, so callers must ask isProperty() first.
PropertyType getType (ZTSrv_Property property)
{
    return g_PropertyDescriptions[static_cast<size_t> (property)].type;
}
} // namespace

CMxNtwk_Maps::CMxNtwk_Maps()
{
    // The first instance is the one that Get() returns; later ones don't replace it, and the
    // destructor clears the pointer only for that one.
    if (sMxNtwkMaps == nullptr)
        sMxNtwkMaps = this;

    for (const auto& row : g_PropertyDescriptions)
        if (const juce::String name (row.pathName); name.isNotEmpty())
            mPropertiesByName.emplace (name, row.property);
}

CMxNtwk_Maps::~CMxNtwk_Maps()
{
    if (sMxNtwkMaps == this)
        sMxNtwkMaps = nullptr;
}

CMxNtwk_Maps* CMxNtwk_Maps::Get() { return sMxNtwkMaps; }

ZTSrv_Object* CMxNtwk_Maps::getObject (const juce::String& path)
{
    // A lone "." stands for the root.
    return toServerObject (CMxPathConverter::PathToObject (path == "." ? "/" : path));
}

ZTSrv_Object* CMxNtwk_Maps::getObjectAndProperty (const juce::String& path, ZTSrv_Property& property)
{
    juce::String name;
    auto* object = CMxPathConverter::PathToObject (path, &name);

    // An empty name means that the path led to an object and no property.
    if (object == nullptr || name.isEmpty())
        return nullptr;

    property = stringToPropertyType (name);
    // For an unknown name the caller gets null, and property is left at -1.
    return property != -1 ? toServerObject (object) : nullptr;
}

ZTSrv_Object* CMxNtwk_Maps::getObjectAndCommand (const juce::String& path, juce::String& command)
{
    juce::String name;
    auto* object = CMxPathConverter::PathToObject (path, &name);

    // On failure the caller's command is left as it was.
    if (object == nullptr || name.isEmpty() || ! object->IsValidCommand (name))
        return nullptr;

    command = name;
    return toServerObject (object);
}

juce::String CMxNtwk_Maps::getObjectPath (ZTSrv_Object* object)
{
    return CMxPathConverter::ObjectToPath (toMixerObject (object));
}

void CMxNtwk_Maps::getObjectProperties (ZTSrv_Object* object, std::vector<ZTSrv_Property>& properties)
{
    DMixer::PropValue value;

    if (object == nullptr
        || toMixerObject (object)->Get (kPropExportedProperties, value) != DMixer::kStatusOk)
        return;

    // The exported properties come as a text of numbers: "3,17" adds 3 and 17 behind what the
    // vector already holds.
    for (auto& token : juce::StringArray::fromTokens (value.GetString(), ",", {}))
        properties.push_back (token.getIntValue());
}

juce::String CMxNtwk_Maps::getPropertyType (ZTSrv_Property property)
{
    // Indexed by PropertyType, so the order must follow that enum; several types share the name
    // "int32".
    constexpr const char* cNames[] = { "bool",  "float",   "int32", "string", "int32",
                                       "int32", "pointer", "int64", "list",   "dictionary" };
    return isProperty (property) ? cNames[getType (property)] : "";
}

juce::String CMxNtwk_Maps::propertyToString (ZTSrv_Property property)
{
    const juce::String name (isProperty (property) ? g_PropertyDescriptions[(size_t) property].pathName : "");
    // A valid property without a path name is also reported as "Unknown".
    return name.isNotEmpty() ? name : "Unknown";
}

bool CMxNtwk_Maps::getPropertyValueVar (ZTSrv_Property property, const DMixer::PropValue& value,
                                        juce::var& out)
{
    if (! isProperty (property) || getType (property) != kPTPointer)
        return DMixer::getPropertyValueVar (static_cast<DMixer::Property> (property), value, out);
    // A pointer would mean nothing to a client, so it gets the object's instance number instead.
    // Other values take the general conversion above.
    out = OutsideAccess::getInstanceNumber (value.GetPointer());
    return true;
}
