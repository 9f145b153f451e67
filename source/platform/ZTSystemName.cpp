/*
 * Reads the system's name from /etc/os-release, or asks the kernel when that gives none.
 */
#include "platform/ZTSystemName.h"

#include <fstream>
#include <iomanip>
#include <sstream>
#include <sys/utsname.h>

std::string ZTSystemName::get()
{
    constexpr std::string_view key = "PRETTY_NAME=";
    std::ifstream release ("/etc/os-release");
    std::string name;

    // std::quoted takes off the quotes and backslashes. Without the file the loop ends at once.
    for (std::string line; std::getline (release, line);)
        if (line.compare (0, key.size(), key) == 0)
            std::istringstream (line.substr (key.size())) >> std::quoted (name);

    if (! name.empty())
        return name;

    utsname kernel{};
    ::uname (&kernel);
    return std::string (kernel.sysname) + " " + kernel.release;
}
