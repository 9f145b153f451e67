#pragma once

#include "vocabulary/Vocabulary.h"

namespace DMixer
{

/** Values as JSON has them. Both return false for a property of a type that has no such form, and leave the output
    alone. */
bool getPropertyValueVar (Property, const PropValue& value, juce::var& out);
bool setPropertyValueFromVar (Property, const juce::var& value, PropValue& out);

} // namespace DMixer
