// What the unit's DSP mixer is sent for an input.

#include "device-info/CZTK2Info.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/channels/PreampModel.h"
#include "engine/channels/St48VPower.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/model/StSuspendHardwareUpdates.h"
#include "engine/root/DMixer.h"
#include "engine/root/StSuppressDirtying.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"
#include "interface/ZTK2MixerWords.h"

using namespace DMixer;
using ChannelMath::floatBits;
using ChannelMath::PanPair;

namespace
{
constexpr unsigned kMainMix = 0;
constexpr int kNoOutputDestination = 0x1FFFF;

constexpr bool isPanelSwitch (unsigned code) { return code <= kZTK2InputScale || code == kZTK2InputHiZ; }
constexpr bool isPanelKnob (unsigned code)
{
    return code == kZTK2InputGainKnob || code == kZTK2InputOutputKnob || code == kZTK2InputCleanOutputKnob;
}

constexpr Status kStatusFeedFailed = -10;

/** Tells a channel that a solo silences from one that is simply down. */
constexpr float kSilencedBySolo = -1.0e-9f;

MixOnItsWay::Place placeOf (CMxInput& input, unsigned code, bool ofRightChannel = false)
{
    return { input.GetHwId(), MixOnItsWay::Place::setting,
             static_cast<unsigned> (input.GetHardwareChannel() + ofRightChannel), code };
}

/** How a setting is heard; nothing for those that aren't. */
std::optional<MixOnItsWay::Value> heardValue (CMxInput& input, unsigned code, int value)
{
    switch (code)
    {
        case kZTK2InputGain:
            return MixOnItsWay::Value{ value, static_cast<float> (value) };
        case kZTK2InputPad: // of a line input it is the reference level, which is louder with it
            return MixOnItsWay::Value{ value, input.GetPad() == input.SupportsPreamp() ? 0.0f : 1.0f };
        case kZTK2InputScale:
            return MixOnItsWay::Value{ value, std::abs (ChannelMath::floatOfBits (value)) };
        case kZTK2InputIsLine:
        case kZTK2InputLink:
        case kZTK2InputLowCut:
        case kZTK2InputFixedLine:
        case kZTK2InputDirectOutput:
            return MixOnItsWay::Value{ value, {} };
        default:
            return {};
    }
}
} // namespace

/** A parameter that the unit keeps for each input, and the property it follows. */
struct CMxInput::InputParameter
{
    enum Condition
    {
        always,
        withPreamp,
        ofModel ///< what the knobs beside a preamp show of the model in its place, which sits at the left of a pair
    };

    Property property;
    unsigned code;
    Condition condition;
    /** Nothing is sent without a value. */
    std::optional<int> (*value) (CMxInput&);
};

const std::vector<CMxInput::InputParameter>& CMxInput::InputParameters()
{
    using P = InputParameter;
    using Value = std::optional<int>;

    static const std::vector<P> parameters{
        { kPropIOType, kZTK2InputIsLine, P::withPreamp,
          [] (CMxInput& i) -> Value { return i.m_ioType == kIOLine; } },
        { kPropPad, kZTK2InputPad, P::always, [] (CMxInput& i) { return i.PadParameter(); } },
        { kPropStereo, kZTK2InputLink, P::withPreamp,
          [] (CMxInput& i) { return (i.m_hardwareChannel & 1) == 0 ? Value (i.m_stereo) : Value(); } },
        { kProp48VEnable, kZTK2Input48V, P::withPreamp, [] (CMxInput& i) -> Value { return i.m_48V; } },
        { kPropLowCut, kZTK2InputLowCut, P::withPreamp, [] (CMxInput& i) -> Value { return i.m_lowCut; } },
        { kPropGain, kZTK2InputScale, P::always, [] (CMxInput& i) { return i.LineGainParameter(); } },
        { kPropPhaseInvert, kZTK2InputScale, P::always, [] (CMxInput& i) { return i.LineGainParameter(); } },
        { kPropPhaseInvert, kZTK2InputScale, P::withPreamp,
          [] (CMxInput& i) -> Value { return floatBits (i.m_phaseInvert != 0 ? -1.0f : 1.0f); } },
        { kPropGain, kZTK2InputGain, P::withPreamp,
          [] (CMxInput& i) {
              return i.HasCustomPreamp (true) ? Value()
                                              : Value (ChannelMath::preampGainCode (i.m_gain, false));
          } },
        { kPropPreampInputPGAGain, kZTK2InputGain, P::withPreamp,
          [] (CMxInput& i)
          {
              const bool isAwaited = i.m_preampModel->getPhase() == PreampModel::Phase::awaited;
              const float gain = isAwaited ? 0 : i.m_preampPGAGain;
              return i.HasCustomPreamp (true) ? Value (ChannelMath::preampGainCode (gain, true)) : Value();
          } },
        { kPropImpedance, kZTK2InputImpedance, P::withPreamp,
          [] (CMxInput& i)
          {
              auto* topology = i.GetTopology();
              const int code = topology != nullptr ? topology->ConvertImpedanceToHWCode (i.m_impedance) : 0;
              return code >= 0 ? Value (code) : Value();
          } },
        { kPropPreampGainDisplay, kZTK2InputGainDisplay, P::ofModel,
          [] (CMxInput& i) -> Value { return i.ConvertNormToHWKnob (i.m_preampGainDisplay); } },
        { kPropGainTapered, kZTK2InputGainKnob, P::ofModel,
          [] (CMxInput& i) -> Value { return i.ConvertNormToHWKnob (i.m_gainTapered); } },
        { kPropPreampOutputLevelTapered, kZTK2InputOutputKnob, P::ofModel,
          [] (CMxInput& i) -> Value
          {
              const float level = i.m_preampOutputLevelTapered;
              return std::abs (level + 1.0) < 1e-8 ? 255 : i.ConvertNormToHWKnob (level);
          } },
        { kPropPreampCleanOutputLevelTapered, kZTK2InputCleanOutputKnob, P::ofModel,
          [] (CMxInput& i) -> Value { return i.ConvertNormToHWKnob (i.m_preampCleanOutputLevelTapered); } },
        { kPropPreampInputMeterOffset, kZTK2InputMeterOffset, P::ofModel,
          [] (CMxInput& i) -> Value { return static_cast<int> (i.m_preampMeterOffset + 0.5f); } },
        { kPropPreampOutputLevelDisplay, kZTK2InputOutputDisplay, P::ofModel,
          [] (CMxInput& i) -> Value { return i.ConvertNormToHWKnob (i.m_preampOutputLevelDisplay); } },
        { kPropPreampCleanOutputLevelDisplay, kZTK2InputCleanOutputDisplay, P::ofModel,
          [] (CMxInput& i) -> Value { return i.ConvertNormToHWKnob (i.m_preampCleanOutputLevelDisplay); } },
        { kPropPreampInputKnobSteps, kZTK2InputKnobSteps, P::ofModel,
          [] (CMxInput& i) -> Value { return i.m_preampKnobSteps & 15; } },
        { kPropHiZImpedance, kZTK2InputHiZImpedance, P::always,
          [] (CMxInput& i)
          {
              return i.SupportsHiZImpedance() && i.SupportsHiZ()
                         ? Value (ChannelMath::hiZImpedanceCode (i.m_hiZImpedance))
                         : Value();
          } },
        { kPropPreampSelectedParam, kZTK2InputSelectedKnob, P::ofModel,
          [] (CMxInput& i) -> Value { return i.m_preampSelectedParam; } },
        { kPropHiZ, kZTK2InputHiZ, P::always,
          [] (CMxInput& i)
          {
              return i.SupportsHiZ() && i.GetMixer()->GetBool (kPropInputJackSensingDisabled)
                         ? Value (i.m_hiZ)
                         : Value();
          } },
        { kPropPGADisabledInLineMode, kZTK2InputFixedLine, P::always,
          [] (CMxInput& i) { return i.SupportsLinePGADisable() ? Value (i.GetFixedLineMode()) : Value(); } },
    };
    return parameters;
}

std::optional<int> CMxInput::PadParameter()
{
    if (m_ioType > kIOLine)
        return {};
    // FireWire units switch the reference level of a line input the other way round.
    const bool inverted = m_ioType == kIOLine && ! SupportsPreamp() && Mixers::useFirewire();
    return GetPad() != inverted;
}

std::optional<int> CMxInput::LineGainParameter()
{
    if (! HasLineGain() || SupportsPreamp())
        return {};
    const float gain = ChannelMath::linearGain (m_gain);
    return floatBits (m_phaseInvert != 0 && gain != 0 ? -gain : gain);
}

//======================================================================================================================
Status CMxInput::UpdateHardwareState (Property property)
{
    auto* mixer = GetMixer();
    if (! IsInUse() || mixer == nullptr || ! SupportsChannelOnHW() || GetLeftThatHas (property) != nullptr)
        return kStatusOk;

    switch (property)
    {
        case kPropSolo:
        case kPropSoloSafe:
            mixer->UpdateSoloState (this);
            return kStatusOk;
        case kPropASIOSendPreInsert:
            PluginSuspendGraph();
            PluginSetSendBeforeInserts (m_sendBeforeInserts == 1);
            PluginResumeGraph();
            return kStatusOk;
        default:
            break;
    }

    if (! mixer->IsOnline())
        return kStatusOk;

    switch (property)
    {
        case kPropMute:
        case kPropFaderLevel:
            FeedMainMix();
            FeedFaderSends();
            return kStatusOk;
        case kPropCRPanPosition:
            FeedMainSide (false);
            return kStatusOk;
        case kPropCRPanPosition2:
            if (GetLinkedRightChannel() != nullptr)
                FeedMainSide (true);
            return kStatusOk;

        case kPropOutputDestination:
        case kPropDirectOutputMonitorMixEnable:
            return PushOutputDestination();
        case kPropSRCActive:
            if (auto* unit = GetZTK2Info(); unit != nullptr && SupportsSRConvert())
                unit->SetMixerOtherParam (mixer->GetDeviceHwID(), kZTK2UnitRateConverterOff,
                                          m_srcActive == 0);
            return kStatusOk;

        case kPropCustomIntegratedPreamp:
        case kPropCustomIntegratedPreampPower:
            if (SupportsPreamp())
                SendCustomPreampSwitch();
            return kStatusOk;
        default:
            break;
    }

    switch (const auto owned = SendProperty::Find (property); owned.role)
    {
        case SendProperty::level:
        case SendProperty::pan:
        case SendProperty::bypass:
            FeedSend (owned.send);
            return kStatusOk;
        default:
            break;
    }

    if (property == kProp48VEnable)
        CheckPhantomPower();
    SendParameters (property, bothMicrophones);
    return kStatusOk;
}

void CMxInput::SendParameters (Property property, unsigned microphones)
{
    const bool isOfPair = FindField (property).whose == Field::ofPair;
    for (const auto& parameter : InputParameters())
        if (parameter.property == property
            && (parameter.condition == InputParameter::always || SupportsPreamp()))
            if (const auto value = parameter.value (*this))
                SendInputParam (parameter.code, *value,
                                isOfPair && parameter.condition != InputParameter::ofModel
                                    ? microphones
                                    : microphones & ownMicrophone);
}

void CMxInput::SetAtUnit (Property property, const PropValue& value, bool onlyThisProperty)
{
    auto* left = GetLeftThatHas (property);
    auto& owner = left != nullptr ? *left : *this;
    const auto before = owner.GetAsText (property);
    {
        std::optional<StSuspendHardwareUpdates> nothingSentBack;
        if (onlyThisProperty || owner.HasCustomPreamp (false))
            owner.SetInTimerCallbackForProperty (property, true);
        else
            nothingSentBack.emplace (owner);
        owner.Set (property, value);
        owner.SetInTimerCallbackForProperty (property, false);
    }
    NoteUnitHas (property);
    if (owner.IsOnline() && owner.GetAsText (property) != before
        && FindField (property).whose == Field::ofPair && owner.GetLinkedRightChannel() != nullptr)
        owner.SendParameters (property, left != nullptr ? ownMicrophone : rightMicrophone);
}

void CMxInput::NoteUnitHas (Property property)
{
    const auto note = [this] (unsigned code, std::optional<int> value)
    {
        if (const auto heard = value ? heardValue (*this, code, *value) : std::nullopt)
            MixOnItsWay::get()->unitHas (placeOf (*this, code), *heard);
    };
    if (property == kPropPad)
        note (kZTK2InputPad, PadParameter());
    else if (property == kPropGain)
        note (kZTK2InputGain, ChannelMath::preampGainCode (GetFloat (kPropGain), false));
}

void CMxInput::KeepPreampGainDown() { MixOnItsWay::get()->hold (placeOf (*this, kZTK2InputGain)); }

void CMxInput::SendCustomPreampSwitch()
{
    const bool isOn = m_preampModel->getPhase() == PreampModel::Phase::inPlace;
    SendInputParam (kZTK2InputCustomPreamp, isOn, ownMicrophone);
    m_preampSwitch.wasSent (isOn);
}

bool CMxInput::StateWaits() const
{
    return m_preampSwitch.isBehind() || m_preampModel->getPhase() == PreampModel::Phase::awaited;
}

bool CMxInput::IsAnyMicrophone (bool (PreampSwitch::*busy)() const)
{
    auto* right = GetLinkedRightChannel();
    return (m_preampSwitch.*busy)() || (right != nullptr && (right->m_preampSwitch.*busy)());
}

void CMxInput::PrepareForUnit()
{
    ClearOutputDestinationOnHardware();
    m_preampSwitch.forgetUnit();
    if (IsInUse() && SupportsChannelOnHW() && SupportsPreamp())
        SendCustomPreampSwitch();
}

void CMxInput::PushWaitingState()
{
    if (! m_preampSwitch.isBehind() || IsAnyMicrophone (&PreampSwitch::isSwitching))
        return;
    const StSuppressDirtying suppress;
    PushStateToHardware();
}

void CMxInput::PushStateToHardware()
{
    // A fast tick goes on when it has switched. To wait here would keep everybody waiting.
    m_preampSwitch.setBehind (IsAnyMicrophone (&PreampSwitch::isSwitching));
    if (m_preampSwitch.isBehind())
        return;

    PushPreamp();
    PushMix();
    Push ({ kPropStereo, kPropSRCActive, kPropOutputDestination, kPropASIOSendPreInsert,
            kPropPGADisabledInLineMode });
}

void CMxInput::Push (std::initializer_list<Property> properties)
{
    for (auto property : properties)
        UpdateHardwareState (property);
}

void CMxInput::PushPreamp()
{
    Push ({ kPropLowCut, kPropIOType });
    CheckHeaderPlace();
    Push ({ kPropCustomIntegratedPreampPower });
    if (m_preampModel->isOn())
        Push ({ kPropPreampInputPGAGain, kPropGainTapered, kPropPreampOutputLevelTapered,
                kPropPreampCleanOutputLevelTapered, kPropPreampInputMeterOffset, kPropPreampGainDisplay,
                kPropPreampOutputLevelDisplay, kPropPreampCleanOutputLevelDisplay, kPropPreampInputKnobSteps,
                kPropPreampSelectedParam });
    else
        Push ({ kPropGain });
    Push ({ kPropPhaseInvert, kPropImpedance, kPropHiZ, kPropHiZImpedance, kPropPad, kProp48VEnable });
}

void CMxInput::PushMix()
{
    // One property of each bus is enough: what feeds it also depends on the others.
    Push ({ kPropFaderLevel, kPropSolo });
    for (const auto& send : kChannelSends)
        Push ({ send.level });
}

//======================================================================================================================
bool CMxInput::IsPostFader (int send)
{
    auto* mixer = GetMixer();
    return ChannelMath::isPostFader (m_sends[static_cast<size_t> (send)].postFaderOverride,
                                     mixer != nullptr && mixer->GetBool (kChannelSends[send].mixerPostFader));
}

float CMxInput::GetSendLevel (int send)
{
    return ChannelMath::sendLevel (m_sends[static_cast<size_t> (send)].level, m_fader, IsPostFader (send));
}

Status CMxInput::FeedBus (unsigned bus, const PanPair& pan, float gain, bool followsFader, bool rightChannel)
{
    if (! IsInUse())
        return kStatusOk;

    float levels[] = { pan.left * gain, pan.right * gain };
    if (followsFader && (m_mute != 0 || m_solo == 0))
    {
        if (m_soloInProgress && m_soloSafe == 0)
            for (auto& level : levels)
                level = level == 0 ? kSilencedBySolo : -level;
        else if (m_mute != 0)
            levels[0] = levels[1] = 0;
    }
    if (m_ioType == kIOTalkbackMic)
    {
        const float trim =
            ChannelMath::linearGain (static_cast<float> (GetGlobalSettings()->GetTalkbackTrim()));
        for (auto& level : levels)
            level *= trim;
    }

    for (auto& level : levels)
        if (! std::isfinite (level))
            level = 0;

    return Leave (rightChannel, Levels{ bus, { levels[0], levels[1] } });
}

Status CMxInput::FeedMainSide (bool right)
{
    return FeedBus (kMainMix, ChannelMath::panLaw (m_pan[right]), ChannelMath::linearGain (m_fader), true,
                    right);
}

Status CMxInput::FeedMainMix()
{
    if (IsLinkedRightChannel())
        return kStatusOk;
    // A failure can be that of an earlier setting, so it stops nothing.
    const auto left = FeedMainSide (false);
    const auto right = IsStereo() ? FeedMainSide (true) : kStatusOk;
    return left != kStatusOk ? left : right;
}

Status CMxInput::FeedSend (int index)
{
    const auto& send = m_sends[static_cast<size_t> (index)];
    return FeedBus (kChannelSends[index].bus, IsStereo() ? PanPair() : ChannelMath::panLaw (send.pan),
                    send.bypass != 0 ? 0 : ChannelMath::linearGain (GetSendLevel (index)),
                    IsPostFader (index), false);
}

Status CMxInput::FeedFaderSends()
{
    Status status = kStatusOk;
    for (int send = 0; send < kNumChannelSends; ++send)
        if (IsPostFader (send))
            status = FeedSend (send);
    return status;
}

Status CMxInput::SetGlobalSoloInProgress (bool soloActive)
{
    if (m_ioType == kIOTalkbackMic)
        return kStatusOk;
    m_soloInProgress = soloActive && m_solo == 0;
    if (! IsOnline() || IsLinkedRightChannel())
        return kStatusOk;
    const auto status = FeedMainMix();
    const auto sends = FeedFaderSends();
    return sends != kStatusOk ? sends : status;
}

//======================================================================================================================
void CMxInput::SendInputParam (unsigned code, int value, unsigned microphones)
{
    if (GetZTK2Info() == nullptr)
        return;
    if (code != kZTK2InputDirectOutput && IsAnyMicrophone (&PreampSwitch::isSwitching))
        m_preampSwitch.setBehind (true); // the preamp misses this one, and is sent all once it has switched
    if (isPanelKnob (code))
        GetMixer()->PanelKnobSent();

    const auto send = [&] (CMxInput& input)
    {
        if (code == kZTK2InputGain)
            input.m_preampSwitch.gainWasSent (value);
        Leave (&input != this, Setting{ code, value });
    };
    if ((microphones & ownMicrophone) != 0)
        send (*this);
    if (auto* right = GetLinkedRightChannel(); (microphones & rightMicrophone) != 0 && right != nullptr)
        send (*right);
}

Status CMxInput::Leave (bool ofRightChannel, const std::variant<Levels, Setting>& message)
{
    auto* unit = GetZTK2Info();
    if (unit == nullptr)
        return kStatusOk;

    const auto id = GetMixer()->GetDeviceHwID();
    const auto channel = static_cast<unsigned> (m_hardwareChannel + ofRightChannel);
    auto& mix = *MixOnItsWay::get();
    if (const auto* setting = std::get_if<Setting> (&message))
    {
        const auto [code, wanted] = *setting;
        // The last lock, whatever the mix has been through.
        const bool isLocked = code == kZTK2Input48V && ! St48VPower::isGiven (id, static_cast<int> (channel));
        const int value = isLocked ? 0 : wanted;
        const bool isOnPanel = SupportsPreamp() && isPanelSwitch (code);
        if (auto heard = heardValue (*this, code, value))
        {
            heard->isOnPanel = isOnPanel;
            mix.send ({ { placeOf (*this, code, ofRightChannel), *heard } });
            return kStatusOk;
        }
        if (isOnPanel)
            GetMixer()->PreampSwitchSent (static_cast<int> (channel), code, value);
        unit->SetMixerInputParam (id, channel, code, value);
        return kStatusOk;
    }

    const auto& [bus, sides] = std::get<Levels> (message);
    if (m_preampSwitch.isUnitNew() && (sides[0] > 0 || sides[1] > 0))
        return kStatusOk; // it is sent anew behind the preamp's gain

    const MixOnItsWay::Place left{ id, MixOnItsWay::Place::level, channel, bus, 0 },
        right{ id, MixOnItsWay::Place::level, channel, bus, 1 };
    const int status =
        mix.send ({ { left, MixOnItsWay::levelOf (sides[0]) }, { right, MixOnItsWay::levelOf (sides[1]) } });
    return status < 0 ? kStatusFeedFailed : kStatusOk;
}

Status CMxInput::PushOutputDestination()
{
    auto& mixer = *GetMixer();
    if (m_outputDestination == -1)
        mixer.FreeDirectOutputSignal (std::exchange (m_directOutputSignal, CMxMixer::noDirectOutputSignal));
    else if (m_directOutputSignal == CMxMixer::noDirectOutputSignal)
        m_directOutputSignal = mixer.AllocateDirectOutputSignal();
    if (m_outputDestination != -1 && m_directOutputSignal == CMxMixer::noDirectOutputSignal)
        return kStatusOutOfRange;

    // Where no output can be chosen, nothing shows that a channel isn't in the monitors.
    const bool inMonitor = m_ioType == kIOTalkbackMic
                               ? mixer.GetBool (kPropTalkbackInPhysicalCR)
                               : m_directOutputMonitorMix != 0 || ! SupportsOutputDestination();
    const bool feedsPair = IsStereo() && (m_hardwareChannel & 1) == 0;
    SendInputParam (kZTK2InputDirectOutput,
                    static_cast<int> (m_directOutputSignal) | (m_outputDestination & 0xFF) << 8
                        | inMonitor << 16 | feedsPair << 17,
                    ownMicrophone);
    return kStatusOk;
}

void CMxInput::ClearOutputDestinationOnHardware()
{
    if (IsInUse() && GetMixer() != nullptr)
        SendInputParam (kZTK2InputDirectOutput, kNoOutputDestination, ownMicrophone);
    m_directOutputSignal = CMxMixer::noDirectOutputSignal;
}

void CMxInput::SetGainSettingFromHardware (float dB)
{
    if (m_gainLag.IsOn() || m_preampModel->getPhase() == PreampModel::Phase::leaving)
        return;
    SetAtUnit (kPropGain, PropValue::FromFloat (dB));
    m_gainLag.End();
}
