#pragma once

#include "ZTToolkit.h"

/** Lets the toolkit work until the condition holds; false when it doesn't in time. */
template <typename Condition>
bool runUntil (Condition&& condition, int limitMs = 20000)
{
    const auto end = juce::Time::getMillisecondCounterHiRes() + limitMs;
    while (! condition())
    {
        if (juce::Time::getMillisecondCounterHiRes() > end)
            return false;

        juce::MessageManager::getInstance()->runDispatchLoopUntil (2);
    }
    return true;
}

inline void runFor (int milliseconds)
{
    juce::MessageManager::getInstance()->runDispatchLoopUntil (milliseconds);
}
