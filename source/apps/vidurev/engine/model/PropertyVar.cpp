#include "engine/model/PropertyVar.h"

using namespace DMixer;

bool DMixer::getPropertyValueVar (Property property, const PropValue& value, juce::var& out)
{
    if (! IsProperty (property))
        return false;

    switch (g_PropertyDescriptions[property].type)
    {
        case kPTBoolean:
            out = value.GetBool();
            return true;
        case kPTFloat:
            out = static_cast<double> (value.GetFloat());
            return true;
        case kPTInt:
        case kPTObjectID:
            out = value.GetInt();
            return true;
        case kPTString:
            out = value.GetString();
            return true;
        case kPTInt64:
            out = static_cast<juce::int64> (value.GetInt64());
            return true;
        default:
            return false;
    }
}

bool DMixer::setPropertyValueFromVar (Property property, const juce::var& value, PropValue& out)
{
    if (! IsProperty (property))
        return false;

    switch (g_PropertyDescriptions[property].type)
    {
        case kPTBoolean:
        case kPTInt:
            out.SetInt (value);
            return true;
        case kPTFloat:
            out.SetFloat (value);
            return true;
        case kPTString:
            out.SetString (value.toString());
            return true;
        case kPTInt64:
            out.SetInt64 (static_cast<std::uint64_t> (static_cast<juce::int64> (value)));
            return true;
        default:
            return false;
    }
}
