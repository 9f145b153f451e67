#pragma once

#include "client/ZTListener.h"

#include "ZTToolkit.h"

class Rack_Application;
class Rack_Window;

/** Sees what arrives on the MIDI input, before it can tap the tempo. Message thread only. */
class Rack_MIDIListener : public ZTListener
{
public:
    explicit Rack_MIDIListener (Rack_Application&);
    explicit Rack_MIDIListener (Rack_Window&);

    /** True when nobody else shall have the message. */
    virtual bool handleIncomingMidiMessage (const juce::MidiMessage&) { return false; }
    /** Somebody has begun to tap the tempo, or has stopped. */
    virtual void tappingChanged() {}
};
