#pragma once

#include "window/Rack_MIDIListener.h"
#include "window/Rack_SettingsBase.h"

class Rack_NumberField;

/** The settings' tab of MIDI: the input, and what taps the tempo on it. While a number is being edited, the next fitting
    message fills it in. */
class Rack_MIDISettings : public Rack_SettingsBase, public Rack_MIDIListener, private juce::Timer
{
public:
    explicit Rack_MIDISettings (Rack_Window&);
    ~Rack_MIDISettings() override;

    void UpdateMIDIChannel();
    void UpdateMIDITapTempo();
    void UpdateMIDIDevice();

    void resized() override;
    void visibilityChanged() override;
    void SelectionChanged() override;
    void comboBoxChanged (juce::ComboBox*) override;
    void preferenceChanged (ERackPreference) override;
    bool handleIncomingMidiMessage (const juce::MidiMessage&) override;

    void RegisterMixerCallbackMethods() override { RegisterMixerCallback (kMIDIInputDeviceChanged); }
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void MIDIInputDeviceChanged() override { UpdateMIDIDevice(); }

private:
    void timerCallback() override;

    Rack_SilkScreen& deviceLabel;
    Rack_ComboBox& device;
    Rack_SilkScreen& channelLabel;
    Rack_NumberField& channel;
    Rack_SilkScreen& eventLabel;
    Rack_ComboBox& event;
    Rack_NumberField& eventNumber;
};
