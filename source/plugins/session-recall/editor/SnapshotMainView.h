#pragma once

#include "editor/FilmStripKnob.h"
#include "editor/ZTKRackStyleMeter.h"
#include "shared/MixerBlockComponent.h"

class SnapshotJuceFilter;

/** The controls of the panel, bound to the console's monitor output. It tells its listeners when "Sync" is clicked. */
class SnapshotMainView : public MixerBlockComponent,
                         public juce::ChangeBroadcaster,
                         private juce::Button::Listener,
                         private juce::Slider::Listener,
                         private juce::Timer
{
public:
    /** Without an output everything shows its rest position. */
    SnapshotMainView (DMixer::CMxObject* monitorOutput, SnapshotJuceFilter&);
    ~SnapshotMainView() override;

    void ConnectToMixer (DMixer::CMxObject*) override;
    void DisconnectFromMixer() override;

    /** A lit switch is half lit while another song has the mixer. */
    void SetSyncVidurevOnLoad (bool on, bool isMixerElsewhere);
    bool GetSyncVidurevOnLoad() const { return sync.getToggleState(); }

private:
    void UpdateDisplay();
    void UpdateGainDisplayMode (bool blink);
    void show (DMixer::Property, const DMixer::PropValue&);
    void PropertyChangedCallback (DMixer::Property, const DMixer::PropValue&, void*) override;

    void buttonClicked (juce::Button*) override;
    void sliderValueChanged (juce::Slider*) override;
    void sliderDragEnded (juce::Slider*) override;
    void timerCallback() override;

    SnapshotJuceFilter& filter;
    DMixer::CMxObject* parentMixer = nullptr;

    juce::ImageButton sync{ "Sync" }, open{ "Open" }, mono{ "Mono" }, mute{ "Mute" };
    std::vector<std::unique_ptr<juce::FilmStripKnob>> knobs;
    juce::FilmStripKnob* gain = nullptr; ///< the one that is shown
    double shownLevel = 0;
    juce::Label gainLabel{ "gain label" };
    std::unique_ptr<ZTKRackStyleMeter> meters[2];
    bool isHalfLit = false, isMuted = false, isMono = false, isDimmed = false;
    int alternative = 0; ///< which of the other monitors plays, 0 for the main ones
    bool blinkPhase = false;
};
