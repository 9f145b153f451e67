#pragma once

#include "widgets/Rack_NumberField.h"
#include "widgets/Rack_Popover.h"
#include "window/Rack_MixerListener.h"

class Rack_CalloutBoxHeader;
class Rack_SilkScreen;
class Rack_TextButton;

/** Where the tempo is typed or tapped. Escape gives back the tempo that there was before. */
class Rack_TempoPopover : public Rack_Popover, public Rack_MixerListener, public Rack_EditTextListener
{
public:
    static Rack_TempoPopover* show (Rack_Window&, juce::Component* source, Rack_PopoverListener*);

    Rack_TempoPopover (Rack_Window&, Rack_PopoverListener*);

    void UpdateGUI() override;
    void resized() override;
    void PopoverNowVisible() override;
    void buttonClicked (juce::Button*) override;
    bool keyPressed (const juce::KeyPress&) override;
    void ReturnKeyPressed (Rack_EditText*) override;
    void EscapeKeyPressed (Rack_EditText*) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void TempoChanged() override;

private:
    const float initialTempo;
    Rack_CalloutBoxHeader& header;
    Rack_SilkScreen& fieldFrame;
    Rack_NumberField& field;
    Rack_SilkScreen& tapFrame;
    Rack_TextButton& tap;
};
