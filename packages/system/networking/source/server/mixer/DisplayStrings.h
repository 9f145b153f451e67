#pragma once

#include "engine/model/CMxBase.h"

/** Some properties are numbers in the engine and display texts on the wire; their information lists the
    pairs. */
namespace DisplayStrings
{
/** The display text of a value, or void when the property has none for it. */
juce::var fromValue (CMxBase& object, DMixer::Property property, const juce::var& value);

/** Sets the number that the text stands for, whatever its letter case. -3 when it stands for none. */
DMixer::Status set (CMxBase& object, DMixer::Property property, const juce::String& text);

/** Turns a property's information into that of a text property with the display texts as its values. */
juce::var describe (const juce::var& information);
} // namespace DisplayStrings
