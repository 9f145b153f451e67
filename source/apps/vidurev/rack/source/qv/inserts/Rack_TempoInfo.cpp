#include "inserts/Rack_TempoInfo.h"

#include "client/MxClnt_Mixer.h"
#include "inserts/Rack_TempoPopover.h"
#include "window/Rack_MIDI.h"

Rack_TempoInfo::Rack_TempoInfo (Rack_Window& window)
    : Rack_Info (window), Rack_MIDIListener (window), Rack_MixerListener (window)
{
}

void Rack_TempoInfo::paint (juce::Graphics& g)
{
    if (GetMIDI()->IsTapping())
        paintLit (g);
    paintValue (g, "TEMPO", juce::String (GetMixer()->tempo.Get(), 2), false);
}

void Rack_TempoInfo::mouseDown (const juce::MouseEvent&)
{
    Rack_TempoPopover::show (*GetWindow(), this, this);
    setMenuOpen (true);
}

void Rack_TempoInfo::PopoverClosed (Rack_Popover*) { setMenuOpen (false); }
void Rack_TempoInfo::tappingChanged() { repaint(); }

void Rack_TempoInfo::RegisterMixerCallbackMethods() { RegisterMixerCallback (kTempoChanged); }

void Rack_TempoInfo::VerifyMixerCallbacks() { [[maybe_unused]] static const int mistakes = TestCallbacks(); }

void Rack_TempoInfo::TempoChanged() { repaint(); }
