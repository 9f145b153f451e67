/*
 * Reads log entries back from a text file, one entry to a line as nine base-16 fields separated by
 * white space. Read asks readEntry for one entry after another until the array is full or no entry
 * comes. The position in the open file is the only reading state, so each call goes on where the
 * last one stopped.
 */
#include "messages/log/FileLogReader.h"

#include <cctype>
#include <iterator>
#include <sstream>
#include <stdexcept>
#include <vector>

uint64_t strtohex64 (const char* text)
{
    if (std::isspace ((unsigned char) *text))
        ++text;
    if (text[0] == '0' && (text[1] == 'x' || text[1] == 'X'))
        text += 2;

    uint64_t number = 0;
    for (; *text != 0; ++text)
    {
        if (! std::isxdigit ((unsigned char) *text))
            return 0;
        const int digit = std::tolower ((unsigned char) *text);
        // Each digit moves the number up by four bits: "1F" gives 1 and then 1 * 16 + 15 = 31.
        // Beyond 16 digits the highest are shifted out.
        number = number << 4 | uint64_t (digit <= '9' ? digit - '0' : digit - 'a' + 10);
    }
    return number;
}

FileLogReader::FileLogReader (const char* path) : file (path)
{
    if (! file.is_open())
        throw std::runtime_error ("Cannot open log file");
}

uint32_t FileLogReader::Read (ZTLogEntry* entries, uint32_t maxEntries)
{
    uint32_t count = 0;
    // The room is checked first, because readEntry takes its line from the file and an entry
    // without a place would be lost.
    while (count < maxEntries && readEntry (entries[count]))
        ++count;
    return count;
}

ZTK2Status FileLogReader::SetFacilityLevel (uint8_t facility, uint8_t level)
{
    if (facility >= std::size (levels))
        return kZTK2ErrInvalidParameter;
    levels[facility] = level;
    return kZTK2OK;
}

bool FileLogReader::readEntry (ZTLogEntry& entry)
{
    std::vector<std::string> fields;
    // Blank lines and comments give no fields, so the loop goes on to the next line.
    for (std::string line; fields.empty();)
    {
        if (! std::getline (file, line))
            return false;
        std::istringstream text (line[0] == '#' ? std::string() : line);
        fields.assign (std::istream_iterator<std::string> (text), {});
    }
    if (fields.size() != 9)
        return false;

    const auto number = [&] (size_t field) { return strtohex64 (fields[field].c_str()); };
    // The file puts the fifth member of the entry first and the first member fifth, so the field
    // numbers here don't run in order.
    entry = { uint32_t (number (4)),
              uint16_t (number (1)),
              uint8_t (number (2)),
              uint8_t (number (3)),
              number (0),
              { number (5), number (6), number (7), number (8) } };
    return true;
}
