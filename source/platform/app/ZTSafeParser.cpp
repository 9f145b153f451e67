#include "platform/app/ZTSafeParser.h"

#include <cstring>

namespace
{
constexpr int cMaxDepth = 256;

bool isJsonShallow (const char* text)
{
    int depth = 0;
    char quote = 0;

    for (; *text != 0; ++text)
    {
        if (quote != 0)
        {
            if (*text == '\\' && text[1] != 0)
                ++text;
            else if (*text == quote)
                quote = 0;
        }
        else if (*text == '"' || *text == '\'')
            quote = *text;
        else if (*text == '{' || *text == '[')
        {
            if (++depth > cMaxDepth)
                return false;
        }
        else if (*text == '}' || *text == ']')
            --depth;
    }

    return true;
}

/** Returns the place behind `end`, or the end of the text. */
const char* skipPast (const char* text, const char* end)
{
    const auto* found = std::strstr (text, end);
    return found != nullptr ? found + std::strlen (end) : text + std::strlen (text);
}

bool startsWith (const char* text, const char* start)
{
    return std::strncmp (text, start, std::strlen (start)) == 0;
}

/** Returns the ">" of a tag, or the end of the text. */
const char* findTagEnd (const char* text)
{
    char quote = 0;

    for (; *text != 0 && (quote != 0 || *text != '>'); ++text)
    {
        if (quote != 0)
            quote = *text == quote ? 0 : quote;
        else if (*text == '"' || *text == '\'')
            quote = *text;
    }

    return text;
}

bool isXmlPlainAndShallow (const char* text)
{
    int depth = 0;

    while ((text = std::strchr (text, '<')) != nullptr)
    {
        if (startsWith (text, "<!--"))
            text = skipPast (text, "-->");
        else if (startsWith (text, "<![CDATA["))
            text = skipPast (text, "]]>");
        else if (startsWith (text, "<?"))
            text = skipPast (text, "?>");
        else if (text[1] == '!')
            return false;
        else
        {
            const auto* end = findTagEnd (text);

            if (text[1] == '/')
                --depth;
            else if (end[-1] != '/' && ++depth > cMaxDepth)
                return false;

            text = end;
        }
    }

    return true;
}
} // namespace

juce::var ZTSafeParser::parseJson (const juce::String& text)
{
    juce::var result;

    if (isJsonShallow (text.toRawUTF8()) && juce::JSON::parse (text, result).failed())
        return {};

    return result;
}

std::unique_ptr<juce::XmlElement> ZTSafeParser::parseXml (const juce::String& text)
{
    return isXmlPlainAndShallow (text.toRawUTF8()) ? juce::parseXML (text) : nullptr;
}
