#pragma once

#include "inserts/Rack_Info.h"
#include "widgets/Rack_BlinkListener.h"
#include "window/Rack_MixerListener.h"

/** Shows and chooses the mixer's clock source; flashes while the mixer has lost it. */
class Rack_ClockInfo : public Rack_Info, public Rack_BlinkListener, public Rack_MixerListener
{
public:
    explicit Rack_ClockInfo (Rack_Window&);

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void DoDelayedMouseDown() override;
    void MenuItemSelected (int itemId) override;
    void blink() override;

    void preferenceChanged (ERackPreference) override;
    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void DeviceOnlineChanged (int device) override;
    void ClockSourceChanged() override;
    void ClockLockedChanged() override;

private:
    bool isLocked();

    std::vector<juce::String> menuSources; ///< by item, from 1
};
