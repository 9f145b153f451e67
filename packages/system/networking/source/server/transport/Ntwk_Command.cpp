#include "server/transport/Ntwk_Command.h"

#include "platform/app/ZTSafeParser.h"
#include "platform/app/ZTSenderNames.h"
#include "server/transport/Ntwk_Utils.h"

#include <cctype>
#include <charconv>
#include <cstring>

namespace
{
constexpr std::pair<const char*, Ntwk_Command::ECmd> cVerbs[] = { { "get", Ntwk_Command::get },
                                                                  { "set", Ntwk_Command::set },
                                                                  { "post", Ntwk_Command::post },
                                                                  { "data", Ntwk_Command::data },
                                                                  { "subscribe", Ntwk_Command::subscribe },
                                                                  { "unsubscribe",
                                                                    Ntwk_Command::unsubscribe } };

constexpr int cMaxDecimalPlaces = 15;

/** The toolkit searches a whole URL again for each of its parameters. */
constexpr size_t cMaxURLBytes = 16u << 10;
constexpr int cMaxParameters = 64;

bool isSpace (char c) { return std::isspace (static_cast<unsigned char> (c)) != 0; }

const char* skipSpace (const char* text, const char* end) { return std::find_if_not (text, end, isSpace); }

/** The text up to the next white space; moves behind the white space that follows. */
juce::String takeToken (const char*& text, const char* end)
{
    const auto* start = text;
    text = std::find_if (text, end, isSpace);
    const auto token = juce::String::fromUTF8 (start, static_cast<int> (text - start));
    text = skipSpace (text, end);
    return token;
}

/** A whole number, when the text is exactly how one is written. */
std::optional<juce::int64> readWholeNumber (const juce::String& text)
{
    const std::string_view digits (text.toRawUTF8(), text.getNumBytesAsUTF8());
    juce::int64 number = 0;
    const auto result = std::from_chars (digits.data(), digits.data() + digits.size(), number);

    if (digits.empty() || result.ec != std::errc() || text != juce::String (number))
        return {};

    return number;
}

bool fitsInInt (juce::int64 number) { return number == static_cast<int> (number); }

/** More than a request for everything in the largest mixer names. To read more would hold up the other clients. */
constexpr ZTSafeParser::Limits cRequestLimits{ 4096, 256, 100000 };

/** A name may be set to any text, and nobody could see or type the others. */
juce::String withoutControlCharacters (const juce::String& text)
{
    const auto isControl = [] (char c)
    { return (c >= 0 && c < ' ' && c != '\t' && c != '\n' && c != '\r') || c == '\x7f'; };
    auto bytes = text.toStdString();
    const auto end = std::remove_if (bytes.begin(), bytes.end(), isControl);

    if (end == bytes.end())
        return text;

    bytes.erase (end, bytes.end());
    return juce::String::fromUTF8 (bytes.c_str());
}

juce::var readData (const juce::String& text)
{
    if (text.startsWithChar ('"'))
        return withoutControlCharacters (text.substring (1, juce::jmax (1, text.length() - 1)));

    if (text.startsWithChar ('{'))
        return ZTSafeParser::parseJson (text, cRequestLimits);

    if (text == "true" || text == "false")
        return text == "true";

    if (text.containsChar ('.'))
        return text.getDoubleValue();

    if (const auto number = readWholeNumber (text))
        return fitsInInt (*number) ? juce::var (static_cast<int> (*number)) : juce::var (*number);

    return text;
}

/** The toolkit writes the bell character in a way that no other reader takes. */
juce::String toJson (const juce::var& value)
{
    const auto text = juce::JSON::toString (value, true, cMaxDecimalPlaces);
    std::string_view rest (text.toRawUTF8(), text.getNumBytesAsUTF8());

    if (rest.find ("\\a") == rest.npos)
        return text;

    std::string mended;

    for (size_t escape; (escape = rest.find ('\\')) != rest.npos; rest.remove_prefix (escape + 2))
        mended.append (rest, 0, escape)
            .append (rest[escape + 1] == 'a' ? "\\u0007" : rest.substr (escape, 2));

    return juce::String::fromUTF8 (mended.append (rest).c_str());
}

juce::String writeData (const juce::var& value)
{
    if (value.isBool())
        return value ? "true" : "false";

    if (value.isString())
        return '"' + value.toString() + '"';

    return value.isObject() || value.isArray() ? toJson (value) : value.toString();
}

juce::var createParameterObject (const juce::URL& url)
{
    auto* parameters = new juce::DynamicObject();

    for (int i = 0; i < url.getParameterNames().size(); ++i)
    {
        const auto& text = url.getParameterValues()[i];
        const auto number = readWholeNumber (text);
        const auto isInt = number && fitsInInt (*number);
        parameters->setProperty (url.getParameterNames()[i],
                                 isInt ? juce::var (static_cast<int> (*number)) : juce::var (text));
    }

    return parameters;
}
} // namespace

Ntwk_Command::Ntwk_Command (const char* verb, const juce::URL& url, const juce::var& value)
    : mCommand (verb), mURL (url), mData (value)
{
}

Ntwk_Command::Ntwk_Command (const char* verb, const Ntwk_Command* other) : mCommand (verb)
{
    TransferData (other);
}

int Ntwk_Command::StreamIn (const juce::MemoryBlock& message)
{
    const auto size = strnlen (message.begin(), message.getSize());

    if (message.isEmpty() || ! Ntwk_Utils::isUTF8 (message.begin(), size))
        return unknown;

    const auto* end = message.begin() + size;
    const auto* text = skipSpace (message.begin(), end);
    mCommand.clear();

    if (text != end && *text == '{')
    {
        readUpdate (juce::String::fromUTF8 (text, static_cast<int> (end - text)));
        return data;
    }

    mCommand = takeToken (text, end);
    const auto code = GetCommand();
    const auto isBatch = (code == subscribe || code == unsubscribe) && text != end && *text == '{';

    if (! isBatch)
    {
        const auto url = parseURL (takeToken (text, end));

        if (! url)
            return unknown;

        mURL = *url;
    }

    if (text != end)
        mData = readData (juce::String::fromUTF8 (text, static_cast<int> (end - text)).trim());
    else if (code == set)
        mData = juce::var(); // or a fader would jump to 0 dB

    return code;
}

void Ntwk_Command::readUpdate (const juce::String& text)
{
    mCommand = "data";
    const auto update = ZTSafeParser::parseJson (
        text, ZTSenderNames::isCurrentStranger() ? cRequestLimits : ZTSafeParser::Limits());
    const auto url = parseURL (update.getProperty ("path", {}).toString());

    if (! update.isObject() || ! url)
        return;

    mURL = *url;
    mParameters = update["parameters"];
    mData = update["data"];
    mError = update["error"].toString();
    mLog = update["log"].toString();
}

juce::MemoryBlock* Ntwk_Command::StreamOut (const juce::URL* url)
{
    juce::MemoryOutputStream stream (mBlock, false);

    if (GetCommand() == data)
        stream << toJson (createUpdateObject (url));
    else
    {
        const auto address = mURL.toString (true);
        stream << mCommand << ' ';

        if (address.isNotEmpty())
            stream << address << ' ';

        if (HasData())
            stream << writeData (mData);
    }

    stream.writeByte (0);
    stream.flush();
    return &mBlock;
}

juce::var Ntwk_Command::createUpdateObject (const juce::URL* url) const
{
    const auto& address = url != nullptr ? *url : mURL;
    auto* update = new juce::DynamicObject();
    juce::var result (update);
    update->setProperty ("path", Ntwk_Utils::getPath (address));

    if (! address.getParameterNames().isEmpty())
        update->setProperty ("parameters", createParameterObject (address));

    if (mError.isNotEmpty())
        update->setProperty ("error", mError);
    else if (mLog.isNotEmpty())
        update->setProperty ("log", mLog);
    else
        update->setProperty ("data", mData.hasProperty ("data") ? mData["data"] : mData);

    return result;
}

bool Ntwk_Command::canBeURL (const juce::String& text)
{
    const std::string_view bytes (text.toRawUTF8());
    return bytes.size() <= cMaxURLBytes && std::count (bytes.begin(), bytes.end(), '&') < cMaxParameters;
}

std::optional<juce::URL> Ntwk_Command::parseURL (const juce::String& text)
{
    if (! canBeURL (text))
        return {};

    const juce::URL url (text);

    // the toolkit's own count of the bytes stops at a damaged character
    for (const auto* parts : { &url.getParameterNames(), &url.getParameterValues() })
        for (auto& part : *parts)
            if (const auto* raw = part.toRawUTF8(); ! Ntwk_Utils::isUTF8 (raw, std::strlen (raw)))
                return {};

    // an answer repeats them as the names of values
    ZTSenderNames::Names names;
    for (auto& name : url.getParameterNames())
        names.insert (name.toRawUTF8());

    return ZTSenderNames::addToCurrent (names) ? std::optional<juce::URL> (url) : std::nullopt;
}

int Ntwk_Command::GetCommand() const
{
    for (auto& verb : cVerbs)
        if (mCommand == verb.first)
            return verb.second;

    return unknown;
}

void Ntwk_Command::TransferData (const Ntwk_Command* other)
{
    if (other == nullptr)
        return;

    mCommand = other->mCommand;
    mURL = other->mURL;
    mParameters = other->mParameters;
    mData = other->mData;
    mError = other->mError;
    mLog = other->mLog;
}

juce::String Ntwk_Command::GetParameter (const char* name) const { return GetParameter (mURL, name); }

juce::String Ntwk_Command::GetParameter (const juce::URL& url, const char* name)
{
    return url.getParameterValues()[url.getParameterNames().indexOf (name)];
}

void Ntwk_Command::SetAttr (const juce::String& name, const juce::var& value)
{
    if (auto* object = mData.getDynamicObject())
        object->setProperty (name, value);
}

juce::var Ntwk_Command::GetAttr (const juce::String& name) const { return mData.getProperty (name, {}); }

const juce::Array<juce::var>* Ntwk_Command::getArray (const juce::String& name) const
{
    auto* object = mData.getDynamicObject();
    return object != nullptr ? object->getProperty (name).getArray() : nullptr;
}

void Ntwk_Command::GetStringList (const juce::String& arrayName, const juce::String& key,
                                  std::vector<juce::String>& out) const
{
    out.clear();

    if (auto* array = getArray (arrayName))
        for (auto& entry : *array)
            if (const auto text = entry.getProperty (key, {}).toString(); text.isNotEmpty())
                out.push_back (text);
}

void Ntwk_Command::GetIntList (const juce::String& arrayName, const juce::String& key,
                               std::vector<int>& out) const
{
    if (! mData.isObject())
        return;

    out.clear();

    if (auto* array = getArray (arrayName))
        for (auto& entry : *array)
            if (entry.hasProperty (key))
                out.push_back (entry[juce::Identifier (key)]);
}

//==================================================================================================================

Ntwk_GetCommand::Ntwk_GetCommand (const juce::String& url) : Ntwk_Command ("get", juce::URL (url), 0) {}

Ntwk_GetCommand::Ntwk_GetCommand (const Ntwk_Command* other) : Ntwk_Command ("get", other) {}

Ntwk_SetCommand::Ntwk_SetCommand (const juce::String& url, const juce::var& value)
    : Ntwk_Command ("set", juce::URL (url), value)
{
}

Ntwk_SetCommand::Ntwk_SetCommand (const Ntwk_Command* other) : Ntwk_Command ("set", other) {}

bool Ntwk_SetCommand::GetBoolValue (bool& value) const
{
    value = mData;
    return mData.isBool() || mData.isInt();
}

bool Ntwk_SetCommand::GetIntValue (int& value) const
{
    value = mData;
    return mData.isInt();
}

bool Ntwk_SetCommand::GetInt64Value (long long& value) const
{
    value = static_cast<juce::int64> (mData);
    return mData.isInt64() || mData.isInt();
}

bool Ntwk_SetCommand::GetFloatValue (float& value) const
{
    value = mData;
    return mData.isDouble() || mData.isInt();
}

bool Ntwk_SetCommand::GetStringValue (juce::String& value) const
{
    value = mData.toString();
    return mData.isString();
}

Ntwk_PostCommand::Ntwk_PostCommand (const juce::String& url, const juce::var& arguments)
    : Ntwk_Command ("post", juce::URL (url), arguments)
{
}

Ntwk_PostCommand::Ntwk_PostCommand (const Ntwk_Command* other) : Ntwk_Command ("post", other) {}

Ntwk_SubscribeCommand::Ntwk_SubscribeCommand (const juce::String& url)
    : Ntwk_Command ("subscribe",
                    url.startsWithChar ('{') ? juce::URL::createWithoutParsing (url) : juce::URL (url), 0)
{
}

Ntwk_SubscribeCommand::Ntwk_SubscribeCommand (const Ntwk_Command* other) : Ntwk_Command ("subscribe", other)
{
}

Ntwk_UnsubscribeCommand::Ntwk_UnsubscribeCommand (const juce::String& url)
    : Ntwk_Command ("unsubscribe",
                    url.startsWithChar ('{') ? juce::URL::createWithoutParsing (url) : juce::URL (url), 0)
{
}

Ntwk_UnsubscribeCommand::Ntwk_UnsubscribeCommand (const Ntwk_Command* other)
    : Ntwk_Command ("unsubscribe", other)
{
}

//==================================================================================================================

Ntwk_UpdateCommand::Ntwk_UpdateCommand (const juce::URL& url)
    : Ntwk_Command ("data", url, new juce::DynamicObject())
{
}

Ntwk_UpdateCommand::Ntwk_UpdateCommand (const juce::URL& url, const juce::var& value)
    : Ntwk_Command ("data", url, value)
{
}

Ntwk_UpdateCommand::Ntwk_UpdateCommand (const Ntwk_Command* other) : Ntwk_Command ("data", other) {}

void Ntwk_UpdateCommand::appendToArray (const juce::String& arrayName, const juce::var& entry)
{
    auto* object = mData.getDynamicObject();

    if (object == nullptr)
        return;

    auto array = object->getProperty (arrayName);
    array.append (entry);
    object->setProperty (arrayName, array);
}

void Ntwk_UpdateCommand::AddArrayEntry (const juce::String& arrayName, const juce::String& key,
                                        const juce::String& value)
{
    auto* entry = new juce::DynamicObject();
    const juce::var owner (entry);
    entry->setProperty (key, value);
    appendToArray (arrayName, owner);
}

void Ntwk_UpdateCommand::AddArrayEntry (const juce::String& arrayName, const juce::String& value)
{
    appendToArray (arrayName, value);
}

void Ntwk_UpdateCommand::AddMultiEntry (const juce::var& entry)
{
    if (! mData.isArray())
        mData = juce::Array<juce::var>();

    mData.append (entry);
}

void Ntwk_UpdateCommand::GetArrayEntries (const juce::String& arrayName, const juce::String& key,
                                          std::vector<juce::String>& out) const
{
    std::vector<juce::String> found;
    GetStringList (arrayName, key, found);
    out.insert (out.end(), found.begin(), found.end());
}

void Ntwk_UpdateCommand::GetArrayEntries (const juce::String& arrayName, std::vector<juce::String>& out) const
{
    if (auto* array = getArray (arrayName))
        for (auto& entry : *array)
            if (entry.toString().isNotEmpty())
                out.push_back (entry.toString());
}

int Ntwk_UpdateCommand::GetArray (std::vector<juce::String>& out) const
{
    auto* array = mData.getArray();

    if (array == nullptr)
        return 0;

    for (auto& entry : *array)
        if (entry.toString().isNotEmpty())
            out.push_back (entry.toString());

    return array->size();
}

bool Ntwk_UpdateCommand::GetMin (float& value) const
{
    value = GetAttr ("min");
    return mData.hasProperty ("min");
}

bool Ntwk_UpdateCommand::GetMax (float& value) const
{
    value = GetAttr ("max");
    return mData.hasProperty ("max");
}
