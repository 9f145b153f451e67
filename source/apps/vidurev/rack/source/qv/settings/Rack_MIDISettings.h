#pragma once

#include "widgets/Rack_EditTextListener.h"
#include "window/Rack_MIDIListener.h"
#include "window/Rack_SettingsBase.h"

/** The settings' tab of MIDI: the input, and what taps the tempo on it. While a number is being edited, the next fitting
    message fills it in. */
class Rack_MIDISettings : public Rack_SettingsBase,
                          public Rack_MIDIListener,
                          public Rack_EditTextListener,
                          private juce::Timer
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
    void ReturnKeyPressed (Rack_EditText*) override;
    void TextWasEdited (Rack_EditText*) override;
    bool handleIncomingMidiMessage (const juce::MidiMessage&) override;

    void RegisterMixerCallbackMethods() override { RegisterMixerCallback (kMIDIInputDeviceChanged); }
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void MIDIInputDeviceChanged() override { UpdateMIDIDevice(); }

private:
    void timerCallback() override;

    Rack_SilkScreen& deviceLabel;
    Rack_ComboBox& device;
    Rack_SilkScreen& channelLabel;
    Rack_EditText& channel;
    Rack_SilkScreen& eventLabel;
    Rack_ComboBox& event;
    Rack_EditText& eventNumber;
};
