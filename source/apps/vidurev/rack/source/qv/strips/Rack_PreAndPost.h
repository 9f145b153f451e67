#pragma once

#include "strips/Rack_SwitchPair.h"

/** Whether an aux bus gets its signals before or after the faders. Each switch chooses its own answer. */
class Rack_PreAndPost : public Rack_SwitchPair
{
public:
    explicit Rack_PreAndPost (Rack_Window&);

    void RegisterMixerCallbackMethods() override;
    void PostFaderChanged (EChannelArea, int) override;

protected:
    bool isOn (Side) override;
    void set (Side, int channel, bool on) override;
    bool stateAfterPress (Side) override { return true; }
};
