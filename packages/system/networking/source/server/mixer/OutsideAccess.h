#pragma once

#include "vocabulary/CMxObject.h"

/** What other programs may do with a property, over the network and over pipes alike. */
namespace OutsideAccess
{
/** 0 when the property may be set from outside, else the status the setter gets. */
DMixer::Status checkSet (DMixer::CMxObject& object, DMixer::Property property);

/** The number that stands for a plug-in instance outside this process; 0 for any other address. */
juce::int64 getInstanceNumber (const void* address);

/** The value as others may see it: addresses become numbers of instances, or nothing. */
DMixer::PropValue withoutAddresses (DMixer::Property property, const DMixer::PropValue& value);
} // namespace OutsideAccess
