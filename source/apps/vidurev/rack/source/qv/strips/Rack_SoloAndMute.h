/*
 * Declares the solo and mute switches of a strip, leaving layout and mouse gestures to
 * Rack_SwitchPair.
 */
#pragma once

#include "strips/Rack_SwitchPair.h"

class Rack_SoloAndMute : public Rack_SwitchPair
{
public:
    explicit Rack_SoloAndMute (Rack_Window&);

    void RegisterMixerCallbackMethods() override;
    void SoloChanged (int channel) override;
    void MuteChanged (EChannelArea, int) override;
    void StereoChannelChanged (EChannelArea, int) override;
    void ActiveChannelChanged (EChannelArea, int) override;

    bool SetupButtonPopup (Rack_Button*, const juce::MouseEvent&, bool isPopupClick,
                           juce::PopupMenu&) override;
    void HandleButtonPopup (Rack_Button*, bool isPopupClick, int itemId) override;

protected:
    /* The base class reaches the mixer only through this pair, and set() gets its channel passed
       because a gesture can touch other strips. */
    bool isOn (Side) override;
    void set (Side, int channel, bool on) override;
};
