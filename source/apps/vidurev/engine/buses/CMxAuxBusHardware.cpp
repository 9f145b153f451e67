#include "device-info/CZTK2Info.h"
#include "engine/buses/CMxAuxBus.h"
#include "engine/channels/ChannelSends.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/model/StPellaneXMLMode.h"
#include "engine/root/DMixer.h"
#include "engine/topology/MixerTypeBase.h"
#include "interface/ZTK2MixerWords.h"

using namespace DMixer;

namespace
{
constexpr unsigned monitorBus = 0;
constexpr unsigned effectInputLevel = 5; // parameter of the bus's return channel

/** The parameters of a bus on FireWire units, first aux bus and second. */
struct Codes
{
    int first, second;
};
constexpr Codes destinationCodes{ kZTK2UnitAux1Destination, kZTK2UnitAux2Destination };
constexpr Codes monoAndMuteCodes{ kZTK2UnitAux1Switches, kZTK2UnitAux2Switches };
constexpr Codes faderCodes{ kZTK2UnitAux1Level, kZTK2UnitAux2Level };
constexpr Codes sendCodes[] = { { kZTK2UnitAux1ToCue1, kZTK2UnitAux2ToCue1 },
                                { kZTK2UnitAux1ToCue2, kZTK2UnitAux2ToCue2 },
                                { kZTK2UnitAux1ToCue3, kZTK2UnitAux2ToCue3 },
                                { kZTK2UnitAux1ToCue4, kZTK2UnitAux2ToCue4 } };

constexpr Property pushed[] = {
    kPropHP1Bypass, kPropHP1SendLevel, kPropHP2Bypass,  kPropHP2SendLevel,
    kPropHP3Bypass, kPropHP3SendLevel, kPropHP4Bypass,  kPropHP4SendLevel,
    kPropMixToMono, kPropMute,         kPropFaderLevel, kPropEffectInputFaderLevel
};
} // namespace

void CMxAuxBus::PushStateToHardware()
{
    for (auto property : pushed)
        UpdateHardwareState (property);
}

Status CMxAuxBus::UpdateHardwareState (Property property)
{
    auto* mixer = GetMixer();
    auto* info = GetZTK2Info();
    if (mixer == nullptr || ! mixer->IsOnline() || info == nullptr)
        return kStatusOk;

    switch (property)
    {
        case kPropMute:
        case kPropFaderLevel:
            for (int i = 0; i < kNumSends; ++i)
                _UpdateHPSend (i, true);
            _UpdateCRSend();
            if (property == kPropMute && IsInFirewireMode())
                SendMonoAndMute();
            break;

        case kPropMixToMono:
            SendMonoAndMute();
            break;

        case kPropOutputDestination:
            if (SupportsOutputDestination())
                SendOther (destinationCodes.first, destinationCodes.second, m_outputDestination);
            break;

        case kPropEffectInputFaderLevel:
            MixOnItsWay::get()->send (
                { { { mixer->GetStoredDeviceHwID(), MixOnItsWay::Place::setting, (unsigned) m_synchIn,
                      effectInputLevel },
                    MixOnItsWay::levelOf (ChannelMath::linearGain (m_effectInputFaderLevel)) } });
            break;

        default:
            for (int i = 0; i < kNumSends; ++i)
                if (const auto& send = kChannelSends[kSendCue1 + i];
                    property == send.level || property == send.bypass)
                    _UpdateHPSend (i, false);
            break;
    }
    return kStatusOk;
}

void CMxAuxBus::_UpdateCRSend()
{
    const float gain = ChannelMath::linearGain (m_faderLevel);
    if (IsInFirewireMode()) // mute has a bit of its own there
        SendOther (faderCodes.first, faderCodes.second, ChannelMath::gainCode16 (gain));
    else
        SendBusLevel (monitorBus, m_mute ? 0.0f : gain);
}

void CMxAuxBus::_UpdateHPSend (int index, bool onlyIfPostFader)
{
    const auto& send = m_sends[(size_t) index];
    const bool postFader = IsPostFader (index);
    if (onlyIfPostFader && ! postFader)
        return;

    const bool silent = send.bypass || (postFader && m_mute);
    const float gain =
        silent ? 0.0f
               : ChannelMath::linearGain (ChannelMath::sendLevel (send.level, m_faderLevel, postFader));
    if (IsInFirewireMode())
        SendOther (sendCodes[index].first, sendCodes[index].second, ChannelMath::gainCode16 (gain));
    else
        SendBusLevel (kChannelSends[kSendCue1 + index].bus, gain);
}

void CMxAuxBus::SendMonoAndMute()
{
    SendOther (monoAndMuteCodes.first, monoAndMuteCodes.second,
               (m_mono ? 1 : 0) + (m_mute && IsInFirewireMode() ? 2 : 0));
}

void CMxAuxBus::SendOther (int firstBusCode, int secondBusCode, int value)
{
    if (GetRelativeIndex() >= 2)
        return;
    const auto code = (unsigned) (GetRelativeIndex() == 0 ? firstBusCode : secondBusCode);
    MixOnItsWay::get()->sendUnitSetting (GetMixer()->GetStoredDeviceHwID(), code, value);
}

void CMxAuxBus::SendBusLevel (unsigned bus, float gain)
{
    MixOnItsWay::Messages sides;
    for (const unsigned side : { 0u, 1u })
        sides.push_back ({ { GetMixer()->GetStoredDeviceHwID(), MixOnItsWay::Place::returnLevel,
                             (unsigned) m_synchIn, bus, side },
                           MixOnItsWay::levelOf (gain) });
    MixOnItsWay::get()->send (sides);
}

//======================================================================================================================
Status CMxAuxBus::SaveStateToXml (juce::XmlElement* element)
{
    const auto status = CMxChannel::SaveStateToXml (element);
    const auto add = [element] (Property property, auto value)
    { AddPropertyXmlElement (element, property, juce::String (value)); };
    add (kPropFWSynchIn, m_synchIn);
    add (kPropStereo, (int) m_stereo);
    add (kPropMute, (int) m_mute);
    for (int i = 0; i < kNumSends; ++i)
        add (kChannelSends[kSendCue1 + i].level, m_sends[(size_t) i].level);
    for (int i = 0; i < kNumSends; ++i)
        add (kChannelSends[kSendCue1 + i].bypass, (int) m_sends[(size_t) i].bypass);
    for (int i = 0; i < kNumSends; ++i)
        add (kChannelSends[kSendCue1 + i].postFaderOverride, m_sends[(size_t) i].postFaderOverride);
    add (kPropFaderLevel, m_faderLevel);
    if (SupportsOutputDestination())
        add (kPropOutputDestination, m_outputDestination);
    add (kPropEffectInputFaderLevel, m_effectInputFaderLevel);
    add (kPropMixToMono, (int) m_mono);
    add (kPropEnabledByUser, (int) m_enabledByUser);
    return status;
}

Status CMxAuxBus::UpdateXml (juce::XmlElement& element)
{
    return element.getIntAttribute ("version") == 1 ? translateEffectsInXML (element, true) : kStatusOk;
}

bool CMxAuxBus::ShouldLoadPropertyOnRestoreState (Property property, juce::String& text)
{
    switch (property)
    {
        case kPropLLMDiskTrimLevel:
            return false;
        case kPropFWSynchIn:
            return ! StPellaneXMLMode::Active(); // a bus keeps its place, whoever's state it takes
        case kPropOutputDestination:
            return SupportsOutputDestination();
        default:
            return CMxChannel::ShouldLoadPropertyOnRestoreState (property, text);
    }
}
