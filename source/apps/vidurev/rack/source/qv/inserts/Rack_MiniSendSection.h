#pragma once

#include "strips/FollowedKnob.h"
#include "strips/Rack_ChannelStripSection.h"
#include "strips/Rack_SignalPresent.h"
#include "widgets/Rack_StaticText.h"

/** One send with its name, a small level knob and a switch. Its channel is in the send's own area. */
class Rack_MiniSendSection : public Rack_ChannelStripSection,
                             public Rack_ButtonOwner,
                             public juce::Slider::Listener,
                             public Rack_DoToAllHelper
{
public:
    explicit Rack_MiniSendSection (Rack_Window&);

    static constexpr int GetMinHeight() { return 56; }

    void updateChannel() override;
    void resized() override;
    void buttonClicked (juce::Button*) override;
    void sliderValueChanged (juce::Slider*) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void ChannelNameChanged (EChannelArea, int channel) override;
    void ChannelIDChanged (EChannelArea, int channel) override;
    void SendBypassChanged (EChannelArea, int channel) override;
    void GainChanged (EChannelArea, int channel) override;
    void MixInSourceChanged (int output) override;

private:
    void UpdateGUI();
    void updateSwatch();
    std::vector<int> getOthers();
    /** Cue sends of aux buses end at 0 dB in one way of connecting the units. */
    float getHighestGain();

    Rack_StaticText& name;
    Rack_Background& swatch;
    Rack_TextButton& mute;
    FollowedKnob& level;
    Rack_SignalPresent& signal;
};
