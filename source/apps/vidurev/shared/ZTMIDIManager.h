#pragma once

#include "ZTToolkit.h"

/** The one place that opens a MIDI input. Callbacks hear the selected device whenever it is there.

    Message thread only; the callbacks are called on the toolkit's MIDI thread.
*/
class ZTMIDIManager : private juce::Timer, private juce::DeletedAtShutdown
{
public:
    static ZTMIDIManager& get();
    ~ZTMIDIManager() override;

    /** The inputs that are there now. */
    static juce::Array<juce::MidiDeviceInfo> GetDevices();

    /** An empty name selects none. */
    void SetMIDIDevice (const juce::String& name);

    void AddMIDIInputCallback (juce::MidiInputCallback*);
    void RemoveMIDIInputCallback (juce::MidiInputCallback*);

private:
    ZTMIDIManager();

    /** Listens when the device has come and stops when it has gone. */
    void timerCallback() override;
    void attach (const juce::String& identifier);
    void detach();

    juce::AudioDeviceManager devices;
    juce::String deviceName;
    juce::String attachedTo; ///< identifier of the device that is open, empty for none
    juce::Array<juce::MidiInputCallback*> callbacks;

    static ZTMIDIManager* instance;
};
