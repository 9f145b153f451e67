#include "engine/buses/ChoiceRecord.h"
#include "engine/buses/CMxOutput.h"
#include "engine/channels/ChannelMeters.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/StCaptureForUndo.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/StValidateFlexRoutes.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
constexpr int noDestination = -1;
constexpr int noSource = 7;

GlobalSettings& settings() { return *GetGlobalSettings(); }

/** The set of a value that somebody else keeps: listeners hear of it only when it is true. */
Status announceIf (bool isStored) { return isStored ? kStatusOk : kStatusSilentlyRefused; }
} // namespace

//======================================================================================================================
int CMxOutput::DefaultHeadphoneSource() const
{
    return m_synchOut == 28 ? 1 : m_synchOut == 30 ? 2 : noSource;
}

bool CMxOutput::HasFixedSource()
{
    auto* topology = m_ioType == kIOHeadphone && IsMaster() ? GetTopology() : nullptr;
    return topology != nullptr && ! topology->SupportsSettableBusToPhysicalOutputMappingWhenMixMaster();
}

int CMxOutput::GetMixInSource()
{
    switch (m_ioType)
    {
        case kIOHeadphone:
            if (HasFixedSource())
                return DefaultHeadphoneSource();
            return HeadphoneNumber() > 0
                       ? settings().GetHpDeviceMixInSource (GetUnit(), (unsigned) HeadphoneNumber())
                       : noSource;
        case kIOCue:
            return CueNumber() >= 0 ? settings().GetCueMixInSource ((unsigned) CueNumber()) : 0;
        case kIOMonitor:
            return settings().GetMonMixInSource();
        default:
            return 0;
    }
}

Status CMxOutput::StoreMixInSource (int wanted, unsigned flags)
{
    int source = wanted;
    switch (m_ioType)
    {
        case kIOHeadphone:
            if (HasFixedSource())
                return wanted == DefaultHeadphoneSource() ? kStatusOk : kStatusStoredDifferently;
            if (wanted == 0)
                source = DefaultHeadphoneSource();
            else if (! ((wanted >= 1 && wanted <= 4) || wanted == noSource))
                return kStatusUnknownProperty;
            if (HeadphoneNumber() > 0)
                settings().SetHpDeviceMixInSource (GetUnit(), (unsigned) HeadphoneNumber(),
                                                   (unsigned) source);
            break;

        case kIOMonitor:
            settings().SetMonMixInSource (source);
            if (IsMaster())
                TellRemoteMonitors (kPropMixInSource, PropValue::FromInt (source), flags);
            break;

        case kIOCue:
        {
            source = wanted == 1 ? 2 : wanted;
            if (CueNumber() >= 0)
                settings().SetCueMixInSource ((unsigned) CueNumber(), (unsigned) source);
            const auto value = PropValue::FromInt (source);
            if (auto* root = GetRoot(); root != nullptr && IsMaster())
                root->NotifyExpanderMixers (kPropMixInSource, value, flags, m_synchOut);
            if ((flags & kSetOthersToo) != 0)
                SetOtherCues (kPropMixInSource, value, IsMaster());
            break;
        }

        default:
            return kStatusUnknownProperty;
    }
    return source == wanted ? kStatusOk : kStatusStoredDifferently;
}

//======================================================================================================================
bool CMxOutput::GetMixToMono()
{
    if (m_ioType == kIOMonitor)
        return settings().GetMonMixToMono();
    return CueNumber() >= 0 && settings().GetCueMixToMono ((unsigned) CueNumber());
}

Status CMxOutput::StoreCueMono (bool mono, unsigned flags)
{
    if (! IsMaster() || CueNumber() < 0)
        return announceIf (mono == GetMixToMono());
    settings().SetCueMixToMono ((unsigned) CueNumber(), mono);
    if ((flags & kSetOthersToo) != 0)
        SetOtherCues (kPropMixToMono, PropValue::FromBool (mono), false);
    return kStatusOk;
}

Status CMxOutput::StoreMonitorSwitch (Property property, void (GlobalSettings::*store) (bool), bool on,
                                      unsigned flags)
{
    if (m_ioType != kIOMonitor)
        return kStatusUnknownProperty;
    const auto value = PropValue::FromBool (on);
    if (IsMaster())
    {
        (settings().*store) (on);
        TellRemoteMonitors (property, value, flags);
        return kStatusOk;
    }
    if (! IsRemoteMonitor())
        return kStatusSilentlyRefused;
    TellMaster (property, value, flags);
    return kStatusOk;
}

//======================================================================================================================
int CMxOutput::GetCueOutputDestination()
{
    return IsMaster() && CueNumber() >= 0 ? settings().GetCueOutputDestination ((unsigned) CueNumber())
                                          : noDestination;
}

Status CMxOutput::StoreOutputDestination (int destination, unsigned flags)
{
    if (m_ioType != kIOCue || ! IsMaster() || ! SupportsCueOutputDestination() || CueNumber() < 0)
        return kStatusSilentlyRefused;
    if (destination != noDestination && destination != 6 && ! (destination >= 8 && destination <= 23))
        return kStatusRefused;

    const bool changes = destination != GetCueOutputDestination();
    settings().SetCueOutputDestination ((unsigned) CueNumber(), destination);
    if (changes)
        GetMixer()->UpdateIORoutePropertyStates();
    if ((flags & kSetOthersToo) != 0 && destination == noDestination)
        SetOtherCues (kPropOutputDestination, PropValue::FromInt (destination), false);
    return kStatusOk;
}

void CMxOutput::SetCRToSPDIF (bool on)
{
    const StValidateFlexRoutes validate; // nobody else can use these outputs then
    const bool changes = on != settings().GetControlRoomToSPDIF();
    settings().SetControlRoomToSPDIF (on);
    if (auto* mixer = GetMixer(); changes && mixer != nullptr)
        mixer->UpdateIORoutePropertyStates();
}

void CMxOutput::SetCRPGABypass (bool bypass)
{
    auto* root = GetRoot();
    if (bypass)
    {
        if (root != nullptr)
            root->DisableAltMons();
        SetBool (kPropDimOn, false);
        SetBool (kPropMixToMono, false);
    }
    else if (root != nullptr)
    {
        root->RestoreDisabledAltMons();
    }
    settings().SetControlRoomPGABypass (bypass);
}

//======================================================================================================================
bool CMxOutput::GetAltMonitorEnable()
{
    const int number = SupportsAltMonEnabled();
    return number > 0 && settings().GetAltMonitorEnable ((unsigned) number - 1);
}

Status CMxOutput::StoreAltMonitorEnable (bool enable, unsigned flags)
{
    const int number = SupportsAltMonEnabled();
    if (number == 0)
        return kStatusUnknownProperty;
    if (! IsMaster())
        return announceIf (enable == GetAltMonitorEnable());

    const StValidateFlexRoutes validate;
    auto* mixer = GetMixer();
    const bool changes = enable != GetAltMonitorEnable();
    if (! enable && mixer->GetInt (kPropAltMonSelection) == number)
        mixer->SetInt (kPropAltMonSelection, 0);
    if (! enable && changes && number == 1) // the second alternate monitor goes off with the first one
        for (auto* output : TypedChildren<CMxOutput> (*mixer, kOutput))
            if (output->SupportsAltMonEnabled() == 2)
                output->SetBool (kPropAltMonEnabled, false);
    if (changes)
        settings().SetAltMonitorEnable ((unsigned) number - 1, enable);
    AnnounceOnAltMonitor (kPropAltMonEnabled, number);
    if (changes)
    {
        UpdateActiveState();
        mixer->UpdateIORoutePropertyStates();
    }
    TellRemoteMonitors (kPropAltMonEnabled, PropValue::FromBool (enable), flags, number);
    return kStatusOk;
}

Status CMxOutput::StoreAltMonitorTrim (const PropValue& dB)
{
    const int number = SupportsAltMon (true);
    if (number == 0)
        return kStatusUnknownProperty;

    for (auto* output : TypedChildren<CMxOutput> (*GetMixer(), kOutput))
        if (output != this && output->SupportsAltMon (true) == number)
            StCaptureForUndo::AddFollower (*output, kPropAltMonTrim, dB);
    settings().SetAltMonitorTrim ((unsigned) number - 1, dB.GetFloat());
    AnnounceOnAltMonitor (kPropAltMonTrim, number);
    return kStatusOk;
}

void CMxOutput::AnnounceOnAltMonitor (Property property, int number)
{
    for (auto* output : TypedChildren<CMxOutput> (*GetMixer(), kOutput))
        if (output != this && output->SupportsAltMonEnabled() == number)
            output->DoPropertyChangeCallbacks (property);
}

float CMxOutput::GetAltMonitorTrim()
{
    const int number = SupportsAltMon (true);
    return number > 0 ? (float) settings().GetAltMonitorTrim ((unsigned) number - 1) : 0.0f;
}

float CMxOutput::GetSurroundTrimLevel()
{
    auto* topology = GetTopology();
    return topology != nullptr && IsMaster()
               ? settings().GetSurroundTrimLevel ((unsigned) topology->GetSurroundChannelIndex (this))
               : 0.0f;
}

//======================================================================================================================
Status CMxOutput::GetMeterProperty (Property property, PropValue& value)
{
    const auto shown = MeterProperty::Find (property);
    auto* meter = GetMeter (shown.meter == kInputMeterMainB);
    return meter != nullptr ? meter->Get (shown.own, value) : kStatusUnknownProperty;
}

Status CMxOutput::GetProperty (Property property, PropValue& value)
{
    const bool isMonitor = m_ioType == kIOMonitor;
    const bool isCue = m_ioType == kIOCue;
    const auto number = [&value] (bool has, int n)
    {
        value.SetInt (n);
        return has ? kStatusOk : kStatusUnknownProperty;
    };
    const auto level = [&value] (bool has, float n)
    {
        value.SetFloat (n);
        return has ? kStatusOk : kStatusUnknownProperty;
    };

    switch (property)
    {
        case kPropIOType:
            return number (true, m_ioType);
        case kPropStereo:
            return number (true, m_stereo);
        case kPropSynchOut:
            return number (true, m_synchOut);
        case kPropSynchOut2:
            return number (true, m_synchOut2);
        case kPropPad:
            return number (SupportsPad(), GetPad (true, false));
        case kPropMute:
            return number (isMonitor, settings().GetControlRoomMonitorMute());
        case kPropDimOn:
            return number (isMonitor, settings().GetControlRoomDimOn());
        case kPropMixToMono:
            return number (isMonitor || isCue, GetMixToMono());
        case kPropMixInSource:
            return number (isMonitor || isCue || m_ioType == kIOHeadphone, GetMixInSource());
        case kPropOutputDestination:
            return number (isCue, GetCueOutputDestination());
        case kPropCRToSPDIF:
            return number (isMonitor, settings().GetControlRoomToSPDIF());
        case kPropCRPGABypass:
            return number (isMonitor && SupportsCRPGABypass(), settings().GetControlRoomPGABypass());
        case kPropSelectedOnFrontPanel:
            return number (SupportsSelectedOnFrontPanel(), m_selectedOnFrontPanel);
        case kPropDigitalMirrorAvailable:
            return number (isMonitor, IsMaster() && GetTopology() != nullptr
                                          && GetTopology()->DigitalMirrorAvailable (GetMixer()));

        case kPropCRMonitorLevel:
            return isMonitor ? level (true, (float) settings().GetControlRoomMonitorLevel())
                             : level (SupportsHPMonitorLevel(), m_headphoneLevel);
        case kPropCRMonitorLevelTapered:
            return isMonitor ? level (true, dBToCRPGATaper ((float) settings().GetControlRoomMonitorLevel()))
                             : level (SupportsHPMonitorLevel(), dBToCRPGATaper (m_headphoneLevel));

        case kPropAltMonTrim:
            return level (SupportsAltMon (true) != 0, GetAltMonitorTrim());
        case kPropAltMonEnabled:
            return number (SupportsAltMonEnabled() != 0, GetAltMonitorEnable());
        case kPropSurroundTrimLevel:
            return level (true, GetSurroundTrimLevel());
        case kPropSurroundSolo:
            return number (true, IsMaster() && m_surroundSolo);
        case kPropSurroundMute:
            return number (true, IsMaster() && m_surroundMute);
        case kPropSurroundStereoFoldDown:
            return number (true, settings().GetSurroundStereoFoldDown());
        case kPropSurroundOutputEnabled:
            return number (true, m_surroundOutputEnabled);

        case kPropSendPostFader:
        {
            auto* mixer = isCue ? m_owner.GetPropertyOwner (property) : nullptr;
            return mixer != nullptr ? mixer->Get (m_owner.GetTranslatedProperty (property), value)
                                    : kStatusUnknownProperty;
        }

        case kPropMeterLevel:
        case kPropMeterPeakLevel:
        case kPropMeterClip:
        case kPropMeterLevel2:
        case kPropMeterPeakLevel2:
        case kPropMeterClip2:
            return GetMeterProperty (property, value);
        case kPropClearPeak:
        case kPropClearPeak2:
        case kPropClearClip:
        case kPropClearClip2:
            return number (true, 0);
        default:
            return CMxChannel::GetProperty (property, value);
    }
}

//======================================================================================================================
Status CMxOutput::SetProperty (Property property, const PropValue& value, unsigned flags)
{
    const bool isMonitor = m_ioType == kIOMonitor;
    switch (property)
    {
        case kPropIOType:
            m_ioType = value.GetInt();
            return kStatusOk;
        case kPropStereo:
            m_stereo = value.GetBool();
            return kStatusOk;
        case kPropSynchOut2:
            m_synchOut2 = value.GetInt();
            return kStatusOk;
        case kPropSynchOut:
            m_synchOut = value.GetInt();
            MapSendPostFader();
            return kStatusOk;

        case kPropPad:
            if (! SupportsPad())
                return kStatusUnknownProperty;
            SetPad (true, value.GetBool());
            if (auto* partner = GetStereoPartner();
                partner != nullptr && partner->GetBool (kPropPad) != value.GetBool())
            {
                StCaptureForUndo::AddFollower (*partner, kPropPad, value);
                partner->SetBool (kPropPad, value.GetBool());
            }
            return kStatusOk;

        case kPropMute:
            return StoreMonitorSwitch (property, &GlobalSettings::SetControlRoomMonitorMute, value.GetBool(),
                                       flags);
        case kPropDimOn:
            return StoreMonitorSwitch (property, &GlobalSettings::SetControlRoomDimOn, value.GetBool(),
                                       flags);
        case kPropMixToMono:
            return m_ioType == kIOCue ? StoreCueMono (value.GetBool(), flags)
                                      : StoreMonitorSwitch (property, &GlobalSettings::SetMonMixToMono,
                                                            value.GetBool(), flags);

        case kPropMixInSource:
            return StoreMixInSource (value.GetInt(), flags);
        case kPropOutputDestination:
            return StoreOutputDestination (value.GetInt(), flags);
        case kPropCRMonitorLevel:
            return StoreMonitorLevel (value.GetFloat(), flags);
        case kPropCRMonitorLevelTapered:
            return StoreMonitorLevelTapered (value.GetFloat());

        case kPropCRToSPDIF:
            if (! isMonitor)
                return kStatusUnknownProperty;
            SetCRToSPDIF (value.GetBool());
            return kStatusOk;

        case kPropCRPGABypass:
            if (! isMonitor)
                return kStatusUnknownProperty;
            if (! SupportsCRPGABypass())
                return kStatusSilentlyRefused;
            SetCRPGABypass (value.GetBool());
            TellRemoteMonitors (property, value, flags);
            return kStatusOk;

        case kPropSelectedOnFrontPanel:
            if (! SupportsSelectedOnFrontPanel())
                return kStatusUnknownProperty;
            m_selectedOnFrontPanel = value.GetInt();
            return kStatusOk;

        case kPropDigitalMirrorAvailable:
            return isMonitor ? kStatusStoredDifferently : kStatusUnknownProperty;

        case kPropSendPostFader:
            return m_ioType == kIOCue ? m_owner.SetOnOwner (property, value, flags) : kStatusUnknownProperty;

        case kPropAltMonTrim:
            return StoreAltMonitorTrim (value);
        case kPropAltMonEnabled:
            return StoreAltMonitorEnable (value.GetBool(), flags);

        case kPropSurroundTrimLevel:
        case kPropSurroundSolo:
        case kPropSurroundMute:
        case kPropSurroundStereoFoldDown:
        case kPropSurroundOutputEnabled:
            return StoreSurround (property, value);

        case kPropMeterLevel:
        case kPropMeterPeakLevel:
        case kPropMeterClip:
        case kPropMeterLevel2:
        case kPropMeterPeakLevel2:
        case kPropMeterClip2:
            return kStatusOk;
        case kPropClearPeak:
        case kPropClearPeak2:
        case kPropClearClip:
        case kPropClearClip2:
            if (auto* meter = GetMeter (property == kPropClearPeak2 || property == kPropClearClip2))
                meter->Clear (property);
            return kStatusOk;
        default:
            return CMxChannel::SetProperty (property, value, flags);
    }
}

Status CMxOutput::StoreSurround (Property property, const PropValue& value)
{
    const bool supported = property == kPropSurroundStereoFoldDown
                               ? SupportsSurroundFoldDown()
                               : SupportsSurroundOutput (property != kPropSurroundOutputEnabled);
    if (! supported)
        return kStatusSilentlyRefused;
    switch (property)
    {
        case kPropSurroundTrimLevel:
            settings().SetSurroundTrimLevel ((unsigned) GetTopology()->GetSurroundChannelIndex (this),
                                             value.GetFloat());
            break;
        case kPropSurroundSolo:
            m_surroundSolo = value.GetBool();
            break;
        case kPropSurroundMute:
            m_surroundMute = value.GetBool();
            break;
        case kPropSurroundStereoFoldDown:
            settings().SetSurroundStereoFoldDown (value.GetBool());
            break;
        default:
            m_surroundOutputEnabled = value.GetInt();
            break;
    }
    return kStatusOk;
}

//======================================================================================================================
Status CMxOutput::GetPropertyDefault (Property property, PropValue& value)
{
    const bool isMonitor = m_ioType == kIOMonitor;
    const auto standardIf = [&] (bool has)
    { return has ? CMxChannel::GetPropertyDefault (property, value) : kStatusUnknownProperty; };
    switch (property)
    {
        case kPropMute:
        case kPropDimOn:
        case kPropCRPGABypass:
            return standardIf (isMonitor && SupportsCRPGABypass());
        case kPropMixToMono:
            return standardIf (isMonitor || m_ioType == kIOCue);
        case kPropMixInSource:
            if (m_ioType != kIOCue)
                return standardIf (isMonitor || m_ioType == kIOHeadphone);
            value.SetInt (2);
            return kStatusOk;
        case kPropCRMonitorLevel:
        case kPropCRMonitorLevelTapered:
            return standardIf (isMonitor || SupportsHPMonitorLevel());
        case kPropAltMonTrim:
        case kPropAltMonEnabled:
            return standardIf (SupportsAltMon (true) != 0);
        default:
            return CMxChannel::GetPropertyDefault (property, value);
    }
}

Status CMxOutput::GetPropertyInfo (Property property, PropValue& value)
{
    const auto writeList = [&value] (const Choices& choices, bool readOnly)
    { return writeVarToValue (makeChoiceRecord (choices, readOnly), value); };

    switch (property)
    {
        case kPropIOType:
        {
            auto* mixer = GetMixer();
            const bool isAES = mixer != nullptr && mixer->GetInt (kPropMixerTypeId) == kMixerTypeC16;
            return writeList ({ { kIOLine, "Line" },
                                { kIOAdat, "ADAT" },
                                { kIODigital, isAES ? "AES/EBU" : "S/PDIF" },
                                { kIOHeadphone, "Headphone" },
                                { kIOCue, "Cue" },
                                { kIOMonitor, "Monitor" },
                                { kIOMonitorRight, "Monitor R for Surround" } },
                              true);
        }
        case kPropMixInSource:
            switch (m_ioType)
            {
                case kIOHeadphone:
                    return writeList ({ { 0, "default" },
                                        { 1, "cue1" },
                                        { 2, "cue2" },
                                        { 3, "cue3" },
                                        { 4, "cue4" },
                                        { noSource, "none" } },
                                      false);
                case kIOCue:
                    return writeList ({ { 0, "mon" }, { 2, "cue" } }, false);
                case kIOMonitor:
                    return writeList (
                        { { 0, "mon" }, { 1, "cue1" }, { 2, "cue2" }, { 3, "cue3" }, { 4, "cue4" } }, false);
                default:
                    return kStatusUnknownProperty;
            }
        case kPropOutputDestination:
            return m_ioType == kIOCue && SupportsCueOutputDestination()
                       ? GetMixer()->getOutputDestinationPropertyInfo (value, GetCueOutputDestination(),
                                                                       m_stereo, kOutput)
                       : kStatusUnknownProperty;
        case kPropSendPostFader:
        {
            auto* mixer = m_ioType == kIOCue ? m_owner.GetPropertyOwner (property) : nullptr;
            return mixer != nullptr ? mixer->GetInfo (m_owner.GetTranslatedProperty (property), value)
                                    : kStatusUnknownProperty;
        }
        default:
            return CMxChannel::GetPropertyInfo (property, value);
    }
}

bool CMxOutput::ExportedAsString (Property property)
{
    return property == kPropIOType || property == kPropMixInSource || property == kPropOutputDestination
           || CMxChannel::ExportedAsString (property);
}

void CMxOutput::GetExportedProperties (std::set<Property>& properties)
{
    CMxChannel::GetExportedProperties (properties);
    const auto addIf = [&properties] (bool supported, std::initializer_list<Property> more)
    {
        if (supported)
            properties.insert (more);
    };

    addIf (SupportsPad(), { kPropPad });
    addIf (SupportsAltMon (true) != 0, { kPropAltMonTrim, kPropAltMonEnabled });
    addIf (SupportsSelectedOnFrontPanel(), { kPropSelectedOnFrontPanel });
    addIf (SupportsSurroundOutput (false), { kPropSurroundOutputEnabled });
    addIf (SupportsSurroundOutput (true), { kPropSurroundTrimLevel, kPropSurroundSolo, kPropSurroundMute });
    addIf (SupportsSurroundFoldDown(), { kPropSurroundStereoFoldDown });

    switch (m_ioType)
    {
        case kIOHeadphone:
            addIf (SupportsPhysicalHPMixInSource(), { kPropMixInSource });
            break;
        case kIOMonitor:
            properties.insert ({ kPropMixInSource, kPropCRMonitorLevel, kPropCRMonitorLevelTapered, kPropMute,
                                 kPropCRToSPDIF, kPropDigitalMirrorAvailable });
            addIf (IsMaster(), { kPropMixToMono });
            addIf (SupportsDim(), { kPropDimOn });
            addIf (SupportsCRPGABypass(), { kPropCRPGABypass });
            break;
        case kIOCue:
            properties.insert (kPropMixInSource);
            addIf (IsMaster(), { kPropMixToMono });
            addIf (SupportsCueOutputDestination(), { kPropOutputDestination });
            break;
        default:
            break;
    }
}

bool CMxOutput::TrackChanges (Property property)
{
    return property != kPropMute && ! (property == kPropOutputDestination && m_ioType == kIOCue)
           && CMxChannel::TrackChanges (property);
}
