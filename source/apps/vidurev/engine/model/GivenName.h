#pragma once

#include "vocabulary/Vocabulary.h"

/** The name that a user gives something. One of blanks is none. */
inline juce::String GivenName (const DMixer::PropValue& value)
{
    const auto name = value.GetString();
    return name.containsNonWhitespaceChars() ? name : juce::String();
}
