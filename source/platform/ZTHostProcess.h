#pragma once

#include <string>

/** The program that this code runs in, which for a plug-in is its host.

    $ZT_HOST_PROCESS, "name;identifier;version", takes the place of what the system says: so tests can play any host.
*/
struct ZTHostProcess
{
    std::string name;       ///< the program file's name without a version, such as "ardour"
    std::string identifier; ///< as the desktop has it, "org.ardour.Ardour"; else the name in small letters
    std::string version;    ///< such as "7.3.0", empty when the program's file doesn't tell

    static ZTHostProcess get();

    /** Whether it asks plug-ins for their states when it saves a project. Whoever doesn't gives them old ones later. */
    bool asksForStates() const;

    /** Whether it closes a song before it opens the next, and runs all plug-ins itself. */
    bool hasOneSong() const;

    /** What a program file and the content of its /proc/PID/cgroup say. */
    static ZTHostProcess fromSystem (const std::string& programFile, const std::string& controlGroups);
};
