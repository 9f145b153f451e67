/*
 * Ties the two switches of the base class to the mixer, solo on the left and mute on the right.
 * Writes go straight to the mixer, and its callbacks bring the switches up to date through
 * updateChannel(). Solo is addressed by channel alone, mute by area and channel.
 */
#include "strips/Rack_SoloAndMute.h"

#include "client/MxClnt_Mixer.h"

Rack_SoloAndMute::Rack_SoloAndMute (Rack_Window& window)
    : Rack_SwitchPair (window, { "SOLO", "Switch" }, { "MUTE", "Switch-Red" })
{
}

bool Rack_SoloAndMute::isOn (Side side)
{
    return side == kLeft ? GetMixer()->GetSolo (GetChannel())
                         : GetMixer()->GetMute (GetChannelArea(), GetChannel());
}

void Rack_SoloAndMute::set (Side side, int channel, bool on)
{
    if (side == kLeft)
        GetMixer()->SetSolo (channel, on);
    else
        GetMixer()->SetMute (GetChannelArea(), channel, on);
}

bool Rack_SoloAndMute::SetupButtonPopup (Rack_Button* button, const juce::MouseEvent&, bool isPopupClick,
                                         juce::PopupMenu& menu)
{
    if (! isPopupClick || ! isLeft (button))
        return false;

    // JUCE returns 0 for a menu closed without a choice, so the ids start at 1.
    menu.addItem (1, "Clear Solos");
    return true;
}

void Rack_SoloAndMute::HandleButtonPopup (Rack_Button*, bool, int itemId)
{
    if (itemId == 1)
        GetMixer()->ClearSolos();
}

void Rack_SoloAndMute::RegisterMixerCallbackMethods()
{
    for (const auto selector : { kSoloChanged, kMuteChanged, kStereoChannelChanged, kActiveChannelChanged })
        RegisterMixerCallback (selector);
}

void Rack_SoloAndMute::SoloChanged (int channel)
{
    if (channel == GetChannel())
        updateChannel();
}

void Rack_SoloAndMute::MuteChanged (EChannelArea area, int channel)
{
    if (IsOwnChannel (area, channel))
        updateChannel();
}

// Borrows the mute handler for its check of area and channel; updateChannel() rereads both
// switches anyway.
void Rack_SoloAndMute::StereoChannelChanged (EChannelArea area, int channel) { MuteChanged (area, channel); }
void Rack_SoloAndMute::ActiveChannelChanged (EChannelArea area, int channel) { MuteChanged (area, channel); }
