#include "client/MxClnt_DataPaths.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Paths.h"
#include "client/MxClnt_PropertyName.h"

using namespace DMixer;

MxClnt_DataPaths::MxClnt_DataPaths (ZTClnt_Application& app, MxClnt_Application& mixerApp)
    : MxClnt_Data (app, mixerApp), MxClnt_Listener (mixerApp), MxClnt_ApplicationRef (mixerApp)
{
}

//======================================================================================================================

void MxClnt_DataPaths::AddInputPaths (int input)
{
    auto& paths = *GetMixerPaths();
    const Channel key{ kAreaInput, input }, gainKey{ kAreaInputGain, input };

    const auto bind = [&] (auto& family, const auto& k, Property property)
    { family.SetPath (k, paths.GetInputPropertyValuePath (input, MxClnt_PropertyName (property))); };

    // what can't change while the input is what it is
    const auto readOnce = [&] (auto& family, Property property, const char* attribute)
    {
        family.SetPath (
            key, paths.GetInputPropertyAttributePath (input, MxClnt_PropertyName (property), attribute),
            kDontSubscribe);
    };

    bind (stereo, key, kPropStereo);
    readOnce (stereoEnabled, kPropStereo, "enabled");
    bind (active, key, kPropActive);
    bind (ioType, key, kPropIOType);
    readOnce (ioTypeEnabled, kPropIOType, "enabled");
    bind (isolation, input, kPropIsolate);
    bind (solo, input, kPropSolo);
    bind (mute, key, kPropMute);
    bind (recordPreEffects, key, kPropASIOSendPreInsert);

    if (SupportsPad (kAreaInput, input))
        bind (pad, key, kPropPad);

    if (SupportsSelectedOnFront (kAreaInput, input))
        bind (selectedOnFront, key, kPropSelectedOnFrontPanel);

    bind (srConvert, input, kPropSRCActive);

    if (SupportsFlexRouting (kAreaInput, input))
    {
        bind (flexRoute, key, kPropOutputDestination);
        readOnce (flexRouteEnabled, kPropOutputDestination, "enabled");
        bind (mirrorMonitor, input, kPropDirectOutputMonitorMixEnable);
    }

    bind (channelName, key, kPropName);
    bind (stereoName, key, kPropStereoName);
    readOnce (defaultName, kPropName, "default");
    bind (delayCompGroup, input, kPropDelayCompGroup);
    bind (channelOverridingApp, input, kPropOverridingApp);
    bind (latency, input, kPropLatency);
    bind (gain, gainKey, kPropGainTapered);
    bind (gainDB, gainKey, kPropGain);
    bind (gain, key, kPropFaderLevelTapered);
    bind (gainDB, key, kPropFaderLevel);
    bind (channelPreset, key, kPropPreset);
    AddPanPaths (input);

    if (SupportsPGADisabledInLineMode (input))
        bind (pgaDisabledInLineMode, input, kPropPGADisabledInLineMode);

    bind (talkbackEnabled, input, kPropTalkbackEnabled);
    bind (channelHidden, key, kPropChannelHidden);
}

void MxClnt_DataPaths::AddPanPaths (int input)
{
    if (! IsConnected() || IsRightChannel (kAreaInput, input))
        return;

    const auto bind = [&] (int side, Property property)
    {
        pan.SetPath ({ { kAreaInput, input }, side },
                     GetMixerPaths()->GetInputPropertyValuePath (input, MxClnt_PropertyName (property)));
    };

    bind (0, kPropPan);

    if (IsStereo (kAreaInput, input))
        bind (1, kPropPan2);
}

void MxClnt_DataPaths::AddPreampPaths (int input)
{
    if (! InputHasPreamp (input))
        return;

    auto& paths = *GetMixerPaths();
    const Channel key{ kAreaPreamp, input };

    const auto bind = [&] (auto& family, const auto& k, Property property)
    { family.SetPath (k, paths.GetPreampPropertyValuePath (input, MxClnt_PropertyName (property))); };
    const auto readEnabled = [&] (auto& family, const auto& k, Property property)
    {
        family.SetPath (k, paths.GetPreampPropertyEnabledPath (input, MxClnt_PropertyName (property)),
                        kDontSubscribe);
    };

    bind (preampGain, input, kPropGainTapered);
    bind (preampGainInDb, input, kPropGain);
    bind (preampGainCustomText, input, kPropPreampGainCustomDisplayText);
    bind (preampHiZ, input, kPropHiZ);
    bind (preamp48V, input, kProp48VEnable);
    readEnabled (preamp48VEnabled, input, kProp48VEnable);
    bind (pad, key, kPropPad);
    readEnabled (padEnabled, key, kPropPad);
    bind (preampLowCut, input, kPropLowCut);
    bind (preampPhase, input, kPropPhaseInvert);
    bind (preampInputKnobSteps, input, kPropPreampInputKnobSteps);
}

//======================================================================================================================

void MxClnt_DataPaths::AddOutputPaths (int output)
{
    const Channel key{ kAreaOutput, output };

    const auto bind = [&] (auto& family, const auto& k, Property property) {
        family.SetPath (k,
                        GetMixerPaths()->GetOutputPropertyValuePath (output, MxClnt_PropertyName (property)));
    };

    bind (channelName, key, kPropName);
    bind (stereo, key, kPropStereo);
    bind (active, key, kPropActive);
    bind (ioType, key, kPropIOType);

    if (SupportsPad (kAreaOutput, output))
        bind (pad, key, kPropPad);

    if (SupportsSelectedOnFront (kAreaOutput, output))
        bind (selectedOnFront, key, kPropSelectedOnFrontPanel);

    if (SupportsMixInSource (output))
        bind (mixInSource, output, kPropMixInSource);

    if (SupportsAltMon (output))
    {
        bind (altMonTrim, output, kPropAltMonTrim);
        bind (altMonEnabled, output, kPropAltMonEnabled);
    }

    if (SupportsMixToMono (kAreaOutput, output))
        bind (mixToMono, key, kPropMixToMono);

    if (SupportsFlexRouting (kAreaOutput, output))
        bind (flexRoute, key, kPropOutputDestination);

    if (SupportsControlRoomPGABypass (output))
        bind (controlRoomPGABypass, output, kPropCRPGABypass);

    if (SupportsSurroundOutput (output))
    {
        bind (surroundTrimLevel, key, kPropSurroundTrimLevel);
        bind (surroundSolo, key, kPropSurroundSolo);
        bind (surroundMute, key, kPropSurroundMute);
        bind (surroundOutputEnabled, key, kPropSurroundOutputEnabled);
        bind (surroundStereoFoldDown, key, kPropSurroundStereoFoldDown);
    }
}

void MxClnt_DataPaths::AddAuxPaths (int aux)
{
    const Channel key{ kAreaAux, aux };

    const auto bind = [&] (auto& family, Property property)
    { family.SetPath (key, GetMixerPaths()->GetAuxPropertyValuePath (aux, MxClnt_PropertyName (property))); };

    bind (channelName, kPropName);
    bind (active, kPropActive);
    bind (gain, kPropFaderLevelTapered);
    bind (gainDB, kPropFaderLevel);
    bind (mute, kPropMute);
    bind (channelPreset, kPropPreset);
    bind (mixToMono, kPropMixToMono);
    bind (postFader, kPropSendPostFader);

    if (SupportsFlexRouting (kAreaAux, aux))
        bind (flexRoute, kPropOutputDestination);

    for (int meter = 0; meter < 2; ++meter)
        bindMeter ({ key, meter }, [&] (const String& property)
                   { return GetMixerPaths()->GetAuxMeterPropertyValuePath (aux, meter, property); });
}

void MxClnt_DataPaths::AddSendPaths (EChannelArea area, int channel, int send)
{
    const Channel key{ area == kAreaAux ? GetAuxSendArea (send) : GetInputSendArea (send), channel };

    const auto bind = [&] (auto& family, const auto& k, Property property)
    {
        family.SetPath (k, GetMixerPaths()->GetSendPropertyValuePath (area, channel, send,
                                                                      MxClnt_PropertyName (property)));
    };

    bind (sendBypass, key, kPropBypass);

    // the bus is the same for all channels
    if (channel == 0)
    {
        bind (channelName, key, kPropName);
        bind (channelID, key, kPropID);
    }

    bind (gain, key, kPropGainTapered);
    bind (gainDB, key, kPropGain);
    bind (pan, Side{ key, 0 }, kPropPan);
}

void MxClnt_DataPaths::AddInsertPaths (EChannelArea area, int channel, int insert)
{
    const MxClnt_EffectData::Insert key{ { area, channel }, insert };

    const auto bind = [&] (auto& family, Property property)
    {
        family.SetPath (key, GetMixerPaths()->GetInsertPropertyValuePath (area, channel, insert,
                                                                          MxClnt_PropertyName (property)));
    };

    bind (effectName, kPropEffectName);
    bind (effectPower, kPropPower);
    bind (effectInstance, kPropEffectInstance);
    bind (canPastePluginBarSettings, kPropEffectCanPastePluginBarSettings);
    bind (effectPreset, kPropPreset);
    bind (effectStatus, kPropEffectStatus);
}

//======================================================================================================================

template <typename GetPath>
void MxClnt_DataPaths::bindMeter (const Side& key, GetPath&& getPath)
{
    meterLevel.SetPath (key, getPath (MxClnt_PropertyName (kPropMeterLevel)));
    meterPeakLevel.SetPath (key, getPath (MxClnt_PropertyName (kPropMeterPeakLevel)));
    clip.SetPath (key, getPath (MxClnt_PropertyName (kPropMeterClip)));
}

bool MxClnt_DataPaths::AddMeterPaths (int input)
{
    if (! IsConnected())
        return false;

    AddSendMeterPaths (input);

    const auto bind = [&] (EChannelArea area, int side, int meter)
    {
        bindMeter ({ { area, input }, side }, [&] (const String& property)
                   { return GetMixerPaths()->GetInputMeterPropertyValuePath (input, meter, property); });
    };

    bind (kAreaInputGain, 0, 2);
    bind (kAreaInput, 0, 0);

    if (! IsStereo (kAreaInput, input))
        return false;

    bind (kAreaInputGain, 1, 3);
    bind (kAreaInput, 1, 1);
    return true;
}

void MxClnt_DataPaths::AddSendMeterPaths (int input)
{
    if (! IsConnected())
        return;

    const auto sides = IsStereo (kAreaInput, input) ? 2 : 1;

    for (int send = 0; send < GetNumSends (kAreaInput, input); ++send)
        for (int side = 0; side < sides; ++side)
            bindMeter (
                { { GetInputSendArea (send), input }, side }, [&] (const String& property)
                { return GetMixerPaths()->GetSendMeterPropertyValuePath (input, send, side, property); });
}

void MxClnt_DataPaths::AddMonitorPaths()
{
    const auto output = monitorOutputChannel.Get();

    if (! hasMonitorSection.Get() || output < 0)
        return;

    auto& paths = *GetMixerPaths();
    const Channel key{ kAreaOutput, output };

    const auto bindMeterAt = [&] (int meter)
    {
        bindMeter ({ key, meter }, [&] (const String& property)
                   { return paths.GetOutputMeterPropertyValuePath (output, meter, property); });
    };
    const auto getPath = [&] (Property property)
    { return paths.GetOutputPropertyValuePath (output, MxClnt_PropertyName (property)); };

    bindMeterAt (0);
    bindMeterAt (1);
    gainDB.SetPath (key, getPath (kPropCRMonitorLevel));
    gain.SetPath (key, getPath (kPropCRMonitorLevelTapered));
    monitorMute.SetPath (getPath (kPropMute));
    monitorMirrorsToDigital.SetPath (getPath (kPropCRToSPDIF));
    digitalMirrorAvailable.SetPath (getPath (kPropDigitalMirrorAvailable));
    dim.SetPath (output, getPath (kPropDimOn));

    if (paths.GetOutputMeterPath (output, 2).isNotEmpty())
        for (int meter = 2; meter < 8; ++meter)
            bindMeterAt (meter);
}

//======================================================================================================================

void MxClnt_DataPaths::ClearPaths (bool inputsToo)
{
    plugInNameIndex.clear(); // a number may be another plug-in's now

    if (inputsToo)
    {
        values.ClearPaths();
        inputConfiguration.ClearValues();
        configurationPresent.ClearValues();
        channelPreset.ClearValues();
        effectPreset.ClearValues();
        preampHiZ.ClearValues();
    }
    else
        values.ClearPathsIf ([] (const String& path) { return ! MxClnt_Places::isInput (path); });

    // the name that comes next has to be a change, or nothing would be bound to it
    plugInName.SetAllToDefault (false);
}

void MxClnt_DataPaths::ClearMeters()
{
    meterLevel.SetAllToDefault (false);
    meterPeakLevel.SetAllToDefault (false);
    clip.SetAllToDefault (false);
}

void MxClnt_DataPaths::RemoveMeterPaths (int input, int side)
{
    const auto remove = [&] (EChannelArea area)
    {
        // What isn't bound any more never changes again, so it goes out first, for everybody who shows it.
        const Side key{ { area, input }, side };
        clip.Set (key, false, false);
        meterLevel.RemoveKey (key);
        meterPeakLevel.RemoveKey (key);
        clip.RemoveKey (key);
    };

    remove (kAreaInputGain);
    remove (kAreaInput);

    for (int send = 0; send < GetNumSends (kAreaInput, input); ++send)
        remove (GetInputSendArea (send));
}

void MxClnt_DataPaths::RemovePanPaths (int input)
{
    pan.RemoveKey ({ { kAreaInput, input }, 0 });
    pan.RemoveKey ({ { kAreaInput, input }, 1 });
}

void MxClnt_DataPaths::ResetMeterPaths (int input)
{
    RemoveMeterPaths (input, 0);
    RemoveMeterPaths (input, 1);
    if (! IsRightChannel (kAreaInput, input)) // whose levels are those of the pair
        AddMeterPaths (input);
}

void MxClnt_DataPaths::ResetPanPaths (int input)
{
    if (IsRightChannel (kAreaInput, input))
        return;

    RemovePanPaths (input);
    AddPanPaths (input);
}

void MxClnt_DataPaths::FollowMovedLinks()
{
    for (int input = 0; input < GetNumInputs(); ++input)
    {
        const auto isBound = [&] (int side) {
            return pan.getPath ({ { kAreaInput, input }, side }).isNotEmpty();
        };
        const auto isPair = IsStereo (kAreaInput, input);

        if (IsRightChannel (kAreaInput, input))
            RemovePanPaths (input);
        else if (! isBound (0) || isBound (1) != isPair)
        {
            ResetPanPaths (input);
            ResetMeterPaths (input);

            if (isPair)
                ResetMeterPaths (input + 1);

            GetMixerClient()->awaitInputs();
        }
    }
}
