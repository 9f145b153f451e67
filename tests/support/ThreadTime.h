#pragma once

#include <ctime>

/** Milliseconds that the processor has spent on this thread: other programs don't count. */
inline double getThreadTime()
{
    timespec time{};
    ::clock_gettime (CLOCK_THREAD_CPUTIME_ID, &time);
    return (double) time.tv_sec * 1e3 + (double) time.tv_nsec / 1e6;
}
