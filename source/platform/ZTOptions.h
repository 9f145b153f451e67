#pragma once

#include <optional>
#include <string>
#include <vector>

/** What a program understands on its command line, for whoever asks it: the table that it goes by, as text. */
struct ZTOptions
{
    struct Option
    {
        const char* name; ///< with the name of its value behind it, if it takes one: "--card NAME"
        const char* what;
    };

    const char* program;   ///< as it is called
    const char* title;     ///< as people call it
    const char* arguments; ///< in short, such as "[option ...] [file ...]"
    const char* purpose;
    std::vector<Option> options;
    const char* more = nullptr; ///< what else there is to say

    /** Prints the text that --help or --version asks for; then the program has only to end with this exit code. "-h" means
        --help, unless it is an option of its own. */
    std::optional<int> answer (const std::vector<std::string>& line) const;
    std::optional<int> answer (int argc, const char* const* argv) const;

    bool has (const std::string& name) const;

    /** Says that the program doesn't know what to do with this argument, and answers the exit code for that. */
    int refuse (const std::string& argument) const;

private:
    void printHelp() const;
};
