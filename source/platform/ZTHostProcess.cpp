#include "platform/ZTHostProcess.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <regex>
#include <sstream>

namespace
{
std::string inSmallLetters (std::string text)
{
    std::transform (text.begin(), text.end(), text.begin(),
                    [] (unsigned char letter) { return (char) std::tolower (letter); });
    return text;
}

/** What can be relied on with hosts that are known by name. The last row is for all others. */
constexpr struct Habits
{
    const char* name;
    bool asksForStates, hasOneSong;
} allHabits[] = { { "ardour", true, true }, { "audacity", false, false }, { nullptr, true, false } };

const Habits& habitsOf (const std::string& host)
{
    const auto* habits = allHabits;
    while (habits->name != nullptr && inSmallLetters (host) != habits->name)
        ++habits;
    return *habits;
}

/** Desktops run each application in a unit "app-LAUNCHER-IDENTIFIER-NUMBER.scope", LAUNCHER being optional. */
std::string identifierFromUnit (const std::string& controlGroups)
{
    static const std::regex unit (R"(/app-(?:[^/-]*-)?([^/-]+)(?:-[^/-]+\.scope|@[^/]*\.service))");
    std::smatch found;
    if (! std::regex_search (controlGroups, found, unit))
        return {};
    return std::regex_replace (found[1].str(), std::regex (R"(\\x2d)"), "-");
}
} // namespace

ZTHostProcess ZTHostProcess::fromSystem (const std::string& programFile, const std::string& controlGroups)
{
    static const std::regex nameAndVersion (R"((.+?)(?:[-_ ]v?(\d+(?:\.\d+)*)(?:[~+-].*)?)?)");
    const auto file = std::filesystem::path (programFile).filename().string();
    std::smatch parts;
    if (! std::regex_match (file, parts, nameAndVersion))
        return {};

    // What a terminal starts lives in the terminal's unit.
    const auto name = parts[1].str();
    const auto identifier = identifierFromUnit (controlGroups);
    const bool isItsOwn = inSmallLetters (identifier).find (inSmallLetters (name)) != std::string::npos;
    return { name, isItsOwn ? identifier : inSmallLetters (name), parts[2].str() };
}

ZTHostProcess ZTHostProcess::get()
{
    if (const char* chosen = std::getenv ("ZT_HOST_PROCESS"))
    {
        ZTHostProcess host;
        std::stringstream parts (chosen);
        std::getline (parts, host.name, ';');
        std::getline (parts, host.identifier, ';');
        std::getline (parts, host.version, ';');
        return host;
    }

    std::error_code error;
    std::stringstream controlGroups;
    controlGroups << std::ifstream ("/proc/self/cgroup").rdbuf();
    return fromSystem (std::filesystem::read_symlink ("/proc/self/exe", error), controlGroups.str());
}

bool ZTHostProcess::asksForStates() const { return habitsOf (name).asksForStates; }
bool ZTHostProcess::hasOneSong() const { return habitsOf (name).hasOneSong; }
