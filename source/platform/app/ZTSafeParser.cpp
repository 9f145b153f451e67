#include "platform/app/ZTSafeParser.h"

#include "platform/ZTFileOps.h"

#include <cstring>
#include <mutex>
#include <string_view>
#include <unordered_set>

namespace
{
constexpr int cMaxDepth = 256;
constexpr size_t cMaxFileSize = 256 << 20; // many times a session with all its plug-ins

using Names = std::unordered_set<std::string_view>;

constexpr size_t cMaxNames = 4096;

/** The names that texts have brought lately. The toolkit keeps all names in one sorted list, which every new one
    makes slower for everybody, and looks only now and then for those that nobody uses any more. So there is
    room for so many new ones at a time; texts that bring none always pass. */
class KnownNames
{
public:
    bool add (const Names& names)
    {
        const std::lock_guard<std::mutex> guard (mLock);
        const auto isNew = [this] (std::string_view name) { return mNames.count (std::string (name)) == 0; };
        const auto numNew = static_cast<size_t> (std::count_if (names.begin(), names.end(), isNew));

        if (numNew == 0)
            return true;

        if (mNames.size() + numNew > cMaxKnown)
        {
            const auto now = juce::Time::getMillisecondCounter();

            if (now - mLastCleared < cForgetMs)
                return false;

            mLastCleared = now;
            mNames.clear();
        }

        for (const auto& name : names)
            mNames.emplace (name);

        return true;
    }

private:
    static constexpr size_t cMaxKnown = 4 * cMaxNames;
    static constexpr juce::uint32 cForgetMs = 60000;

    std::mutex mLock;
    std::unordered_set<std::string> mNames;
    juce::uint32 mLastCleared = 0;
};

KnownNames& getKnownNames()
{
    static KnownNames names;
    return names;
}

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

bool isJsonHarmless (const char* text)
{
    Names names;
    int depth = 0;

    for (; *text != 0; ++text)
    {
        if (*text == '{' || *text == '[')
        {
            if (++depth > cMaxDepth)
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

            if (names.size() > cMaxNames)
                return false;

            text = end;
        }
    }

    return getKnownNames().add (names);
}

//==================================================================================================================

/** Walks through XML up to the first fault. The toolkit's parser goes on behind a fault and may take for tags
    there what was hidden in quotes, so only a text without any is as deep as it looks. */
class XmlCheck
{
public:
    explicit XmlCheck (const char* text) : mText (text) {}

    bool isPlainAndShallow()
    {
        do
        {
            if (! skipTextUntil ('<'))
                return false;

            if (skip ("<!--"))
                skipPast ("-->");
            else if (skip ("<![CDATA["))
                skipPast ("]]>");
            else if (skip ("<?"))
                skipPast ("?>");
            else if (skip ("</"))
            {
                skipPast (">");
                --mDepth;
            }
            else if (! skipTag())
                return false;
        } while (! mHasElement || mDepth > 0);

        return mDepth == 0 && getKnownNames().add (mNames);
    }

private:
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
        while (*mText != 0 && *mText != end)
            if (*mText++ == '&' && ! (skipName ("#") && skip (";")))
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
        return mNames.size() <= cMaxNames;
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
                return ++mDepth <= cMaxDepth;

            if (! takeName() || ! skipEquals())
                return false;

            const auto quote = *mText++;

            if ((quote != '"' && quote != '\'') || ! skipTextUntil (quote))
                return false;

            ++mText;
        }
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
    Names mNames;
    int mDepth = 0;
    bool mHasElement = false;
};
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

/** The toolkit's reader makes two letters of such a pair, and neither of them is one. */
juce::String withWholeLetters (const juce::String& text)
{
    constexpr juce::uint32 high = 0xd800, low = 0xdc00;
    constexpr int halfLength = 6;
    std::string whole;
    const char *done = text.toRawUTF8(), *next = done;
    while ((next = std::strchr (next, '\\')) != nullptr)
    {
        const auto first = halfAt (next, high), second = first != 0 ? halfAt (next + halfLength, low) : 0;
        if (second == 0)
        {
            next += next[1] != 0 ? 2 : 1; // a backslash may be meant itself
            continue;
        }
        const auto letter = juce::String::charToString (
            static_cast<juce::juce_wchar> (0x10000 + ((first - high) << 10) + (second - low)));
        whole.append (done, next).append (letter.toRawUTF8());
        done = next += 2 * halfLength;
    }
    return whole.empty() ? text : juce::String::fromUTF8 (whole.append (done).c_str());
}
} // namespace

juce::var ZTSafeParser::parseJson (const juce::String& text)
{
    juce::var result;

    if (isJsonHarmless (text.toRawUTF8()) && juce::JSON::parse (withWholeLetters (text), result).failed())
        return {};

    return result;
}

std::unique_ptr<juce::XmlElement> ZTSafeParser::parseXml (const juce::String& text)
{
    return XmlCheck (text.toRawUTF8()).isPlainAndShallow() ? juce::parseXML (text) : nullptr;
}

std::unique_ptr<juce::XmlElement> ZTSafeParser::parseXmlFile (const juce::File& file)
{
    std::string text;
    return ZTFileOps::readWhole (file.getFullPathName().toStdString(), cMaxFileSize, text)
               ? parseXml (juce::String::createStringFromData (text.data(), static_cast<int> (text.size())))
               : nullptr;
}

bool ZTSafeParser::parseBytes (const juce::String& text, juce::MemoryBlock& bytes)
{
    const int point = text.indexOfChar ('.');
    const auto size = text.substring (0, point).getLargeIntValue();
    return point > 0 && text.substring (0, point).containsOnly ("0123456789") && point < 12
           && size <= (juce::int64) (text.length() - point - 1) * 6 / 8 && bytes.fromBase64Encoding (text);
}
