#pragma once

#include "vocabulary/Vocabulary.h"

/** A value where an object keeps it, for tables of properties that are nothing but kept. */
struct KeptValue
{
    KeptValue (int& value) : integer (&value) {}
    KeptValue (std::uint64_t& value) : longInteger (&value) {}
    KeptValue (float& value) : number (&value) {}
    KeptValue (juce::String& value) : text (&value) {}

    void Read (DMixer::PropValue&) const;
    void Write (const DMixer::PropValue&) const;

    int* integer = nullptr;
    std::uint64_t* longInteger = nullptr;
    float* number = nullptr;
    juce::String* text = nullptr;
};
