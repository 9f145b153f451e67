#include "platform/app/ZTSafeParser.h"

#include "platform/app/ZTSenderNames.h"
#include "platform/ZTFileOps.h"

#include <cstring>

namespace
{
constexpr size_t cMaxFileSize = 256 << 20; // many times a session with all its plug-ins

using ZTSafeParser::Limits;
using Names = ZTSenderNames::Names;

bool isSpace (char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

const char* skipSpace (const char* text)
{
    while (isSpace (*text))
        ++text;

    return text;
}

/** Returns the quote that ends the text which starts at `text`, or the end of everything. */
const char* findClosingQuote (const char* text)
{
    const auto quote = *text++;

    while (*text != 0 && *text != quote)
        text += *text == '\\' && text[1] != 0 ? 2 : 1;

    return text;
}

bool isJsonHarmless (const char* text, const Limits& limits)
{
    Names names;
    int depth = 0;
    size_t numValues = 0;

    for (; *text != 0; ++text)
    {
        if ((*text == '{' || *text == '[' || *text == ',') && ++numValues > limits.values)
            return false;

        if (*text == '{' || *text == '[')
        {
            if (++depth > limits.depth)
                return false;
        }
        else if (*text == '}' || *text == ']')
            --depth;
        else if (*text == '"' || *text == '\'')
        {
            const auto* end = findClosingQuote (text);

            if (*end == 0)
                return false;

            if (*skipSpace (end + 1) == ':')
                names.emplace (text, static_cast<size_t> (end - text));

            if (names.size() > limits.names)
                return false;

            text = end;
        }
    }

    return ZTSenderNames::addToCurrent (names);
}

//======================================================================================================================

/** Walks through XML up to the first fault. The toolkit's parser goes on behind a fault and may take for tags
    there what was hidden in quotes, so only a text without any is as deep as it looks. */
class XmlCheck
{
public:
    XmlCheck (const char* text, const Limits& limits)
        : mText (text), mLimits (limits), mContents (static_cast<size_t> (limits.depth) + 1)
    {
    }

    bool isPlainAndShallow()
    {
        do
        {
            const auto* text = mText;

            if (! skipTextUntil ('<') || (! std::all_of (text, mText, isSpace) && ! mayHold (texts)))
                return false;

            if (skip ("<!--"))
                skipPast ("-->");
            else if (skip ("<![CDATA["))
            {
                if (! mayHold (texts))
                    return false;

                skipPast ("]]>");
            }
            else if (skip ("<?"))
                skipPast ("?>");
            else if (skip ("</"))
            {
                skipPast (">");

                if (--mDepth < 0)
                    return false;
            }
            else if (! mayHold (elements) || ! skipTag())
                return false;
        } while (! mHasElement || mDepth > 0);

        return mDepth == 0 && ZTSenderNames::addToCurrent (mNames);
    }

    /** Of attributes that the toolkit would take too long for. */
    const std::vector<std::pair<const char*, const char*>>& getSlowTexts() const { return mSlowTexts; }

private:
    enum Content : char
    {
        nothing,
        texts,
        elements
    };

    /** The toolkit reads texts beside elements, but breaks down when it writes them in a single line. */
    bool mayHold (Content content)
    {
        auto& present = mContents[static_cast<size_t> (mDepth)];
        const bool fits = mDepth == 0 || present == nothing || present == content;
        present = content;
        return fits;
    }

    bool skip (const char* expected)
    {
        const auto size = std::strlen (expected);
        const auto isThere = std::strncmp (mText, expected, size) == 0;
        mText += isThere ? size : 0;
        return isThere;
    }

    void skipPast (const char* end)
    {
        const auto* found = std::strstr (mText, end);
        mText = found != nullptr ? found + std::strlen (end) : mText + std::strlen (mText);
    }

    /** False when the text ends first. */
    bool skipTextUntil (char end)
    {
        const char stops[] = { end, '&', 0 };

        while (*(mText += std::strcspn (mText, stops)) == '&')
            if (++mText; ! (skipName ("#") && skip (";")))
                return false;

        return *mText == end;
    }

    bool skipName (const char* others)
    {
        const auto* start = mText;

        while (juce::CharacterFunctions::isLetterOrDigit (*mText)
               || (*mText != 0 && std::strchr (others, *mText) != nullptr))
            ++mText;

        return mText != start;
    }

    bool takeName()
    {
        const auto* start = mText;

        if (! skipName ("_-:."))
            return false;

        mNames.emplace (start, static_cast<size_t> (mText - start));
        return mNames.size() <= mLimits.names && ++mNumValues <= mLimits.values;
    }

    bool skipTag()
    {
        mHasElement = true;

        if (! skip ("<") || ! takeName())
            return false;

        for (;;)
        {
            mText = skipSpace (mText);

            if (skip ("/>"))
                return true;

            if (skip (">"))
            {
                if (++mDepth > mLimits.depth)
                    return false;

                mContents[static_cast<size_t> (mDepth)] = nothing;
                return true;
            }

            if (! takeName() || ! skipEquals())
                return false;

            const auto quote = *mText++;
            const auto* value = mText;

            if ((quote != '"' && quote != '\'') || ! skipTextUntil (quote))
                return false;

            noteCost (value);

            ++mText;
        }
    }

    /** Of an attribute that ends here. */
    void noteCost (const char* value)
    {
        constexpr auto mostCopiedBytes = 1e9; // a second's work
        const auto cost =
            static_cast<double> (mText - value) * static_cast<double> (std::count (value, mText, '&'));
        if (mCopiedBytes + cost > mostCopiedBytes)
            mSlowTexts.emplace_back (value, mText);
        else
            mCopiedBytes += cost;
    }

    bool skipEquals()
    {
        mText = skipSpace (mText);

        if (! skip ("="))
            return false;

        mText = skipSpace (mText);
        return *mText != 0;
    }

    const char* mText;
    const Limits mLimits;
    Names mNames;
    size_t mNumValues = 0; ///< elements and attributes
    int mDepth = 0;
    std::vector<Content> mContents; ///< of the elements around this place
    std::vector<std::pair<const char*, const char*>> mSlowTexts;
    double mCopiedBytes = 0; ///< by the toolkit, in the other attributes
    bool mHasElement = false;
};

std::unique_ptr<juce::XmlElement> parse (const juce::String& text, const Limits& limits, bool& isWhole)
{
    const auto* next = text.toRawUTF8();
    XmlCheck check (next, limits);
    if (! check.isPlainAndShallow())
        return nullptr;

    isWhole = check.getSlowTexts().empty();
    if (isWhole)
        return juce::parseXML (text);

    std::string rest;
    for (const auto& [start, end] : check.getSlowTexts())
    {
        rest.append (next, start);
        next = end;
    }
    return juce::parseXML (juce::String::fromUTF8 (rest.append (next).c_str()));
}

/** The half of a letter that is written as "\\ud83e\\udd41"; 0 when there is none. */
juce::uint32 halfAt (const char* text, juce::uint32 first)
{
    if (text[0] != '\\' || text[1] != 'u')
        return 0;

    juce::uint32 half = 0;
    for (int i = 2; i < 6; ++i)
    {
        const int digit =
            juce::CharacterFunctions::getHexDigitValue (static_cast<juce::juce_wchar> (text[i]));
        if (digit < 0)
            return 0;
        half = half * 16 + static_cast<juce::uint32> (digit);
    }
    constexpr juce::uint32 numHalves = 0x400;
    return half >= first && half < first + numHalves ? half : 0;
}

/** The toolkit's reader makes two letters of such a pair, and neither of them is one. Nor is a half that stands alone: other
    programs would refuse all that repeats it. */
juce::String withWholeLetters (const juce::String& text)
{
    constexpr juce::uint32 high = 0xd800, low = 0xdc00, unknownLetter = 0xfffd;
    constexpr int halfLength = 6;
    std::string whole;
    const char *done = text.toRawUTF8(), *next = done;
    while ((next = std::strchr (next, '\\')) != nullptr)
    {
        const auto first = halfAt (next, high), second = first != 0 ? halfAt (next + halfLength, low) : 0;
        if (first == 0 && halfAt (next, low) == 0)
        {
            next += next[1] != 0 ? 2 : 1; // a backslash may be meant itself
            continue;
        }
        const auto letter = second != 0 ? 0x10000 + ((first - high) << 10) + (second - low) : unknownLetter;
        whole.append (done, next)
            .append (juce::String::charToString (static_cast<juce::juce_wchar> (letter)).toRawUTF8());
        done = next += (second != 0 ? 2 : 1) * halfLength;
    }
    return whole.empty() ? text : juce::String::fromUTF8 (whole.append (done).c_str());
}
} // namespace

juce::var ZTSafeParser::parseJson (const juce::String& text, const Limits& limits)
{
    juce::var result;

    if (isJsonHarmless (text.toRawUTF8(), limits)
        && juce::JSON::parse (withWholeLetters (text), result).failed())
        return {};

    return result;
}

std::unique_ptr<juce::XmlElement> ZTSafeParser::parseXml (const juce::String& text, const Limits& limits)
{
    bool isWhole = true;
    return parse (text, limits, isWhole);
}

std::unique_ptr<juce::XmlElement> ZTSafeParser::parseXmlFile (const juce::File& file, const Limits& limits,
                                                              bool* isWhole)
{
    std::string text;
    if (! ZTFileOps::readWhole (file.getFullPathName().toStdString(), cMaxFileSize, text))
        return nullptr;
    bool ignored = true;
    return parse (juce::String::createStringFromData (text.data(), static_cast<int> (text.size())), limits,
                  isWhole != nullptr ? *isWhole : ignored);
}

bool ZTSafeParser::parseBytes (const juce::String& text, juce::MemoryBlock& bytes)
{
    const int point = text.indexOfChar ('.');
    const auto size = text.substring (0, point).getLargeIntValue();
    return point > 0 && text.substring (0, point).containsOnly ("0123456789") && point < 12
           && size <= (juce::int64) (text.length() - point - 1) * 6 / 8 && bytes.fromBase64Encoding (text);
}
