#pragma once

#include <ctime>
#include <fstream>
#include <string>
#include <sys/types.h>

/** Milliseconds that the processor has spent on this thread: other programs don't count. */
inline double getThreadTime()
{
    timespec time{};
    ::clock_gettime (CLOCK_THREAD_CPUTIME_ID, &time);
    return (double) time.tv_sec * 1e3 + (double) time.tv_nsec / 1e6;
}

/** Milliseconds for which a program's first thread was ready, and the processors were busy with others. */
inline double getThreadDelay (pid_t program)
{
    double atWork = 0, delayed = 0;
    std::ifstream ("/proc/" + std::to_string (program) + "/schedstat") >> atWork >> delayed;
    return delayed / 1e6;
}
