#pragma once

#include "ZTToolkit.h"

/** Whether a client's copy stands for the value that the mixer has. */
inline bool isSameValue (const juce::var& copy, const juce::var& original)
{
    if (copy.isDouble() || original.isDouble())
        return std::abs (static_cast<float> (copy) - static_cast<float> (original)) < 1.0e-5f;

    if (copy.isBool() || original.isBool())
        return static_cast<bool> (copy) == static_cast<bool> (original);

    return copy.toString() == original.toString();
}
