#pragma once

#include "window/Rack_MixerListener.h"
#include "window/Rack_Section.h"

#include <array>

/** The information bridge along the bottom of the console: tempo, sample rate, clock and DSP load, and which units are
    away; or that there is no connection to the mixer. */
class Rack_InfoSection : public Rack_Section, public Rack_MixerListener
{
public:
    explicit Rack_InfoSection (Rack_Window&);

    void resized() override;
    void paintOverChildren (juce::Graphics&) override;

    void InfoSelectionChanged() override;
    void preferenceChanged (ERackPreference) override;
    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void ServerConnectionChanged() override;
    void OnlineMixerChanged() override;
    void DeviceOnlineChanged (int device) override;
    void DeviceNameChanged (int device) override;
    void SoundCheckEnableChanged() override;
    void HasSoundCheckChanged() override;

private:
    bool isConnected();
    /** What the user has to know of units that are away; empty when all are there. */
    juce::String getMissingUnits();
    void updateVisibility();

    Rack_Background &background, &panel;
    std::array<Rack_Background*, 3> separators;
    std::array<juce::Component*, 4> cells; ///< from left to right
};
