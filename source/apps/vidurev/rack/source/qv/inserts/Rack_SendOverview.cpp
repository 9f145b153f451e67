#include "inserts/Rack_SendOverview.h"

#include "client/MxClnt_Mixer.h"
#include "inserts/SendSkin.h"
#include "window/AddOwned.h"
#include "window/SetShown.h"

Rack_SendOverview::Rack_SendOverview (Rack_Window& window, int sendToShow)
    : Rack_ChannelStripSection (window), send (sendToShow),
      signal (AddOwned<Rack_SignalPresent> (*this, window, "Signal-Present")),
      fader (AddOwned<Rack_Fader> (*this, window)), swatch (AddOwned<Rack_Background> (*this)),
      mute (AddOwned<Rack_Button> (*this, "", nullptr))
{
    fader.SetFaderInfoID ("Send-Overview-Fader");
    mute.SetOwner (this);
}

void Rack_SendOverview::resized()
{
    signal.setBounds (3, 0, 5, 5);
    fader.setBounds (1, 6, 9, 28);
    mute.setBounds (0, 34, mute.GetInfoWidth(), mute.GetInfoHeight());
    swatch.setBounds (2, 42, 7, 6);
}

void Rack_SendOverview::updateChannel()
{
    const auto area = SendSkin::getArea (GetChannelArea(), send);
    signal.setVisible (GetChannelArea() != kAreaAux);
    signal.SetChannelInfo (area, GetChannel(), 0);
    fader.SetFaderInfo (area, GetChannel());
    updateSkin();
    updateMute();
}

void Rack_SendOverview::updateSkin()
{
    const auto strip = GetChannelArea();
    const auto busName = GetMixer()->GetChannelName (SendSkin::getArea (strip, send), 0);
    const int cue = SendSkin::getCue (strip, send);

    mute.SetButtonInfoID (SendSkin::getSwitch (strip, send, busName, IsTalkback()));
    mute.setEnabled (cue < 0 || ! GetMixer()->IsCueSetToMonitor (cue));
    swatch.SetBackgroundInfoID (SendSkin::getSwatch (*GetMixer(), strip, send));
    resized();
    repaint();
}

void Rack_SendOverview::updateMute()
{
    SetShown (mute, GetMixer()->GetSendBypass (GetChannelArea(), GetChannel(), send));
}

void Rack_SendOverview::buttonClicked (juce::Button*)
{
    const bool bypassed = GetMixer()->GetSendBypass (GetChannelArea(), GetChannel(), send);
    GetMixer()->SetSendBypass (GetChannelArea(), GetChannel(), send, ! bypassed);
}

void Rack_SendOverview::RegisterMixerCallbackMethods()
{
    for (auto selector : { kSendBypassChanged, kChannelNameChanged, kMixInSourceChanged })
        RegisterMixerCallback (selector);
}

void Rack_SendOverview::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_SendOverview::SendBypassChanged (EChannelArea, int channel)
{
    if (channel == GetChannel())
        updateMute();
}

void Rack_SendOverview::ChannelNameChanged (EChannelArea area, int)
{
    if (IsInputSendArea (area) || IsAuxSendArea (area))
        updateSkin();
}

void Rack_SendOverview::MixInSourceChanged (int output)
{
    if (GetMixer()->OutputToCue (output) >= 0)
        updateSkin();
}
