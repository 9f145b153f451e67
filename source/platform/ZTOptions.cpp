#include "platform/ZTOptions.h"

#include "platform/ZTVersion.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace
{
/** Without the value. */
std::string nameOf (const ZTOptions::Option& option)
{
    const std::string text (option.name);
    return text.substr (0, text.find (' '));
}
} // namespace

std::optional<int> ZTOptions::answer (const std::vector<std::string>& line) const
{
    for (const auto& argument : line)
    {
        if (argument == "--help" || (argument == "-h" && ! has ("-h")))
        {
            printHelp();
            return 0;
        }
        if (argument == "--version")
        {
            std::printf ("%s %s\n", title, ZTVersion::text);
            return 0;
        }
    }
    return {};
}

std::optional<int> ZTOptions::answer (int argc, const char* const* argv) const
{
    return answer (std::vector<std::string> (argv + std::min (argc, 1), argv + argc));
}

bool ZTOptions::has (const std::string& name) const
{
    return std::any_of (options.begin(), options.end(),
                        [&] (const Option& option) { return nameOf (option) == name; });
}

int ZTOptions::refuse (const std::string& argument) const
{
    constexpr int notUnderstood = 2;
    std::fprintf (stderr, "%s doesn't understand \"%s\". Try --help.\n", program, argument.c_str());
    return notUnderstood;
}

void ZTOptions::printHelp() const
{
    auto rows = options;
    rows.push_back ({ "--help", "show this" });
    rows.push_back ({ "--version", "show the version" });
    size_t width = 0;
    for (const auto& row : rows)
        width = std::max (width, std::strlen (row.name));

    std::printf ("Usage: %s%s%s\n%s\n\n", program, *arguments != 0 ? " " : "", arguments, purpose);
    for (const auto& row : rows)
        std::printf ("  %-*s  %s\n", (int) width, row.name, row.what);
    if (more != nullptr)
        std::printf ("\n%s\n", more);
}
