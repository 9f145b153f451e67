// What an input answers about its properties.

#include "engine/buses/CMxMeter.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/PreampModel.h"
#include "engine/channels/ValueEntry.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/root/DMixer.h"

using namespace DMixer;

namespace
{
constexpr int kFirstRateWithoutDirectOutputs = 176400;
} // namespace

const CMxInput::Field& CMxInput::FindField (Property property)
{
    using F = Field;
    using I = CMxInput;
    struct Row
    {
        Property property;
        Field field;
    };
    constexpr auto each = F::ofEach, both = F::ofBoth, pair = F::ofPair;
    constexpr auto pan = [] (I& input, int side) -> KeptValue { return input.m_pan[side]; };
    constexpr auto disk = [] (I& input, int side) -> KeptValue { return input.m_disk[side].name; };

    static const auto fields = [=]
    {
        const Row rows[] = {
            { kPropIOType, { pair, F::forAllPreamps | F::ofSocket, F::Of<&I::m_ioType> } },
            { kPropStereo, { each, F::ofSocket, F::Of<&I::m_stereo> } },
            { kPropPhaseInvert, { pair, F::forAllPreamps | F::resetAlone, F::Of<&I::m_phaseInvert> } },
            { kPropMute, { pair, F::forAll | F::resetAlone, F::Of<&I::m_mute> } },
            { kPropLimiter, { each, 0, F::Of<&I::m_limiter> } },
            { kPropSolo, { pair, F::resetAlone, F::Of<&I::m_solo> } },
            { kPropSoloSafe, { pair, F::forAll | F::resetAlone, F::Of<&I::m_soloSafe> } },
            { kPropFaderLevel, { pair, F::resetAlone, F::Of<&I::m_fader>, 0, kPropFaderLevelTapered } },
            { kPropFaderLevelTapered,
              { pair, F::position | F::forAll, F::Of<&I::m_faderTapered>, 0, kPropFaderLevel } },
            { kPropPan, { pair, 0, pan, 0 } },
            { kPropCRPanPosition, { pair, F::resetAlone, pan, 0 } },
            { kPropPan2, { pair, 0, pan, 1 } },
            { kPropCRPanPosition2, { pair, 0, pan, 1 } },
            { kPropFWSynchIn, { each, F::ofSocket, F::Of<&I::m_hardwareChannel> } },
            { kPropOutputDestination, { both, F::resetAlone, F::Of<&I::m_outputDestination> } },
            { kPropDirectOutputMonitorMixEnable,
              { both, F::forAll | F::resetAlone, F::Of<&I::m_directOutputMonitorMix> } },
            { kPropASIOSendPreInsert, { pair, F::resetAlone, F::Of<&I::m_sendBeforeInserts> } },
            { kPropEnabledByUser, { each, 0, F::Of<&I::m_enabledByUser> } },
            { kPropLatency, { each, F::resetAlone, F::Of<&I::m_latency> } },
            { kPropTalkbackEnabled, { each, 0, F::Of<&I::m_talkbackEnabled> } },
            { kPropChannelHidden, { each, 0, F::Of<&I::m_channelHidden> } },
            { kPropPreset, { pair, 0, F::Of<&I::m_preset> } },
            { kPropDelayCompGroup, { pair, F::resetAlone } },
            { kPropSRCActive, { each, F::ofSocket } },
            { kPropHiZImpedance, { each, F::ofSocket } },
            { kPropPad, { pair } },
            { kPropPGADisabledInLineMode, { both } },
            { kPropIsolate, { both } },

            { kPropLLMDiskEnabled, { each, F::resetAlone, F::Of<&I::m_diskEnabled> } },
            { kPropLLMDiskSwitch, { each, F::resetAlone, F::Of<&I::m_diskSwitch> } },
            { kPropLLMDiskMix, { each, F::resetAlone, F::Of<&I::m_diskMix> } },
            { kPropLLMDiskTrimLevel,
              { each, F::resetAlone, F::Of<&I::m_diskTrim>, 0, kPropLLMDiskTrimLevelTapered } },
            { kPropLLMDiskTrimLevelTapered,
              { each, F::position | F::forAll, F::Of<&I::m_diskTrimTapered>, 0, kPropLLMDiskTrimLevel } },
            { kPropLLMDiskChannel, { each, F::readOnly, disk, 0 } },
            { kPropLLMDiskChannelR, { each, F::readOnly, disk, 1 } },

            { kPropGain, { pair, F::withGain | F::resetAlone | F::ofSocket, F::Of<&I::m_gain> } },
            { kPropGainTapered, { pair, F::withGain, F::Of<&I::m_gainTapered> } },
            { kProp48VEnable, { pair, F::withPreamp | F::resetAlone | F::ofSocket, F::Of<&I::m_48V> } },
            { kPropImpedance,
              { pair, F::withPreamp | F::resetAlone | F::ofSocket, F::Of<&I::m_impedance> } },
            { kPropLowCut,
              { pair, F::withPreamp | F::forAllPreamps | F::resetAlone | F::ofSocket, F::Of<&I::m_lowCut> } },
            { kPropSelectedOnFrontPanel, { each, F::withPreamp, F::Of<&I::m_selectedOnFrontPanel> } },
            { kPropPreampOutputLevelTapered, { pair, F::withPreamp, F::Of<&I::m_preampOutputLevelTapered> } },
            { kPropPreampOutputLevel, { pair, F::withPreamp, F::Of<&I::m_preampOutputLevel> } },
            { kPropPreampCleanOutputLevelTapered,
              { pair, F::withPreamp, F::Of<&I::m_preampCleanOutputLevelTapered> } },
            { kPropPreampCleanOutputLevel, { pair, F::withPreamp, F::Of<&I::m_preampCleanOutputLevel> } },
            { kPropPreampInputPGAGain, { pair, F::withPreamp, F::Of<&I::m_preampPGAGain> } },
            { kPropPreampInputMeterOffset, { pair, F::withPreamp, F::Of<&I::m_preampMeterOffset> } },
            { kPropPreampGainDisplay, { pair, F::withPreamp, F::Of<&I::m_preampGainDisplay> } },
            { kPropPreampOutputLevelDisplay, { pair, F::withPreamp, F::Of<&I::m_preampOutputLevelDisplay> } },
            { kPropPreampCleanOutputLevelDisplay,
              { pair, F::withPreamp, F::Of<&I::m_preampCleanOutputLevelDisplay> } },
            { kPropPreampInputKnobSteps, { pair, F::withPreamp, F::Of<&I::m_preampKnobSteps> } },
            { kPropPreampGainCustomDisplayText, { pair } },
            { kPropPreampSelectedParam, { each, F::withPreamp, F::Of<&I::m_preampSelectedParam> } },

            { kPropCustomIntegratedPreamp, { pair, F::ofSocket } },
            { kPropCustomIntegratedPreampPower,
              { pair, F::withPreamp | F::ofSocket,
                [] (I& input, int) -> KeptValue { return input.m_preampModel->getShown().power; } } },
            { kPropCustomIntegratedPreampExists,
              { pair, F::readOnly | F::ofSocket,
                [] (I& input, int) -> KeptValue { return input.m_preampModel->getShown().exists; } } },
            { kPropCustomIntegratedPreampName,
              { pair, F::ofSocket,
                [] (I& input, int) -> KeptValue { return input.m_preampModel->getShown().name; } } },
            { kPropCustomIntegratedPreampPreset,
              { pair, 0,
                [] (I& input, int) -> KeptValue { return input.m_preampModel->getShown().preset; } } },
        };

        std::array<Field, kPropertyCount> all;
        for (const auto& row : rows)
            all[row.property] = row.field;
        for (int i = 0; i < kNumChannelSends; ++i)
        {
            const auto& send = kChannelSends[i];
            all[send.level] = { pair, F::resetAlone, F::OfSend<&Send::level>, i, send.tapered };
            all[send.tapered] = { pair, F::position | F::forAll, F::OfSend<&Send::tapered>, i, send.level };
            all[send.pan] = { pair, F::forAll | F::resetAlone, F::OfSend<&Send::pan>, i };
            all[send.bypass] = { pair, F::forAll | F::resetAlone, F::OfSend<&Send::bypass>, i };
            all[send.postFaderOverride] = { pair, 0, F::OfSend<&Send::postFaderOverride>, i };
        }
        return all;
    }();
    return fields[property];
}

bool CMxInput::Has (const Field& field)
{
    return ! (field.Is (Field::withGain) && ! HasGain())
           && ! (field.Is (Field::withPreamp) && ! SupportsPreamp());
}

bool CMxInput::StaysWithSocket (Property property) { return FindField (property).Is (Field::ofSocket); }

CMxInput* CMxInput::GetLeftThatHas (Property property)
{
    return IsProperty (property) && FindField (property).whose == Field::ofPair && IsLinkedRightChannel()
               ? GetStereoPartner()
               : nullptr;
}

//======================================================================================================================
Status CMxInput::GetProperty (Property property, PropValue& value)
{
    if (auto* left = GetLeftThatHas (property))
        return left->GetProperty (property, value);

    if (const auto& field = FindField (property))
    {
        if (! Has (field))
            return kStatusUnknownProperty;
        field.place (*this, field.index).Read (value);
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
            value.SetPointer (m_preampModel->getPlugIn());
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
    return CMxChannel::GetProperty (property, value);
}

Status CMxInput::GetPropertyDefault (Property property, PropValue& value)
{
    const bool isTalkback = m_ioType == kIOTalkbackMic;
    const auto integer = [&value] (int v)
    {
        value.SetInt (v);
        return kStatusOk;
    };
    const auto number = [&value] (float v)
    {
        value.SetFloat (v);
        return kStatusOk;
    };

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
            return SupportsPreamp() ? CMxChannel::GetPropertyDefault (property, value)
                                    : kStatusUnknownProperty;
        case kPropPad:
            if (SupportsPreamp())
                return CMxChannel::GetPropertyDefault (property, value);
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
            return CMxChannel::GetPropertyDefault (property, value);
    }
}

//======================================================================================================================
Status CMxInput::GetPropertyInfo (Property property, PropValue& value)
{
    switch (property)
    {
        case kPropName:
        case kPropStereoName:
            return CMxChannel::GetPropertyInfo (IsStereo() ? kPropStereoName : kPropName, value);
        case kPropPan:
            return CMxChannel::GetPropertyInfo (kPropCRPanPosition, value);
        case kPropPan2:
            return CMxChannel::GetPropertyInfo (kPropCRPanPosition2, value);
        case kPropIOType:
            return GetIOTypeInfo (value);
        case kPropOutputDestination:
            return GetOutputDestinationInfo (value);
        case kPropPreset:
            return GetChannelStripPresetInfo (value);
        default:
            return CMxChannel::GetPropertyInfo (property, value);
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

    const bool isNamedAsPair = IsStereo() && ! IsLinkedRightChannel(); // the right one has the second output
    const auto status =
        GetMixer()->getOutputDestinationPropertyInfo (value, m_outputDestination, isNamedAsPair, kInput);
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
           || CMxChannel::ExportedAsString (property);
}

void CMxInput::GetExportedProperties (std::set<Property>& properties)
{
    CMxChannel::GetExportedProperties (properties);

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
    CMxChannel::UpdatePropertyStates();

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
        const bool isMic = GetInt (kPropIOType) == kIOMic;
        SetPropertyState (kProp48VEnable, ! hiZ && isMic);
        SetPropertyState (kPropPad, ! hiZ && isMic);
    }

    if (auto* root = CMxMixerTree::get().GetRoot())
        SetPropertyState (kPropOutputDestination,
                          root->GetInt (kPropSampleRate) < kFirstRateWithoutDirectOutputs);
}

bool CMxInput::CheckStringsForValueChange (Property property)
{
    return property == kPropName || property == kPropStereoName;
}

bool CMxInput::TrackChanges (Property property)
{
    return (property == kPropPad && SupportsPreamp()) || CMxChannel::TrackChanges (property);
}
