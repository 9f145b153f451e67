#pragma once

#include "engine/channels/ValueEntry.h"

#include <vector>

/** The values of an int property that clients may choose from, with the texts they show. */
using Choices = std::vector<std::pair<int, const char*>>;

/** The information record of such a property. */
inline juce::var makeChoiceRecord (const Choices& choices, bool readOnly = false)
{
    juce::Array<juce::var> values;
    for (const auto& [value, text] : choices)
        values.add (makeValueEntry (text, value));

    auto* record = new juce::DynamicObject;
    record->setProperty ("type", "int");
    if (readOnly)
        record->setProperty ("readonly", true);
    record->setProperty ("values", values);
    return record;
}
