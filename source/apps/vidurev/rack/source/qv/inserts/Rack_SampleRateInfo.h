#pragma once

#include "inserts/Rack_Info.h"
#include "window/Rack_MixerListener.h"

/** Shows and chooses the sample rate, which stays as it is while audio is streaming. */
class Rack_SampleRateInfo : public Rack_Info, public Rack_MixerListener
{
public:
    explicit Rack_SampleRateInfo (Rack_Window&);

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void DoDelayedMouseDown() override;
    void MenuItemSelected (int rate) override;

    void preferenceChanged (ERackPreference) override;
    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void DeviceOnlineChanged (int device) override;
    void SampleRateChanged() override;
    void AudioStreamingChanged() override;

private:
    bool isLocked();
};
