#include "platform/app/ZTSafeParser.h"

#include <cstring>
#include <string_view>
#include <unordered_set>

namespace
{
constexpr int cMaxDepth = 256;

constexpr size_t cMaxNames = 4096;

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
    std::unordered_set<std::string_view> names;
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

    return true;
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

        return mDepth == 0;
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

    bool skipTag()
    {
        constexpr auto cInNames = "_-:.";
        mHasElement = true;

        if (! skip ("<") || ! skipName (cInNames))
            return false;

        for (;;)
        {
            mText = skipSpace (mText);

            if (skip ("/>"))
                return true;

            if (skip (">"))
                return ++mDepth <= cMaxDepth;

            if (! skipName (cInNames) || ! skipEquals())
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
    int mDepth = 0;
    bool mHasElement = false;
};
} // namespace

juce::var ZTSafeParser::parseJson (const juce::String& text)
{
    juce::var result;

    if (isJsonHarmless (text.toRawUTF8()) && juce::JSON::parse (text, result).failed())
        return {};

    return result;
}

std::unique_ptr<juce::XmlElement> ZTSafeParser::parseXml (const juce::String& text)
{
    return XmlCheck (text.toRawUTF8()).isPlainAndShallow() ? juce::parseXML (text) : nullptr;
}

std::unique_ptr<juce::XmlElement> ZTSafeParser::parseXmlFile (const juce::File& file)
{
    return parseXml (file.loadFileAsString());
}
