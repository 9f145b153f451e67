/*
 * Reads the XML text of a property list into a tree of values and formats such a tree as text
 * again. Reader goes through the text once with a single position; every method that takes
 * something moves the position behind it, and text that doesn't fit makes parse() fail. Elements
 * the tree has no form for are stepped over and kept as a slice of the source, which write() puts
 * out as it is. Entities are resolved on reading and made again on writing, so the values in
 * between hold plain text.
 */
#include "platform/ZTPropertyList.h"

#include <algorithm>
#include <charconv>
#include <cstring>

using Value = ZTPropertyValue;
using Kind = ZTPropertyValue::Kind;

namespace
{
constexpr const char* kHeader = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                                "<!DOCTYPE plist PUBLIC \"-//Apple//DTD PLIST 1.0//EN\" "
                                "\"http://www.apple.com/DTDs/PropertyList-1.0.dtd\">\n"
                                "<plist version=\"1.0\">\n";

// The place of a digit in this string is its value, in both directions.
constexpr char kBase64[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// Three bytes make 24 bits, which are written as four digits of six. Missing bytes count as zero,
// and a group of n bytes gets n + 1 digits before the padding: "Ma" is 0x4D6100 and becomes
// "TWE=".
std::string encodeBase64 (const std::string& bytes)
{
    std::string out;
    for (size_t i = 0; i < bytes.size(); i += 3)
    {
        uint32_t group = 0;
        for (size_t k = 0; k < 3; ++k)
            group = group << 8 | (i + k < bytes.size() ? uint8_t (bytes[i + k]) : 0u);
        for (size_t k = 0; k < 4; ++k)
            out += i + k <= bytes.size() ? kBase64[group >> (18 - 6 * k) & 63] : '=';
    }
    return out;
}

// Gathers six bits a digit and takes a byte off whenever eight are there. "TWE=" gives 'M' after
// the second digit and 'a' after the third; the two bits left over are padding and are dropped. On
// failure `bytes` keeps what was decoded so far.
bool decodeBase64 (const std::string& text, std::string& bytes)
{
    uint32_t bits = 0;
    int numBits = 0;
    for (const char c : text)
    {
        if (std::isspace (uint8_t (c)) || c == '=')
            continue;
        // strchr() also finds the terminating zero, so a zero byte in the text would pass as a
        // digit of value 64.
        const char* const digit = c != 0 ? std::strchr (kBase64, c) : nullptr;
        if (digit == nullptr)
            return false;
        // Old bits fall off the top of the unsigned number. That does no harm, as fewer than eight
        // are still wanted.
        bits = bits << 6 | uint32_t (digit - kBase64);
        numBits += 6;
        if (numBits >= 8)
        {
            numBits -= 8;
            bytes += char (bits >> numBits & 0xFF);
        }
    }
    return true;
}

// Keeps a reference to the text, which therefore has to outlive the reader. `at` may equal the
// size of the text but never exceed it, since compare() throws beyond the end.
class Reader
{
public:
    explicit Reader (const std::string& source) : text (source) {}

    bool readList (Value& root)
    {
        std::string name;
        bool isEmpty = false;
        // The order of the conditions is the order of the text. `root` has to arrive as a new
        // value, which already is an empty dictionary, so an empty <dict/> needs no more work.
        // What follows the closing tag is not looked at.
        return openTag (name, isEmpty) && name == "plist" && ! isEmpty && openTag (name, isEmpty)
               && name == "dict" && (isEmpty || readDictionary (root, 0)) && closeTag ("plist");
    }

private:
    // Bounds the recursion of readValue() and skipElement(), so that a deeply nested text is
    // refused before it uses up the stack.
    static constexpr int kMaxDepth = 100;

    bool startsWith (const char* what) const { return text.compare (at, std::strlen (what), what) == 0; }

    bool skipPast (const char* end)
    {
        const size_t found = text.find (end, at);
        // Without a match the position goes to the end of the text, where the next attempt to read
        // a tag fails. That is why skipToTag() can ignore the answer.
        at = found != std::string::npos ? found + std::strlen (end) : text.size();
        return found != std::string::npos;
    }

    /** White space, comments and declarations. */
    void skipToTag()
    {
        for (;;)
        {
            while (at < text.size() && std::isspace (uint8_t (text[at])))
                ++at;
            // Has to come before the test for "<!", which a comment also passes: it would then end
            // at the first '>' inside it.
            if (startsWith ("<!--"))
                skipPast ("-->");
            else if (startsWith ("<?") || startsWith ("<!"))
                skipPast (">");
            else
                return;
        }
    }

    bool openTag (std::string& name, bool& isEmpty)
    {
        skipToTag();
        // A closing tag is refused without moving, so the caller can still read it with
        // closeTag().
        if (at + 1 >= text.size() || text[at] != '<' || text[at + 1] == '/')
            return false;
        const size_t end = text.find ('>', at);
        if (end == std::string::npos)
            return false;
        isEmpty = text[end - 1] == '/';
        // The name ends at white space, a slash or the '>', so attributes are passed over: <plist
        // version="1.0"> gives "plist".
        const size_t nameEnd = std::min (text.find_first_of (" \t\r\n/>", at + 1), end);
        name = text.substr (at + 1, nameEnd - at - 1);
        at = end + 1;
        return ! name.empty();
    }

    bool closeTag (const std::string& name)
    {
        skipToTag();
        // Compared without the '>', because white space may stand before it.
        const std::string tag = "</" + name;
        if (text.compare (at, tag.size(), tag) != 0)
            return false;
        return skipPast (">");
    }

    /** What stands between two tags, and the closing one. */
    bool readText (const std::string& name, std::string& content)
    {
        while (at < text.size())
        {
            // This and the comment have to be tested before the plain '<', which is taken for the
            // closing tag.
            if (startsWith ("<![CDATA["))
            {
                const size_t start = at + 9;
                if (! skipPast ("]]>"))
                    return false;
                // Taken as it stands, with no entities resolved. For <![CDATA[a&b]]> at position
                // 0, `start` is 9 and `at` is 15 afterwards, which leaves 15 - 3 - 9 = 3
                // characters.
                content.append (text, start, at - 3 - start);
            }
            else if (startsWith ("<!--"))
                skipPast ("-->");
            else if (text[at] == '<')
                return closeTag (name);
            else if (text[at] != '&')
                content += text[at++];
            else if (! readEntity (content))
                return false;
        }
        // The text ran out before the closing tag.
        return false;
    }

    bool readEntity (std::string& content)
    {
        static constexpr struct
        {
            const char* name;
            char character;
        } entities[] = {
            { "&lt;", '<' }, { "&gt;", '>' }, { "&amp;", '&' }, { "&quot;", '"' }, { "&apos;", '\'' }
        };
        for (const auto& entity : entities)
            if (startsWith (entity.name))
            {
                content += entity.character;
                at += std::strlen (entity.name);
                return true;
            }

        const size_t end = text.find (';', at);
        if (! startsWith ("&#") || end == std::string::npos)
            return false;
        // The semicolon was found behind "&#", so this character exists.
        const bool isHex = text[at + 2] == 'x';
        const char* const last = text.data() + end;
        uint32_t code = 0;
        const auto result = std::from_chars (text.data() + at + (isHex ? 3 : 2), last, code, isHex ? 16 : 10);
        // The number has to reach up to the semicolon, so "&#12z;" and "&#;" are refused, as is
        // anything beyond the last Unicode code point.
        if (result.ec != std::errc() || result.ptr != last || code > 0x10FFFF)
            return false;
        appendUTF8 (content, code);
        at = end + 1;
        return true;
    }

    static void appendUTF8 (std::string& content, uint32_t code)
    {
        if (code < 0x80)
        {
            content += char (code);
            return;
        }
        const int following = code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
        // The shifted constant leaves the leading ones in its low byte, which is all that the cast
        // keeps: 0xC0, 0xE0 or 0xF0 for one, two or three following bytes. Code 233 gives 0xC0 | 3
        // = 0xC3, then 0x80 | 41 = 0xA9.
        content += char (0xFF00 >> (following + 1) | code >> 6 * following);
        for (int i = following - 1; i >= 0; --i)
            content += char (0x80 | (code >> 6 * i & 0x3F));
    }

    bool readDictionary (Value& dictionary, int depth)
    {
        for (;;)
        {
            skipToTag();
            if (startsWith ("</"))
                return closeTag ("dict");
            std::string tag, name;
            bool isEmpty = false;
            Value value;
            if (! openTag (tag, isEmpty) || tag != "key" || (! isEmpty && ! readText (tag, name))
                || ! readValue (value, depth + 1))
                return false;
            // When a key comes twice, the later value replaces the earlier one in its place.
            dictionary.set (name, std::move (value));
        }
    }

    bool readValue (Value& value, int depth)
    {
        skipToTag();
        // Taken after the white space, so that a kept source begins with its '<' and write() can
        // indent it anew.
        const size_t start = at;
        std::string tag, content;
        bool isEmpty = false;
        if (depth > kMaxDepth || ! openTag (tag, isEmpty))
            return false;
        // A new value is a dictionary already, so an empty element is complete here.
        if (tag == "dict")
            return isEmpty || readDictionary (value, depth);

        if (tag == "string" || tag == "data" || tag == "integer")
        {
            if (! isEmpty && ! readText (tag, content))
                return false;
            if (tag == "string")
                value = Value::ofString (content);
            else if (tag == "data")
            {
                value.kind = Kind::data;
                return decodeBase64 (content, value.text);
            }
            else if (! readInteger (content, value))
                keepSource (value, Kind::other, start);
            return true;
        }
        if (! isEmpty && ! skipElement (tag, depth))
            return false;
        // The position is behind the element by now; the slice reaches from `start` to there.
        keepSource (value, tag == "array" ? Kind::array : Kind::other, start);
        return true;
    }

    // False for anything but a whole decimal number within 64 bits; the caller then keeps the
    // source, so that 9223372036854775808 is written back unchanged. A leading plus is skipped
    // because from_chars() does not take one.
    static bool readInteger (const std::string& content, Value& value)
    {
        const size_t first = content.find_first_not_of (" \t\r\n+");
        const size_t last = content.find_last_not_of (" \t\r\n");
        if (first == std::string::npos)
            return false;
        value.kind = Kind::integer;
        const char* const end = content.data() + last + 1;
        const auto result = std::from_chars (content.data() + first, end, value.number);
        return result.ec == std::errc() && result.ptr == end;
    }

    void keepSource (Value& value, Kind kind, size_t start)
    {
        // readInteger() may have set the kind and the number before it failed.
        value = {};
        value.kind = kind;
        value.text = text.substr (start, at - start);
    }

    /** To the end of an element whose opening tag was read. */
    bool skipElement (const std::string& name, int depth)
    {
        for (;;)
        {
            // Steps over text between the inner elements. Without another '<' the position goes to
            // the end, where openTag() fails.
            at = std::min (text.find ('<', at), text.size());
            skipToTag();
            if (startsWith ("</"))
                return closeTag (name);
            std::string inner;
            bool isEmpty = false;
            if (depth > kMaxDepth || ! openTag (inner, isEmpty)
                || (! isEmpty && ! skipElement (inner, depth + 1)))
                return false;
        }
    }

    const std::string& text;
    size_t at = 0;
};

std::string escaped (const std::string& text)
{
    std::string out;
    for (const char c : text)
        if (c == '<')
            out += "&lt;";
        else if (c == '>')
            out += "&gt;";
        else if (c == '&')
            out += "&amp;";
        else if (uint8_t (c) < 32 && c != '\t' && c != '\n')
            out += "&#" + std::to_string (int (c)) + ";";
        else
            out += c;
    return out;
}

// The depth is only for the tabs. Text gets no white space inside its element, since that would
// become part of the value.
void write (const Value& value, int depth, std::string& out)
{
    const std::string indent (size_t (depth), '\t');
    switch (value.kind)
    {
        case Kind::dictionary:
            out += indent + "<dict>\n";
            for (const auto& entry : value.entries)
            {
                out += indent + "\t<key>" + escaped (entry.name) + "</key>\n";
                write (entry.value, depth + 1, out);
            }
            out += indent + "</dict>\n";
            break;
        case Kind::integer:
            out += indent + "<integer>" + std::to_string (value.number) + "</integer>\n";
            break;
        case Kind::string:
            out += indent + "<string>" + escaped (value.text) + "</string>\n";
            break;
        case Kind::data:
            out += indent + "<data>" + encodeBase64 (value.text) + "</data>\n";
            break;
        // Only the first line is indented anew; further lines of the source keep the white space
        // they had, so repeated reading and writing does not shift them.
        case Kind::array:
        case Kind::other:
            out += indent + value.text + "\n";
            break;
    }
}
} // namespace

Value Value::ofInteger (int64_t number)
{
    Value value;
    value.kind = Kind::integer;
    value.number = number;
    return value;
}

Value Value::ofString (const std::string& text)
{
    Value value;
    value.kind = Kind::string;
    value.text = text;
    return value;
}

Value Value::ofData (const void* bytes, size_t size)
{
    Value value;
    value.kind = Kind::data;
    // The size counts, not a terminator, so zero bytes are kept.
    value.text.assign (static_cast<const char*> (bytes), size);
    return value;
}

const Value* Value::find (const std::string& name) const
{
    const auto found = std::find_if (entries.begin(), entries.end(),
                                     [&name] (const Entry& entry) { return entry.name == name; });
    return found != entries.end() ? &found->value : nullptr;
}

Value* Value::find (const std::string& name)
{
    // The cast is allowed because this object is not const here.
    return const_cast<Value*> (static_cast<const Value*> (this)->find (name));
}

// A replaced value keeps its place, so the order in the file stays as it was; a new name goes to
// the end. The reference holds only until entries are added or removed, as the vector may move
// them.
Value& Value::set (const std::string& name, Value value)
{
    if (Value* const existing = find (name))
        return *existing = std::move (value);
    entries.push_back ({ name, std::move (value) });
    return entries.back().value;
}

void Value::remove (const std::string& name)
{
    entries.erase (std::remove_if (entries.begin(), entries.end(),
                                   [&name] (const Entry& entry) { return entry.name == name; }),
                   entries.end());
}

bool ZTPropertyList::parse (const std::string& text, Value& root)
{
    // Filled apart from `root`, which a failure halfway must not touch.
    Value read;
    if (! Reader (text).readList (read))
        return false;
    root = std::move (read);
    return true;
}

std::string ZTPropertyList::format (const Value& root)
{
    std::string out = kHeader;
    write (root, 0, out);
    return out + "</plist>\n";
}
