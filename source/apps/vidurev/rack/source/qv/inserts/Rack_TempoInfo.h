#pragma once

#include "inserts/Rack_Info.h"
#include "widgets/Rack_PopoverListener.h"
#include "window/Rack_MIDIListener.h"
#include "window/Rack_MixerListener.h"

/** Shows the tempo, lit while somebody taps it; a click opens the popover where it is typed or tapped. */
class Rack_TempoInfo : public Rack_Info,
                       public Rack_MIDIListener,
                       public Rack_MixerListener,
                       public Rack_PopoverListener
{
public:
    explicit Rack_TempoInfo (Rack_Window&);

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void PopoverClosed (Rack_Popover*) override;

    void tappingChanged() override;
    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void TempoChanged() override;
};
