#pragma once

#include "vocabulary/Vocabulary.h"

/** What a property is called in paths. */
inline juce::String MxClnt_PropertyName (DMixer::Property property)
{
    return g_PropertyDescriptions[property].pathName;
}
