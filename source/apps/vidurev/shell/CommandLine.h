#pragma once

#include "ZTToolkit.h"

#include <optional>

/** What the program understands on its command line. */
namespace CommandLine
{
enum class Order
{
    command,
    beSilent,
    beClicked,
    showConsole,
    quit,
    startAtLogin,
    stayAwayAtLogin
};

struct Option
{
    const char* name;
    const char* what;
    Order order;
    juce::CommandID command = 0; ///< of the application
};

/** Null for what is no option; letter case does not matter. */
const Option* find (const juce::String& token);

/** The value that follows this one means nothing here either. */
constexpr auto ignoredWithValue = "-NSDocumentRevisionsDebugMode";

bool isTestCommand (const juce::StringArray& tokens);

/** The session file that a token names; none when it names something else. */
juce::File sessionNamedBy (const juce::String& token);

/** Answers a question about the program, or a line that it doesn't understand, and returns the exit code. None
    when the program is to start. */
std::optional<int> answer (const juce::StringArray& tokens);
} // namespace CommandLine
