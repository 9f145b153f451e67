#include "server/mixer/OutsideAccess.h"

#include "shared/ZTPlugInInstance.h"

namespace
{
/** The file that the engine saves to, whether its tree is whole, and which unit a mixer belongs to; a route's
    unit is the user's choice. */
bool isEngineOnly (DMixer::CMxObject& object, DMixer::Property property)
{
    DMixer::PropValue type;
    return property == kPropSessionGetName || property == kPropMixerState
           || (property == kPropDeviceHwID && object.Get (kPropType, type) == DMixer::kStatusOk
               && type.GetInt() == kMixer);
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
