// Sample rate, clock, delay compensation, cue buses and tempo.

#include "engine/root/CMxRoot.h"

#include "device-info/CZTK2Info.h"
#include "engine/buses/CMxIORoutes.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/commands/StRecordUndo.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/plugins/ChainWiring.h"
#include "engine/root/ComputerRoutes.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"
#include "interface/ZTK2Models.h"

using DMixer::PropValue, DMixer::Status;

//======================================================================================================================
int CMxRoot::GetZTK2SampleRateIdFromSampleRate (int rate) const
{
    if (ClockTables::IsValidLumbrelSampleRate (rate))
        for (const auto& name : sampleRates.getAllKeys())
            if (ClockTables::rateFromName (name) == rate)
                return sampleRates[name].getIntValue();

    return -1;
}

juce::String CMxRoot::GetSampleRateNameFromId (int id) const
{
    for (const auto& name : sampleRates.getAllKeys())
        if (sampleRates[name].getIntValue() == id)
            return name;

    return "Invalid";
}

void CMxRoot::SetSampleRate (int rate)
{
    constexpr int kHighestRateWithAllMADIBlocks = 48000;
    constexpr int kMADIBlocksAtHighRates = 2;

    auto& settings = *DMixer::GetGlobalSettings();
    sampleRate = rate;
    settings.SetSampleRate (rate);
    MuteUntilSettleDown (settings.GetSecsToMuteOnSampleRateChange(), false);

    // The list then holds the current rate alone.
    if (! IsSampleRateEnabled())
        AnnounceSampleRateList();

    if (auto* master = MixerAt (0); master != nullptr && rate > kHighestRateWithAllMADIBlocks
                                    && ZTK2Models::IsRackSystem (master->GetInt (kPropMixerTypeId))
                                    && GetInt (kPropFirstMADIChannelBlockIndex) >= kMADIBlocksAtHighRates)
        SetInt (kPropFirstMADIChannelBlockIndex, 0);

    const CMxIORoutes::StReadTogether together;
    UpdatePropertyStates();
}

Status CMxRoot::SetSampleRateInDevice (int rate)
{
    const int id = GetZTK2SampleRateIdFromSampleRate (rate);
    if (id == -1)
        return DMixer::kStatusRefused;

    sampleRatePending = ! IsDeviceOnline();
    if (sampleRatePending)
        return DMixer::kStatusOk;

    // Sending a rate interrupts the computer's audio, also when the units have it already.
    const auto units = GetConnectedUnits();
    const auto hasRate = [this] (std::uint64_t unit) { return unitsWithRate.count (unit) != 0; };
    if ((int) GetClock() == id && std::all_of (units.begin(), units.end(), hasRate))
        return DMixer::kStatusOk;

    if (SetClock ((ZTK2SampleRate) id))
    {
        unitsWithRate = { units.begin(), units.end() };
        return DMixer::kStatusOk;
    }

    SetSampleRate (previousSampleRate);
    return DMixer::kStatusStoredDifferently;
}

Status CMxRoot::SetSampleRateInMixerServer()
{
    if (! ClockTables::IsValidLumbrelSampleRate (sampleRate))
        return DMixer::kStatusRefused;
    if (sampleRate == previousSampleRate && ! deviceListChanged)
        return DMixer::kStatusRefused;

    deviceListChanged = false;
    previousSampleRate = sampleRate;
    midiCollector.reset (sampleRate);

    const ChainWiring::StLater wireOnce;
    const MixOnItsWay::StTogether untilPluginsPlay;
    const auto mixers = MixersInStorageOrder();
    for (auto* mixer : mixers)
    {
        mixer->PluginSuspendAll();
        mixer->UpdateMaxSpans();
    }

    if (auto* info = DMixer::GetZTK2Info(); info != nullptr)
    {
        info->SetSessionFormat ((unsigned) sampleRate, (unsigned) info->BufferSize());
        for (auto* mixer : mixers)
            if (mixer->IsOnline())
                info->AckMixerSampleRateChange (mixer->GetInt64 (kPropDeviceHwID), (unsigned) sampleRate);
    }

    // Only now: the units must have acknowledged the rate before their plug-ins run again.
    for (auto* mixer : mixers)
    {
        mixer->PluginSetSampleRateAll (sampleRate);
        mixer->PluginResumeAll();
        mixer->UpdateActiveStates();
    }

    CallPropertyChangeCallbacks (kPropSampleRate, PropValue::FromInt (sampleRate));
    return DMixer::kStatusOk;
}

//======================================================================================================================
void CMxRoot::MuteUntilSettleDown (int seconds, bool onlyFirst)
{
    if (seconds < 1)
        return;

    for (auto* mixer : MixersByPosition())
    {
        mixer->SetBool (kPropOutputsAttenuate, true);
        if (onlyFirst)
            break;
    }

    muteCountdown = seconds;
}

void CMxRoot::CheckMuteUntilSettleDown()
{
    if (muteCountdown != 0 && --muteCountdown == 0)
        for (auto* mixer : MixersInStorageOrder())
            mixer->SetBool (kPropOutputsAttenuate, false);
}

//======================================================================================================================
void CMxRoot::SetClockSource (int mixerServerId)
{
    auto& settings = *DMixer::GetGlobalSettings();
    clockSource = mixerServerId;
    settings.SetClockSource (mixerServerId);
    MuteUntilSettleDown (settings.GetSecsToMuteOnClockChange(), false);
}

Status CMxRoot::SetClockSourceInDevice (int mixerServerId)
{
    const int deviceId = ClockTables::CvMixerServerClockSourceId (mixerServerId);
    if (deviceId == -1)
        return DMixer::kStatusRefused;

    clockSourcePending = ! IsDeviceOnline();
    if (! clockSourcePending)
        SetSync ((ZTK2ClockSource) deviceId);

    return DMixer::kStatusOk;
}

Status CMxRoot::SetClockSourceInMixerServer (int mixerServerId)
{
    if (ClockTables::CvMixerServerClockSourceId (mixerServerId) == -1)
        return DMixer::kStatusRefused;

    previousClockSource = clockSource;
    CallPropertyChangeCallbacks (kPropClockSource, PropValue::FromInt (clockSource));
    return DMixer::kStatusOk;
}

void CMxRoot::SetClockMasterHwId (std::uint64_t id)
{
    clockMasterHwId = id;
    DMixer::GetGlobalSettings()->SetClockMasterHwId (id);
}

//======================================================================================================================
void CMxRoot::SetMaximumDelayCompFromEnum (int setting)
{
    auto& settings = *DMixer::GetGlobalSettings();
    maximumDelayComp = setting;

    switch (setting)
    {
        case 0:
            maximumDelayCompSamples = 0;
            break;
        case 2:
            maximumDelayCompSamples = settings.GetDelayCompMediumSamples();
            break;
        case 3:
            maximumDelayCompSamples = settings.GetDelayCompLongSamples();
            break;
        case 4:
            maximumDelayCompSamples = settings.GetDelayCompMediumLongSamples();
            break;
        default:
            maximumDelayCompSamples = settings.GetDelayCompShortSamples();
            break;
    }

    settings.SetMaxDelayComp (setting);
}

Status CMxRoot::SetMaximumDelayCompInMixerServer (int samples)
{
    auto* info = DMixer::GetZTK2Info();
    if (info == nullptr || ! info->CanCommunicateWithDevice (false))
        return DMixer::kStatusOk;

    const MixOnItsWay::StTogether untilPluginsPlay;
    const auto mixers = MixersInStorageOrder();
    for (auto* mixer : mixers)
        mixer->PluginSuspendAll();

    info->SetMaximumDelayComp ((unsigned) samples);

    for (auto* mixer : mixers)
        mixer->PluginResumeAll();

    return DMixer::kStatusOk;
}

Status CMxRoot::SetMaximumDelayCompInDevice (int samples)
{
    delayCompPending = ! IsDeviceOnline();

    for (auto* mixer : MixersInStorageOrder())
    {
        if (! mixer->IsOnline())
            continue;

        if (auto* topology = mixer->GetTopology())
        {
            int input = 0, output = 0;
            topology->GetAsioLatencyForDelayComp ((unsigned) samples, (unsigned) sampleRate, &input, &output);
            if (IsDeviceOnline())
                SetAdditionalLatency ((unsigned) input, (unsigned) output);
        }

        break;
    }

    return DMixer::kStatusOk;
}

//======================================================================================================================
int CMxRoot::GetCueBusCount()
{
    constexpr int kNotChosen = -1;
    constexpr int kWithoutMixer = 2;

    auto& settings = *DMixer::GetGlobalSettings();
    if (const int chosen = settings.GetCueBusCount(); chosen != kNotChosen)
        return chosen;

    auto* master = MixerAt (0);
    if (master == nullptr || master->GetTopology() == nullptr)
        return kWithoutMixer;

    // A mixer that stands in for a unit goes when one comes, which then brings its own count.
    constexpr int kSoftwareId = 1;
    const int count = (int) master->GetTopology()->DefaultCueBusCount();
    if (DMixer::TypeOfDeviceHwID (master->GetInt64 (kPropDeviceHwID)) != kSoftwareId)
        settings.SetCueBusCount (count);
    return count;
}

int CMxRoot::GetActualCueBusCount (bool& settable)
{
    settable = true;
    const int requested = GetCueBusCount();

    auto* master = MixerAt (0);
    if (master == nullptr || master->GetTopology() == nullptr)
        return requested;

    const int maximum = (int) master->GetTopology()->MaxCueBusCountAsMaster();
    settable = master->GetTopology()->SupportsSettableCueBusCount();
    return settable ? (int) juce::jmin ((unsigned) requested, (unsigned) maximum) : maximum;
}

Status CMxRoot::SetCueBusCount (int count)
{
    bool settable = false;
    int actual = GetActualCueBusCount (settable);
    if (const int kept = settable ? count : actual; kept != GetCueBusCount())
        DMixer::GetGlobalSettings()->SetCueBusCount (kept);

    actual = GetActualCueBusCount (settable);
    const ChainWiring::StLater wireOnce;
    const MixOnItsWay::StTogether untilPluginsPlay;
    for (auto* mixer : MixersInStorageOrder())
    {
        mixer->PluginSuspendAll();
        mixer->SetInt (kPropCueBusCount, actual, DMixer::kSetUnchanged);
        mixer->_disableInactiveChannels (false);
        mixer->UpdateMaxSpans();
        mixer->PluginResumeAll();
        mixer->UpdateActiveStates();
    }

    routes->UpdateIORoutesActiveStates();
    return GetCueBusCount() == count ? DMixer::kStatusOk : DMixer::kStatusStoredDifferently;
}

//======================================================================================================================
void CMxRoot::SetTempo (float beatsPerMinute)
{
    tempo = beatsPerMinute;
    for (auto* mixer : MixersInStorageOrder())
        mixer->PluginSetTempoAll (tempo);
}

void CMxRoot::SoloClear()
{
    const StRecordUndo oneStep;
    const bool anySolo = GetSoloCount() != 0;
    for (auto* mixer : MixersInStorageOrder())
        mixer->SoloClear (anySolo);

    SetBool (kPropRemoteSolo, false);
}
