#pragma once

#include "ZTToolkit.h"

/** The median time of some work and of the painting that it asks for, in milliseconds. */
template <typename Work>
inline double measure (juce::Component& top, int rounds, Work&& work)
{
    std::vector<double> times;
    for (int round = 0; round < rounds; ++round)
    {
        juce::MessageManager::getInstance()->runDispatchLoopUntil (15); // the last picture has arrived
        const auto start = juce::Time::getMillisecondCounterHiRes();
        work (round);
        top.getPeer()->performAnyPendingRepaintsNow();
        times.push_back (juce::Time::getMillisecondCounterHiRes() - start);
    }
    std::nth_element (times.begin(), times.begin() + rounds / 2, times.end());
    return times[static_cast<size_t> (rounds / 2)];
}

/** A figure beside its yardstick. */
inline void report (const char* what, double value, const char* yardstick, double measured, const char* aim)
{
    std::printf ("%-32s %8.2f ms   %-32s %8.2f ms   x %5.2f   %s\n", what, value, yardstick, measured,
                 value / measured, aim);
}
