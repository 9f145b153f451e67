#pragma once

#include "vocabulary/StateOrigin.h"

/** The word of one state (`StateOrigin::save`): when its mix was heard, when it was handed out, both in milliseconds, and a number of
    its own. Those of older software have no times, which read 0. */
namespace StateWord
{
constexpr int timeDigits = 11, wordLength = 30;

inline juce::String make (juce::int64 heardAt, juce::int64 now)
{
    const auto digits = [] (juce::int64 time)
    { return juce::String::toHexString (time).paddedLeft ('0', timeDigits); };
    return digits (heardAt) + digits (now)
           + StateOrigin::newName().substring (0, wordLength - 2 * timeDigits);
}

inline juce::int64 timeIn (const juce::String& word, int first)
{
    return word.length() == wordLength ? word.substring (first, first + timeDigits).getHexValue64() : 0;
}

inline juce::int64 heardAt (const juce::String& word) { return timeIn (word, 0); }
inline juce::int64 handedOutAt (const juce::String& word) { return timeIn (word, timeDigits); }
} // namespace StateWord
