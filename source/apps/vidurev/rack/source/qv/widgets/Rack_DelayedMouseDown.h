#pragma once

#include "ZTToolkit.h"

/** Does something a moment after a press, when the click has settled. Started again, it waits anew. */
class Rack_DelayedMouseDown : private juce::Timer
{
public:
    void StartDelayedMouseDown();

protected:
    virtual void DoDelayedMouseDown() = 0;

private:
    void timerCallback() override;
};
