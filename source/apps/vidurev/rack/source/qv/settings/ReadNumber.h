#pragma once

#include "ZTToolkit.h"

/** The whole number with which a typed text begins, 0 without one. One that is too long stays large. */
inline int ReadNumber (const juce::String& text)
{
    constexpr double largest = 1.0e9;
    const auto digits = text.trimStart().initialSectionContainingOnly ("-0123456789");
    return static_cast<int> (juce::jlimit (-largest, largest, digits.getDoubleValue()));
}
