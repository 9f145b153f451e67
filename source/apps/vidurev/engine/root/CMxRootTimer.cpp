// The root's periodic work.

#include "engine/root/CMxRoot.h"

#include "device-info/CZTK2Info.h"
#include "engine/buses/CMxAuxBus.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/StMixerState.h"
#include "engine/plugins/CMxEffect.h"
#include "engine/plugins/CMxPluginHelper.h"
#include "engine/plugins/KeptPlaces.h"
#include "engine/root/DMixer.h"
#include "engine/services/DeviceList.h"
#include "engine/services/IdentifyDevice.h"
#include "platform/app/ZTBackground.h"
#include "shared/EditMode.h"

using DMixer::PropValue;

namespace
{
/** What other programs change in the home folder. */
struct OthersChanges
{
    static OthersChanges look (const juce::File& clipboard)
    {
        return { EditMode::GetKnobMode(), SetToDefaultUsesOptionKey(), clipboard.getLastModificationTime() };
    }

    int knobMode = -1, usesOptionKey = -1;
    juce::Time clipboard;
};
OthersChanges lastSeen;
const CMxRoot* seenBy = nullptr;

/** Those that their user has switched off for them. */
int countUnitsWithoutPlugins()
{
    int count = 0;
    auto* info = CZTK2Info::GetInstance (true);
    for (int unit = 0, n = info->NumUnits(); unit < n; ++unit)
        count += info->Enabled (unit) ? 0 : 1;
    info->Release();
    return count;
}

/** Calls function (CMxEffect&) for the inserts of a channel, the one at its preamp first. */
template <typename Function>
void forEachInsert (CMxBase& channel, Function&& function)
{
    if (auto* preamp = channel.FindChild (kPreamp, 0))
        if (auto* insert = static_cast<CMxEffect*> (preamp->FindChild (kEffect, 0)))
            function (*insert);
    for (auto* insert : TypedChildren<CMxEffect> (channel, kEffect))
        function (*insert);
}
} // namespace

void CMxRoot::TimerCallback (MixerTimerPriority priority)
{
    if (priority == MixerTimerPriority::low)
        return SlowTick();

    if (DMixer::GetDeviceList()->SeekDriver())
        TriggerCheckForDeviceListChange();
    if (midiInputDevice.isNotEmpty())
        TakeMidiBlock();
    DMixer::GetDeviceIdentifier()->Do();
}

void CMxRoot::SlowTick()
{
    // A driver that was away is only found again by whoever opens it.
    if (auto* info = DMixer::GetZTK2Info(); info != nullptr && ! info->CanCommunicateWithDevice (true))
        info->OpenDevice();

    TriggerCheckForDeviceListChange();
    CheckMuteUntilSettleDown();
    UpdateFromSharedSettings();

    if (mixerState == kMixerStateReady)
    {
        if (std::exchange (delayCompCheckPending, false))
            for (auto* mixer : MixersInStorageOrder())
                mixer->PluginCheckForDelayCompOverload();

        UpdatePluginClipboard();
        RetryPlugins();
    }

    if (GetInt (kPropTCATErrorBusErrorMissedCallback) != 0)
        SetBool (kPropClearTCATErrors, true);

    if (mixerState == kMixerStateReady && std::exchange (dirtyChanged, false))
        CallPropertyChangeCallbacks (kPropDirty, PropValue::FromInt (dirty));

    UpdateTotalLoads();
    if (mixerState == kMixerStateReady)
        UpdateEffectStatus();

    if (std::exchange (latencyUpdatePending, false))
        UpdateLatencyInfo();
}

/** The server with the home folder may give no answer for long, so somebody else looks there, one at a time. */
void CMxRoot::UpdateFromSharedSettings()
{
    static bool isLooking = false;
    if (std::exchange (isLooking, true))
        return;
    const auto seen = std::make_shared<OthersChanges>();
    ZTBackground::wait (
        [seen, clipboard = pluginClipboardFile] { *seen = OthersChanges::look (clipboard); },
        [this, seen]
        {
            isLooking = false;
            if (DMixer::GetRoot() != this)
                return;
            // What has been set here meanwhile is newer than what was seen.
            const auto before = std::exchange (seenBy, this) == this ? lastSeen : OthersChanges();
            lastSeen = *seen;
            const auto follow = [this] (DMixer::Property property, int& value, int was, int is)
            {
                if (was != is && std::exchange (value, is) != is)
                    CallPropertyChangeCallbacks (property, PropValue::FromInt (is));
            };
            follow (kPropControlsMode, controlsMode, before.knobMode, seen->knobMode);
            follow (kPropUseAlternateResetKey, useAlternateResetKey, before.usesOptionKey,
                    seen->usesOptionKey);
        });
}

template <typename Function>
void CMxRoot::ForEachChannelWithInserts (Function&& function)
{
    for (auto* mixer : MixersInStorageOrder())
        for (const auto type : { kInput, kAuxBus })
            for (auto* channel : TypedChildren<CMxBase> (*mixer, type))
                function (*channel);
}

/** A new file in the clipboard that all plug-ins share changes what the inserts can paste. */
void CMxRoot::UpdatePluginClipboard()
{
    if (std::exchange (pluginClipboardTime, lastSeen.clipboard) == lastSeen.clipboard)
        return;
    ForEachChannelWithInserts ([this] (CMxBase& channel) { UpdateEffectStatusForChannel (channel, true); });
}

void CMxRoot::UpdateEffectStatusForChannel (CMxBase& channel, bool updatePaste)
{
    auto& row = dynamic_cast<CMxPluginHelper&> (channel);
    forEachInsert (channel,
                   [&row, updatePaste] (CMxEffect& insert)
                   {
                       insert.updateStatus (row);
                       if (updatePaste)
                           insert.updatePluginBarCanPasteSettings();
                   });
}

void CMxRoot::UpdateEffectStatus()
{
    const CZTK2Info::StReadOnce together;
    for (auto* mixer : MixersInStorageOrder())
    {
        for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
            input->CheckPluginStatus();
        for (auto* aux : TypedChildren<CMxAuxBus> (*mixer, kAuxBus))
            aux->CheckPluginStatus();
    }
}

//======================================================================================================================
void CMxRoot::UpdateTotalLoads()
{
    auto* info = CZTK2Info::GetInstance (true);
    const auto [loads, numCrashed] = [info]
    {
        const CZTK2Info::StReadOnce together; // no longer: whoever gets room reads what is left
        return std::pair (info->GetTotalLoads(), info->NumCrashedDSPs());
    }();
    info->Release();

    SetFloat (kPropTotalDSPLoad, loads.dsp);
    SetFloat (kPropTotalPGMLoad, loads.program);
    SetFloat (kPropTotalMEMLoad, loads.memory);
    if (mixerState == kMixerStateReady)
        RetryPluginsWithRoom (loads.getSum(), numCrashed);
}

/** Whoever else had the DSPs may have made room for inserts that found none, or a DSP that had crashed goes on. They don't
    try without a reason: that takes the others of their chain down for a moment, which is heard. */
void CMxRoot::RetryPluginsWithRoom (float loads, int numCrashed)
{
    constexpr float smallestPlugin = 0.1f;
    auto& places = KeptPlaces::get();
    const float kept = places.getLoads();
    const float claimedBefore = std::exchange (claimedLoads, loads + kept);
    const auto isRoomIn = [=] (float claimed) { return claimedBefore - claimed >= smallestPlugin; };

    // Where somebody compares, it waits for that, too.
    crashedDSPs = std::max (crashedDSPs, numCrashed);
    const bool isDSPBack = kept == 0 && crashedDSPs > numCrashed;
    if (! isDSPBack && ! isRoomIn (loads + kept))
        return;
    if (isDSPBack)
        crashedDSPs = numCrashed;
    const auto mayGoOn = [&] { return kept == 0 || isRoomIn (places.readAllocated() + kept); };
    for (auto* mixer : MixersInStorageOrder())
        mixer->PluginRetryFailed (mayGoOn);
}

/** A unit that is off for plug-ins may be on again before anybody looks. */
void CMxRoot::PluginLacksRoom()
{
    unitsWithoutPlugins = std::max (unitsWithoutPlugins, countUnitsWithoutPlugins());
    auto& places = KeptPlaces::get();
    claimedLoads = std::max (claimedLoads, places.readAllocated() + places.getLoads());
}

/** Those that found no place while a unit was switched off for plug-ins find one as soon as it is on. */
void CMxRoot::RetryPlugins()
{
    const int count = countUnitsWithoutPlugins();
    if (std::exchange (unitsWithoutPlugins, count) > count)
        for (auto* mixer : MixersInStorageOrder())
            mixer->PluginRetryAll();
}

//======================================================================================================================
/** With delay compensation every input of a group is as late as the latest one; group 0 also is the root's
    latency. */
void CMxRoot::UpdateLatencyInfo()
{
    struct Group
    {
        int latency = 0;
        std::vector<CMxInput*> inputs;
    };
    std::map<int, Group> groups;
    bool anyOnline = false;
    ForEachChannelWithInserts (
        [] (CMxBase& channel)
        { forEachInsert (channel, [] (CMxEffect& insert) { insert.updateLatency(); }); });

    for (auto* mixer : MixersInStorageOrder())
    {
        if (! mixer->IsOnline())
            continue;

        anyOnline = true;
        for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
        {
            const int own = input->GetLocalLatency();
            const int group = input->GetInt (kPropDelayCompGroup);
            if (maximumDelayComp == 0 || group < 0)
            {
                input->SetInt (kPropLatency, own);
                continue;
            }

            groups[group].latency = juce::jmax (groups[group].latency, own);
            groups[group].inputs.push_back (input);
        }
    }

    if (! anyOnline || maximumDelayComp == 0)
        SetInt (kPropLatency, 0);

    for (const auto& [number, group] : groups)
    {
        if (number == 0)
            SetInt (kPropLatency, group.latency);
        for (auto* input : group.inputs)
            input->SetInt (kPropLatency, group.latency);
    }
}
