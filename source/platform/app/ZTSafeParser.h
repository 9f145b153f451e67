#pragma once

#include "ZTToolkit.h"

/** The toolkit's parsers, for text that comes from outside. They call themselves for every level and compare each
    name with all others, so a text has its limits; and who sends many is refused when he keeps bringing new names
    (ZTSenderNames). XML that defines a document type or entities counts as invalid. So does XML with texts beside
    elements, which the toolkit breaks down at when it writes it in a single line.

    For each sign like &quot; in an attribute the toolkit copies all that it has read of it. Attributes that would take it
    seconds are left empty. */
namespace ZTSafeParser
{
constexpr size_t cAnyNumber = std::numeric_limits<size_t>::max();

struct Limits
{
    size_t names = 4096; ///< different ones
    int depth = 256;
    size_t values = cAnyNumber; ///< of all kinds: who reads them makes an object of each
};

/** The value of a JSON object or array; void when the text is not valid. */
juce::var parseJson (const juce::String& text, const Limits& limits = {});

/** The top element, or null when the text is not valid. */
std::unique_ptr<juce::XmlElement> parseXml (const juce::String& text, const Limits& limits = {});

/** The same for a file that a user may have got from anywhere; null also when it cannot be read. Whoever has the toolkit read
    the file once more wants to know whether anything was left out. */
std::unique_ptr<juce::XmlElement> parseXmlFile (const juce::File& file, const Limits& limits = {},
                                                bool* isWhole = nullptr);

/** Bytes in the toolkit's own text form, "COUNT.LETTERS". False when the text is too short for their number. */
bool parseBytes (const juce::String& text, juce::MemoryBlock& bytes);
} // namespace ZTSafeParser
