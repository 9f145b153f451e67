#pragma once

#include "ZTToolkit.h"

/** A parameter of a sample plug-in, from 0 to 1 for its host, and what people see of it. */
struct SampleParameter
{
    enum Kind
    {
        knob,
        switchKey,
        steps,
        power
    };

    const char* name;
    Kind kind;
    float initial;

    // Of knobs.
    float minimum = 0, maximum = 1;
    const char* unit = "";

    // Of parameters with steps.
    std::vector<const char*> stepNames = {};

    int numSteps() const { return kind == knob ? 0 : kind == steps ? int (stepNames.size()) : 2; }

    /** From 0 on. */
    int stepOf (float value) const { return juce::roundToInt (value * float (numSteps() - 1)); }
    float valueOf (int step) const { return float (step) / float (numSteps() - 1); }

    float inUnit (float value) const { return minimum + value * (maximum - minimum); }

    /** Values below 0 and above it lie on both sides of the top. */
    bool isBipolar() const { return minimum < 0 && maximum > 0; }

    juce::String textOf (float value) const
    {
        if (kind == steps)
            return stepNames[size_t (stepOf (value))];
        if (kind != knob)
            return value >= 0.5f ? "On" : "Off";
        const float number = inUnit (value);
        return (isBipolar() && number > 0 ? "+" : "")
               + (maximum - minimum < 100 ? juce::String (number, 1)
                                          : juce::String (juce::roundToInt (number)));
    }
};
