#pragma once

#include "ZTToolkit.h"

/** One choice in the "values" list of an information record. */
inline juce::var makeValueEntry (const juce::String& text, int value)
{
    auto* entry = new juce::DynamicObject;
    entry->setProperty ("value", value);
    entry->setProperty ("string", text);
    return entry;
}
