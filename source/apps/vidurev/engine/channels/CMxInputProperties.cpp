// What an input answers about its properties.

#include "engine/buses/CMxMeter.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/ValueEntry.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"

using namespace DMixer;

namespace
{
constexpr int kFirstRateWithoutDirectOutputs = 176400;
} // namespace

void CMxInput::Field::Read (PropValue& value) const
{
    if (integer != nullptr)
        value.SetInt (*integer);
    else if (number != nullptr)
        value.SetFloat (*number);
    else if (text != nullptr)
        value.SetString (*text);
}

void CMxInput::Field::Write (const PropValue& value) const
{
    if (integer != nullptr)
        *integer = value.GetInt();
    else if (number != nullptr)
        *number = value.GetFloat();
    else if (text != nullptr)
        *text = value.GetString();
}

CMxInput::Field CMxInput::FindField (Property property)
{
    switch (property)
    {
        case kPropIOType:
            return m_ioType;
        case kPropStereo:
            return m_stereo;
        case kPropPhaseInvert:
            return m_phaseInvert;
        case kPropMute:
            return m_mute;
        case kPropLimiter:
            return m_limiter;
        case kPropSolo:
            return m_solo;
        case kPropSoloSafe:
            return m_soloSafe;
        case kPropFaderLevel:
            return m_fader;
        case kPropFaderLevelTapered:
            return m_faderTapered;
        case kPropPan:
        case kPropCRPanPosition:
            return m_pan[0];
        case kPropPan2:
        case kPropCRPanPosition2:
            return m_pan[1];
        case kPropFWSynchIn:
            return m_hardwareChannel;
        case kPropOutputDestination:
            return m_outputDestination;
        case kPropDirectOutputMonitorMixEnable:
            return m_directOutputMonitorMix;
        case kPropASIOSendPreInsert:
            return m_sendBeforeInserts;
        case kPropEnabledByUser:
            return m_enabledByUser;
        case kPropLatency:
            return m_latency;
        case kPropTalkbackEnabled:
            return m_talkbackEnabled;
        case kPropChannelHidden:
            return m_channelHidden;
        case kPropPreset:
            return m_preset;

        case kPropLLMDiskEnabled:
            return m_diskEnabled;
        case kPropLLMDiskSwitch:
            return m_diskSwitch;
        case kPropLLMDiskMix:
            return m_diskMix;
        case kPropLLMDiskTrimLevel:
            return m_diskTrim;
        case kPropLLMDiskTrimLevelTapered:
            return m_diskTrimTapered;
        case kPropLLMDiskChannel:
            return m_disk[0].name;
        case kPropLLMDiskChannelR:
            return m_disk[1].name;

        case kPropGain:
            return { m_gain, Field::withGain };
        case kPropGainTapered:
            return { m_gainTapered, Field::withGain };

        case kProp48VEnable:
            return { m_48V, Field::withPreamp };
        case kPropImpedance:
            return { m_impedance, Field::withPreamp };
        case kPropLowCut:
            return { m_lowCut, Field::withPreamp };
        case kPropSelectedOnFrontPanel:
            return { m_selectedOnFrontPanel, Field::withPreamp };
        case kPropPreampOutputLevelTapered:
            return { m_preampOutputLevelTapered, Field::withPreamp };
        case kPropPreampOutputLevel:
            return { m_preampOutputLevel, Field::withPreamp };
        case kPropPreampCleanOutputLevelTapered:
            return { m_preampCleanOutputLevelTapered, Field::withPreamp };
        case kPropPreampCleanOutputLevel:
            return { m_preampCleanOutputLevel, Field::withPreamp };
        case kPropPreampInputPGAGain:
            return { m_preampPGAGain, Field::withPreamp };
        case kPropPreampInputMeterOffset:
            return { m_preampMeterOffset, Field::withPreamp };
        case kPropPreampGainDisplay:
            return { m_preampGainDisplay, Field::withPreamp };
        case kPropPreampOutputLevelDisplay:
            return { m_preampOutputLevelDisplay, Field::withPreamp };
        case kPropPreampCleanOutputLevelDisplay:
            return { m_preampCleanOutputLevelDisplay, Field::withPreamp };
        case kPropPreampInputKnobSteps:
            return { m_preampKnobSteps, Field::withPreamp };
        case kPropPreampSelectedParam:
            return { m_preampSelectedParam, Field::withPreamp };
        case kPropCustomIntegratedPreampPower:
            return { m_customPreamp.power, Field::withPreamp };
        case kPropCustomIntegratedPreampExists:
            return m_customPreamp.exists;
        case kPropCustomIntegratedPreampName:
            return m_customPreamp.name;
        case kPropCustomIntegratedPreampPreset:
            return m_customPreampPreset;
        default:
            break;
    }

    const auto owned = SendProperty::Find (property);
    switch (owned.role)
    {
        case SendProperty::level:
            return m_sends[owned.send].level;
        case SendProperty::tapered:
            return m_sends[owned.send].tapered;
        case SendProperty::pan:
            return m_sends[owned.send].pan;
        case SendProperty::bypass:
            return m_sends[owned.send].bypass;
        case SendProperty::postFaderOverride:
            return m_sends[owned.send].postFaderOverride;
        case SendProperty::none:
            break;
    }
    return {};
}

bool CMxInput::Has (const Field& field)
{
    switch (field.owners)
    {
        case Field::withGain:
            return HasGain();
        case Field::withPreamp:
            return SupportsPreamp();
        case Field::all:
            break;
    }
    return true;
}

//======================================================================================================================
Status CMxInput::GetProperty (Property property, PropValue& value)
{
    if (const auto field = FindField (property))
    {
        if (! Has (field))
            return kStatusUnknownProperty;
        field.Read (value);
        return kStatusOk;
    }

    switch (property)
    {
        case kPropName:
        case kPropStereoName:
            value.SetString (GetChannelName (property == kPropStereoName));
            return kStatusOk;
        case kPropPad:
            if (m_ioType > kIOLine)
                return kStatusUnknownProperty;
            value.SetBool (GetPad());
            return kStatusOk;
        case kPropHiZ:
            value.SetBool (m_hiZ != 0 && SupportsHiZ());
            return kStatusOk;
        case kPropHiZImpedance:
            value.SetInt (SupportsHiZImpedance() ? m_hiZImpedance : 0);
            return kStatusOk;
        case kPropClearPeak:
        case kPropClearPeak2:
        case kPropClearClip:
        case kPropClearClip2:
            value.SetBool (false);
            return kStatusOk;
        case kPropSRCActive:
            if (! SupportsSRConvert())
                return kStatusUnknownProperty;
            value.SetBool (m_srcActive != 0);
            return kStatusOk;
        case kPropStereoPartnerObjectID:
        {
            auto* partner = GetStereoPartner();
            value.SetInt (static_cast<int> (partner != nullptr ? partner->GetObjectID() : kNoObjectID));
            return kStatusOk;
        }
        case kPropPreampGainCustomDisplayText:
            if (! SupportsPreamp())
                return kStatusUnknownProperty;
            value.SetString (IsOnline() ? m_preampGainText : kOfflineGainText);
            return kStatusOk;
        case kPropCustomIntegratedPreamp:
            value.SetPointer (m_customPreamp.instance);
            return kStatusOk;
        case kPropDelayCompGroup:
            value.SetInt (PluginGetDelayCompGroup());
            return kStatusOk;
        case kPropLowNoisePreamps:
        {
            auto* mixer = GetMixer();
            value.SetBool (mixer != nullptr && mixer->GetBool (property));
            return kStatusOk;
        }
        case kPropPGADisabledInLineMode:
            value.SetBool (GetFixedLineMode());
            return kStatusOk;
        default:
            break;
    }

    if (const auto shown = MeterProperty::Find (property); shown.meter >= 0)
        if (auto* meter = m_meters[static_cast<size_t> (shown.meter)])
            return meter->Get (shown.own, value);
    return CMxBase::GetProperty (property, value);
}

Status CMxInput::GetPropertyDefault (Property property, PropValue& value)
{
    const bool isTalkback = m_ioType == kIOTalkbackMic;
    const auto integer = [&value] (int v) { return value.SetInt (v), kStatusOk; };
    const auto number = [&value] (float v) { return value.SetFloat (v), kStatusOk; };

    if (property != kPropImpedance && ! Has (FindField (property)))
        return kStatusUnknownProperty;

    if (const auto owned = SendProperty::Find (property); owned.role != SendProperty::none)
    {
        const bool isTalkbackCue = isTalkback && owned.send >= kSendCue1;
        switch (owned.role)
        {
            case SendProperty::level:
                return number (isTalkbackCue ? -6 : ChannelMath::kSilenceDB);
            case SendProperty::tapered:
                return number (ChannelMath::dBToMainFaderTaper (*this, isTalkback ? -6 : 0));
            case SendProperty::postFaderOverride:
                return integer (-1);
            default:
                return integer (0);
        }
    }

    switch (property)
    {
        case kPropName:
        case kPropStereoName:
            value.SetString (GetDefaultChannelName (property == kPropStereoName));
            return kStatusOk;

        case kPropIOType:
            return SupportsPreamp() ? integer (0) : kStatusUnknownProperty;
        case kPropPhaseInvert:
            return SupportsPreamp() ? CMxBase::GetPropertyDefault (property, value) : kStatusUnknownProperty;
        case kPropPad:
            if (SupportsPreamp())
                return CMxBase::GetPropertyDefault (property, value);
            return m_ioType == kIOLine ? integer (1) : kStatusUnknownProperty;

        case kPropGain:
            return number (SupportsPreamp() ? 10 : 0);
        case kPropGainTapered:
            if (SupportsPreamp())
                return number (dBToInputPGATaper (10));
            return isTalkback ? kStatusUnknownProperty : number (ChannelMath::dBToMainFaderTaper (*this, 0));

        case kPropFaderLevel:
            return number (isTalkback ? -6 : 0);
        case kPropFaderLevelTapered:
            return number (ChannelMath::dBToMainFaderTaper (*this, isTalkback ? -6 : 0));
        case kPropLLMDiskTrimLevelTapered:
            return number (ChannelMath::dBToMainFaderTaper (*this, 0));
        case kPropCRPanPosition:
        case kPropPan:
            return number (IsStereo() ? -1 : 0);
        case kPropCRPanPosition2:
        case kPropPan2:
            return number (IsStereo() ? 1 : 0);

        case kPropTalkbackEnabled:
            return integer (isTalkback);
        case kPropLatency:
            return integer (0);

        case kPropPreampGainCustomDisplayText:
            if (! SupportsPreamp())
                return kStatusUnknownProperty;
            value.SetString (kOfflineGainText);
            return kStatusOk;
        case kPropLowNoisePreamps:
            return GetProperty (property, value);
        default:
            return CMxBase::GetPropertyDefault (property, value);
    }
}

//======================================================================================================================
Status CMxInput::GetPropertyInfo (Property property, PropValue& value)
{
    switch (property)
    {
        case kPropName:
        case kPropStereoName:
            return CMxBase::GetPropertyInfo (IsStereo() ? kPropStereoName : kPropName, value);
        case kPropPan:
            return CMxBase::GetPropertyInfo (kPropCRPanPosition, value);
        case kPropPan2:
            return CMxBase::GetPropertyInfo (kPropCRPanPosition2, value);
        case kPropIOType:
            return GetIOTypeInfo (value);
        case kPropOutputDestination:
            return GetOutputDestinationInfo (value);
        case kPropPreset:
            return GetChannelStripPresetInfo (value);
        default:
            return CMxBase::GetPropertyInfo (property, value);
    }
}

Status CMxInput::GetIOTypeInfo (PropValue& value)
{
    auto* record = new juce::DynamicObject;
    juce::var info (record);
    record->setProperty ("type", "int");

    juce::Array<juce::var> types;
    if (SupportsPreamp())
    {
        types = { makeValueEntry ("Line", kIOLine), makeValueEntry ("Mic", kIOMic) };
    }
    else
    {
        auto* mixer = GetMixer();
        const bool isAES = mixer != nullptr && mixer->GetInt (kPropMixerTypeId) == kMixerTypeC16;
        types = { makeValueEntry ("Mic", kIOMic),
                  makeValueEntry ("Line", kIOLine),
                  makeValueEntry ("ADAT", kIOAdat),
                  makeValueEntry (isAES ? "AES/EBU" : "S/PDIF", kIODigital),
                  makeValueEntry ("Virtual", kIOVirtual),
                  makeValueEntry ("MADI", kIOMadi),
                  makeValueEntry ("TalkbackMic", kIOTalkbackMic) };
        record->setProperty ("readonly", true);
    }
    record->setProperty ("values", types);
    GetPropertyStateInfo (kPropIOType, info);
    return writeVarToValue (info, value);
}

Status CMxInput::GetOutputDestinationInfo (PropValue& value)
{
    if (! SupportsOutputDestination())
        return kStatusUnknownProperty;

    const auto status =
        GetMixer()->getOutputDestinationPropertyInfo (value, m_outputDestination, IsStereo(), kInput);
    if (status == kStatusOk && HasPropertyState (kPropOutputDestination))
        if (auto* record = value.GetInfoSlot()->getDynamicObject())
        {
            record->setProperty ("enabled", GetPropertyState (kPropOutputDestination));
            record->setProperty ("routes_available", GetRoutesAvailableStr());
        }
    return status;
}

//======================================================================================================================
bool CMxInput::ExportedAsString (Property property)
{
    return property == kPropIOType || property == kPropOutputDestination
           || CMxBase::ExportedAsString (property);
}

void CMxInput::GetExportedProperties (std::set<Property>& properties)
{
    CMxBase::GetExportedProperties (properties);

    const auto insertIf = [&properties] (bool condition, std::initializer_list<Property> more)
    {
        if (condition)
            properties.insert (more);
    };
    auto* mixer = GetMixer();
    insertIf (SupportsPreamp(), { kPropSelectedOnFrontPanel });
    insertIf (m_ioType == kIOMadi, { kPropGain, kPropGainTapered });
    insertIf (mixer != nullptr && ! ZTK2Models::IsRackSystem (mixer->GetInt (kPropMixerTypeId)),
              { kPropPan, kPropPan2 });
    insertIf (SupportsOutputDestination(), { kPropOutputDestination, kPropDirectOutputMonitorMixEnable });
    insertIf (SupportsSRConvert(), { kPropSRCActive });
    insertIf (SupportsReferenceLevel(), { kPropPad });
    insertIf (SupportsLinePGADisable(), { kPropPGADisabledInLineMode });
    insertIf (m_ioType != kIOVirtual,
              { kPropLLMDiskEnabled, kPropLLMDiskChannel, kPropLLMDiskSwitch, kPropLLMDiskMix,
                kPropLLMDiskChannelR, kPropLLMDiskTrimLevel, kPropLLMDiskTrimLevelTapered });
}

void CMxInput::UpdatePropertyStates()
{
    CMxBase::UpdatePropertyStates();

    if (SupportsPreamp())
    {
        // An instrument input is a single line input.
        const bool hiZ = GetBool (kPropHiZ);
        SetPropertyState (kPropIOType, ! hiZ);
        auto* partner = GetStereoPartner();
        if (partner == nullptr || ! partner->GetBool (kPropHiZ))
        {
            SetPropertyState (kPropStereo, ! hiZ);
            if (partner != nullptr)
                partner->SetPropertyState (kPropStereo, ! hiZ);
        }
        SetPropertyState (kProp48VEnable, ! hiZ && m_ioType == kIOMic);
        SetPropertyState (kPropPad, ! hiZ && m_ioType == kIOMic);
    }

    if (auto* root = GetRoot())
        SetPropertyState (kPropOutputDestination,
                          root->GetInt (kPropSampleRate) < kFirstRateWithoutDirectOutputs);
}

bool CMxInput::CheckStringsForValueChange (Property property)
{
    return property == kPropName || property == kPropStereoName;
}

bool CMxInput::TrackChanges (Property property)
{
    return (property == kPropPad && SupportsPreamp()) || CMxBase::TrackChanges (property);
}
