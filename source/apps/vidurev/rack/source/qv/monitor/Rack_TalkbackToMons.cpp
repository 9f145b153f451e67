/*
 * Flips one mixer value per press and shows the button according to that value. The handlers don't
 * touch the button's look: it follows in updateChannel(), which the mixer's callback calls, so a
 * change from elsewhere shows in the same way.
 */
#include "monitor/Rack_TalkbackToMons.h"
#include "client/MxClnt_Mixer.h"
#include "window/AddOwned.h"
#include "window/SetShown.h"

Rack_TalkbackToMons::Rack_TalkbackToMons (Rack_Window& window)
    : Rack_ChannelStripSection (window), Rack_DoToAllHelper (window),
      toMonitor (AddOwned<Rack_TextButton> (*this, "TALKBACK\nTO MONITOR", nullptr))
{
    toMonitor.SetButtonInfoID ("Switch-Large");
    toMonitor.SetOwner (this);
}

void Rack_TalkbackToMons::resized() { toMonitor.setBounds (8, 0, 80, 40); }

void Rack_TalkbackToMons::updateChannel() { SetShown (toMonitor, GetMixer()->talkbackInPhysicalCR.Get()); }

void Rack_TalkbackToMons::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kTalkbackInPhysicalCRChanged);
}

void Rack_TalkbackToMons::TalkbackInPhysicalCRChanged() { updateChannel(); }

bool Rack_TalkbackToMons::HandleMouseDown (Rack_Button* button, const juce::MouseEvent&)
{
    if (button != &toMonitor)
        return false;
    // Opened before the value changes and closed in HandleMouseUp(); both test for the same button
    // first, so the two calls stay paired.
    StartMouseGesture();
    auto& value = GetMixer()->talkbackInPhysicalCR;
    value.Set (! value.Get(), true);
    return true;
}

// Claims the drag but changes nothing, so the value flips once however far the mouse moves.
bool Rack_TalkbackToMons::HandleMouseDrag (Rack_Button* button, const juce::MouseEvent&)
{
    return button == &toMonitor;
}

bool Rack_TalkbackToMons::HandleMouseUp (Rack_Button* button, const juce::MouseEvent&)
{
    if (button != &toMonitor)
        return false;
    EndMouseGesture();
    return true;
}
