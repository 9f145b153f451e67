/*
 * Makes one cell the listener of both its button and the popover that the button opens, so that it
 * can light the button and put it out again.
 */
#pragma once

#include "strips/Rack_ChannelStripSection.h"
#include "widgets/Rack_ButtonOwner.h"
#include "widgets/Rack_PopoverListener.h"

class Rack_TextButton;

/** The cell of a strip that opens the presets of the whole channel. */
class Rack_Presets : public Rack_ChannelStripSection, public Rack_PopoverListener, public Rack_ButtonOwner
{
public:
    explicit Rack_Presets (Rack_Window&);

    void paint (juce::Graphics&) override {}
    void resized() override;
    void updateChannel() override {}
    void buttonClicked (juce::Button*) override;
    void PopoverClosed (Rack_Popover*) override;

    void RegisterMixerCallbackMethods() override {}
    void VerifyMixerCallbacks() override { TestCallbacks(); }

private:
    /* Bound in the constructor, so it is the same button throughout. */
    Rack_TextButton& presets;
};
