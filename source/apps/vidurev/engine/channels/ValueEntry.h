#pragma once

#include "ZTToolkit.h"

/** An information record or a part of one. The keys keep their order. */
inline juce::var makeRecord (std::initializer_list<std::pair<const char*, juce::var>> properties)
{
    auto* record = new juce::DynamicObject;
    for (const auto& [key, value] : properties)
        record->setProperty (key, value);
    return record;
}

/** One choice in the "values" list of an information record. */
inline juce::var makeValueEntry (const juce::String& text, int value)
{
    return makeRecord ({ { "value", value }, { "string", text } });
}

/** An information record that offers values to choose from. */
inline juce::var makeChoices (const char* type, const juce::var& values)
{
    return makeRecord ({ { "type", type }, { "values", values } });
}
