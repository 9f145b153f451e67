#include "client/MxClnt_DeviceData.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "vocabulary/HardwareIds.h"

MxClnt_DeviceData::MxClnt_DeviceData (ZTClnt_ValueOwner& o, MxClnt_Application& app) : owner (o), refs (app)
{
}

int MxClnt_DeviceData::GetNumOnlineDevices() const
{
    int count = 0;

    if (refs.GetMixer()->IsConnected())
        for (int device = 0; device < refs.GetMixerPaths()->GetNumDevices(); ++device)
            count += IsDeviceOnline (device) ? 1 : 0;

    return count;
}

juce::String MxClnt_DeviceData::GetDeviceType (int device) const
{
    return refs.GetMixerPaths()->GetDeviceType (device);
}

long long MxClnt_DeviceData::GetDeviceOnlineHwID (int device) const
{
    return static_cast<long long> (
        HardwareIds::withoutOfflineBit (static_cast<std::uint64_t> (GetDeviceHwID (device))));
}

int MxClnt_DeviceData::GetDeviceIndexFromHwID (long long hwID) const
{
    for (int device = 0; device < refs.GetMixerPaths()->GetNumDevices(); ++device)
        if (GetDeviceHwID (device) == hwID)
            return device;

    return -1;
}

MxClnt_ChannelKey MxClnt_DeviceData::GetChannelKey (EChannelArea area, int channel) const
{
    const auto& paths = *refs.GetMixerPaths();
    const auto kind = GetOwnerArea (area);

    if (kind == kNoArea || ! juce::isPositiveAndBelow (channel, paths.GetNumChannels (kind)))
        return {};

    const auto device = paths.GetDeviceForChannel (kind, channel);

    if (! juce::isPositiveAndBelow (device, static_cast<int> (units.size())))
        return {};

    return { units[size_t (device)], kind, channel - paths.GetFirstChannelForDevice (kind, device) };
}

int MxClnt_DeviceData::FindChannel (const MxClnt_ChannelKey& key) const
{
    const auto device = key.IsValid() ? findUnit (key.unit) : -1;

    if (device < 0)
        return -1;

    const auto& paths = *refs.GetMixerPaths();
    const auto channel = paths.GetFirstChannelForDevice (key.kind, device) + juce::jmin (key.place, 0xffff);
    return channel < paths.GetNumChannels (key.kind)
                   && paths.GetDeviceForChannel (key.kind, channel) == device
               ? channel
               : -1;
}

int MxClnt_DeviceData::findUnit (long long hwID) const
{
    const auto found = std::find (units.begin(), units.end(), hwID);

    if (found != units.end())
        return static_cast<int> (found - units.begin());

    if (const auto mixer = mixerOfUnit.find (hwID); mixer != mixerOfUnit.end())
        for (int device = 0; device < static_cast<int> (units.size()); ++device)
            if (refs.GetMixerPaths()->GetDeviceObject (device) == mixer->second)
                return device;

    return -1;
}

void MxClnt_DeviceData::TakeUnits()
{
    units.clear();

    for (int device = 0; device < refs.GetMixerPaths()->GetNumDevices(); ++device)
    {
        units.push_back (GetDeviceOnlineHwID (device));

        if (const auto mixer = refs.GetMixerPaths()->GetDeviceObject (device); mixer != 0)
            mixerOfUnit[units.back()] = mixer;
    }
}

int MxClnt_DeviceData::SurroundModeNameToEnum (const String& name)
{
    static const juce::StringArray names{ "STEREO", "2.1", "LCR", "LCRS", "QUAD", "5.1", "6.1", "7.1" };
    return juce::jmax (0, names.indexOf (name, true));
}

//======================================================================================================================

ZTClnt_Unit MxClnt_DeviceData::getShownKey (int input) const
{
    auto* paths = refs.GetMixerPaths();
    const auto device = paths->GetDeviceForInput (input);
    return { GetDeviceOnlineHwID (device),
             { kAreaInput, input - paths->GetFirstChannelForDevice (kAreaInput, device) } };
}

bool MxClnt_DeviceData::IsChannelShown (EChannelArea area, int channel) const
{
    if (GetOwnerArea (area) != kAreaInput)
        return true;

    auto* mixer = refs.GetMixer();
    return mixer->hiddenChannelsInSession.Get() ? ! mixer->GetChannelHidden (kAreaInput, channel)
                                                : channelShown.Get (getShownKey (channel));
}

void MxClnt_DeviceData::SetChannelIsShown (EChannelArea area, int channel, bool shown)
{
    if (GetOwnerArea (area) != kAreaInput)
        return;

    if (refs.GetMixer()->hiddenChannelsInSession.Get())
        refs.GetMixer()->SetChannelHidden (kAreaInput, channel, ! shown);
    else
        channelShown.Set (getShownKey (channel), shown, true);
}

juce::var MxClnt_DeviceData::SaveHiddenChannels() const
{
    juce::Array<juce::var> list;

    for (auto& [key, isShown] : channelShown.getValues())
        if (! isShown)
        {
            auto* entry = new juce::DynamicObject();
            list.add (entry);
            MxClnt_ChannelKey{ key.first, static_cast<EChannelArea> (key.second.first), key.second.second }
                .save (*entry);
        }

    return list;
}

/** Only keeps the list: the mixer hides the inputs itself, unit by unit. */
void MxClnt_DeviceData::LoadHiddenChannels (const juce::var& list)
{
    constexpr size_t mostHidden = 4096; // more than any studio has channels
    const auto* entries = list.getArray();

    if (entries == nullptr)
        return;

    channelShown.forgetValues();

    for (auto& entry : *entries)
    {
        const auto unit = static_cast<juce::int64> (entry["hwId"]);
        const int area = entry["channelArea"],
                  index = entry.getProperty ("channelIndex", entry.getProperty ("channel", -1));

        if (unit != 0 && area == kAreaInput && index >= 0 && channelShown.getValues().size() < mostHidden)
            channelShown.store ({ unit, { area, index } }, false);
    }
}
