#include "engine/buses/CMxAuxBus.h"
#include "engine/channels/ChannelSends.h"
#include "engine/channels/Ganging.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/root/DMixer.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
constexpr int noDestination = -1;

/** The cue send that one of its properties belongs to, or -1. */
int findSend (Property property)
{
    for (int i = kSendCue1; i <= kSendCue4; ++i)
    {
        const auto& send = kChannelSends[i];
        if (property == send.level || property == send.tapered || property == send.bypass
            || property == send.postFaderOverride)
            return i - kSendCue1;
    }
    return -1;
}
} // namespace

//======================================================================================================================
Status CMxAuxBus::GetProperty (Property property, PropValue& value)
{
    const auto number = [&value] (int n)
    {
        value.SetInt (n);
        return kStatusOk;
    };
    const auto level = [&value] (float n)
    {
        value.SetFloat (n);
        return kStatusOk;
    };
    const auto text = [&value] (const juce::String& t)
    {
        value.SetString (t);
        return kStatusOk;
    };

    switch (property)
    {
        case kPropEffectInputFaderLevel:
            return level (m_effectInputFaderLevel);
        case kPropFaderLevel:
            return level (m_faderLevel);
        case kPropFaderLevelTapered:
            return level (m_faderLevelTapered);
        case kPropFWSynchIn:
            return number (m_synchIn);
        case kPropMute:
            return number (m_mute);
        case kPropMixToMono:
            return number (m_mono);
        case kPropStereo:
            return number (m_stereo);
        case kPropPreset:
            return text (m_preset);
        case kPropEnabledByUser:
            return number (m_enabledByUser);
        case kPropLLMDiskEnabled:
            return number (m_diskEnabled);
        case kPropLLMDiskChannel:
            return text (m_disk[0].name);
        case kPropLLMDiskChannelR:
            return text (m_disk[1].name);
        case kPropLLMDiskTrimLevel:
            return level (m_diskTrimLevel);
        case kPropLLMDiskTrimLevelTapered:
            return level (m_diskTrimLevelTapered);
        case kPropClearPeak:
        case kPropClearPeak2:
        case kPropClearClip:
        case kPropClearClip2:
            return number (0);
        case kPropOutputDestination:
            return SupportsOutputDestination() ? number (m_outputDestination) : kStatusUnknownProperty;
        case kPropSendPostFader:
        {
            auto* mixer = m_owner.GetPropertyOwner (property);
            return mixer != nullptr ? mixer->Get (m_owner.GetTranslatedProperty (property), value)
                                    : kStatusUnknownProperty;
        }
        default:
            break;
    }

    if (GetSendProperty (property, value) == kStatusOk || GetMeterProperty (property, value) == kStatusOk)
        return kStatusOk;
    return CMxChannel::GetProperty (property, value);
}

Status CMxAuxBus::GetSendProperty (Property property, PropValue& value)
{
    const int index = findSend (property);
    if (index < 0)
        return kStatusUnknownProperty;
    const auto& send = m_sends[(size_t) index];
    const auto& properties = kChannelSends[kSendCue1 + index];
    if (property == properties.level)
        value.SetFloat (send.level);
    else if (property == properties.tapered)
        value.SetFloat (send.tapered);
    else
        value.SetInt (property == properties.bypass ? send.bypass : send.postFaderOverride);
    return kStatusOk;
}

//======================================================================================================================
Status CMxAuxBus::SetProperty (Property property, const PropValue& value, unsigned flags)
{
    if (findSend (property) >= 0)
        return StoreSendProperty (property, value, flags);

    switch (property)
    {
        case kPropMute:
            m_mute = value.GetBool();
            break;
        case kPropMixToMono:
            m_mono = value.GetBool();
            break;

        case kPropFaderLevel:
            return StoreLevel (m_faderLevel, value.GetFloat(), kPropFaderLevelTapered);
        case kPropFaderLevelTapered:
            return StoreTapered (property, m_faderLevelTapered, value.GetFloat(), kPropFaderLevel, flags);

        case kPropOutputDestination:
            return StoreOutputDestination (value.GetInt(), flags);
        case kPropEffectInputFaderLevel:
            m_effectInputFaderLevel = value.GetFloat();
            return kStatusOk;
        case kPropStereo:
            StoreStereo (value.GetBool());
            return kStatusOk;
        case kPropEnabledByUser:
            StoreEnabledByUser (value.GetBool());
            return kStatusOk;
        case kPropFWSynchIn:
            m_synchIn = value.GetInt();
            PluginSetHardwareChannel (m_synchIn);
            return kStatusOk;
        case kPropPreset:
            return SetChannelStripPreset (value);

        case kPropLLMDiskEnabled:
            return StoreDiskEnabled (value.GetBool());
        case kPropLLMDiskTrimLevel:
            m_diskTrimLevel = value.GetFloat();
            SetCounterpart (kPropLLMDiskTrimLevelTapered,
                            ChannelMath::dBToMainFaderTaper (*this, m_diskTrimLevel));
            PluginSetLLMDiskGain (ChannelMath::linearGain (m_diskTrimLevel));
            return kStatusOk;
        case kPropLLMDiskTrimLevelTapered:
            return StoreTapered (property, m_diskTrimLevelTapered, value.GetFloat(), kPropLLMDiskTrimLevel,
                                 flags);

        case kPropSendPostFader:
            return m_owner.SetOnOwner (property, value, flags);

        case kPropClearPeak:
        case kPropClearPeak2:
        case kPropClearClip:
        case kPropClearClip2:
            for (auto* meter : m_meters)
                if (meter != nullptr)
                    meter->Clear (property);
            return kStatusOk;

        case kPropAux1SendPostFaderOverride:
        case kPropAux2SendPostFaderOverride:
            return kStatusSilentlyRefused; // a bus does not feed the aux mixes

        default:
        {
            PropValue unused;
            return GetMeterProperty (property, unused) == kStatusOk
                       ? kStatusOk
                       : CMxChannel::SetProperty (property, value, flags);
        }
    }

    SetOthers (property, value, flags);
    return kStatusOk;
}

Status CMxAuxBus::StoreSendProperty (Property property, const PropValue& value, unsigned flags)
{
    const int index = findSend (property);
    auto& send = m_sends[(size_t) index];
    const auto& properties = kChannelSends[kSendCue1 + index];
    if (property == properties.level)
        return StoreLevel (send.level, value.GetFloat(), properties.tapered);
    if (property == properties.tapered)
        return StoreTapered (property, send.tapered, value.GetFloat(), properties.level, flags);

    if (property == properties.bypass)
    {
        send.bypass = value.GetBool();
    }
    else
    {
        if (value.GetInt() < -1 || value.GetInt() > 1)
            return kStatusSilentlyRefused;
        send.postFaderOverride = value.GetInt();
        // The gain that the unit has is another one now.
        SetFloat (properties.level, send.level, kSetUnchanged);
    }
    SetOthers (property, value, flags);
    return kStatusOk;
}

//======================================================================================================================
Status CMxAuxBus::StoreLevel (float& stored, float dB, Property tapered)
{
    const bool tooLoud = dB > 0 && IsInFirewireMode();
    stored = tooLoud ? 0.0f : dB;
    SetCounterpart (tapered, ChannelMath::dBToMainFaderTaper (*this, stored));
    return tooLoud ? kStatusStoredDifferently : kStatusOk;
}

Status CMxAuxBus::StoreTapered (Property property, float& stored, float position, Property level,
                                unsigned flags)
{
    const float change = Ganging::changeOf (stored, position, flags);
    const bool tooLoud = property != kPropLLMDiskTrimLevelTapered && IsInFirewireMode()
                         && ChannelMath::mainFaderTaperTodB (*this, position) > 0;
    stored = tooLoud ? ChannelMath::dBToMainFaderTaper (*this, 0) : position;
    SetCounterpart (level, ChannelMath::mainFaderTaperTodB (*this, stored));
    SetOthers (property, PropValue::FromFloat (stored), flags, change);
    return tooLoud ? kStatusStoredDifferently : kStatusOk;
}

void CMxAuxBus::SetOthers (Property property, const PropValue& value, unsigned flags, float change)
{
    auto* mixer = (flags & kSetOthersToo) != 0 ? GetMixer() : nullptr;
    if (mixer == nullptr)
        return;
    for (auto* bus : TypedChildren<CMxAuxBus> (*mixer, kAuxBus))
        if (bus != this)
            Ganging::follow (*bus, property, value, flags, change);
}

//======================================================================================================================
Status CMxAuxBus::StoreOutputDestination (int destination, unsigned flags)
{
    if (! SupportsOutputDestination())
        return kStatusUnknownProperty;
    if (destination >= 0)
        for (auto* bus : TypedChildren<CMxAuxBus> (*GetMixer(), kAuxBus))
            if (bus != this && bus->m_outputDestination == destination)
                return kStatusMissingArgument;
    m_outputDestination = destination;
    if (destination == noDestination)
        SetOthers (kPropOutputDestination, PropValue::FromInt (destination), flags);
    return kStatusOk;
}

Status CMxAuxBus::StoreDiskEnabled (bool enable)
{
    if (enable && ! _allocateLLMDiskChannel())
        return kStatusOutOfRange;
    if (! enable)
        _releaseLLMDiskChannel();
    PluginSetLLMDiskEnabled (enable, m_disk[0].number, m_disk[1].number);
    return kStatusOk;
}

void CMxAuxBus::StoreEnabledByUser (bool enable)
{
    if (std::exchange (m_enabledByUser, enable) != enable)
    {
        if (enable)
            PluginUserEnableGraph (true);
        else
            PluginUserDisableGraph();
    }
    UpdateActiveState();
}

void CMxAuxBus::StoreStereo (bool stereo)
{
    m_stereo = stereo;
    PluginSuspendGraph();
    PluginSetChannels (stereo ? 2 : 1);
    PluginResumeGraph();
    AllocateHeaderPlugin();
}

//======================================================================================================================
Status CMxAuxBus::GetPropertyDefault (Property property, PropValue& value)
{
    if (const int index = findSend (property); index >= 0)
    {
        const auto& send = kChannelSends[kSendCue1 + index];
        if (property == send.level)
            value.SetFloat (ChannelMath::kSilenceDB);
        else if (property == send.tapered)
            value.SetFloat (ChannelMath::dBToMainFaderTaper (*this, 0));
        else
            value.SetInt (property == send.bypass ? 0 : -1);
        return kStatusOk;
    }

    switch (property)
    {
        case kPropFaderLevelTapered:
        case kPropLLMDiskTrimLevelTapered:
            value.SetFloat (ChannelMath::dBToMainFaderTaper (*this, 0));
            return kStatusOk;
        default:
            return CMxChannel::GetPropertyDefault (property, value);
    }
}

Status CMxAuxBus::GetPropertyInfo (Property property, PropValue& value)
{
    switch (property)
    {
        case kPropOutputDestination:
            return SupportsOutputDestination() ? GetMixer()->getOutputDestinationPropertyInfo (
                       value, m_outputDestination, m_stereo, kAuxBus)
                                               : kStatusUnknownProperty;
        case kPropPreset:
            return GetChannelStripPresetInfo (value);
        case kPropSendPostFader:
        {
            auto* mixer = m_owner.GetPropertyOwner (property);
            return mixer != nullptr ? mixer->GetInfo (m_owner.GetTranslatedProperty (property), value)
                                    : kStatusUnknownProperty;
        }
        default:
            return CMxChannel::GetPropertyInfo (property, value);
    }
}

bool CMxAuxBus::ExportedAsString (Property property)
{
    return (property == kPropOutputDestination && SupportsOutputDestination())
           || CMxChannel::ExportedAsString (property);
}

void CMxAuxBus::GetExportedProperties (std::set<Property>& properties)
{
    CMxChannel::GetExportedProperties (properties);
    if (SupportsOutputDestination())
        properties.insert (kPropOutputDestination);
    m_owner.GetOwnerExportedProperties (properties);
}
