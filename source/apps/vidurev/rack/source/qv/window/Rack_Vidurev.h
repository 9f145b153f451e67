#pragma once

#include "window/Rack_MixerListener.h"
#include "window/Rack_Section.h"

class Rack_ChannelStripsContainer;

/** The area of the console page in which the channel strips lie. The wheel moves through the channels, sideways or with
    shift. */
class Rack_Vidurev : public Rack_Section, public Rack_MixerListener
{
public:
    explicit Rack_Vidurev (Rack_Window&);

    bool ShowInsertOperations();

    void paint (juce::Graphics&) override {}
    void resized() override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

    void SelectionChanged() override;
    void VidurevOperationChanged() override { repaint(); }
    void VidurevSelectionChanged() override { SelectionChanged(); }
    void DisplayedDelayGroupChanged() override { SelectionChanged(); }
    void GainsDisplayChanged() override { SelectionChanged(); }
    void preferenceChanged (ERackPreference) override;

    void RegisterMixerCallbackMethods() override;
    void StereoChannelChanged (EChannelArea, int channel) override;
    void ActiveChannelChanged (EChannelArea, int channel) override;

private:
    void updateVisiblity();

    Rack_ChannelStripsContainer& strips;
    float wheelMovement = 0.0f;
};
