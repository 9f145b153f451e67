#pragma once

#include "widgets/Rack_Knob.h"

/** A knob whose turns other channels may follow. Its gestures are told before they change anything, so that its section
    can note where the others are. */
class FollowedKnob : public Rack_Knob
{
public:
    using Rack_Knob::Rack_Knob;

    std::function<void()> gestureStarted;

    void StartMouseGesture() override
    {
        Rack_Knob::StartMouseGesture();
        if (gestureStarted)
            gestureStarted();
    }

    void GoOnFromHere() override
    {
        Rack_Knob::GoOnFromHere();
        if (gestureStarted)
            gestureStarted();
    }
};
