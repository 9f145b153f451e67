#include "strips/Rack_MonoAndMute.h"

#include "client/MxClnt_Mixer.h"

Rack_MonoAndMute::Rack_MonoAndMute (Rack_Window& window)
    : Rack_SwitchPair (window, { "MONO", "Switch" }, { "MUTE", "Switch-Red" })
{
}

bool Rack_MonoAndMute::isOn (Side side)
{
    return side == kLeft ? GetMixer()->GetMixToMono (GetChannelArea(), GetChannel())
                         : GetMixer()->GetMute (GetChannelArea(), GetChannel());
}

void Rack_MonoAndMute::set (Side side, int channel, bool on)
{
    if (side == kLeft)
        GetMixer()->SetMixToMono (GetChannelArea(), channel, on);
    else
        GetMixer()->SetMute (GetChannelArea(), channel, on);
}

void Rack_MonoAndMute::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kMixToMonoChanged);
    RegisterMixerCallback (kMuteChanged);
}

void Rack_MonoAndMute::MixToMonoChanged (EChannelArea area, int channel)
{
    if (IsOwnChannel (area, channel))
        updateChannel();
}

void Rack_MonoAndMute::MuteChanged (EChannelArea area, int channel) { MixToMonoChanged (area, channel); }
