/*
 * Reads from Linux's /proc how much processor time a process has used since its start, so that
 * callers can subtract two readings.
 */
#pragma once

#include <fstream>
#include <sstream>
#include <string>
#include <unistd.h>

/** Processor seconds that a program has used, or its message thread alone. */
inline double processorTime (pid_t process, bool messageThreadOnly = false)
{
    const auto folder = "/proc/" + std::to_string (process);
    std::ifstream file (folder + (messageThreadOnly ? "/task/" + std::to_string (process) : "") + "/stat");
    std::string text;
    std::getline (file, text);
    /* The program's name stands in brackets and may hold spaces, so fields are counted only after
       the last bracket. */
    std::istringstream fields (text.substr (text.rfind (')') + 2));
    std::string skipped;
    double user = 0, system = 0;

    /* Skips fields 3 to 13; user and system time follow as 14 and 15, in clock ticks. */
    for (int i = 0; i < 11; ++i)
        fields >> skipped;

    fields >> user >> system;
    return (user + system) / static_cast<double> (::sysconf (_SC_CLK_TCK));
}
