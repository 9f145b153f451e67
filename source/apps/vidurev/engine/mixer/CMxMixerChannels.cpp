// What a mixer does for all of its channels at once: DSP spans, disk channels, solo, alternate monitors,
// plug-ins, names.

#include "device-info/StSettingsTogether.h"
#include "engine/buses/CMxASIORoutes.h"
#include "engine/buses/CMxAuxBus.h"
#include "engine/buses/CMxIORoutes.h"
#include "engine/buses/CMxOutput.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/plugins/ChainWiring.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/IsolatedInputs.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
constexpr int kFirstVirtualChannel = 24;
constexpr int kSpansWithoutTopology = 4;
constexpr int kHighestRateWithDiskChannels = 100000;
constexpr int kFuncSwitchAltMon2 = 1;

// Requests to the plug-in that stands for the DSP layer.
constexpr int kConfigureSpans = 523;
constexpr int kGetActiveSpans = 525;

struct DSPSpans
{
    std::uint64_t deviceHwID;
    std::int32_t firstChannel;
    std::int32_t channels;
    std::int32_t latency;
    std::int32_t unused;
};

struct ActiveDSPSpans
{
    std::uint64_t deviceHwID;
    std::int32_t count;
};

void askDSPLayer (int request, void* record)
{
    if (auto* layer = GetDummyPlugin())
        layer->vendorSpecific (request, 0, record);
}
} // namespace

//======================================================================================================================
void CMxMixer::setMaxSpans (unsigned spans)
{
    const int available =
        m_topology != nullptr ? m_topology->ChannelCount (this, kInput, kIOVirtual) : kSpansWithoutTopology;
    const int even = static_cast<int> (std::min (spans, 1000u) + 1) & ~1;
    // High rates have no virtual channels: the number counts when they are back.
    const int before = std::exchange (m_maxSpans, available > 0 ? std::min (even, available) : even);
    if (before == m_maxSpans || NumChildrenOfType (kInput) == 0)
        return;

    const MixOnItsWay::StTogether untilPluginsPlay;
    PluginSuspendAll();
    CMxPluginHelper::SetIgnoreSuspendAndResume (true);
    UpdateMaxSpans();
    CMxPluginHelper::SetIgnoreSuspendAndResume (false);
    PluginResumeAll();
}

int CMxMixer::FirstSpannedChannel()
{
    const int virtuals = m_topology->ChannelCount (this, kInput, kIOVirtual);
    return kFirstVirtualChannel + virtuals - std::min (virtuals, m_maxSpans);
}

void CMxMixer::UpdateMaxSpans()
{
    if (m_topology == nullptr)
        return;
    const bool spans = m_topology->SupportsDSPSpanning() == 1;
    for (auto* input : TypedChildren<CMxInput> (*this, kInput))
        if (input->GetIOType() == kIOVirtual)
            input->SetEclipsedBySpan (spans && input->GetHardwareChannel() >= FirstSpannedChannel());
    ConfigureSpans();
}

void CMxMixer::ConfigureSpans()
{
    if (! IsOnline() || m_topology == nullptr)
        return;
    const int virtuals = m_topology->ChannelCount (this, kInput, kIOVirtual);
    DSPSpans record{ GetDeviceHwID(), FirstSpannedChannel(), std::min (virtuals, m_maxSpans),
                     m_topology->SpanLatency(), -1 };
    askDSPLayer (kConfigureSpans, &record);
}

int CMxMixer::activeDSPSpans()
{
    if (! IsOnline())
        return 0;
    ActiveDSPSpans record{ GetDeviceHwID(), 0 };
    askDSPLayer (kGetActiveSpans, &record);
    return record.count;
}

//======================================================================================================================
int CMxMixer::AllocateLLMDiskChannel (int* dspPort, juce::String* channelName)
{
    if (availableLLMDiskChannels() == 0)
        return -1;
    size_t channel = 0;
    while (m_diskChannels[channel])
        ++channel;
    m_diskChannels.set (channel);

    *dspPort = m_topology->GetDSPSportIOForLLMDiskChannelNumber (static_cast<unsigned> (channel));
    if (auto* root = GetRoot())
        for (auto* route : TypedChildren<CMxIORoutes> (*root, kOutputRoute))
            if (route->GetInt64 (kPropDeviceHwID) == m_deviceHwID && route->GetInt (kPropIOType) == kIODisk
                && route->GetInt (kPropDriverRouteChanIndex) == static_cast<int> (channel) + 1)
            {
                *channelName = route->GetString (kPropName);
                break;
            }
    DoPropertyChangeCallbacks (kPropAvailableLLMDiskChannels);
    return static_cast<int> (channel);
}

void CMxMixer::ReleaseLLMDiskChannel (int channel)
{
    if (! juce::isPositiveAndBelow (channel, static_cast<int> (m_diskChannels.size())))
        return;
    m_diskChannels.reset (static_cast<size_t> (channel));
    DoPropertyChangeCallbacks (kPropAvailableLLMDiskChannels);
}

int CMxMixer::availableLLMDiskChannels()
{
    if (m_topology == nullptr)
        return 0;
    int available = 0;
    for (int channel = 0; channel < m_topology->GetLLMDiskChannelCount(); ++channel)
        available += ! m_diskChannels[static_cast<size_t> (channel)];
    return available;
}

void CMxMixer::DisableLLMDiskChannels()
{
    if (m_topology == nullptr)
        return;
    const bool someInUse = m_diskChannels.any();
    for (auto* input : TypedChildren<CMxInput> (*this, kInput))
    {
        if (someInUse)
            input->SetBool (kPropLLMDiskEnabled, false);
        input->SetBool (kPropLLMDiskMix, false);
        input->Set (kPropLLMDiskTrimLevel, {}, kSetDefault);
    }
    for (auto* aux : TypedChildren<CMxAuxBus> (*this, kAuxBus))
    {
        if (someInUse)
            aux->SetBool (kPropLLMDiskEnabled, false);
        aux->Set (kPropLLMDiskTrimLevel, {}, kSetDefault);
    }
}

int CMxMixer::MaxNumLLMOutputs()
{
    int count = 0;
    for (auto* route : TypedChildren<CMxASIORoutes> (*this, kIORoutesOutputs))
        count += route->GetInt (kPropIOType) == kIODisk;
    return count;
}

unsigned CMxMixer::AllocateDirectOutputSignal()
{
    for (size_t signal = 0; signal < m_directOutputSignals.size(); ++signal)
        if (! m_directOutputSignals[signal])
        {
            m_directOutputSignals.set (signal);
            return static_cast<unsigned> (signal);
        }
    return noDirectOutputSignal;
}

void CMxMixer::FreeDirectOutputSignal (unsigned signal)
{
    if (signal < m_directOutputSignals.size())
        m_directOutputSignals.reset (signal);
}

//======================================================================================================================
void CMxMixer::UpdateSoloState (CMxBase* changedInput)
{
    auto* root = GetRoot();
    if (root == nullptr)
        return;

    // A solo that nobody hears silences nobody, nor does one that nobody sees, as with another kind of optical input.
    // Without any unit, all count: that is how one prepares a session.
    const auto mixers = root->MixersInStorageOrder();
    const bool isAnyOnline = root->OnlineMixerCount() > 0;
    int before = 0;
    int soloed = root->GetBool (kPropRemoteSolo) ? 1 : 0;
    int own = 0;
    for (auto* mixer : mixers)
    {
        const bool counts = mixer->IsOnline() || ! isAnyOnline;
        before += counts ? mixer->m_soloCount : 0;
        for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
            if (input->IsSoloed() && (input->GetBool (kPropActive) || ! mixer->IsOnline()))
            {
                soloed += counts;
                own += mixer == this;
            }
    }

    const bool firstOrLast = (before == 0) != (soloed == 0);
    if (changedInput != nullptr && ! firstOrLast)
        static_cast<CMxInput*> (changedInput)->SetGlobalSoloInProgress (soloed > 0);
    else
        for (auto* mixer : mixers)
            for (auto* input : TypedChildren<CMxInput> (*mixer, kInput, TypedChildren<CMxInput>::backwards))
                input->SetGlobalSoloInProgress (soloed > 0);

    m_soloCount = own;
    DoPropertyChangeCallbacks (kPropSoloCount);
}

void CMxMixer::SoloClear (bool clear)
{
    if (clear)
    {
        m_clearedSolos.clear();
        for (auto* input : TypedChildren<CMxInput> (*this, kInput, TypedChildren<CMxInput>::backwards))
            if (input->IsSoloed())
                m_clearedSolos.push_back (input->GetObjectID());
    }
    for (auto id : m_clearedSolos)
        if (auto* input = FindObject (id))
            input->SetBool (kPropSolo, ! clear);
}

//======================================================================================================================
void CMxMixer::getAltMonObjects (CMxOutput*& altMon1, CMxOutput*& altMon2)
{
    altMon1 = altMon2 = nullptr;
    for (auto* output : TypedChildren<CMxOutput> (*this, kOutput))
    {
        const int altMon = output->SupportsAltMon (true);
        if (altMon == 1 && altMon1 == nullptr)
            altMon1 = output;
        if (altMon == 2 && altMon2 == nullptr)
            altMon2 = output;
    }
}

void CMxMixer::DisableAltMons (int& count)
{
    count = 0;
    CMxOutput *altMon1, *altMon2;
    getAltMonObjects (altMon1, altMon2);
    for (auto* altMon : { altMon2, altMon1 })
        if (altMon != nullptr && altMon->GetBool (kPropAltMonEnabled))
        {
            altMon->SetBool (kPropAltMonEnabled, false);
            ++count;
        }
    if (GetGlobalSettings()->GetFuncSwitchMode() == kFuncSwitchAltMon2)
        SetInt (kPropFuncSwitchMode, 0);
}

void CMxMixer::RestoreDisabledAltMons (int& count)
{
    CMxOutput *altMon1, *altMon2;
    getAltMonObjects (altMon1, altMon2);
    for (auto* altMon : { altMon1, altMon2 })
        if (altMon != nullptr && count > 0)
        {
            altMon->SetBool (kPropAltMonEnabled, true);
            --count;
        }
    count = 0;
}

//======================================================================================================================
void CMxMixer::ForEachPluginRow (const std::function<void (CMxPluginHelper&)>& function)
{
    for (auto* input : TypedChildren<CMxInput> (*this, kInput, TypedChildren<CMxInput>::backwards))
        function (static_cast<CMxPluginHelper&> (*input));
    for (auto* aux : TypedChildren<CMxAuxBus> (*this, kAuxBus, TypedChildren<CMxAuxBus>::backwards))
        function (static_cast<CMxPluginHelper&> (*aux));
}

void CMxMixer::PluginSilenceAll()
{
    ForEachPluginRow ([] (CMxPluginHelper& row) { row.PluginSilence(); });
}

void CMxMixer::PluginSuspendAll()
{
    if (m_keepsPlugins)
        return;
    ForEachPluginRow ([] (CMxPluginHelper& row) { row.PluginSilenceMeanwhile(); });
    const StSettingsTogether together; // the places on the DSPs are given back in one piece
    ForEachPluginRow (
        [] (CMxPluginHelper& row)
        {
            row.PluginSuspendGraph();
            row.PluginEndGraph();
        });
}

void CMxMixer::PluginResumeAll()
{
    if (! IsOnline() || m_keepsPlugins)
        return;
    const ChainWiring::StLater later;
    WireAll (false);
    WhenWired (&CMxMixer::CheckHeaders);
}

void CMxMixer::PluginRetryAll()
{
    bool hasFailed = false;
    ForEachPluginRow (
        [&hasFailed] (CMxPluginHelper& row)
        {
            for (int slot = 0; slot < row.PluginSlotCount(); ++slot)
                hasFailed |= row.PluginIsErrorDisabled (slot);
        });
    if (! hasFailed)
        return;
    PluginSuspendAll();
    PluginResumeAll();
}

bool CMxMixer::PluginRetryFailed (const std::function<bool()>& mayGoOn)
{
    bool anyRuns = false, goesOn = true;
    ForEachPluginRow (
        [&] (CMxPluginHelper& row)
        {
            for (int slot = 0; goesOn && slot < row.PluginSlotCount(); ++slot)
            {
                if (! row.PluginLacksPlace (slot))
                    continue;
                anyRuns |= row.PluginRetry (slot);
                goesOn = mayGoOn();
            }
        });
    if (anyRuns)
        TellLatencies();
    return anyRuns;
}

void CMxMixer::WireAll (bool headerOnly)
{
    ForEachPluginRow (
        [headerOnly] (CMxPluginHelper& row)
        {
            row.PluginSetHeaderOnly (headerOnly);
            row.PluginResumeGraph();
        });
}

void CMxMixer::WhenWired (void (CMxMixer::*step)())
{
    if (std::exchange (m_nextWiringStep, step) == nullptr)
        ChainWiring::get().whenDone (
            [mixer = juce::WeakReference<CMxBase> (this)]
            {
                if (auto* self = static_cast<CMxMixer*> (mixer.get()))
                    (self->*std::exchange (self->m_nextWiringStep, nullptr))();
            });
}

/** The headers get their DSPs first, then the inserts take what is left. */
void CMxMixer::CheckHeaders()
{
    bool headerFailed = false;
    ForEachPluginRow ([&headerFailed] (CMxPluginHelper& row)
                      { headerFailed |= row.PluginIsErrorDisabled (0); });
    if (headerFailed && IsOnline())
    {
        const ChainWiring::StLater later;
        PluginSuspendAll();
        WireAll (true);
        return WhenWired (&CMxMixer::WireInserts);
    }
    TellLatencies();
}

void CMxMixer::WireInserts()
{
    const ChainWiring::StLater later;
    WireAll (false);
    WhenWired (&CMxMixer::TellLatencies);
}

void CMxMixer::TellLatencies()
{
    if (auto* root = GetRoot())
    {
        root->RequestDelayCompCheck();
        root->RequestLatencyUpdate();
    }
}

void CMxMixer::PluginDeallocateAll (bool includingHeader)
{
    const auto deallocate = [includingHeader] (auto& channel)
    {
        const CMxPluginHelper::StSuppressChainChanged quiet (channel);
        channel.DeallocateAllPlugins (includingHeader);
    };
    for (auto* input : TypedChildren<CMxInput> (*this, kInput, TypedChildren<CMxInput>::backwards))
        deallocate (*input);
    for (auto* aux : TypedChildren<CMxAuxBus> (*this, kAuxBus, TypedChildren<CMxAuxBus>::backwards))
        deallocate (*aux);
    ForEachPluginRow ([] (CMxPluginHelper& row) { row.PluginChainChanged(); });
}

void CMxMixer::PluginSetSampleRateAll (int rate)
{
    ForEachPluginRow ([rate] (CMxPluginHelper& row) { row.PluginSetSampleRate (rate); });
    if (rate > kHighestRateWithDiskChannels)
        for (auto type : { kInput, kAuxBus })
            for (auto* channel : TypedChildren<CMxBase> (*this, type))
                channel->SetBool (kPropLLMDiskEnabled, false);
    _disableInactiveChannels (false);
}

void CMxMixer::PluginSetTempoAll (float tempo)
{
    ForEachPluginRow ([tempo] (CMxPluginHelper& row) { row.PluginSetTempo (tempo); });
}

bool CMxMixer::PluginCheckForDelayCompOverload()
{
    for (auto* input : TypedChildren<CMxInput> (*this, kInput))
        if (input->CheckForDelayCompOverload())
            return true;
    return false;
}

//======================================================================================================================
void CMxMixer::MaxASIOChannelCount (unsigned* inputs, unsigned* outputs)
{
    if (m_topology != nullptr)
        m_topology->ASIOChannelCountMaster (inputs, outputs);
}

void CMxMixer::CurrentASIOChannelCount (unsigned* inputs, unsigned* outputs)
{
    *inputs = *outputs = 0;
    if (m_topology == nullptr)
        return;
    if (GetMultiUnitOrder() <= 0)
        m_topology->CurrentModeASIOChannelCountMaster (this, inputs, outputs);
    else
        m_topology->CurrentModeASIOChannelCountExpander (this, inputs, outputs);
}

void CMxMixer::ExpanderASIOChannelCount (unsigned* inputs, unsigned* outputs)
{
    *inputs = *outputs = 0;
    if (m_topology != nullptr)
        m_topology->ASIOChannelCountExpander (inputs, outputs);
}

//======================================================================================================================
void CMxMixer::DoMixerConversionUpdates (std::uint64_t oldId, std::uint64_t orphanId)
{
    RestoreIsolatedStateFromOrphanXML (orphanId, this);
    UpdateTalkbackEnabled();
    UpdateChannelNames (oldId);
}

void CMxMixer::UpdateChannelNames (std::uint64_t oldId)
{
    auto* settings = GetGlobalSettings();
    for (auto* input : TypedChildren<CMxInput> (*this, kInput))
        for (bool stereo : { false, true })
        {
            const auto users = settings->GetChannelNameForDevice (HardwareIds::withoutOfflineBit (oldId),
                                                                  input->GetRelativeIndex(), stereo);
            const auto own = settings->GetChannelNameForDevice (HardwareIds::withoutOfflineBit (m_deviceHwID),
                                                                input->GetRelativeIndex(), stereo);
            if (users.isNotEmpty() && own.isEmpty() && ! input->GetBool (kPropIsolate))
                input->SetString (stereo ? kPropStereoName : kPropName, users);
        }
}

void CMxMixer::ResetToDefaultPostFaderState()
{
    for (auto property :
         { kPropHP1SendPostFader, kPropHP2SendPostFader, kPropHP3SendPostFader, kPropHP4SendPostFader })
        SetBool (property, false);
    for (auto type : { kInput, kAuxBus })
        for (auto* channel : TypedChildren<CMxBase> (*this, type))
            for (auto* send : TypedChildren<CMxBase> (*channel, kSend))
                send->SetInt (kPropPostFaderOverride, -1);
}
