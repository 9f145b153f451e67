#pragma once

#include "ZTToolkit.h"

/** The time since the computer started, in milliseconds and in steps of 16, sixty times a second: the
    steps in which meters fall. Wraps around after seven weeks. */
inline juce::uint32 ZTMillisecondsSinceBoot()
{
    const auto ticks =
        juce::Time::getHighResolutionTicks() * 60 / juce::Time::getHighResolutionTicksPerSecond();
    return static_cast<juce::uint32> (ticks * 16);
}
