#include "client/MxClnt_ChannelData.h"

#include "client/MxClnt_Paths.h"

namespace
{
/** Sends share what belongs to their bus: it is kept for the first channel. */
int getNamedChannel (EChannelArea area, int channel)
{
    return IsInputSendArea (area) || IsAuxSendArea (area) ? 0 : channel;
}

ZTClnt_Channel getNameKey (EChannelArea area, int channel)
{
    return { area == kAreaPreamp ? kAreaInput : area, getNamedChannel (area, channel) };
}

/** Where a channel's own links and states are kept. */
EChannelArea getChannelState (EChannelArea area)
{
    const auto owner = GetOwnerArea (area);
    return owner != kNoArea ? owner : area;
}

ZTClnt_Channel getSendKey (EChannelArea area, int channel, int send)
{
    if (area == kAreaInput)
        return { GetInputSendArea (send), channel };

    if (area == kAreaAux)
        return { GetAuxSendArea (send), channel };

    return { area, channel };
}

/** How many of the first numbers pass. */
template <typename Condition>
int countIf (int end, Condition&& condition)
{
    int count = 0;

    for (int i = 0; i < end; ++i)
        count += condition (i) ? 1 : 0;

    return count;
}
} // namespace

MxClnt_ChannelData::MxClnt_ChannelData (ZTClnt_ValueOwner& o, MxClnt_Application& app) : owner (o), refs (app)
{
}

//======================================================================================================================

int MxClnt_ChannelData::GetNumChannels (EChannelArea area)
{
    switch (GetOwnerArea (area))
    {
        case kAreaInput:
            return GetNumInputs();
        case kAreaOutput:
            return GetNumOutputs();
        case kAreaAux:
            return GetNumAuxes();
        default:
            return 0;
    }
}

int MxClnt_ChannelData::GetNumSends (EChannelArea area, int channel)
{
    return refs.GetMixerPaths()->GetNumSends (area, channel);
}

int MxClnt_ChannelData::GetNumActiveChannels (EChannelArea area)
{
    return countIf (GetNumChannels (area), [&] (int channel) { return IsActive (area, channel); });
}

int MxClnt_ChannelData::GetNumRecordPreEffects (EChannelArea area)
{
    return countIf (GetNumChannels (area), [&] (int channel)
                    { return IsActive (area, channel) && GetRecordPreEffects (area, channel); });
}

void MxClnt_ChannelData::SetAllRecordPreEffects (EChannelArea area, bool on)
{
    for (int channel = 0; channel < GetNumChannels (area); ++channel)
        SetRecordPreEffects (area, channel, on);
}

int MxClnt_ChannelData::GetNumCuesWithMixInSource()
{
    return countIf (
        GetNumOutputs(), [this] (int output)
        { return SupportsMixInSource (output) && refs.GetMixerPaths()->GetDeviceForOutput (output) == 0; });
}

bool MxClnt_ChannelData::SupportsOutputPads()
{
    return countIf (GetNumOutputs(), [this] (int output) { return SupportsPad (kAreaOutput, output); }) != 0;
}

bool MxClnt_ChannelData::SupportsInputPGADisabledInLineMode()
{
    return countIf (GetNumInputs(), [this] (int input) { return SupportsPGADisabledInLineMode (input); })
           != 0;
}

//======================================================================================================================

ZTClnt_Values<ZTClnt_Channel, juce::String>& MxClnt_ChannelData::getNames (const Channel& key)
{
    const auto isInputPair = key.first == kAreaInput && IsStereo (kAreaInput, key.second);
    return isInputPair ? stereoName : channelName;
}

juce::String MxClnt_ChannelData::GetChannelName (EChannelArea area, int channel)
{
    const auto key = getNameKey (area, channel);
    const auto& name = getNames (key).Get (key);

    if (name.isNotEmpty())
        return name;

    const String number (key.second + 1);
    return IsStereo (area, key.second) ? number + "-" + String (key.second + 2) : number;
}

bool MxClnt_ChannelData::SetChannelName (EChannelArea area, int channel, const String& name, bool send)
{
    const auto key = getNameKey (area, channel);
    return getNames (key).Set (key, name, send);
}

juce::String MxClnt_ChannelData::GetDefaultChannelName (EChannelArea area, int channel)
{
    return defaultName.Get ({ area, getNamedChannel (area, channel) });
}

juce::String MxClnt_ChannelData::GetChannelID (EChannelArea area, int channel)
{
    return channelID.Get ({ area, getNamedChannel (area, channel) });
}

bool MxClnt_ChannelData::IsStereo (EChannelArea area, int channel)
{
    return stereo.Get ({ getChannelState (area), channel });
}

bool MxClnt_ChannelData::IsStereoEnabled (EChannelArea area, int channel)
{
    return stereoEnabled.Get ({ getChannelState (area), channel });
}

bool MxClnt_ChannelData::IsRightChannel (EChannelArea area, int channel)
{
    return channel > 0 && channel % 2 != 0 && IsStereo (area, channel - 1);
}

bool MxClnt_ChannelData::SetStereo (EChannelArea area, int channel, bool on, bool send)
{
    return stereo.Set ({ area, channel }, on, send);
}

bool MxClnt_ChannelData::IsActive (EChannelArea area, int channel)
{
    const auto ownerArea = GetOwnerArea (area);
    return ownerArea == kNoArea || active.Get ({ ownerArea, channel });
}

bool MxClnt_ChannelData::SetActive (EChannelArea area, int channel, bool on)
{
    return active.Set ({ area, channel }, on, false);
}

//======================================================================================================================

void MxClnt_ChannelData::GetMeterInfo (EChannelArea area, int channel, int side, float& level, float& peak,
                                       bool& clipped)
{
    const Side key{ { area, channel }, side };
    level = meterLevel.Get (key);
    peak = meterPeakLevel.Get (key);
    clipped = clip.Get (key);
}

bool MxClnt_ChannelData::GetSendBypass (EChannelArea area, int channel, int send)
{
    return sendBypass.Get (getSendKey (area, channel, send));
}

bool MxClnt_ChannelData::SetSendBypass (EChannelArea area, int channel, int send, bool on)
{
    return sendBypass.Set (getSendKey (area, channel, send), on, true);
}
