#include "shell/CommandLine.h"

#include "engine/session/SessionFileManager.h"
#include "platform/ZTVersion.h"
#include "shared/ApplicationCommands.h"

#include <cstdio>

using namespace ApplicationCommands;

namespace
{
constexpr int notUnderstood = 2;

constexpr CommandLine::Option options[] = {
    { "-silent", "start without a window, and never ask anything", 0 },
    { "-console", "show the console", 0 },
    { "-config", "open the settings", kShowSettings },
    { "-newwindow", "open another console window", kNewRackWindow },
    { "-newsesion", "begin a new session", kNewSession },
    { "-defaultsession", "open the default session", kOpenDefaultSession },
    { "-quit", "end the engine that runs", 0 },
    { "-addlogin", "start the engine at each login from now on", 0 },
    { "-removelogin", "no longer start it at login", 0 },
};

void printHelp()
{
    std::printf ("zt-mixer-engine [option ...] [session%s]\n\n"
                 "Starts the ZT Mixer Engine. Where it runs already, it is told what the line says.\n\n",
                 SessionFileManager::extension);
    for (const auto& option : options)
        std::printf ("  %-16s %s\n", option.name, option.what);
    std::printf (
        "  %-16s %s\n  %-16s %s\n\nClients reach it on port 4710; ZT_MIXER_PORT names another one.\n",
        "--help", "show this", "--version", "show the version");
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
    return tokens.size() >= 2 && tokens[0].equalsIgnoreCase ("-test");
}

juce::File CommandLine::sessionNamedBy (const juce::String& token)
{
    for (const auto& name : { token, token.unquoted() })
        if (const auto file = juce::File::getCurrentWorkingDirectory().getChildFile (name);
            file.hasFileExtension (SessionFileManager::extension) && file.existsAsFile())
            return file;
    return {};
}

std::optional<int> CommandLine::answer (const juce::StringArray& tokens)
{
    if (isTestCommand (tokens))
        return {};

    if (tokens.contains ("--help"))
    {
        printHelp();
        return 0;
    }
    if (tokens.contains ("--version"))
    {
        std::printf ("ZT Mixer Engine %s\n", ZTVersion::text);
        return 0;
    }

    for (int i = 0; i < tokens.size(); ++i)
    {
        const auto& token = tokens[i];
        if (token.equalsIgnoreCase (ignoredWithValue))
            ++i;
        else if (find (token) == nullptr && sessionNamedBy (token) == juce::File())
        {
            std::fprintf (stderr, "\"%s\" is neither an option nor a session that is there. Try --help.\n",
                          token.toRawUTF8());
            return notUnderstood;
        }
    }
    return {};
}
