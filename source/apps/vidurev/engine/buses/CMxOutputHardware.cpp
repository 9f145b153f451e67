#include "device-info/CZTK2Info.h"
#include "engine/buses/CMxOutput.h"
#include "engine/channels/ChannelMath.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
/** Parameters of the unit. Those of the surround channels count up from the first one. */
enum Parameter : int
{
    kMonitorLevel = 1,
    kHeadphoneLevel = 2,
    kSecondHeadphoneLevel = 102,
    kMonitorToSPDIF = 30,
    kAltMon1Trim = 56,
    kAltMon2Trim = 57,
    kAltMon1Enable = 59,
    kAltMon2Enable = 60,
    kMonitorPGA = 62,
    kDim = 68,
    kSurroundTrim = 75,
    kSurroundSolo = 83,
    kSurroundMute = 91,
    kSurroundFoldDown = 99,
    kSurroundLargestTrim = 100
};

/** The parameters that an output has by its place. 0: the unit has none for it. */
struct Place
{
    int synchOut;
    int monoAndMute;
    int mixInSource;
    int destination;
};

constexpr Place places[] = {
    { 0, 3, 4, 0 },     { 2, 6, 5, 46 },  { 4, 8, 7, 47 },  { 24, 35, 34, 48 },
    { 26, 37, 36, 49 }, { 28, 0, 63, 0 }, { 30, 0, 64, 0 },
};
constexpr int otherDestination = 49;

/** The pad of each pair of outputs, from 0 and 1 up to 30 and 31. */
constexpr int padOfPair[] = { 50, 0, 0, 0, 25, 26, 27, 28, 42, 43, 44, 45, 0, 0, 0, 25 };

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
    if (auto* info = GetZTK2Info(); info != nullptr && code != 0)
        info->SetMixerOtherParam (GetMixer()->GetStoredDeviceHwID(), (unsigned) code, value);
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
                SendOther (padOfPair[m_synchOut / 2], GetPad (true, false));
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
                SendOther (kMonitorLevel,
                           ChannelMath::monitorLevelCode ((float) settings.GetControlRoomMonitorLevel()));
            else if (SupportsHPMonitorLevel() && m_headphoneLevelGiven)
                SendOther (m_synchOut >= 27 && m_synchOut <= 29 ? kHeadphoneLevel : kSecondHeadphoneLevel,
                           ChannelMath::monitorLevelCode (m_headphoneLevel));
            break;

        case kPropCRToSPDIF:
            if (isMonitor)
                SendOther (kMonitorToSPDIF, settings.GetControlRoomToSPDIF());
            break;

        case kPropAltMonTrim:
            if (const int number = SupportsAltMon (false))
                SendOther (number == 1 ? kAltMon1Trim : kAltMon2Trim,
                           IsMaster() ? juce::jlimit (0, 120, (int) (2 * GetAltMonitorTrim() + 0.5 + 60))
                                      : 0);
            break;

        case kPropAltMonEnabled:
            if (const int number = IsMaster() ? SupportsAltMon (true) : SupportsAltMonEnabled())
                SendOther (number == 1 ? kAltMon1Enable : kAltMon2Enable,
                           GetAltMonitorEnable() && (IsMaster() || GetTopology()->SupportsTalkback()));
            break;

        case kPropDimOn:
            if (isMonitor && SupportsDim())
            {
                mixer->PanelSwitchSent();
                SendOther (kDim, settings.GetControlRoomDimOn());
            }
            break;

        case kPropCRPGABypass:
            if (isMonitor && (IsMaster() || IsRemoteMonitor()))
                SendOther (kMonitorPGA, ! settings.GetControlRoomPGABypass());
            break;

        case kPropSurroundTrimLevel:
            if (SupportsSurroundOutput (true))
                SendSurroundTrims();
            break;
        case kPropSurroundSolo:
            if (SupportsSurroundOutput (true))
                SendOther (kSurroundSolo + GetTopology()->GetSurroundChannelIndex (this), m_surroundSolo);
            break;
        case kPropSurroundMute:
            if (SupportsSurroundOutput (true))
                SendOther (kSurroundMute + GetTopology()->GetSurroundChannelIndex (this), m_surroundMute);
            break;
        case kPropSurroundStereoFoldDown:
            if (SupportsSurroundFoldDown())
                SendOther (kSurroundFoldDown, settings.GetSurroundStereoFoldDown());
            break;

        default:
            break;
    }
}

void CMxOutput::SendMonoAndMute()
{
    auto* place = findPlace (m_synchOut);
    auto* info = GetZTK2Info();
    const bool isMonitor = m_ioType == kIOMonitor;
    if (place == nullptr || place->monoAndMute == 0 || info == nullptr || ! (isMonitor || m_ioType == kIOCue))
        return;

    const int value =
        (GetMixToMono() ? 1 : 0) + (isMonitor && GetGlobalSettings()->GetControlRoomMonitorMute() ? 2 : 0);
    if (isMonitor)
        GetMixer()->PanelSwitchSent();
    SendOther (place->monoAndMute, value);

    // The further units mix the same buses, and hear of it once for each output that carries one.
    auto* root = GetRoot();
    for (int position = 1; root != nullptr && position < root->NumChildrenOfType (kMixer); ++position)
        if (auto* mixer = root->MixerAt ((unsigned) position);
            mixer != nullptr && mixer != GetMixer() && mixer->IsOnline())
            for (auto* output : TypedChildren<CMxOutput> (*mixer, kOutput))
                if (output->m_ioType >= kIOHeadphone && output->m_ioType <= kIOMonitor)
                    info->SetMixerOtherParam (mixer->GetStoredDeviceHwID(), (unsigned) place->monoAndMute,
                                              value);
}

void CMxOutput::SendSurroundTrims()
{
    const auto& settings = *GetGlobalSettings();
    const float largest = settings.GetLargestTrimValue();
    const auto sendTrim = [&] (int channel)
    {
        const float trim = settings.GetSurroundTrimLevel ((unsigned) channel);
        SendOther (kSurroundTrim + channel,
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
    SendOther (kSurroundLargestTrim, highest);
}
