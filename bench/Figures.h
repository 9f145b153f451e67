/*
 * Times pieces of work on the steady clock, reduces many times to their median and prints each
 * figure beside a yardstick with the ratio of the two. It also reads a process's memory from
 * /proc.
 */
#pragma once

#include "ProcessorTime.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <string>
#include <vector>

using Clock = std::chrono::steady_clock;
using Times = std::vector<double>;

inline double millisecondsSince (Clock::time_point start)
{
    return std::chrono::duration<double, std::milli> (Clock::now() - start).count();
}

template <typename Work>
inline double timeOf (Work&& work)
{
    const auto start = Clock::now();
    work();
    return millisecondsSince (start);
}

inline double median (Times times)
{
    /* Sorts only as far as the middle needs, on a copy, so the caller's order stays. Of an even
       count it takes the upper middle: 1, 2, 3, 4 give 3. The times must not be empty. */
    std::nth_element (times.begin(), times.begin() + static_cast<long> (times.size() / 2), times.end());
    return times[times.size() / 2];
}

template <typename Work>
inline double medianOf (int rounds, Work&& work)
{
    Times times;
    for (int i = 0; i < rounds; ++i)
        times.push_back (timeOf (work));
    return median (times);
}

inline void report (const std::string& figure, double value, const char* unit, const std::string& yardstick,
                    double measure, const char* aim)
{
    std::printf ("%-46s %10.3f %-5s  %-34s %9.3f  x%7.2f  %s\n", figure.c_str(), value, unit,
                 yardstick.c_str(), measure, value / measure, aim);
    std::fflush (stdout);
}

/** The present size, or with "VmHWM:" the largest so far. */
inline double residentMegabytes (pid_t process, const std::string& which = "VmRSS:")
{
    std::ifstream file ("/proc/" + std::to_string (process) + "/status");
    /* The file gives kilobytes, so 20480 becomes 20 MB. */
    for (std::string line; std::getline (file, line);)
        if (line.compare (0, which.size(), which) == 0)
            return std::stod (line.substr (which.size())) / 1024;
    return 0;
}
