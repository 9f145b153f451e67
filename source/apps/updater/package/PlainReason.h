#pragma once

#include "ZTToolkit.h"

/** Why something could not be done, in words for the user.

    Results and standard output are for programs, which know their words. The first reason counts: what fails after it,
    fails because of it. Main thread only.
*/
class PlainReason
{
public:
    static void note (const juce::String& why)
    {
        if (reason.isEmpty())
            reason = why;
    }

    static juce::String take() { return std::exchange (reason, {}); }

private:
    static inline juce::String reason;
};
