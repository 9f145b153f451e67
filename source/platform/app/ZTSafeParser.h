#pragma once

#include "ZTToolkit.h"

/** The toolkit's parsers, for text that comes from outside. They call themselves for every level, so a text
    nested more than 256 deep counts as invalid, and so does XML that defines a document type or entities. They
    also compare each name with all others, so more than 4096 different ones are not valid either, nor are new
    ones when earlier texts have just brought thousands. */
namespace ZTSafeParser
{
/** The value of a JSON object or array; void when the text is not valid. */
juce::var parseJson (const juce::String& text);

/** The top element, or null when the text is not valid. */
std::unique_ptr<juce::XmlElement> parseXml (const juce::String& text);

/** The same for a file that a user may have got from anywhere; null also when it cannot be read. */
std::unique_ptr<juce::XmlElement> parseXmlFile (const juce::File& file);

/** Bytes in the toolkit's own text form, "COUNT.LETTERS". False when the text is too short for their number. */
bool parseBytes (const juce::String& text, juce::MemoryBlock& bytes);
} // namespace ZTSafeParser
