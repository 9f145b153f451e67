/*
 * Turns driver log entries into lines of text by means of a file of numbered formats. Loading
 * rewrites each format so that its conversions take 64-bit arguments and keeps it in a map under
 * its number. Formatting looks up an entry's code there and prints the conversions one by one.
 * Without a file the map stays empty and entries come out as bare base-16 numbers.
 */
#include "messages/log/MessageCatalog.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <cstring>
#include <memory>

namespace
{
constexpr size_t maxMessage = 2047;
// Stored in place of a format that translate can't finish, and recognised by its text in Format.
// It takes the message number first, hence five arguments.
constexpr const char* parseError = "Format parse error, ordinal %llx (%llx, %llx, %llx, %llx)";

// strchr also finds the terminator of its string, so without the first test a 0 would count as a
// match.
bool isOneOf (char c, const char* characters) { return c != 0 && std::strchr (characters, c) != nullptr; }

/** One conversion of a translated format, from its "%" on. */
struct Conversion
{
    explicit Conversion (const char* text)
    {
        // "%-08.3llx" yields flag '-', width 8, precision 3 and kind 'x': one flag is taken, and
        // the 0 after it belongs to the width.
        const char* c = text + 1;
        if (isOneOf (*c, "+-0#"))
            flag = *c++;
        width = readNumber (c);
        if (*c == '.')
            precision = readNumber (++c);
        while (*c == 'l')
            ++c;
        kind = *c;
        // At the end of the text kind is 0 and isn't counted, so a caller that moves on by length
        // stops on the terminator.
        length = size_t (c - text) + (kind != 0 ? 1 : 0);
    }

    bool isNumber() const { return isOneOf (kind, "diuxXoc"); }
    bool isReal() const { return isOneOf (kind, "fFeEgGaA"); }

    void print (uint64_t argument, std::string& out) const
    {
        // Nothing of the file's own text gets here but a known flag and a known kind.
        std::string format = "%";
        if (flag != 0 && (kind != 'c' || flag == '-'))
            format += flag;
        // Width and precision travel as arguments; a precision of -1 counts as none given.
        format += isReal() ? "*.*" : kind == 'c' ? "*.*s" : "*.*ll";
        if (kind != 'c')
            format += kind;

        char text[maxMessage + 1];
        if (isReal())
        {
            double value;
            std::memcpy (&value, &argument, sizeof (value));
            std::snprintf (text, sizeof (text), format.c_str(), width, precision, value);
        }
        else if (kind == 'c')
        {
            // A 0 becomes an empty string. Printed with %c it would end the text early when that
            // is appended.
            const char character[] = { char (argument), 0 };
            std::snprintf (text, sizeof (text), format.c_str(), width, 1, character);
        }
        else
            std::snprintf (text, sizeof (text), format.c_str(), width, precision, argument);
        out += text;
    }

    char flag = 0, kind = 0;
    int width = 0, precision = -1;
    size_t length = 0;

private:
    static int readNumber (const char*& c)
    {
        int number = 0;
        // The limit applies after each digit, so the product can't overflow: "99999" gives 2047.
        // Without digits the result is 0.
        for (; std::isdigit ((unsigned char) *c); ++c)
            number = std::min (number * 10 + (*c - '0'), int (maxMessage));
        return number;
    }
};

/** What a printf function would do with these arguments and no others. What it can't do stays in the text. */
std::string FormatArguments (const std::string& format, const uint64_t* arguments, size_t numArguments)
{
    std::string out;
    const auto* end = arguments + numArguments;
    // One conversion may add up to maxMessage characters after this test; the resize below cuts
    // off the excess.
    for (const char* c = format.c_str(); *c != 0 && out.size() < maxMessage;)
    {
        if (*c != '%')
        {
            out += *c++;
            continue;
        }
        const Conversion conversion (c);
        if (conversion.kind == '%')
            out += '%';
        else if ((conversion.isNumber() || conversion.isReal()) && arguments != end)
            conversion.print (*arguments++, out);
        else
            out.append (c, conversion.length);
        c += conversion.length;
    }
    out.resize (std::min (out.size(), maxMessage));
    return out;
}

// Hours aren't wrapped at 24. 3723004005000 gives "01:02:03.004005" and two spaces.
std::string TimeText (uint64_t nanoseconds)
{
    constexpr uint64_t second = 1000000000;
    char text[64];
    std::snprintf (text, sizeof (text), "%02llu:%02llu:%02llu.%06llu  ",
                   (unsigned long long) (nanoseconds / (3600 * second)),
                   (unsigned long long) (nanoseconds / (60 * second) % 60),
                   (unsigned long long) (nanoseconds / second % 60),
                   (unsigned long long) (nanoseconds % second / 1000));
    return text;
}

std::string RawText (const ZTLogEntry& entry)
{
    // Five fields of 16 digits, four of 8, eight spaces and the terminator make 121 characters at
    // most.
    char text[160];
    const auto argument = [&] (int i) { return (unsigned long long) entry.arguments[i]; };
    std::snprintf (text, sizeof (text), "%llx %x %x %x %x %llx %llx %llx %llx",
                   (unsigned long long) entry.time, entry.index, entry.facility, entry.level, entry.code,
                   argument (0), argument (1), argument (2), argument (3));
    return text;
}
} // namespace

file_access_error::file_access_error (const std::string& path)
    : std::runtime_error ("Could not open file"), path (path), message ("Could not open file " + path)
{
}

file_parse_error::file_parse_error (const std::string& path, int line) : file_access_error (path), line (line)
{
    message = "failed to parse file " + path + " at line " + std::to_string (line);
}

MessageCatalog::MessageCatalog (const char* path) : isRaw (path == nullptr)
{
    if (path != nullptr)
        load (path);
}

void MessageCatalog::load (const char* path)
{
    const std::unique_ptr<FILE, int (*) (FILE*)> file (std::fopen (path, "r"), std::fclose);
    if (file == nullptr)
        throw file_access_error (path);

    char piece[1024];
    for (int line = 1; std::fgets (piece, sizeof (piece), file.get()) != nullptr; ++line)
    {
        const char* start = piece;
        while (std::isspace ((unsigned char) *start))
            ++start;
        if (*start == 0)
            continue;

        char* end = nullptr;
        // strtoull would accept a sign, so a digit has to come first. Base 0 reads "31", "0x1f"
        // and "037" as the same number. An overflow gives the largest 64-bit value, which the
        // range test refuses.
        const auto number = std::isdigit ((unsigned char) *start) ? std::strtoull (start, &end, 0) : 0;
        if (number == 0 || number > 0xFFFFFFFF)
            throw file_parse_error (path, line);
        // The one character behind the number is dropped as a separator. If a number comes twice,
        // the later format replaces the earlier one.
        translate (*end != 0 ? end + 1 : end, formats[uint32_t (number)]);
    }
    // fgets returns null both at the end of the file and after a read error.
    if (std::ferror (file.get()))
        throw file_access_error (path);
}

// "%5.2d" becomes "%5.2lld", "%s" becomes "%llx", and "%%" becomes "%ll%", which Conversion still
// reads as kind '%' because it skips each 'l'.
void MessageCatalog::translate (const char* format, std::string& translated)
{
    translated.clear();
    for (const char* c = format; *c != 0; ++c)
    {
        if (*c == '\r' || *c == '\n')
            continue;
        translated += *c;
        if (*c != '%')
            continue;

        const auto copyDigits = [&]
        {
            while (std::isdigit ((unsigned char) *c))
                translated += *c++;
        };
        ++c;
        if (isOneOf (*c, "+-0#"))
            translated += *c++;
        copyDigits();
        if (*c == '.')
        {
            translated += *c++;
            copyDigits();
        }
        if (*c == 'h' || *c == 'l')
            c += c[0] == 'l' && c[1] == 'l' ? 2 : 1;
        // A conversion cut off by the end of the line gives up the whole format.
        if (*c == 0 || *c == '\r' || *c == '\n')
        {
            translated = parseError;
            return;
        }
        translated += "ll";
        translated += *c == 'p' || *c == 's' ? 'x' : *c;
    }
}

void MessageCatalog::Format (const ZTLogEntry& entry, std::string& text) const
{
    if (isRaw)
    {
        text = RawText (entry);
        return;
    }

    const auto* a = entry.arguments;
    const uint64_t withOrdinal[] = { entry.code, a[0], a[1], a[2], a[3] };
    const auto found = formats.find (entry.code);
    text = TimeText (entry.time);
    if (found == formats.end())
        text += FormatArguments ("Unknown ordinal 0x%x (%llx, %llx, %llx, %llx)", withOrdinal, 5);
    else if (found->second == parseError)
        text += FormatArguments (parseError, withOrdinal, 5);
    else
        text += FormatArguments (found->second, a, 4);
}

uint32_t MessageCatalog::Write (FILE* file, const ZTLogEntry* entries, uint32_t count,
                                const char* filter) const
{
    // Counts entries whose whole line, time included, contains the filter. Without a filter it
    // stays 0; without a file the lines are still made and tested.
    uint32_t found = 0;
    std::string text;
    for (uint32_t i = 0; i < count; ++i)
    {
        Format (entries[i], text);
        if (file != nullptr)
            std::fprintf (file, "%s\n", text.c_str());
        if (filter != nullptr && text.find (filter) != std::string::npos)
            ++found;
    }
    return found;
}
