/*
 * Checks the command line before the application starts. One table of options serves both the help
 * text, through describe(), and the lookup in find(). answer() first lets ZTOptions respond, then
 * goes through the tokens itself; an exit code means that the program ends there, and no value
 * means that it starts.
 */
#include "shell/CommandLine.h"

#include "engine/session/SessionFileManager.h"
#include "platform/ZTOptions.h"
#include "shared/ApplicationCommands.h"

using namespace ApplicationCommands;

namespace
{
using Order = CommandLine::Order;

// A new line here is at once accepted by find() and listed in the help. Only entries with
// Order::command carry a command ID; the others leave it at 0.
constexpr CommandLine::Option options[] = {
    { "-silent", "start without a window, and never ask anything", Order::beSilent },
    { "-console", "show the console", Order::showConsole },
    { "-config", "open the settings", Order::command, kShowSettings },
    { "-newwindow", "open another console window", Order::command, kNewRackWindow },
    { "-newsesion", "begin a new session", Order::command, kNewSession },
    { "-defaultsession", "open the default session", Order::command, kOpenDefaultSession },
    { "-clicked", "its user has just clicked this, as in a menu: the windows may take his keyboard",
      Order::beClicked },
    { "-quit", "end the engine that runs", Order::quit },
    { "-addlogin", "start the engine at each login from now on", Order::startAtLogin },
    { "-removelogin", "no longer start it at login", Order::stayAwayAtLogin },
};

ZTOptions describe()
{
    ZTOptions program{
        "zt-mixer-engine",
        "ZT Mixer Engine",
        "[option ...] [session.ztkmix]",
        "Starts the mixer. Where it runs already, it is told what the line says, and shows its console.",
        {},
        "Clients reach it on port 4710; ZT_MIXER_PORT names another one."
    };
    for (const auto& option : options)
        program.options.push_back ({ option.name, option.what });
    return program;
}
} // namespace

const CommandLine::Option* CommandLine::find (const juce::String& token)
{
    const auto* option = std::find_if (std::begin (options), std::end (options),
                                       [&] (const Option& o) { return token.equalsIgnoreCase (o.name); });
    return option != std::end (options) ? option : nullptr;
}

bool CommandLine::isTestCommand (const juce::StringArray& tokens)
{
    // A lone "-test" with nothing behind it does not count.
    return tokens.size() >= 2 && tokens[0].equalsIgnoreCase ("-test");
}

juce::File CommandLine::sessionNamedBy (const juce::String& token)
{
    // Tries the token as it is first, so a file whose name really has quotes is found too.
    // Relative names start from the working directory.
    for (const auto& name : { token, token.unquoted() })
        if (const auto file = juce::File::getCurrentWorkingDirectory().getChildFile (name);
            file.hasFileExtension (SessionFileManager::extension) && file.existsAsFile())
            return file;
    return {};
}

std::optional<int> CommandLine::answer (const juce::StringArray& tokens)
{
    // The words of a test command are not options, so none of them is checked.
    if (isTestCommand (tokens))
        return {};

    const auto program = describe();
    std::vector<std::string> line;
    for (const auto& token : tokens)
        line.push_back (token.toStdString());
    if (const auto exitCode = program.answer (line))
        return exitCode;

    for (int i = 0; i < tokens.size(); ++i)
    {
        const auto& token = tokens[i];
        // Steps over the value as well: in "-NSDocumentRevisionsDebugMode YES -quit", the next
        // token looked at is "-quit".
        if (token.equalsIgnoreCase (ignoredWithValue))
            ++i;
        else if (find (token) == nullptr && sessionNamedBy (token) == juce::File())
            return program.refuse (token.toStdString());
    }
    return {};
}
