#pragma once

#include "monitor/Rack_SurroundMode.h"
#include "widgets/Rack_CalloutBoxHeader.h"
#include "widgets/Rack_Knob.h"
#include "widgets/Rack_Popover.h"

/** The monitors' level and a plan of the speakers, on which each can be heard alone or silenced. */
class Rack_MonitorPopover : public Rack_Popover,
                            public Rack_MixerListener,
                            public juce::Slider::Listener,
                            public Rack_BlinkListener,
                            public Rack_DoToAllHelper,
                            private juce::AsyncUpdater
{
public:
    /** The key that opened it flashes while a speaker is soloed or muted, and remembers which of both the plan shows. */
    Rack_MonitorPopover (Rack_Window&, Rack_Button* key, Rack_PopoverListener*);
    ~Rack_MonitorPopover() override;

    static Rack_MonitorPopover* show (Rack_Window&, Rack_Button* key, Rack_PopoverListener*, EAnchor);

    /** Whether a speaker was soloed or muted when somebody looked last. */
    static bool AreAnySurroundSolosOn();
    static bool AreAnySurroundMutesOn();
    static void SurroundSolosMutesClear();
    static void UpdateSurroundSolosMutes (MxClnt_Mixer&);

    /** Where each speaker stands on a plan of that size. */
    static juce::Point<int> GetSpeakerPosition (Rack_SurroundMode::ESurroundChannels, int planWidth,
                                                int planHeight);

    void UpdateMuteAndSoloLEDs();
    void resized() override;
    void buttonClicked (juce::Button*) override;
    void sliderValueChanged (juce::Slider*) override;
    void blink() override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void MixToMonoChanged (EChannelArea, int) override;
    void GainChanged (EChannelArea, int) override;
    void GainDBChanged (EChannelArea, int) override;
    void DimChanged (int) override;
    void MonitorMuteChanged() override;
    void DeviceListChanged() override;
    void SurroundMonitorModeChanged() override;
    void SurroundOutputEnabledChanged() override;
    void SurroundSoloChanged (int) override;
    void SurroundMuteChanged (int) override;

private:
    struct Rack_SurroundSpeaker
    {
        Rack_SurroundMode::ESurroundChannels position;
        int output;
        std::unique_ptr<Rack_Button> solo, mute;
    };

    bool isSet (int output);
    void set (int output, bool on);
    void makeSpeakers();
    /** The list of surround channels follows the mode in several steps; the speakers are made after the last. */
    void handleAsyncUpdate() override;
    void updateSpeakers();
    void updateRing();
    void flashKey (bool);

    juce::Component::SafePointer<Rack_Button> key;
    bool showsMutes;
    Rack_CalloutBoxHeader& title;
    Rack_Background& knobBackdrop;
    Rack_TextButton& mode;
    Rack_Knob& knob;
    Rack_StaticText& level;
    Rack_TextButton& light;
    Rack_Background& plan;
    Rack_Background& lines;
    std::vector<Rack_SurroundSpeaker> speakers;
};
