#pragma once

#include "vocabulary/Vocabulary.h"
#include "server/mixer/PropertyNames.h"

/** What a property is called in paths. */
inline juce::String MxClnt_PropertyName (DMixer::Property property) { return cPropertyNames[property]; }
