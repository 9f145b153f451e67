// The root's periodic work.

#include "engine/root/CMxRoot.h"

#include "device-info/CZTK2Info.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/StMixerState.h"
#include "engine/plugins/CMxEffect.h"
#include "engine/root/DMixer.h"
#include "engine/services/DeviceList.h"
#include "engine/services/IdentifyDevice.h"
#include "shared/EditMode.h"

using DMixer::PropValue;

void CMxRoot::TimerCallback (MixerTimerPriority priority)
{
    if (priority == MixerTimerPriority::low)
        return SlowTick();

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

    if (std::exchange (latencyUpdatePending, false))
        UpdateLatencyInfo();
}

/** Other programs change these settings too. */
void CMxRoot::UpdateFromSharedSettings()
{
    if (const int mode = EditMode::GetKnobMode(); mode != controlsMode)
    {
        controlsMode = mode;
        CallPropertyChangeCallbacks (kPropControlsMode, PropValue::FromInt (mode));
    }

    if (const int alternate = SetToDefaultUsesOptionKey(); alternate != useAlternateResetKey)
    {
        useAlternateResetKey = alternate;
        CallPropertyChangeCallbacks (kPropUseAlternateResetKey, PropValue::FromInt (alternate));
    }
}

/** A new file in the clipboard that all plug-ins share changes what the inserts can paste. */
void CMxRoot::UpdatePluginClipboard()
{
    const auto time = pluginClipboardFile.getLastModificationTime();
    if (time <= pluginClipboardTime)
        return;

    pluginClipboardTime = time;
    for (auto* mixer : MixersInStorageOrder())
        for (const auto type : { kInput, kAuxBus })
            for (auto* channel : TypedChildren<CMxBase> (*mixer, type))
                UpdateEffectStatusForChannel (*channel, true);
}

void CMxRoot::UpdateEffectStatusForChannel (CMxBase& channel, bool updatePaste)
{
    if (! updatePaste)
        return;

    if (auto* preamp = channel.FindChild (kPreamp, 0))
        if (auto* effect = static_cast<CMxEffect*> (preamp->FindChild (kEffect, 0)))
            effect->updatePluginBarCanPasteSettings();

    for (auto* effect : TypedChildren<CMxEffect> (channel, kEffect))
        effect->updatePluginBarCanPasteSettings();
}

//======================================================================================================================
void CMxRoot::UpdateTotalLoads()
{
    float dsp = 0.0f, program = 0.0f, memory = 0.0f;
    unsigned dspCount = 0;

    auto* info = CZTK2Info::GetInstance (true);
    for (int unit = 0, n = info->NumUnits(); unit < n; ++unit)
    {
        float unitDSP = 0.0f, unitProgram = 0.0f, unitMemory = 0.0f;
        unsigned unitDSPCount = 0;
        info->GetAllocatedLoads (unit, &unitDSP, &unitProgram, &unitMemory, &unitDSPCount);
        if (unitDSPCount == 0)
            continue; // its averages are no numbers

        dsp += unitDSP * (float) unitDSPCount;
        program += unitProgram * (float) unitDSPCount;
        memory += unitMemory * (float) unitDSPCount;
        dspCount += unitDSPCount;
    }
    info->Release();

    const auto average = [dspCount] (float sum) { return dspCount != 0 ? sum / (float) dspCount : 0.0f; };
    SetFloat (kPropTotalDSPLoad, average (dsp));
    SetFloat (kPropTotalPGMLoad, average (program));
    SetFloat (kPropTotalMEMLoad, average (memory));
    RetryPluginsWithRoom (average (dsp + program + memory));
}

/** Whoever else had the DSPs may have made room for inserts that found none. A DSP that hung says nothing when it
    goes on: now and then one insert tries. */
void CMxRoot::RetryPluginsWithRoom (float loads)
{
    constexpr float smallestPlugin = 0.1f;
    constexpr int ticksBetweenProbes = 5;
    const bool hasRoom = std::exchange (allocatedLoads, loads) - loads >= smallestPlugin;
    if (mixerState != kMixerStateReady || (! hasRoom && ++ticksSinceRetry < ticksBetweenProbes))
        return;
    ticksSinceRetry = 0;
    for (auto* mixer : MixersInStorageOrder())
        mixer->PluginRetryFailed (! hasRoom);
}

/** Those that found no place while a unit was switched off for plug-ins find one as soon as it is on. */
void CMxRoot::RetryPlugins()
{
    int count = 0;
    auto* info = CZTK2Info::GetInstance (true);
    for (int unit = 0, n = info->NumUnits(); unit < n; ++unit)
        count += info->Enabled (unit) ? 0 : 1;
    info->Release();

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
