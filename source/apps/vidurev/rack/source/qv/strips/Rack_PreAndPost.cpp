#include "strips/Rack_PreAndPost.h"

#include "client/MxClnt_Mixer.h"

Rack_PreAndPost::Rack_PreAndPost (Rack_Window& window)
    : Rack_SwitchPair (window, { "PRE", "Switch" }, { "POST", "Switch" })
{
}

bool Rack_PreAndPost::isOn (Side side)
{
    return GetMixer()->GetPostFader (GetChannelArea(), GetChannel()) == (side == kRight);
}

void Rack_PreAndPost::set (Side side, int channel, bool on)
{
    GetMixer()->SetPostFader (GetChannelArea(), channel, on == (side == kRight));
}

void Rack_PreAndPost::RegisterMixerCallbackMethods() { RegisterMixerCallback (kPostFaderChanged); }

void Rack_PreAndPost::PostFaderChanged (EChannelArea area, int channel)
{
    if (IsOwnChannel (area, channel))
        updateChannel();
}
