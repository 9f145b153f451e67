/*
 * Tells rich text from plain text by the first bytes, not by the name of the file, and builds the
 * paragraphs of plain text itself. Blank lines cut plain text into blocks, and the indent of a
 * block's first line decides whether it is joined into one flowing paragraph or becomes a heading.
 */
#include "licence-pane/LicenceText.h"

namespace
{
constexpr const char* richTextStart = "{\\rtf";

/** Lines that stand this far in are headings in the middle of the page. */
constexpr int headingIndent = 12;

int indentOf (const juce::String& line) { return line.length() - line.trimStart().length(); }

void addPlain (LicenceText& text, const juce::StringArray& lines)
{
    constexpr float between = 8, ofHeading = 3, perBlank = 4;
    if (lines.isEmpty())
        return;

    if (indentOf (lines[0]) < headingIndent)
    {
        // The first two blanks count as margin: an indent of 6 gives 16 points, and one of 2 or
        // less gives none.
        const float indent = perBlank * (float) std::max (0, indentOf (lines[0]) - 2);
        juce::StringArray words;
        words.addTokens (lines.joinIntoString (" "), false);
        words.removeEmptyStrings();
        text.paragraphs.push_back (
            { { { words.joinIntoString (" ") } }, LicenceText::Place::left, indent, between });
        return;
    }
    // Heading lines stay separate, 3 points apart, with 8 after the last; the first is bold and
    // larger.
    for (int i = 0; i < lines.size(); ++i)
        text.paragraphs.push_back ({ { { lines[i].trim(), i == 0, false, i == 0 ? 13.0f : 12.0f } },
                                     LicenceText::Place::centre,
                                     0,
                                     i + 1 < lines.size() ? ofHeading : between });
}
} // namespace

LicenceText LicenceText::read (const juce::File& document)
{
    const auto file = document.isDirectory() ? document.getChildFile ("TXT.rtf") : document;
    juce::MemoryBlock bytes;
    file.loadFileAsData (bytes);
    const std::string source (static_cast<const char*> (bytes.getData()), bytes.getSize());
    return source.rfind (richTextStart, 0) == 0
               ? fromRichText (source)
               : fromPlainText (juce::String::fromUTF8 (source.data(), (int) source.size()));
}

LicenceText LicenceText::fromPlainText (const juce::String& source)
{
    LicenceText text;
    juce::StringArray block;
    for (const auto& line : juce::StringArray::fromLines (source))
    {
        // A form feed alone also counts as blank, so it ends a block.
        if (line.isNotEmpty() && ! line.containsOnly (" \t\f"))
        {
            block.add (line);
            continue;
        }
        addPlain (text, block);
        block.clear();
    }
    // The last block has no blank line after it to pass it on.
    addPlain (text, block);
    return text;
}
