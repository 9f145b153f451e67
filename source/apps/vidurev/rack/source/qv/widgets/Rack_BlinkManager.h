#pragma once

#include "client/ZTBroadcaster.h"

/** The one clock that everything in the console flashes with, twice a second. Its listeners are
    Rack_BlinkListeners. */
class Rack_BlinkManager : public ZTBroadcaster, private juce::Timer
{
public:
    Rack_BlinkManager();
    ~Rack_BlinkManager() override;

    /** Null before the application's objects are made and after they are gone. */
    static Rack_BlinkManager* get();

    /** Which half of the flash it is. */
    bool isOn() const { return on; }

private:
    void timerCallback() override;

    bool on = false;

    JUCE_DECLARE_NON_COPYABLE (Rack_BlinkManager)
};
