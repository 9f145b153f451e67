#pragma once

#include "strips/Rack_SwitchPair.h"

/** The switches of an aux bus. */
class Rack_MonoAndMute : public Rack_SwitchPair
{
public:
    explicit Rack_MonoAndMute (Rack_Window&);

    void RegisterMixerCallbackMethods() override;
    void MixToMonoChanged (EChannelArea, int) override;
    void MuteChanged (EChannelArea, int) override;

protected:
    bool isOn (Side) override;
    void set (Side, int channel, bool on) override;
};
