#include "usage/DataReporterHelpers.h"

#include "platform/ZTHostProcess.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstring>
#include <filesystem>

namespace
{
constexpr auto npos = std::string::npos;

bool IsSpace (char c) { return std::isspace ((unsigned char) c) != 0; }

/** The quote that ends the text whose first quote stands at `start`. */
size_t FindClosingQuote (const std::string& text, size_t start)
{
    for (size_t i = start + 1; i < text.size(); ++i)
        if (text[i] == '\\')
            ++i;
        else if (text[i] == '"')
            return i;
    return npos;
}

/** Where the value of that member begins. */
size_t FindValue (const std::string& json, const std::string& key)
{
    const auto name = "\"" + key + "\":";
    auto place = json.find (name);
    if (place == npos)
        return npos;
    for (place += name.size(); place < json.size() && IsSpace (json[place]);)
        ++place;
    return place < json.size() ? place : npos;
}

std::string Trimmed (std::string text)
{
    while (! text.empty() && IsSpace (text.back()))
        text.pop_back();
    text.erase (text.begin(), std::find_if_not (text.begin(), text.end(), IsSpace));
    return text;
}
} // namespace

bool DataReporterHelpers::jsonIsStartDelimiter (char c) { return c == '"' || c == '[' || c == '{'; }

size_t DataReporterHelpers::jsonGetValueEndIndex (const std::string& json, size_t start)
{
    if (start >= json.size())
        return npos;
    if (! jsonIsStartDelimiter (json[start]))
        return std::min (json.find_first_of (",]}", start), json.size()); // a number, true, false or null
    if (json[start] == '"')
    {
        const auto end = FindClosingQuote (json, start);
        return end == npos ? npos : end + 1;
    }

    const char open = json[start], close = open == '[' ? ']' : '}';
    int depth = 0;
    for (size_t i = start; i < json.size(); ++i)
        if (json[i] == '"')
        {
            i = FindClosingQuote (json, i);
            if (i == npos)
                return npos;
        }
        else if (json[i] == open)
            ++depth;
        else if (json[i] == close && --depth == 0)
            return i + 1;
    return npos;
}

std::string DataReporterHelpers::jsonGetValueForKey (const std::string& json, const std::string& key)
{
    const auto start = FindValue (json, key);
    const auto end = jsonGetValueEndIndex (json, start);
    if (end == npos)
        return {};

    auto value = json.substr (start, end - start);
    value.erase (std::remove_if (value.begin(), value.end(),
                                 [] (char c) { return c != 0 && std::strchr ("\r\n\t ", c); }),
                 value.end());
    if (! value.empty() && value.front() == '"')
        value.erase (0, 1);
    if (! value.empty() && value.back() == '"')
        value.pop_back();
    return value;
}

void DataReporterHelpers::jsonUpdateValueForKey (std::string& json, const std::string& key,
                                                 const std::string& value)
{
    const auto place = FindValue (json, key);
    const auto start = place != npos ? json.find ('"', place) : npos;
    const auto end = start != npos ? FindClosingQuote (json, start) : npos;
    if (end != npos)
        json.replace (start + 1, end - start - 1, value);
}

std::vector<std::string> DataReporterHelpers::jsonToStringArray (const std::string& text)
{
    std::vector<std::string> texts;
    for (auto start = text.find ('"'); start != npos;)
    {
        const auto end = FindClosingQuote (text, start);
        if (end == npos)
            break;
        texts.push_back (Trimmed (text.substr (start + 1, end - start - 1)));
        start = text.find ('"', end + 1);
    }
    return texts;
}

std::string DataReporterHelpers::jsonEscaped (const std::string& text)
{
    std::string escaped;
    for (const char c : text)
        if (c == '"' || c == '\\')
            escaped += { '\\', c };
        else if ((unsigned char) c < ' ')
        {
            char code[8];
            std::snprintf (code, sizeof (code), "\\u%04x", c);
            escaped += code;
        }
        else
            escaped += c;
    return escaped;
}

std::string DataReporterHelpers::jsonGetDeviceUuid (const std::string& record)
{
    auto uuid = jsonGetValueForKey (record, "device_id");
    if (! uuid.empty())
        return uuid;
    uuid = jsonGetValueForKey (record, "hardware_ids");
    uuid = uuid.substr (0, uuid.find (','));
    uuid.erase (
        std::remove_if (uuid.begin(), uuid.end(), [] (char c) { return c == '"' || c == '[' || c == ']'; }),
        uuid.end());
    return uuid;
}

bool DataReporterHelpers::isValidUserID (const std::string& userID)
{
    return ! userID.empty() && userID != unknownUserID && userID != "unknown";
}

std::string DataReporterHelpers::getHostAppFullPath()
{
    std::error_code error;
    return std::filesystem::read_symlink ("/proc/self/exe", error).string();
}

std::string DataReporterHelpers::getAppVersion() { return ZTHostProcess::get().version; }
