#pragma once

#include <string>

/** Takes the text form of the registry apart, line by line. There are no escapes in it. */
class RegLexer
{
public:
    enum Token
    {
        stray = -1,
        endOfLine = 1,
        skipped = 2,
        key = 3,
        badKey = 4,
        valueName = 5,
        badText = 6,
        string = 7,
        integer = 8,
        bytesToBeContinued = 9,
        lastBytes = 10,
        badKeyword = 11
    };

    /** Bytes go on over a line's end; a value of any other kind ends with its line. */
    void startLine (const std::string& newLine);

    /** The next token; text() is what it holds. */
    Token next();
    const std::string& text() const { return taken; }

private:
    enum class State
    {
        start,
        value,
        bytes
    };

    char at (size_t where) const { return where < line.size() ? line[where] : '\0'; }
    bool takeQuoted();
    Token takeValue();
    Token takeBytes();

    std::string line, taken;
    size_t cursor = 0;
    State state = State::start;
};
