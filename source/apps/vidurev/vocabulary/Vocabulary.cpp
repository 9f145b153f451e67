#include "vocabulary/Vocabulary.h"

using namespace DMixer;

namespace
{

constexpr bool kIgnoreCase = false;

juce::PropertySet s_objectTypesMap (kIgnoreCase);
juce::PropertySet s_propertyTypesMap (kIgnoreCase);
juce::PropertySet s_propertiesMap (kIgnoreCase);

const juce::String& NameAt (juce::PropertySet& map, int position)
{
    return map.getAllProperties().getAllKeys()[position];
}

/** Types 8 to 13 are never restored from XML and have no names. */
constexpr std::pair<const char*, ObjectType> namedTypes[] = { { "kRoot", kRoot },
                                                              { "kMixer", kMixer },
                                                              { "kInput", kInput },
                                                              { "kAuxBus", kAuxBus },
                                                              { "kOutput", kOutput },
                                                              { "kEffect", kEffect },
                                                              { "kParameter", kParameter },
                                                              { "kMeter", kMeter },
                                                              { "kIORoutesInputs", kIORoutesInputs },
                                                              { "kIORoutesOutputs", kIORoutesOutputs } };

/** A description, so that the rows can name its flags. */
struct Row : PropDesc
{
    static constexpr std::array<PropDesc, kPropertyCount> All();
};

constexpr std::array<PropDesc, kPropertyCount> Row::All()
{
    return { {
#define MX_PROPERTY(name, pathName, type, minimum, maximum, standard, flags)                                 \
    { name, pathName, type, minimum, maximum, standard, flags },
#include "vocabulary/PropertyTable.inc"
#undef MX_PROPERTY
    } };
}

} // namespace

const std::array<PropDesc, kPropertyCount> g_PropertyDescriptions = Row::All();

void CopyPropValue (const PropValue& source, PropValue& destination, PropertyType type)
{
    switch (type)
    {
        case kPTBoolean:
        case kPTFloat:
        case kPTInt:
            destination.SetInt (source.GetInt());
            break;
        case kPTPointer:
        case kPTInt64:
            destination.SetInt64 (source.GetInt64());
            break;
        default:
            destination = source;
            break;
    }
}

void SetupPropertyMaps()
{
    for (const auto& [name, type] : namedTypes)
        s_objectTypesMap.setValue (name, static_cast<int> (type));

    int number = 0;
    for (const auto* name : { "kPTBoolean", "kPTFloat", "kPTInt", "kPTString", "kPTObjectID", "kPTObjectType",
                              "kPTPointer", "kPTInt64" })
        s_propertyTypesMap.setValue (name, number++);

#define MX_PROPERTY(name, pathName, type, minimum, maximum, standard, flags)                                 \
    s_propertiesMap.setValue (#name, static_cast<int> (name));
#include "vocabulary/PropertyTable.inc"
#undef MX_PROPERTY
}

namespace DMixer
{

juce::PropertySet& GetObjectTypeMap() { return s_objectTypesMap; }
juce::PropertySet& GetPropertiesMap() { return s_propertiesMap; }
juce::PropertySet& GetPropertyTypesMap() { return s_propertyTypesMap; }

juce::String GetPropertyName (Property property)
{
    return property < kPropertyCount ? NameAt (s_propertiesMap, property)
                                     : juce::String ("illegal property value");
}

const char* PropertyToCStr (Property property) { return NameAt (s_propertiesMap, property).toRawUTF8(); }

const char* ObjectTypeToCStr (ObjectType type)
{
    for (const auto& [name, named] : namedTypes)
        if (named == type)
            return name;
    return "";
}

} // namespace DMixer

Property DMixer::GetPropertyOfPathName (const juce::String& name)
{
    for (const auto& description : g_PropertyDescriptions)
        if (name.isNotEmpty() && name == description.pathName)
            return description.property;
    return kPropertyCount;
}
