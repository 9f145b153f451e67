/*
 * Notes the time of each beat and has a timer compare it with the clock, so a stop is noticed at
 * the first look after more than 3000 ms. The function is called only when the state changes.
 */
#include "window/MixerPulse.h"

namespace
{
constexpr int lookEveryMs = 500;
constexpr juce::uint32 longestPauseMs = 3000;
} // namespace

MixerPulse::MixerPulse (std::function<void()> c) : changed (std::move (c)) {}

void MixerPulse::beat()
{
    last = juce::Time::getMillisecondCounter();
    setStopped (false);
}

void MixerPulse::setExpected (bool isExpected)
{
    // Starts the pause afresh, so time spent without expecting a pulse doesn't count as a stop.
    last = juce::Time::getMillisecondCounter();
    if (isExpected)
        startTimer (lookEveryMs);
    else
        stopTimer();
    setStopped (false);
}

void MixerPulse::timerCallback()
{
    if (juce::Time::getMillisecondCounter() - last > longestPauseMs)
        setStopped (true);
}

void MixerPulse::setStopped (bool has)
{
    if (std::exchange (stopped, has) != has)
        changed();
}
