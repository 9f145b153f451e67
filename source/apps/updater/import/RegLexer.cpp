#include "import/RegLexer.h"

void RegLexer::startLine (const std::string& newLine)
{
    line = newLine;
    cursor = 0;

    // A line that can only be a key or a value of its own ends bytes whose last line is missing.
    if (state == State::value || at (0) == '[' || at (0) == '"')
        state = State::start;
}

RegLexer::Token RegLexer::next()
{
    cursor = std::min (line.find_first_not_of (" \t\r\n", cursor), line.size());
    if (cursor == line.size())
        return endOfLine;
    if (state == State::bytes)
        return takeBytes();
    if (state == State::value)
        return takeValue();

    switch (at (cursor))
    {
        case '[':
        {
            const auto end = line.find (']', cursor);
            if (end == std::string::npos)
            {
                cursor = line.size();
                return badKey;
            }
            taken = line.substr (cursor + 1, end - cursor - 1);
            cursor = end;
            return key;
        }
        case '"':
            if (! takeQuoted())
                return badText;
            if (taken.empty())
                return badText;
            state = State::value;
            return valueName;
        case '=':
        case ']':
            ++cursor;
            return stray;
        default:
            ++cursor;
            return skipped;
    }
}

/** False at an equals sign or the line's end, where the cursor stops. */
bool RegLexer::takeQuoted()
{
    const auto start = cursor + 1;
    cursor = std::min (line.find_first_of ("\"=", start), line.size());
    if (at (cursor) != '"')
        return false;
    taken = line.substr (start, cursor++ - start);
    return true;
}

RegLexer::Token RegLexer::takeValue()
{
    if (at (cursor) == '=')
        ++cursor;

    const auto startsWith = [this] (const char* word)
    { return line.compare (cursor, std::char_traits<char>::length (word), word) == 0; };

    switch (at (cursor))
    {
        case '"':
            state = State::start;
            return takeQuoted() ? string : badText;
        case 'd':
            state = State::start;
            if (! startsWith ("dword:"))
                break;
            taken = line.substr (cursor + 6, line.find_first_of ("\r\n", cursor) - cursor - 6);
            return integer;
        case 'h':
            state = State::start;
            for (const char* word : { "hex:", "hex(7):" })
                if (startsWith (word))
                {
                    cursor = line.find (':', cursor) + 1;
                    return takeBytes();
                }
            break;
        default:
            cursor = std::min (cursor + 1, line.size());
            return skipped;
    }
    ++cursor;
    return badKeyword;
}

RegLexer::Token RegLexer::takeBytes()
{
    const auto end = line.find ('\\', cursor);
    taken = line.substr (cursor, end == std::string::npos ? end : end - cursor);
    cursor = line.size();
    state = end == std::string::npos ? State::start : State::bytes;
    return end == std::string::npos ? lastBytes : bytesToBeContinued;
}
