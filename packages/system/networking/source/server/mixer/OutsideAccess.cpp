#include "server/mixer/OutsideAccess.h"

#include "shared/ZTPlugInInstance.h"

namespace
{
constexpr int cAnyObject = -1;

/** What the engine alone sets, and at which objects: others may have the same property for the user. */
constexpr struct
{
    DMixer::Property property;
    int objectType;
} cEngineOnly[] = {
    { kPropSessionGetName, cAnyObject }, // the file that it saves to
    { kPropMixerState, cAnyObject },     // whether the tree is whole
    { kPropDeviceHwID, kMixer },         // which unit plays the mix
    { kPropDeviceIndex, kMixer },        // the same, by its place among the units
    { kPropFWSynchIn, kInput },          // which socket a strip has
    { kPropName, kPlugIn },              // which is also that of folders
};

bool isEngineOnly (DMixer::CMxObject& object, DMixer::Property property)
{
    const auto hasType = [&object] (int type)
    {
        DMixer::PropValue value;
        return type == cAnyObject
               || (object.Get (kPropType, value) == DMixer::kStatusOk && value.GetInt() == type);
    };
    return std::any_of (std::begin (cEngineOnly), std::end (cEngineOnly),
                        [&] (const auto& entry)
                        { return entry.property == property && hasType (entry.objectType); });
}
} // namespace

DMixer::Status OutsideAccess::checkSet (DMixer::CMxObject& object, DMixer::Property property)
{
    if (! DMixer::IsProperty (property))
        return DMixer::kStatusUnknownProperty;

    if (isEngineOnly (object, property))
        return DMixer::kStatusRefused;

    const auto type = g_PropertyDescriptions[static_cast<size_t> (property)].type;
    return type == kPTPointer || type == kPTList || type == kPTDictionary ? DMixer::kStatusWrongType
                                                                          : DMixer::kStatusOk;
}

juce::int64 OutsideAccess::getInstanceNumber (const void* address)
{
    const auto* instance = ZTPlugInInstance::FromPointer (address);
    return instance != nullptr ? static_cast<juce::int64> (instance->GetNumber()) : 0;
}

DMixer::PropValue OutsideAccess::withoutAddresses (DMixer::Property property, const DMixer::PropValue& value)
{
    const auto type =
        DMixer::IsProperty (property) ? g_PropertyDescriptions[static_cast<size_t> (property)].type : kPTInt;

    if (type == kPTPointer)
        return DMixer::PropValue::FromInt64 (
            static_cast<std::uint64_t> (getInstanceNumber (value.GetPointer())));

    return type == kPTList || type == kPTDictionary ? DMixer::PropValue() : value;
}
