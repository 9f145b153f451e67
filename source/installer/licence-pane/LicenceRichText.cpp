/*
 * Turns rich text into paragraphs of styled runs in one pass over the bytes. Text moves through
 * three stores: raw bytes in the document's code page, the decoded text of the current run, and
 * the runs of the current paragraph. A change of style or the end of a group or paragraph empties
 * the first two into the third. Groups form a stack, so that style and skipping end with the brace
 * that closes them. Control words that aren't known here have no effect.
 */
#include "licence-pane/LicenceText.h"

#include <iconv.h>

namespace
{
/** The bytes of a code page as text; what the page doesn't have is left out. */
juce::String decode (std::string bytes, const std::string& codePage)
{
    const auto converter = ::iconv_open ("UTF-8", codePage.c_str());
    // For a code page that iconv doesn't know, the bytes are taken as UTF-8.
    if (converter == reinterpret_cast<iconv_t> (-1))
        return juce::String::fromUTF8 (bytes.c_str());

    // A character takes at most four bytes in UTF-8, so three bytes of input get room for 16.
    std::string out (bytes.size() * 4 + 4, '\0');
    char *from = bytes.data(), *to = out.data();
    size_t left = bytes.size(), room = out.size();
    // On a byte it can't convert, iconv stops with from and left at that byte. It is stepped over
    // and the rest goes on: "a", 0x81, "b" in CP1252 becomes "ab".
    while (left > 0 && ::iconv (converter, &from, &left, &to, &room) == (size_t) -1 && left > 0)
    {
        ++from;
        --left;
    }
    ::iconv_close (converter);
    return juce::String::fromUTF8 (out.data(), (int) (out.size() - room));
}

class RichTextReader
{
public:
    explicit RichTextReader (const std::string& source) : source (source) {}

    LicenceText read()
    {
        // The outermost group, which readNext() doesn't pop even for a surplus closing brace, so
        // groups.back() is valid throughout.
        groups.push_back ({});
        while (at < source.size())
            readNext();
        // The last paragraph may lack its closing \par.
        endRun();
        if (! paragraph.runs.empty())
            text.paragraphs.push_back (paragraph);
        return text;
    }

private:
    // An opening brace copies the current group, so inner groups inherit the style and the
    // skipping, and changes in them are undone at the closing brace.
    struct Group
    {
        LicenceText::Run style;
        bool isSkipped = false;
        int charactersForUnicode = 1;
    };

    void readNext()
    {
        // Bare line breaks only wrap the source and are dropped; a break after a backslash does
        // end a paragraph.
        const char c = source[at++];
        if (c == '{')
            groups.push_back (groups.back());
        else if (c == '}')
        {
            // Before the pop, because the run takes its style from the group that is on top.
            endRun();
            if (groups.size() > 1)
                groups.pop_back();
        }
        else if (c == '\\')
            readControl();
        else if (c != '\r' && c != '\n')
            addByte (c);
    }

    void readControl()
    {
        const char c = at < source.size() ? source[at] : '\0';
        if (std::isalpha ((unsigned char) c))
            return readWord();
        ++at;
        switch (c)
        {
            case '\'':
                addByte ((char) juce::String (source.substr (at, 2)).getHexValue32());
                // A source that breaks off after one digit mustn't push the position past the end.
                at = std::min (at + 2, source.size());
                break;
            case '*':
                groups.back().isSkipped = true;
                break; // something newer than this reader
            case '~':
                addText (juce::String::charToString (0xa0));
                break;
            case '_':
                addText ("-");
                break;
            case '\r':
            case '\n':
                endParagraph();
                break;
            case '-':
            case ':':
            case '|':
                break;
            default:
                addByte (c);
        }
    }

    void readWord()
    {
        const auto start = at;
        while (at < source.size() && std::isalpha ((unsigned char) source[at]))
            ++at;
        const auto word = source.substr (start, at - start);

        // A number may follow the word directly, with a minus in the first place only. In "\fs24
        // Text" the word is fs, the number 24, and the one space after it belongs to the word.
        const auto numberStart = at;
        while (at < source.size()
               && (std::isdigit ((unsigned char) source[at]) || (at == numberStart && source[at] == '-')))
            ++at;
        const bool hasNumber = at > numberStart;
        // Nine characters fit an int, so a longer number is cut instead of overflowing.
        const int number =
            hasNumber
                ? std::atoi (source.substr (numberStart, std::min<size_t> (at - numberStart, 9)).c_str())
                : 0;
        if (at < source.size() && source[at] == ' ')
            ++at;
        apply (word, hasNumber, number);
    }

    void apply (const std::string& word, bool hasNumber, int number)
    {
        // Groups that hold tables, pictures or instructions, not text of the document. Of a field
        // the instruction is left out, while its result is read as usual.
        static const std::set<std::string> unseen = { "fonttbl",   "colortbl", "stylesheet", "info",
                                                      "pict",      "header",   "footer",     "object",
                                                      "listtable", "fldinst" };
        static const std::map<std::string, juce::juce_wchar> signs = {
            { "tab", '\t' },      { "line", '\n' },        { "bullet", 0x2022 },
            { "endash", 0x2013 }, { "emdash", 0x2014 },    { "lquote", 0x2018 },
            { "rquote", 0x2019 }, { "ldblquote", 0x201c }, { "rdblquote", 0x201d }
        };
        // \b and \b1 switch on, \b0 switches off.
        const bool isOn = ! hasNumber || number != 0;
        auto& style = groups.back().style;

        if (unseen.count (word) > 0)
            groups.back().isSkipped = true;
        else if (const auto found = signs.find (word); found != signs.end())
            addText (juce::String::charToString (found->second));
        else if (word == "par")
            endParagraph();
        else if (word == "pard")
            paragraph.place = LicenceText::Place::left;
        else if (word == "qc" || word == "qr" || word == "ql")
            paragraph.place = word == "qc"   ? LicenceText::Place::centre
                              : word == "qr" ? LicenceText::Place::right
                                             : LicenceText::Place::left;
        else if (word == "ansicpg")
            codePage = number == 10000 ? "MACINTOSH" : "CP" + std::to_string (number);
        else if (word == "mac")
            codePage = "MACINTOSH";
        else if (word == "uc")
            groups.back().charactersForUnicode = number;
        else if (word == "u")
            addUnicode ((juce::uint16) number);
        else if (word == "b" || word == "i" || word == "fs" || word == "plain")
        {
            // The text so far has to be stored under the old style before that changes.
            endRun();
            if (word == "b")
                style.isBold = isOn;
            else if (word == "i")
                style.isItalic = isOn;
            else if (word == "fs")
                style.points = juce::jlimit (6.0f, 72.0f, (float) number / 2);
            else
                style = {};
        }
    }

    /** Beyond 16 bits a character comes as two. What follows is for readers that know neither. */
    void addUnicode (juce::uint16 unit)
    {
        // Units above 32767 are written as negative numbers, which the cast to 16 bits puts right:
        // -10179 is 0xd83d and -8704 is 0xde00. The first is kept, and with the second it gives
        // 0x10000 + 0xf600, that is 0x1f600.
        if ((unit & 0xfc00) == 0xd800)
            firstHalf = unit;
        else if ((unit & 0xfc00) == 0xdc00)
            addText (juce::String::charToString (
                (juce::juce_wchar) (0x10000 + (((firstHalf & 0x3ff) << 10) | (unit & 0x3ff)))));
        else
            addText (juce::String::charToString (unit));
        toSkip = groups.back().charactersForUnicode;
    }

    void addByte (char c)
    {
        if (toSkip > 0)
            --toSkip;
        else if (! groups.back().isSkipped)
            bytes += c;
    }

    void addText (const juce::String& more)
    {
        // Bytes that are still waiting come before the new text, so they have to be decoded first.
        decodeBytes();
        if (! groups.back().isSkipped)
            run += more;
    }

    void decodeBytes()
    {
        // Decoding waits until the bytes end, so that a character of two bytes, written as two \'
        // codes, reaches iconv whole.
        if (! bytes.empty())
            run += decode (std::exchange (bytes, {}), codePage);
    }

    void endRun()
    {
        decodeBytes();
        // Changes of style with no text between them leave no empty runs.
        if (run.isEmpty())
            return;
        auto styled = groups.back().style;
        styled.text = std::exchange (run, {});
        paragraph.runs.push_back (styled);
    }

    void endParagraph()
    {
        // A paragraph mark inside a skipped group mustn't break the visible text around it.
        if (groups.back().isSkipped)
            return;
        endRun();
        if (paragraph.runs.empty())
            paragraph.runs.push_back (groups.back().style); // an empty line
        text.paragraphs.push_back (paragraph);
        // The place stays, since alignment holds for the following paragraphs until \pard or
        // another alignment word.
        paragraph.runs.clear();
    }

    // A reference, so the source has to outlive the reader.
    const std::string& source;
    size_t at = 0;
    std::vector<Group> groups;
    std::string codePage = "CP1252", bytes;
    juce::String run;
    int toSkip = 0;
    juce::uint32 firstHalf = 0;
    LicenceText::Paragraph paragraph;
    LicenceText text;
};
} // namespace

LicenceText LicenceText::fromRichText (const std::string& source) { return RichTextReader (source).read(); }
