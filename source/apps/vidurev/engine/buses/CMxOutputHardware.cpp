#include "engine/buses/CMxOutput.h"
#include "engine/channels/ChannelMath.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"
#include "interface/ZTK2MixerWords.h"

using namespace DMixer;

namespace
{
/** The parameters that an output has by its place. 0: the unit has none for it. */
struct Place
{
    int synchOut;
    int monoAndMute;
    int mixInSource;
    int destination;
};

constexpr Place places[] = {
    { 0, kZTK2UnitMonitorSwitches, kZTK2UnitMonitorSource, 0 },
    { 2, kZTK2UnitCue1Switches, kZTK2UnitCue1Source, kZTK2UnitCue1Destination },
    { 4, kZTK2UnitCue2Switches, kZTK2UnitCue2Source, kZTK2UnitCue2Destination },
    { 24, kZTK2UnitCue3Switches, kZTK2UnitCue3Source, kZTK2UnitCue3Destination },
    { 26, kZTK2UnitCue4Switches, kZTK2UnitCue4Source, kZTK2UnitCue4Destination },
    { 28, 0, kZTK2UnitPhones1Source, 0 },
    { 30, 0, kZTK2UnitPhones2Source, 0 },
};
constexpr int otherDestination = kZTK2UnitCue4Destination;

/** The pad of each pair of outputs. 0: it has none. */
int padOfPair (int pair)
{
    if (pair >= 4 && pair < 8)
        return kZTK2UnitLinePads + (pair - 4);
    if (pair >= 8 && pair < 12)
        return kZTK2UnitUpperLinePads + (pair - 8);
    if (pair == 15)
        return kZTK2UnitLinePads;
    return pair == 0 ? int (kZTK2UnitMonitorPad) : 0;
}

const Place* findPlace (int synchOut)
{
    for (const auto& place : places)
        if (place.synchOut == synchOut)
            return &place;
    return nullptr;
}

/** Headphone units count the cue mixes from 0. What the output takes by default depends on the headphone. */
int headphoneSource (int synchOut, int source)
{
    if (source == 0)
        return synchOut == 28 ? 0 : 1;
    return source <= 4 ? source - 1 : source;
}

constexpr Property pushed[] = { kPropMixInSource,
                                kPropCRMonitorLevel,
                                kPropMixToMono,
                                kPropMute,
                                kPropCRToSPDIF,
                                kPropPad,
                                kPropOutputDestination,
                                kPropAltMonEnabled,
                                kPropAltMonTrim,
                                kPropDimOn,
                                kPropCRPGABypass,
                                kPropSurroundTrimLevel,
                                kPropSurroundSolo,
                                kPropSurroundMute,
                                kPropSurroundStereoFoldDown };
} // namespace

void CMxOutput::PushStateToHardware()
{
    for (auto property : pushed)
        SendToUnit (property);
}

Status CMxOutput::UpdateHardwareState (Property property)
{
    SendToUnit (property);
    return kStatusOk;
}

void CMxOutput::SendOther (int code, int value)
{
    if (code != 0)
        MixOnItsWay::get()->sendUnitSetting (GetMixer()->GetStoredDeviceHwID(), (unsigned) code, value);
}

void CMxOutput::SendToUnit (Property property)
{
    auto* mixer = GetMixer();
    if (mixer == nullptr || ! mixer->IsOnline() || ! SupportsChannelOnHW())
        return;

    const auto& settings = *GetGlobalSettings();
    const bool isMonitor = m_ioType == kIOMonitor;
    auto* place = findPlace (m_synchOut);
    switch (property)
    {
        case kPropPad:
            if (SupportsPad() && m_synchOut >= 0 && m_synchOut < 32)
                SendOther (padOfPair (m_synchOut / 2), GetPad (true, false));
            break;

        case kPropMute:
        case kPropMixToMono:
            SendMonoAndMute();
            break;

        case kPropMixInSource:
            if (SupportsMixInSource() && place != nullptr
                && (isMonitor || m_ioType == kIOCue || m_ioType == kIOHeadphone))
                SendOther (place->mixInSource, m_synchOut >= 28
                                                   ? headphoneSource (m_synchOut, GetMixInSource())
                                                   : GetMixInSource());
            break;

        case kPropOutputDestination:
            if (SupportsCueOutputDestination() && m_ioType == kIOCue)
                SendOther (place != nullptr && place->destination != 0 ? place->destination
                                                                       : otherDestination,
                           GetCueOutputDestination());
            break;

        case kPropCRMonitorLevel:
            if (isMonitor)
            {
                const auto level = (float) settings.GetControlRoomMonitorLevel();
                GetGlobalSettings()->Units().monitors.set (mixer->GetUnit(), level);
                SendOther (kZTK2UnitMonitorLevel, ChannelMath::monitorLevelCode (level));
            }
            else if (SupportsHPMonitorLevel() && m_headphoneLevelGiven)
                SendOther (m_synchOut >= 27 && m_synchOut <= 29 ? kZTK2UnitPhonesLevel
                                                                : kZTK2UnitSecondPhonesLevel,
                           ChannelMath::monitorLevelCode (m_headphoneLevel));
            break;

        case kPropCRToSPDIF:
            if (isMonitor)
                SendOther (kZTK2UnitMonitorToDigital, settings.GetControlRoomToSPDIF());
            break;

        case kPropAltMonTrim:
            if (const int number = SupportsAltMon (false))
                SendOther (number == 1 ? kZTK2UnitAltMon1Trim : kZTK2UnitAltMon2Trim,
                           IsMaster() ? juce::jlimit (0, 120, (int) (2 * GetAltMonitorTrim() + 0.5 + 60))
                                      : 0);
            break;

        case kPropAltMonEnabled:
            if (const int number = IsMaster() ? SupportsAltMon (true) : SupportsAltMonEnabled())
                SendOther (number == 1 ? kZTK2UnitAltMon1Enabled : kZTK2UnitAltMon2Enabled,
                           GetAltMonitorEnable() && (IsMaster() || GetTopology()->SupportsTalkback()));
            break;

        case kPropDimOn:
            if (isMonitor && SupportsDim())
            {
                mixer->PanelSwitchSent();
                SendOther (kZTK2UnitDim, settings.GetControlRoomDimOn());
            }
            break;

        case kPropCRPGABypass:
            if (isMonitor && (IsMaster() || IsRemoteMonitor()))
                SendOther (kZTK2UnitMonitorGainStage, ! settings.GetControlRoomPGABypass());
            break;

        case kPropSurroundTrimLevel:
            if (SupportsSurroundOutput (true))
                SendSurroundTrims();
            break;
        case kPropSurroundSolo:
            if (SupportsSurroundOutput (true))
                SendOther (kZTK2UnitSurroundSolos + GetTopology()->GetSurroundChannelIndex (this),
                           m_surroundSolo);
            break;
        case kPropSurroundMute:
            if (SupportsSurroundOutput (true))
                SendOther (kZTK2UnitSurroundMutes + GetTopology()->GetSurroundChannelIndex (this),
                           m_surroundMute);
            break;
        case kPropSurroundStereoFoldDown:
            if (SupportsSurroundFoldDown())
                SendOther (kZTK2UnitSurroundFoldDown, settings.GetSurroundStereoFoldDown());
            break;

        default:
            break;
    }
}

void CMxOutput::SendMonoAndMute()
{
    auto* place = findPlace (m_synchOut);
    const bool isMonitor = m_ioType == kIOMonitor;
    if (place == nullptr || place->monoAndMute == 0 || ! (isMonitor || m_ioType == kIOCue))
        return;

    const int value =
        (GetMixToMono() ? 1 : 0) + (isMonitor && GetGlobalSettings()->GetControlRoomMonitorMute() ? 2 : 0);
    if (isMonitor)
        GetMixer()->PanelSwitchSent();
    SendOther (place->monoAndMute, value);

    // The further units mix the same buses, and hear of it once for each output that carries one.
    for (size_t position = 1, end = Mixers::all().size(); position < end; ++position)
        if (auto* mixer = Mixers::at ((unsigned) position);
            mixer != nullptr && mixer != GetMixer() && mixer->IsOnline())
            for (auto* output : TypedChildren<CMxOutput> (*mixer, kOutput))
                if (output->m_ioType >= kIOHeadphone && output->m_ioType <= kIOMonitor)
                    MixOnItsWay::get()->sendUnitSetting (mixer->GetStoredDeviceHwID(),
                                                         (unsigned) place->monoAndMute, value);
}

void CMxOutput::SendSurroundTrims()
{
    const auto& settings = *GetGlobalSettings();
    const float largest = settings.GetLargestTrimValue();
    const auto sendTrim = [&] (int channel)
    {
        const float trim = settings.GetSurroundTrimLevel ((unsigned) channel);
        SendOther (kZTK2UnitSurroundTrims + channel,
                   ChannelMath::roundHalfUp (-10.0 * (largest > 0 ? trim - largest : trim)));
    };

    // Trims above 0 dB travel as attenuations against the largest one, so a new largest one changes them all.
    const int highest = juce::jmax (0, ChannelMath::roundHalfUp (10.0 * largest));
    if (highest == GetMixer()->GetHighestSurroundTrim())
    {
        sendTrim (GetTopology()->GetSurroundChannelIndex (this));
    }
    else
    {
        GetMixer()->SetHighestSurroundTrim (highest);
        for (int channel = 0; channel < (int) settings.GetSurroundMonitorModeChannelCount(); ++channel)
            sendTrim (channel);
    }
    SendOther (kZTK2UnitLargestSurroundTrim, highest);
}
