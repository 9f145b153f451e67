/*
 * Carries MIDI messages from the input thread to the message thread, offers them to the listeners
 * and turns matching ones that nobody took into tempo taps. Taps of a button join at TapTempo(),
 * which gathers times until there are enough for a tempo and hands that to the mixer. Each tap
 * restarts the timer, whose end stops the tapping, so that the next tap starts a new series.
 */
#include "window/Rack_MIDI.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "shared/ZTMIDIManager.h"
#include "window/Rack_Application.h"
#include "window/Rack_MIDIListener.h"
#include "window/Rack_Preferences.h"

namespace
{
constexpr int tapTimeoutMs = 2000;
constexpr size_t tapsForTempo = 4;
} // namespace

/** Lets messages that are still on their way find out that nobody waits for them. */
struct Rack_MIDI::Incoming
{
    Rack_MIDI* midi;
};

Rack_MIDI::Rack_MIDI (Rack_Application& application)
    : Rack_ApplicationRef (application), Rack_MixerListener (application), incoming (new Incoming{ this })
{
}

Rack_MIDI::~Rack_MIDI()
{
    // The callback goes first, so that nothing new is posted for this object. Messages already
    // posted share ownership of incoming and find the null pointer there.
    ShutdownMIDI();
    incoming->midi = nullptr;
}

void Rack_MIDI::InitializeMIDI()
{
    UpdateMIDIInput();
    ZTMIDIManager::get().AddMIDIInputCallback (this);
    listening = true;
}

void Rack_MIDI::ShutdownMIDI()
{
    // A second call does nothing, so the destructor may follow an explicit shutdown.
    if (std::exchange (listening, false))
        ZTMIDIManager::get().RemoveMIDIInputCallback (this);
}

void Rack_MIDI::UpdateMIDIInput()
{
    // In the mixer's own process the mixer chooses the device, and both hear it.
    if (! GetMixerClient()->isSameProcessAsSocket())
        ZTMIDIManager::get().SetMIDIDevice (GetMixer()->midiInputDevice.Get());
}

void Rack_MIDI::RegisterMixerCallbackMethods() { RegisterMixerCallback (kMIDIInputDeviceChanged); }
void Rack_MIDI::MIDIInputDeviceChanged() { UpdateMIDIInput(); }

//======================================================================================================================
void Rack_MIDI::handleIncomingMidiMessage (juce::MidiInput*, const juce::MidiMessage& message)
{
    // The lambda holds the shared pointer and not this, because the object may be gone when it
    // runs. The message is copied, as the reference is only good during the callback.
    juce::MessageManager::callAsync (
        [target = incoming, message]
        {
            if (target->midi != nullptr)
                target->midi->handleMessage (message);
        });
}

void Rack_MIDI::handleMessage (const juce::MidiMessage& message)
{
    bool isTaken = false;
    // Once a listener has answered true, the || keeps the message from those after it.
    notify<Rack_MIDIListener> ([&] (auto& listener)
                               { isTaken = isTaken || listener.handleIncomingMidiMessage (message); });

    // The message's own time is used, so waiting in the queue doesn't distort the tempo.
    if (! isTaken && isTap (message))
        TapTempo (kTapMIDI, message.getTimeStamp());
}

bool Rack_MIDI::isTap (const juce::MidiMessage& message)
{
    const auto& preferences = *GetPreferences();
    const auto source = preferences.GetMIDITapTempoSource();
    const auto value = preferences.GetMIDITapTempoValue();

    // The toolkit gives channel 0 to messages without a channel, and the preference is at least 1,
    // so those never match.
    if (message.getChannel() != preferences.GetMIDIInputChannel())
        return false;

    // A note-on with velocity 0 counts as a release in the toolkit, so one stroke of a key is one
    // tap.
    if (message.isNoteOn())
        return source == kTapTempoSourceNote && message.getNoteNumber() == value;

    // Only the full value counts: a pedal that sends 127 and then 0 taps once.
    return source == kTapTempoSourceController && message.isControllerOfType (value)
           && message.getControllerValue() == 127;
}

//======================================================================================================================
void Rack_MIDI::TapTempo() { TapTempo (kTapButton, juce::Time::getMillisecondCounterHiRes() * 0.001); }

void Rack_MIDI::TapTempo (ETapSource source, double seconds)
{
    // This must run for each tap, as it also restarts the timer. Old taps are cleared here and not
    // at the timeout.
    const auto isFirst = SetTapping (true);
    if (isFirst || source != lastSource)
        taps.clear();

    lastSource = source;
    taps.push_back (seconds);
    if (taps.size() < tapsForTempo)
        return;

    if (taps.size() > tapsForTempo)
        taps.erase (taps.begin());

    // Four taps span three intervals: 0.0, 0.5, 1.0 and 1.5 seconds give 1.5 / 3 = 0.5, thus a
    // tempo of 120. Equal or backward times leave the tempo as it is.
    const auto interval = (taps.back() - taps.front()) / double (tapsForTempo - 1);
    if (interval > 0.0)
        GetMixer()->SetTempo (juce::jlimit (1.0f, 999.0f, float (60.0 / interval)));
}

bool Rack_MIDI::SetTapping (bool isTapping)
{
    // Comes before the test for a change, since a further tap changes nothing but must prolong the
    // time.
    if (isTapping)
        startTimer (tapTimeoutMs);
    else
        stopTimer();

    if (std::exchange (tapping, isTapping) == isTapping)
        return false;

    SendTappingChanged();
    return true;
}

void Rack_MIDI::SendTappingChanged()
{
    notify<Rack_MIDIListener> ([] (auto& listener) { listener.tappingChanged(); });
}
