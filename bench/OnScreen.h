#pragma once

#include "support/ThreadTime.h"
#include "ZTToolkit.h"

namespace juce
{
bool dispatchNextMessageOnSystemQueue (bool returnIfNoPendingMessages);
}

/** Runs the message loop, which sleeps between messages: the toolkit's own call for this looks each millisecond. */
inline void runMessagesFor (int milliseconds)
{
    const auto start = juce::Time::getMillisecondCounter();
    while (juce::Time::getMillisecondCounter() - start < (juce::uint32) milliseconds)
        juce::dispatchNextMessageOnSystemQueue (false);
}

/** The median cost of some work and of all the painting that it asks for, at once or a little later, in milliseconds. */
template <typename Work>
inline double measure (juce::Component& top, int rounds, Work&& work)
{
    // The toolkit paints nothing while the window system still has its last picture, so each round ends at rest.
    constexpr int untilRest = 80;
    const auto medianOf = [&] (auto&& run)
    {
        std::vector<double> times;
        for (int round = 0; round < rounds; ++round)
        {
            const auto start = getThreadTime();
            run (round);
            top.getPeer()->performAnyPendingRepaintsNow();
            runMessagesFor (untilRest);
            times.push_back (getThreadTime() - start);
        }
        std::nth_element (times.begin(), times.begin() + rounds / 2, times.end());
        return times[static_cast<size_t> (rounds / 2)];
    };

    const auto waitingAlone = medianOf ([] (int) {});
    return medianOf (work) - waitingAlone;
}

/** A figure beside its yardstick. */
inline void report (const char* what, double value, const char* yardstick, double measured, const char* aim)
{
    std::printf ("%-32s %8.2f ms   %-32s %8.2f ms   x %5.2f   %s\n", what, value, yardstick, measured,
                 value / measured, aim);
}
