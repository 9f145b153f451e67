// How an input stores a property, and what changes with it: the tapered counterpart of a level, the other
// channel of a stereo pair, and all other inputs when the user changes them together.

#include "engine/buses/CMxMeter.h"
#include "engine/buses/CMxSend.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/Ganging.h"
#include "engine/channels/PreampModel.h"
#include "engine/channels/TypedChildren.h"
#include "engine/commands/CMxSetStereo.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/model/GivenName.h"
#include "engine/model/StCaptureForUndo.h"
#include "engine/model/StDisableUndo.h"
#include "engine/model/StSuspendHardwareUpdates.h"
#include "engine/model/UndoKeeper.h"
#include "engine/plugins/CMxPreamp.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
constexpr int kMaxDelayCompGroup = 31;

/** The physical outputs that an input can be sent to directly. */
bool isDestination (int output) { return output == -1 || (output >= 6 && output <= 23); }

/** 0 no pad, 1 the reference level of a line input, 2 the pad of a preamp. */
int PadChannelType (CMxInput& input)
{
    if (input.ParentOfType (kMixer) == nullptr)
        return 0;
    return input.SupportsPreamp() ? 2 : input.GetIOType() == kIOLine ? 1 : 0;
}

bool IsThisInputTheSameStereoSetting (CMxInput& input, int stereo)
{
    return input.IsStereo() == (stereo != 0);
}
bool IsThisInputTheSamePadChannelType (CMxInput& input, int type) { return PadChannelType (input) == type; }
} // namespace

//======================================================================================================================
Status CMxInput::SetProperty (Property property, const PropValue& value, unsigned flags)
{
    const auto setAtLeft = [&] (CMxInput& left, const PropValue& ofPair)
    {
        const auto changed = left.Set (property, ofPair, flags);
        return changed == kStatusOk ? kStatusStoredDifferently : changed;
    };

    if (auto* left = GetLeftThatHas (property))
        return setAtLeft (*left, value);
    if (FindField (property).whose != Field::ofBoth)
        return SetOwn (property, value, flags);

    // The right channel only follows: whoever asks it for anything else means the pair.
    if (IsLinkedRightChannel() && value.GetInt() != GetStereoPartner()->GetOfRight (property))
    {
        const int asked = value.GetInt();
        const bool isSecondOutput = property == kPropOutputDestination && asked > 0 && asked % 2 == 1;
        return setAtLeft (*GetStereoPartner(), PropValue::FromInt (isSecondOutput ? asked - 1 : asked));
    }
    const auto status = SetOwn (property, value, flags);
    if (auto* right = GetLinkedRightChannel())
        right->Set (property, PropValue::FromInt (GetOfRight (property)));
    return status;
}

int CMxInput::GetOfRight (Property property)
{
    PropValue own;
    Get (property, own);
    const bool isOutput = property == kPropOutputDestination && own.GetInt() != -1;
    return own.GetInt() + isOutput;
}

Status CMxInput::SetOwn (Property property, const PropValue& value, unsigned flags)
{
    switch (property)
    {
        case kPropPan:
            return Set (kPropCRPanPosition, value, flags);
        case kPropPan2:
            return Set (kPropCRPanPosition2, value, flags);
        case kPropCRPanPosition:
        case kPropCRPanPosition2:
            return SetMainPan (property, value, flags);

        case kPropName:
        case kPropStereoName:
            return SetChannelName (GivenName (value), property == kPropStereoName);

        case kPropIOType:
            SetField (property, value, flags);
            UpdateTalkbackEnabled();
            UpdatePropertyStates();
            if (auto* right = GetLinkedRightChannel())
                right->UpdatePropertyStates();
            return kStatusOk;
        case kPropStereo:
            return SetStereo (value, flags);
        case kPropFWSynchIn:
            SetField (property, value, flags);
            PluginSetHardwareChannel (m_hardwareChannel);
            updatePreampObject();
            return kStatusOk;
        case kPropSolo:
            return SetSolo (value, flags);

        case kPropPad:
            return SetPadSwitch (value, flags);
        case kPropHiZ:
            if (! SupportsHiZ())
                return kStatusUnknownProperty;
            m_hiZ = value.GetBool();
            UpdatePropertyStates();
            return kStatusOk;
        case kPropHiZImpedance:
            m_hiZImpedance = value.GetInt();
            return kStatusOk;
        case kPropSRCActive:
            if (! SupportsSRConvert())
                return kStatusUnknownProperty;
            m_srcActive = value.GetBool();
            // The partner answers in kind, and stops at a value that both of them read the same.
            SetPartnerToo (property, m_srcActive);
            Gang (property, value, flags);
            return kStatusOk;

        case kPropOutputDestination:
            return SetOutputDestination (value, flags);
        case kPropEnabledByUser:
            return SetEnabledByUser (value.GetBool());
        case kPropDelayCompGroup:
            if (value.GetInt() > kMaxDelayCompGroup)
                return kStatusOutOfRange;
            PluginSetDelayCompGroup (value.GetInt(), true);
            if (auto* root = GetRoot())
                root->RequestLatencyUpdate();
            return kStatusOk;
        case kPropChannelHidden:
            if (auto* mixer = GetMixer())
                GetGlobalSettings()->SetHiddenChannelsHaveBeenSet (mixer->GetDeviceHwID());
            return SetField (property, value, flags);
        case kPropPreset:
            return SetChannelStripPreset (value);

        case kPropClearPeak:
        case kPropClearPeak2:
        case kPropClearClip:
        case kPropClearClip2:
            for (auto* meter : m_meters)
                if (meter != nullptr)
                    meter->Clear (property);
            return kStatusOk;

        case kPropGain:
            return HasGain() ? SetGain (value.GetFloat(), flags) : kStatusUnknownProperty;
        case kPropGainTapered:
            return HasGain() ? SetGainTapered (value, flags) : kStatusUnknownProperty;
        case kProp48VEnable:
            return SupportsPreamp() ? Set48V (value, flags) : kStatusUnknownProperty;
        case kPropPGADisabledInLineMode:
            return SetPGADisabledInLineMode (value.GetBool());
        case kPropPreampGainCustomDisplayText:
            if (! SupportsPreamp())
                return kStatusUnknownProperty;
            m_preampGainText = value.GetString();
            return IsOnline() ? kStatusOk : kStatusStoredDifferently;
        case kPropCustomIntegratedPreamp:
        {
            auto* plugIn = ZTPlugInInstance::FromPointer (value.GetPointer());
            const bool isGone = plugIn == nullptr && value.GetPointer() != nullptr;
            return isGone ? kStatusMissingArgument : m_preampModel->choose (plugIn);
        }
        case kPropCustomIntegratedPreampName:
            return m_preampModel->setName (value.GetString());
        case kPropCustomIntegratedPreampPower:
            return m_preampModel->setPower (value.GetInt());
        case kPropCustomIntegratedPreampPreset:
            return m_preampModel->setPreset (value.GetString());

        case kPropLLMDiskEnabled:
            return SetDiskEnabled (value.GetBool());
        case kPropLLMDiskSwitch:
        case kPropLLMDiskMix:
            if (m_ioType == kIOVirtual)
                return kStatusSilentlyRefused;
            SetField (property, value, flags);
            PluginSetLLMDiskSwitch (m_diskSwitch != 0, m_diskMix != 0);
            return kStatusOk;
        case kPropLLMDiskTrimLevel:
            SetField (property, value, flags);
            PluginSetLLMDiskGain (ChannelMath::linearGain (m_diskTrim));
            return kStatusOk;
        default:
            break;
    }

    if (const auto owned = SendProperty::Find (property); owned.role == SendProperty::postFaderOverride)
        return SetPostFaderOverride (owned.send, value, flags);
    if (FindField (property))
        return SetField (property, value, flags);
    if (MeterProperty::Find (property).meter >= 0)
        return kStatusOk;
    return CMxChannel::SetProperty (property, value, flags);
}

Status CMxInput::SetField (Property property, const PropValue& value, unsigned flags)
{
    const auto& field = FindField (property);
    if (! Has (field) || field.Is (Field::readOnly))
        return kStatusUnknownProperty;

    const auto own = field.place (*this, field.index);
    const float change =
        own.number != nullptr ? Ganging::changeOf (*own.number, value.GetFloat(), flags) : 0.0f;
    own.Write (value);
    if (field.counterpart != kPropertyCount)
        SetCounterpart (field.counterpart, field.Is (Field::position)
                                               ? ChannelMath::mainFaderTaperTodB (*this, *own.number)
                                               : ChannelMath::dBToMainFaderTaper (*this, *own.number));
    if (field.Is (Field::forAll | Field::forAllPreamps))
        Gang (property, value, flags, change, field.Is (Field::forAllPreamps) ? IsThisInputAPreamp : nullptr);
    return kStatusOk;
}

void CMxInput::Gang (Property property, const PropValue& value, unsigned flags, float change, GangCheck check,
                     int argument)
{
    auto* root = GetRoot();
    if ((flags & kSetOthersToo) == 0 || root == nullptr)
        return;

    for (auto* mixer : root->MixersInStorageOrder())
        for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
            if (input != this && input->GetLeftThatHas (property) == nullptr
                && (check == nullptr || check (*input, argument)))
                Ganging::follow (*input, property, value, flags, change);
}

//======================================================================================================================
Status CMxInput::SetPostFaderOverride (int index, const PropValue& value, unsigned flags)
{
    if (std::abs (value.GetInt()) > 1)
        return kStatusSilentlyRefused;
    auto& send = m_sends[static_cast<size_t> (index)];
    const auto& properties = kChannelSends[index];
    send.postFaderOverride = value.GetInt();
    SetFloat (properties.level, send.level, kSetUnchanged);
    Gang (properties.postFaderOverride, value, flags);
    return kStatusOk;
}

Status CMxInput::SetMainPan (Property property, const PropValue& value, unsigned flags)
{
    const int side = property == kPropCRPanPosition ? 0 : 1;
    const float change = Ganging::changeOf (m_pan[side], value.GetFloat(), flags);
    m_pan[side] = value.GetFloat();

    if ((flags & kSetDefault) != 0 && IsStereo())
    {
        const auto other = side == 0 ? kPropCRPanPosition2 : kPropCRPanPosition;
        PropValue otherDefault;
        GetDefault (other, otherDefault);
        ActuallySetProperty (other, otherDefault, 0);
    }
    Gang (property, value, flags, change, IsThisInputTheSameStereoSetting, IsStereo());
    return kStatusOk;
}

Status CMxInput::SetSolo (const PropValue& value, unsigned flags)
{
    const bool canSolo = m_ioType != kIOUnassigned && m_ioType != kIOTalkbackMic && ! m_eclipsedBySpan
                         && m_enabledByUser != 0 && SupportsChannelOnHW();
    m_solo = canSolo ? value.GetInt() : 0;
    Gang (kPropSolo, value, flags);
    return m_solo == value.GetInt() ? kStatusOk : kStatusStoredDifferently;
}

void CMxInput::SetPartnerToo (Property property, bool on)
{
    auto* partner = GetStereoPartner();
    if (partner == nullptr)
        return;
    if (partner->GetBool (property) != on)
        StCaptureForUndo::AddFollower (*partner, property, PropValue::FromBool (on));
    partner->SetBool (property, on);
}

Status CMxInput::SetPadSwitch (const PropValue& value, unsigned flags)
{
    const int type = PadChannelType (*this);
    if (type == 0)
        return kStatusUnknownProperty;

    SetPad (false, value.GetBool());
    auto* topology = GetTopology();
    if (topology != nullptr && topology->InputPadsArePaired (this))
        SetPartnerToo (kPropPad, GetPad());
    Gang (kPropPad, value, flags, 0, IsThisInputTheSamePadChannelType, type);
    return kStatusOk;
}

Status CMxInput::SetOutputDestination (const PropValue& value, unsigned flags)
{
    const int destination = value.GetInt();
    const bool isPair = GetLinkedRightChannel() != nullptr && destination != -1;
    if (! isDestination (destination) || (isPair && ! isDestination (destination + 1)))
        return kStatusOutOfRange;

    auto* mixer = GetMixer();
    const bool changes = std::exchange (m_outputDestination, destination) != destination;
    if (changes && mixer != nullptr)
        mixer->UpdateIORoutePropertyStates();
    const auto* undo = UndoKeeper::Get();
    if (changes && destination == -1 && m_directOutputMonitorMix == 0
        && (undo == nullptr || ! undo->IsSteppingThroughHistory()))
    {
        // Who has no output of his own left would be heard nowhere, and nothing would show it.
        StCaptureForUndo::AddFollower (*this, kPropDirectOutputMonitorMixEnable, PropValue::FromBool (true));
        SetBool (kPropDirectOutputMonitorMixEnable, true);
    }
    if ((flags & kSetOthersToo) != 0 && destination == -1)
    {
        Gang (kPropOutputDestination, value, flags);
        SetBool (kPropDirectOutputMonitorMixEnable, true, flags);
    }
    return kStatusOk;
}

Status CMxInput::SetPGADisabledInLineMode (bool disabled)
{
    if (! SupportsLinePGADisable())
        return kStatusOk;
    SetFixedLineMode (disabled);
    if (GetFixedLineMode())
        SetBool (kPropCustomIntegratedPreampPower, false);
    return kStatusOk;
}

//======================================================================================================================
std::unique_ptr<juce::UndoableAction> CMxInput::CreateUndoableAction (Property property,
                                                                      const PropValue& newValue)
{
    if (property == kPropStereo)
        return std::make_unique<CMxSetStereo> (CMxPathConverter::ObjectToPath (this), newValue.GetBool());
    if (auto* left = GetLeftThatHas (property))
        return left->CreateUndoableAction (property, newValue);
    return CMxChannel::CreateUndoableAction (property, newValue);
}

/** Somebody else, or a hand at the unit, may have linked two channels since. What one microphone had then was given to that
    one alone. */
bool CMxInput::CanComeBack (Property property, std::int64_t record)
{
    if (GetLeftThatHas (property) != nullptr)
        return false; // the pair's own records name the left channel
    return property != kProp48VEnable || ! IsStereo() || record > m_pairedSince;
}

//======================================================================================================================
Status CMxInput::SetEnabledByUser (bool enabled)
{
    const bool changes = ! m_eclipsedBySpan && (m_enabledByUser != 0) != enabled;
    if (changes)
        SwitchPlugins (enabled, true);
    m_enabledByUser = enabled;
    UpdateActiveState();
    if (changes && enabled)
        PushStateToHardware();
    return kStatusOk;
}

void CMxInput::SetEclipsedBySpan (bool eclipsed)
{
    if (m_eclipsedBySpan == eclipsed)
        return;
    const bool isEnabled = m_enabledByUser != 0;
    if (isEnabled)
        SwitchPlugins (! eclipsed, false);
    m_eclipsedBySpan = eclipsed;
    UpdateActiveState();
    if (isEnabled && ! eclipsed)
        PushStateToHardware();
}

void CMxInput::SwitchPlugins (bool on, bool reconnect)
{
    if (on)
    {
        PluginUserEnableGraph (reconnect);
        return;
    }
    const StDisableUndo noUndo;
    SetBool (kPropSolo, false); // while the input can still tell the others
    PluginUserDisableGraph();
}

void CMxInput::UpdateActiveState()
{
    bool isActive = m_enabledByUser != 0 && ! m_eclipsedBySpan;
    auto* topology = GetTopology();
    if (isActive && topology != nullptr)
    {
        int index, count;
        GetIOTypeIndexAndCount (index, count);
        isActive = index < topology->ChannelCount (GetMixer(), kInput, static_cast<unsigned> (m_ioType))
                   && ! IsLinkedRightChannel();
    }
    const bool changes = GetBool (kPropActive) != isActive;
    SetBool (kPropActive, isActive);
    if (changes && IsSoloed() && GetMixer() != nullptr)
        GetMixer()->UpdateSoloState (nullptr);
}

void CMxInput::UpdateTalkbackEnabled()
{
    const bool isTalkback = m_ioType == kIOTalkbackMic && SupportsTalkback();
    if ((m_talkbackEnabled != 0) != isTalkback)
    {
        SetBool (kPropTalkbackEnabled, isTalkback);
        SetBool (kPropIsolate, isTalkback);
    }
    if (isTalkback)
        SetInt (kPropFWSynchIn, GetTopology()->GetTalkbackSynchInChannel());
}

//======================================================================================================================
void CMxInput::CallPropertyChangeCallbacks (Property property, const PropValue& value)
{
    CMxChannel::CallPropertyChangeCallbacks (property, value);
    if (property == kPropCRPanPosition || property == kPropCRPanPosition2)
        CallPropertyChangeCallbacks (property == kPropCRPanPosition ? kPropPan : kPropPan2, value);
    if (! CMxPreamp::AnnounceChange (*this, property, value))
        CMxSend::AnnounceChange (*this, property, value);
    if (auto* right = FindField (property).whose == Field::ofPair ? GetLinkedRightChannel() : nullptr)
        right->CallPropertyChangeCallbacks (property, value);
}
