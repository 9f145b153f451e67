#pragma once

#include "window/StGesture.h"

/** A press on a switch that stays on when it was short, and lasts as long as the hand when it was long.

    Make it before the switch takes effect: the whole press is one undo step, or undoing a word to the band would open the
    microphone again. Destroying it is the release. The press ends by itself when the switch or its window goes or the
    connection is lost; then too a long one switches off, if need be as soon as there is a connection again.
*/
class Rack_LatchingPress
{
public:
    /** The function must not need the switch: it may be called when that has gone. */
    Rack_LatchingPress (Rack_Window&, juce::Component& control, float latchSeconds,
                        std::function<void()> switchOff);

private:
    StGesture gesture;
};
