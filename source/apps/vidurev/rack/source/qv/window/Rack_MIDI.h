#pragma once

#include "client/ZTBroadcaster.h"
#include "window/Rack_ApplicationRef.h"
#include "window/Rack_MixerListener.h"

/** The console's MIDI input. Its Rack_MIDIListeners see every message first; what is left may tap the tempo, as the
    preferences say. Four taps give a tempo, and each further one another.

    What arrives on the toolkit's MIDI thread is posted; everything else happens on the message thread.
*/
class Rack_MIDI : public juce::MidiInputCallback,
                  public Rack_ApplicationRef,
                  public Rack_MixerListener,
                  public ZTBroadcaster,
                  private juce::Timer
{
public:
    enum ETapSource
    {
        kTapNone = 0,
        kTapMIDI = 1,
        kTapButton = 2
    };

    explicit Rack_MIDI (Rack_Application&);
    ~Rack_MIDI() override;

    void InitializeMIDI();
    void ShutdownMIDI();
    void UpdateMIDIInput();

    /** One tap. Another source than that of the last one begins anew. */
    void TapTempo (ETapSource, double seconds);
    /** A tap of a button, now. */
    void TapTempo();
    /** Until two seconds after the last tap. */
    bool IsTapping() const { return tapping; }

    void handleIncomingMidiMessage (juce::MidiInput*, const juce::MidiMessage&) override;
    void RegisterMixerCallbackMethods() override;
    void MIDIInputDeviceChanged() override;

private:
    struct Incoming;

    void handleMessage (const juce::MidiMessage&);
    bool isTap (const juce::MidiMessage&);
    /** Answers whether that was a change. */
    bool SetTapping (bool);
    void SendTappingChanged();
    void timerCallback() override { SetTapping (false); }

    std::shared_ptr<Incoming> incoming;
    ETapSource lastSource = kTapNone;
    bool tapping = false, listening = false;
    std::vector<double> taps; ///< the last four, oldest first
};
