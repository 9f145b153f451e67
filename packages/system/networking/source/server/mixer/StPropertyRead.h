#pragma once

#include "vocabulary/CMxObject.h"

/** A property as an object gives it. Lists come as arrays of the reader's own, and go with this. */
class StPropertyRead
{
public:
    StPropertyRead (DMixer::CMxObject& object, DMixer::Property property)
        : mStatus (object.Get (property, mValue)), mType (getType (property))
    {
    }

    StPropertyRead (DMixer::CMxObject& object, DMixer::Property property, ZTSrv_Parameters& parameters)
        : mStatus (object.GetWithParameters (property, parameters, mValue)), mType (getType (property))
    {
    }

    ~StPropertyRead()
    {
        if (mStatus == DMixer::kStatusOk && mType == kPTList)
            delete static_cast<juce::StringArray*> (mValue.GetPointer());
        else if (mStatus == DMixer::kStatusOk && mType == kPTDictionary)
            delete static_cast<juce::StringPairArray*> (mValue.GetPointer());
    }

    bool succeeded() const { return mStatus == DMixer::kStatusOk; }
    DMixer::Status getStatus() const { return mStatus; }
    const DMixer::PropValue& getValue() const { return mValue; }

private:
    static PropertyType getType (DMixer::Property property)
    {
        return DMixer::IsProperty (property) ? g_PropertyDescriptions[static_cast<size_t> (property)].type
                                             : kPTInt;
    }

    DMixer::PropValue mValue;
    const DMixer::Status mStatus;
    const PropertyType mType;

    JUCE_DECLARE_NON_COPYABLE (StPropertyRead)
};
