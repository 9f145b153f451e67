#pragma once

#include "strips/Rack_ChannelStripSection.h"
#include "strips/Rack_Fader.h"
#include "strips/Rack_SignalPresent.h"
#include "widgets/Rack_Button.h"

/** One send as a thin column: a light, a small fader, a mute switch with the sign of where it goes, and its colour. */
class Rack_SendOverview : public Rack_ChannelStripSection, public Rack_ButtonOwner
{
public:
    static constexpr int kWidth = 11;

    Rack_SendOverview (Rack_Window&, int send);

    void updateChannel() override;
    void resized() override;
    void buttonClicked (juce::Button*) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void SendBypassChanged (EChannelArea, int channel) override;
    void ChannelNameChanged (EChannelArea, int channel) override;
    void MixInSourceChanged (int output) override;

private:
    void updateSkin();
    void updateMute();

    const int send;
    Rack_SignalPresent& signal;
    Rack_Fader& fader;
    Rack_Background& swatch;
    Rack_Button& mute;
};
