#pragma once

#include "window/Rack_Section.h"

/** A developer's view of the settings, which no tab opens. */
class Rack_TestSettings : public Rack_Section
{
public:
    explicit Rack_TestSettings (Rack_Window& window) : Rack_Section (window)
    {
        snapshots.setWantsKeyboardFocus (false);
        snapshots.setBounds (210, 10, 160, 40);
        addAndMakeVisible (snapshots);
    }
    ~Rack_TestSettings() override { removeChildComponent (&snapshots); }

private:
    juce::ToggleButton snapshots{ "Test Snapshots" };
};
