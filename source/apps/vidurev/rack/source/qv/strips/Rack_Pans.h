#pragma once

#include "strips/FollowedKnob.h"
#include "strips/Rack_ChannelStripSection.h"
#include "widgets/Rack_TextButton.h"

#include <set>

/** Pan knobs: one for a mono channel, two for a stereo input. On a send it has the send's mute, too. */
class Rack_Pans : public Rack_ChannelStripSection,
                  public Rack_ButtonOwner,
                  public juce::Slider::Listener,
                  public Rack_KnobOwner,
                  public Rack_DoToAllHelper
{
public:
    explicit Rack_Pans (Rack_Window&);

    void UpdatePans();

    void updateChannel() override;
    void resized() override;
    void paint (juce::Graphics&) override {}

    void sliderValueChanged (juce::Slider*) override;

    void RegisterMixerCallbackMethods() override;
    void PanChanged (EChannelArea, int channel, int pan) override;
    void StereoChannelChanged (EChannelArea, int) override;
    void ActiveChannelChanged (EChannelArea, int) override;
    void SendBypassChanged (EChannelArea, int) override;

    bool HandleMouseDown (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseDrag (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseUp (Rack_Button*, const juce::MouseEvent&) override;
    void EndMouseGesture() override;
    void HandleKnobPopupMenu (Rack_Knob*, const juce::MouseEvent&) override;

private:
    /** The other channels whose pan moves along: a stereo channel has two, so only its like can follow. */
    std::vector<int> getFollowers();

    int panOf (const juce::Slider&) const;
    void noteOffsets (Rack_Knob&);

    FollowedKnob leftPan, rightPan;
    Rack_TextButton sendMute;
    std::optional<bool> newMute; ///< what the present press sets
    std::set<int> passed;        ///< the channels that have it
};
