#pragma once

#include "ZTToolkit.h"

#include <memory>

/** The state of an object as undo records keep it. Unlike in sessions, an empty insert has a state too. */
namespace ObjectXml
{
/** Null when the path names no object. */
std::unique_ptr<juce::XmlElement> take (const juce::String& path);

/** Does nothing when the object is gone or there is no state. */
void load (const juce::String& path, const juce::XmlElement* state);
} // namespace ObjectXml
