/*
 * Flips the mixer's talkback value when the button goes down, and leaves the end of the press to a
 * Rack_LatchingPress that exists from mouse down to mouse up. The button's lit state is set from
 * the mixer's value in updateChannel(), which also runs when the value changes elsewhere.
 */
#include "monitor/Rack_Talkback.h"
#include "client/MxClnt_Mixer.h"
#include "window/AddOwned.h"

Rack_Talkback::Rack_Talkback (Rack_Window& window)
    : Rack_ChannelStripSection (window), Rack_DoToAllHelper (window),
      talk (AddOwned<Rack_TextButton> (*this, "TALK", nullptr))
{
    talk.SetButtonInfoID ("Switch-Large");
    talk.SetOwner (this);
}

void Rack_Talkback::resized() { talk.setBounds (8, 0, 80, 40); }

void Rack_Talkback::updateChannel()
{
    talk.setToggleState (GetMixer()->talkbackOn.Get(), juce::dontSendNotification);
}

void Rack_Talkback::RegisterMixerCallbackMethods() { RegisterMixerCallback (kTalkbackOnChanged); }

void Rack_Talkback::TalkbackOnChanged() { updateChannel(); }

bool Rack_Talkback::HandleMouseDown (Rack_Button* button, const juce::MouseEvent&)
{
    if (button != &talk)
        return false;
    auto& talkbackOn = GetMixer()->talkbackOn;
    // The callback holds a reference to the mixer's value, so the mixer has to outlive the press.
    // The press is made before the value is flipped below.
    press = std::make_unique<Rack_LatchingPress> (*GetWindow(), talk, GetButtonLatchTime(),
                                                  [&talkbackOn] { talkbackOn.Set (false, true); });
    talkbackOn.Set (! talkbackOn.Get(), true);
    return true;
}

bool Rack_Talkback::HandleMouseDrag (Rack_Button* button, const juce::MouseEvent&) { return button == &talk; }

bool Rack_Talkback::HandleMouseUp (Rack_Button* button, const juce::MouseEvent&)
{
    if (button != &talk)
        return false;
    press.reset();
    return true;
}
