#pragma once

#include "ZTToolkit.h"

/** Tells a mixer that hangs from one that is well: its connection is still there, but its meter pulse isn't. */
class MixerPulse : private juce::Timer
{
public:
    /** Calls the function when the pulse stops, and when it is back. */
    explicit MixerPulse (std::function<void()> changed);

    /** To be told of each pulse. */
    void beat();

    /** None is to be expected for now, or from now on. */
    void setExpected (bool);

    bool hasStopped() const { return stopped; }

private:
    void timerCallback() override;
    void setStopped (bool);

    const std::function<void()> changed;
    juce::uint32 last = 0;
    bool stopped = false;
};
