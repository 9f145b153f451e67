#pragma once

#include "ZTToolkit.h"

/** The whole mix as a file has it. It is made on the message thread; then any thread may write it. */
namespace SessionDocument
{
/** Null when there is no tree to save. */
std::unique_ptr<juce::XmlElement> make();

/** With what only the state of the next start says: who is isolated. */
std::unique_ptr<juce::XmlElement> makeState();

/** The element that says which session a state belongs to; null in a foreign document. */
juce::XmlElement* getSettings (const juce::XmlElement& document);

bool write (const juce::XmlElement& document, const juce::File&);

/** Writes a state as a session, and leaves it as it was. */
bool writeAsSession (juce::XmlElement& state, const juce::File&);
} // namespace SessionDocument
