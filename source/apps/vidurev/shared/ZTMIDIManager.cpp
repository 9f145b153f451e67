#include "shared/ZTMIDIManager.h"

ZTMIDIManager* ZTMIDIManager::instance = nullptr;

ZTMIDIManager& ZTMIDIManager::get()
{
    if (instance == nullptr)
        instance = new ZTMIDIManager;

    return *instance;
}

ZTMIDIManager::ZTMIDIManager() = default;

ZTMIDIManager::~ZTMIDIManager()
{
    detach();
    instance = nullptr;
}

juce::Array<juce::MidiDeviceInfo> ZTMIDIManager::GetDevices()
{
    // Where the system has no MIDI, its library would complain each time.
    return juce::File ("/dev/snd/seq").exists() ? juce::MidiInput::getAvailableDevices()
                                                : juce::Array<juce::MidiDeviceInfo>();
}

void ZTMIDIManager::SetMIDIDevice (const juce::String& name)
{
    constexpr int kCheckPeriodMs = 1000;

    if (name == deviceName)
        return;

    detach();
    deviceName = name;
    if (name.isEmpty())
        return stopTimer();

    timerCallback();
    startTimer (kCheckPeriodMs);
}

void ZTMIDIManager::timerCallback()
{
    juce::String present;
    for (const auto& device : GetDevices())
        if (device.name == deviceName && present.isEmpty())
            present = device.identifier;

    if (present != attachedTo)
    {
        detach();
        attach (present);
    }
}

void ZTMIDIManager::attach (const juce::String& identifier)
{
    if (identifier.isEmpty())
        return;

    devices.setMidiInputDeviceEnabled (identifier, true);
    if (! devices.isMidiInputDeviceEnabled (identifier))
        return;

    attachedTo = identifier;
    for (auto* callback : callbacks)
        devices.addMidiInputDeviceCallback (identifier, callback);
}

void ZTMIDIManager::detach()
{
    if (attachedTo.isEmpty())
        return;

    for (auto* callback : callbacks)
        devices.removeMidiInputDeviceCallback (attachedTo, callback);
    devices.setMidiInputDeviceEnabled (attachedTo, false);
    attachedTo.clear();
}

void ZTMIDIManager::AddMIDIInputCallback (juce::MidiInputCallback* callback)
{
    if (callbacks.addIfNotAlreadyThere (callback) && attachedTo.isNotEmpty())
        devices.addMidiInputDeviceCallback (attachedTo, callback);
}

void ZTMIDIManager::RemoveMIDIInputCallback (juce::MidiInputCallback* callback)
{
    if (! callbacks.contains (callback))
        return;

    if (attachedTo.isNotEmpty())
        devices.removeMidiInputDeviceCallback (attachedTo, callback);
    callbacks.removeFirstMatchingValue (callback);
}
