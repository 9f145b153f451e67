#include "inserts/Rack_TempoPopover.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_SilkScreen.h"
#include "widgets/Rack_CalloutBoxHeader.h"
#include "widgets/Rack_TextButton.h"
#include "window/AddOwned.h"
#include "window/Rack_MIDI.h"

Rack_TempoPopover* Rack_TempoPopover::show (Rack_Window& window, juce::Component* source,
                                            Rack_PopoverListener* listener)
{
    auto* popover = new Rack_TempoPopover (window, listener);
    popover->_show (source, kAnchorTop);
    return popover;
}

Rack_TempoPopover::Rack_TempoPopover (Rack_Window& window, Rack_PopoverListener* listener)
    : Rack_Popover (window, listener), Rack_MixerListener (window), initialTempo (GetMixer()->tempo.Get()),
      header (AddOwned<Rack_CalloutBoxHeader> (*this, "TEMPO")),
      fieldFrame (AddOwned<Rack_SilkScreen> (*this, "")), field (AddOwned<Rack_NumberField> (*this)),
      tapFrame (AddOwned<Rack_SilkScreen> (*this, "")),
      tap (AddOwned<Rack_TextButton> (*this, "TAP", GetBlinkManager()))
{
    header.SetButtonInfoID ("Blank");
    field.AddListener (static_cast<Rack_EditTextListener*> (this));
    field.getShown = [this] { return juce::String (GetMixer()->tempo.Get(), 2); };
    field.onNumber = [this] (double typed)
    {
        if (typed > 0.0) // a slip of the hand must not ruin the session's tempo
            GetMixer()->SetTempo ((float) typed);
    };
    field.SetPassCommandArrows (true);
    tap.SetButtonInfoID ("Switch-Large");
    tap.addListener (this);
    AddCloseButton();
    setSize (204, 102);
    UpdateGUI();
}

void Rack_TempoPopover::UpdateGUI()
{
    field.Update();
    Rack_Popover::UpdateGUI();
    resized();
}

void Rack_TempoPopover::resized()
{
    Rack_Popover::resized();
    header.setBounds (0, 0, getWidth(), 40);
    fieldFrame.setBounds (4, 44, 96, 48);
    field.setBounds (12, 48, 80, 40);
    tapFrame.setBounds (100, 44, 96, 48);
    tap.setBounds (108, 48, 80, 40);
}

void Rack_TempoPopover::PopoverNowVisible() { field.StartEditing (0); }

void Rack_TempoPopover::buttonClicked (juce::Button* button)
{
    if (button != &tap)
        return Rack_Popover::buttonClicked (button);
    GetMIDI()->TapTempo();
    grabKeyboardFocus(); // the press has closed the field, which had the keys
}

bool Rack_TempoPopover::keyPressed (const juce::KeyPress& key)
{
    if (key.isKeyCode (juce::KeyPress::escapeKey))
        EscapeKeyPressed (&field);
    else if (key.isKeyCode (juce::KeyPress::returnKey))
        ClosePopover();
    else
        return Rack_Popover::keyPressed (key);
    return true;
}

void Rack_TempoPopover::ReturnKeyPressed (Rack_EditText*) { ClosePopover(); }

void Rack_TempoPopover::EscapeKeyPressed (Rack_EditText*)
{
    GetMixer()->SetTempo (initialTempo);
    ClosePopover();
}

void Rack_TempoPopover::RegisterMixerCallbackMethods() { RegisterMixerCallback (kTempoChanged); }

void Rack_TempoPopover::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_TempoPopover::TempoChanged() { UpdateGUI(); }
