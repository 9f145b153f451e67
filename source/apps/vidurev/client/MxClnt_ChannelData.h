#pragma once

#include "client/MxClnt_Application.h"
#include "client/MxClnt_Types.h"
#include "client/MxClnt_ValueTable.h"
#include "client/ZTClnt_Value.h"
#include "client/ZTClnt_Values.h"

/** The copy of all that belongs to single channels: names, levels, meters, sends, routing, monitor switches.

    Getters read the copy; who asks for a channel that isn't there gets the default. Setters change the copy, tell
    the listeners, send the value to the mixer, and return whether it was a change.
*/
class MxClnt_ChannelData
{
public:
    using Channel = ZTClnt_Channel;
    using Side = ZTClnt_Place;
    using String = juce::String;

    MxClnt_ChannelData (ZTClnt_ValueOwner&, MxClnt_Application&);
    virtual ~MxClnt_ChannelData();

    virtual bool IsConnected() = 0;
    virtual int GetNumPlugIns() = 0;
    virtual int GetNumInputs() = 0;
    virtual int GetNumOutputs() = 0;
    virtual int GetNumAuxes() = 0;
    virtual int GetNumChannels (EChannelArea area);
    virtual void SetAllRecordPreEffects (EChannelArea area, bool on);

    int GetNumSends (EChannelArea area, int channel);
    int GetNumActiveChannels (EChannelArea area);
    int GetNumRecordPreEffects (EChannelArea area);
    int GetNumCuesWithMixInSource();

    //==================================================================================================================
    /** The name to show: a pair has one of its own, a send that of its bus. Without a name it is the number. */
    String GetChannelName (EChannelArea area, int channel);
    bool SetChannelName (EChannelArea area, int channel, const String& name, bool send);
    String GetDefaultChannelName (EChannelArea area, int channel);
    /** What the channel is, such as "aux1" or "cue2"; for sends that of the bus. */
    String GetChannelID (EChannelArea area, int channel);

    bool IsStereo (EChannelArea area, int channel);
    bool IsStereoEnabled (EChannelArea area, int channel);
    bool IsRightChannel (EChannelArea area, int channel);
    bool SetStereo (EChannelArea area, int channel, bool on, bool send);
    bool IsActive (EChannelArea area, int channel);
    /** Only in the copy. */
    bool SetActive (EChannelArea area, int channel, bool on);

    //==================================================================================================================
    /** The position on the channel's taper, 0 to 1. */
    float GetGain (EChannelArea area, int channel) { return gain.Get ({ area, channel }); }
    bool SetGain (EChannelArea area, int channel, float position)
    {
        return gain.Set ({ area, channel }, position, true);
    }
    void SetDefaultGain (EChannelArea area, int channel) { gain.SetToRemoteDefault ({ area, channel }); }
    float GetGainDB (EChannelArea area, int channel) { return gainDB.Get ({ area, channel }); }
    bool SetGainDB (EChannelArea area, int channel, float dB)
    {
        return gainDB.Set ({ area, channel }, dB, true);
    }

    /** -1 to 1. The right half of a pair is side 1. */
    float GetPan (EChannelArea area, int channel, int side) { return pan.Get ({ { area, channel }, side }); }
    bool SetPan (EChannelArea area, int channel, int side, float position)
    {
        return pan.Set ({ { area, channel }, side }, position, true);
    }
    void SetDefaultPan (EChannelArea area, int channel, int side)
    {
        pan.SetToRemoteDefault ({ { area, channel }, side });
    }
    bool SupportsPan (EChannelArea area, int channel) { return supportsPan.Get ({ area, channel }); }
    bool SetSupportsPan (EChannelArea area, int channel, bool on)
    {
        return supportsPan.Set ({ area, channel }, on, true);
    }

    void GetMeterInfo (EChannelArea area, int channel, int side, float& level, float& peak, bool& clipped);
    bool IsAMeterCliped() { return clip.AnySetTo (true); }

    //==================================================================================================================
    bool GetSolo (int input) { return solo.Get (input); }
    bool SetSolo (int input, bool on) { return solo.Set (input, on, true); }
    bool GetMute (EChannelArea area, int channel) { return mute.Get ({ area, channel }); }
    bool SetMute (EChannelArea area, int channel, bool on) { return mute.Set ({ area, channel }, on, true); }
    bool GetIsolation (int input) { return isolation.Get (input); }
    bool SetIsolation (int input, bool on) { return isolation.Set (input, on, true); }
    bool GetSendBypass (EChannelArea area, int channel, int send);
    bool SetSendBypass (EChannelArea area, int channel, int send, bool on);
    bool GetPostFader (EChannelArea area, int channel) { return postFader.Get ({ area, channel }); }
    bool SetPostFader (EChannelArea area, int channel, bool on)
    {
        return postFader.Set ({ area, channel }, on, true);
    }
    bool GetMixToMono (EChannelArea area, int channel) { return mixToMono.Get ({ area, channel }); }
    bool SetMixToMono (EChannelArea area, int channel, bool on)
    {
        return mixToMono.Set ({ area, channel }, on, true);
    }
    bool SupportsMixToMono (EChannelArea area, int channel)
    {
        return supportsMixToMono.Get ({ area, channel });
    }
    bool SetSupportsMixToMono (EChannelArea area, int channel, bool on)
    {
        return supportsMixToMono.Set ({ area, channel }, on, true);
    }
    bool GetRecordPreEffects (EChannelArea area, int channel)
    {
        return recordPreEffects.Get ({ area, channel });
    }
    bool SetRecordPreEffects (EChannelArea area, int channel, bool on)
    {
        return recordPreEffects.Set ({ area, channel }, on, true);
    }
    String GetChannelPreset (EChannelArea area, int channel) { return channelPreset.Get ({ area, channel }); }
    bool SetChannelPreset (EChannelArea area, int channel, const String& name)
    {
        return channelPreset.Set ({ area, channel }, name, true);
    }
    int GetDelayCompGroup (int input) { return delayCompGroup.Get (input); }
    bool SetDelayCompGroup (int input, int group) { return delayCompGroup.Set (input, group, true); }
    int GetLatency (int input) { return latency.Get (input); }
    bool GetTalkbackEnabled (int input) { return talkbackEnabled.Get (input); }
    bool GetChannelHidden (EChannelArea area, int channel) { return channelHidden.Get ({ area, channel }); }
    bool SetChannelHidden (EChannelArea area, int channel, bool on)
    {
        return channelHidden.Set ({ area, channel }, on, true);
    }

    //==================================================================================================================
    String GetIOType (EChannelArea area, int channel) { return ioType.Get ({ area, channel }); }
    bool SetIOType (EChannelArea area, int channel, const String& type)
    {
        return ioType.Set ({ area, channel }, type, true);
    }
    bool GetIOTypeEnabled (EChannelArea area, int channel) { return ioTypeEnabled.Get ({ area, channel }); }
    /** What all inputs can be; null as long as nobody knows. */
    const std::vector<String>* GetIOTypes() { return ioType.GetPossibleValues ({ kAreaInput, 0 }); }
    void ParseIOTypes (const juce::var& list) { ioType.ParseValueStrings ({ kAreaInput, 0 }, list); }

    bool GetPad (EChannelArea area, int channel) { return pad.Get ({ area, channel }); }
    bool SetPad (EChannelArea area, int channel, bool on) { return pad.Set ({ area, channel }, on, true); }
    bool GetPadEnabled (EChannelArea area, int channel) { return padEnabled.Get ({ area, channel }); }
    bool SupportsPad (EChannelArea area, int channel) { return supportsPad.Get ({ area, channel }); }
    bool SetSupportsPad (EChannelArea area, int channel, bool on)
    {
        return supportsPad.Set ({ area, channel }, on, true);
    }
    bool SupportsOutputPads();
    bool GetSRConvert (int input) { return srConvert.Get (input); }
    bool SetSRConvert (int input, bool on) { return srConvert.Set (input, on, true); }

    bool SupportsPGADisabledInLineMode (int input) { return supportsPGADisabledInLineMode.Get (input); }
    bool SetSupportsPGADisabledInLineMode (int input, bool on)
    {
        return supportsPGADisabledInLineMode.Set (input, on, true);
    }
    bool SupportsInputPGADisabledInLineMode();
    bool PGADisabledInLineMode (int input) { return pgaDisabledInLineMode.Get (input); }
    bool SetPGADisabledInLineMode (int input, bool on) { return pgaDisabledInLineMode.Set (input, on, true); }

    /** Whether the unit's own knob can be, and is, on this channel. */
    bool SupportsSelectedOnFront (EChannelArea area, int channel)
    {
        return supportsSelectedOnFront.Get ({ area, channel });
    }
    bool SetSupportsSelectedOnFront (EChannelArea area, int channel, bool on)
    {
        return supportsSelectedOnFront.Set ({ area, channel }, on, true);
    }
    bool SelectedOnFront (EChannelArea area, int channel) { return selectedOnFront.Get ({ area, channel }); }
    bool SetSelectedOnFront (EChannelArea area, int channel, bool on)
    {
        return selectedOnFront.Set ({ area, channel }, on, true);
    }

    //==================================================================================================================
    bool SupportsFlexRouting (EChannelArea area, int channel)
    {
        return supportsFlexRouting.Get ({ area, channel });
    }
    bool SetSupportsFlexRouting (EChannelArea area, int channel, bool on)
    {
        return supportsFlexRouting.Set ({ area, channel }, on, true);
    }
    bool IsFlexRouteEnabled (EChannelArea area, int channel)
    {
        return flexRouteEnabled.Get ({ area, channel });
    }
    String GetFlexRoute (EChannelArea area, int channel) { return flexRoute.Get ({ area, channel }); }
    bool SetFlexRoute (EChannelArea area, int channel, const String& route)
    {
        return flexRoute.Set ({ area, channel }, route, true);
    }
    const std::vector<String>* GetFlexRoutes (EChannelArea area, int channel)
    {
        return flexRoute.GetPossibleValues ({ area, channel });
    }
    bool GetFlexRouteValueEnabled (EChannelArea area, int channel, const String& route)
    {
        return flexRoute.GetValueEnabled ({ area, channel }, route);
    }
    void ParseFlexRoutes (EChannelArea area, int channel, const juce::var& list)
    {
        flexRoute.ParseValueStrings ({ area, channel }, list);
    }
    String GetFlexRoutesAvailable (EChannelArea area, int channel)
    {
        return flexRoutesAvailable.Get ({ area, channel });
    }
    bool SetFlexRoutesAvailable (EChannelArea area, int channel, const String& text)
    {
        return flexRoutesAvailable.Set ({ area, channel }, text, true);
    }
    bool GetMirrorMonitor (int input) { return mirrorMonitor.Get (input); }
    bool SetMirrorMonitor (int input, bool on) { return mirrorMonitor.Set (input, on, true); }

    //==================================================================================================================
    bool SupportsMixInSource (int output) { return supportsMixInSource.Get (output); }
    bool SetSupportsMixInSource (int output, bool on) { return supportsMixInSource.Set (output, on, true); }
    /** "mon", "cue1" and so on. */
    String GetMixInSource (int output) { return mixInSource.Get (output); }
    bool SetMixInSource (int output, const String& source) { return mixInSource.Set (output, source, true); }

    bool SupportsDim (int output) { return supportsDim.Get (output); }
    bool SetSupportsDim (int output, bool on) { return supportsDim.Set (output, on, true); }
    bool GetDim (int output) { return dim.Get (output); }
    bool SetDim (int output, bool on) { return dim.Set (output, on, true); }

    bool IsMonitorOutputChannel (int output) { return isMonitorOutputChannel.Get (output); }
    bool SetIsMonitorOutputChannel (int output, bool on)
    {
        return isMonitorOutputChannel.Set (output, on, true);
    }

    bool SupportsAltMon (int output) { return supportsAltMon.Get (output); }
    bool SetSupportsAltMon (int output, bool on) { return supportsAltMon.Set (output, on, true); }
    float GetAltMonTrim (int output) { return altMonTrim.Get (output); }
    bool SetAltMonTrim (int output, float trim) { return altMonTrim.Set (output, trim, true); }
    void SetDefaultAltMonTrim (int output) { altMonTrim.SetToRemoteDefault (output); }
    bool GetAltMonEnabled (int output) { return altMonEnabled.Get (output); }
    bool SetAltMonEnabled (int output, bool on) { return altMonEnabled.Set (output, on, true); }

    bool SupportsControlRoomPGABypass (int output) { return supportsControlRoomPGABypass.Get (output); }
    bool SetSupportsControlRoomPGABypass (int output, bool on)
    {
        return supportsControlRoomPGABypass.Set (output, on, true);
    }
    bool ControlRoomPGABypass (int output) { return controlRoomPGABypass.Get (output); }
    bool SetControlRoomPGABypass (int output, bool on) { return controlRoomPGABypass.Set (output, on, true); }

    //==================================================================================================================
    bool SupportsSurroundOutput (int output) { return supportsSurroundOutput.Get (output); }
    bool SetSupportsSurroundOutput (int output, bool on)
    {
        return supportsSurroundOutput.Set (output, on, true);
    }
    bool GetSurroundOutputEnabled (int output) { return surroundOutputEnabled.Get ({ kAreaOutput, output }); }
    bool SupportsSurroundStereoFoldDown (EChannelArea area, int channel)
    {
        return supportsSurroundStereoFoldDown.Get ({ area, channel });
    }
    bool SetSupportsSurroundStereoFoldDown (EChannelArea area, int channel, bool on)
    {
        return supportsSurroundStereoFoldDown.Set ({ area, channel }, on, true);
    }
    /** Always that of the output, whatever the area. */
    bool GetSurroundStereoFoldDown (EChannelArea, int output)
    {
        return surroundStereoFoldDown.Get ({ kAreaOutput, output });
    }
    bool SetSurroundStereoFoldDown (EChannelArea, int output, bool on)
    {
        return surroundStereoFoldDown.Set ({ kAreaOutput, output }, on, true);
    }
    float GetSurroundTrimLevel (int output) { return surroundTrimLevel.Get ({ kAreaOutput, output }); }
    bool SetSurroundTrimLevel (int output, float level)
    {
        return surroundTrimLevel.Set ({ kAreaOutput, output }, level, true);
    }
    bool GetSurroundSolo (int output) { return surroundSolo.Get ({ kAreaOutput, output }); }
    bool SetSurroundSolo (int output, bool on)
    {
        return surroundSolo.Set ({ kAreaOutput, output }, on, true);
    }
    bool GetSurroundMute (int output) { return surroundMute.Get ({ kAreaOutput, output }); }
    bool SetSurroundMute (int output, bool on)
    {
        return surroundMute.Set ({ kAreaOutput, output }, on, true);
    }

private:
    /** Where the name of a channel is kept: pairs of inputs have names of their own. */
    ZTClnt_Values<Channel, String>& getNames (const Channel&);

    ZTClnt_ValueOwner& owner;
    MxClnt_ApplicationRef refs;

public:
    // What is bound to a property of the mixer stands in MxClnt_DataPaths; the rest is found in the tree.
    ZTClnt_Values<Channel, String> channelName{ owner, kValueChannelName, {} };
    ZTClnt_Values<Channel, String> stereoName{ owner, kValueStereoName, {} };
    ZTClnt_Values<Channel, String> defaultName{ owner, kValueDefaultName, {} };
    ZTClnt_Values<Channel, String> channelID{ owner, kValueChannelID, {} };
    ZTClnt_Values<Channel, bool> stereo{ owner, kValueStereo, false };
    ZTClnt_Values<Channel, bool> stereoEnabled{ owner, kValueStereo, true };
    ZTClnt_Values<Channel, bool> active{ owner, kValueActive, true };
    ZTClnt_Values<Channel, String> ioType{ owner, kValueIOType, {} };
    ZTClnt_Values<Channel, bool> ioTypeEnabled{ owner, kValueIOType, true };
    ZTClnt_Values<int, int> delayCompGroup{ owner, kValueDelayCompGroup, 0 };
    ZTClnt_Values<int, int> latency{ owner, kValueLatency, 0 };
    ZTClnt_Values<int, bool> isolation{ owner, kValueIsolation, false };
    ZTClnt_Values<int, bool> solo{ owner, kValueSolo, false };
    ZTClnt_Values<Channel, bool> mute{ owner, kValueMute, false };
    ZTClnt_Values<int, String> mixInSource{ owner, kValueMixInSource, {} };
    ZTClnt_Values<Channel, bool> mixToMono{ owner, kValueMixToMono, false };
    ZTClnt_Values<Channel, bool> postFader{ owner, kValuePostFader, false };
    ZTClnt_Values<Channel, bool> pad{ owner, kValuePad, false };
    ZTClnt_Values<Channel, bool> padEnabled{ owner, kValuePadEnabled, true };
    ZTClnt_Values<int, bool> srConvert{ owner, kValueSRConvert, false };
    /** Whether some input, or aux bus, has flexible routing and may use it. */
    ZTClnt_Value<bool> inputsHaveFlexRouting{ owner, kValueSupportsFlexRouting, false };
    ZTClnt_Value<bool> auxesHaveFlexRouting{ owner, kValueSupportsFlexRouting, false };
    ZTClnt_Values<Channel, bool> supportsFlexRouting{ owner, kValueSupportsFlexRouting, false };
    ZTClnt_Values<Channel, bool> flexRouteEnabled{ owner, kValueFlexRoute, true };
    ZTClnt_Values<Channel, String> flexRoute{ owner, kValueFlexRoute, {} };
    ZTClnt_Values<Channel, String> flexRoutesAvailable{ owner, kValueFlexRoutesAvailable, {} };
    ZTClnt_Values<int, bool> supportsDim{ owner, kValueDim, false };
    ZTClnt_Values<int, bool> dim{ owner, kValueDim, false };
    ZTClnt_Values<int, bool> mirrorMonitor{ owner, kValueMirrorMonitor, false };
    ZTClnt_Values<int, bool> supportsMixInSource{ owner, kValueSupportsMixInSource, false };
    ZTClnt_Values<Channel, bool> supportsMixToMono{ owner, kValueSupportsMixToMono, false };
    ZTClnt_Values<Channel, bool> supportsPad{ owner, kValuePad, false };
    ZTClnt_Values<int, bool> isMonitorOutputChannel{ owner, kValueSilent, false };
    ZTClnt_Values<Channel, String> channelPreset{ owner, kValueChannelPreset, {} };
    ZTClnt_Values<Channel, bool> sendBypass{ owner, kValueSendBypass, false };
    ZTClnt_Values<Side, float> meterLevel{ owner, kValueMeterLevel, -120.0f };
    ZTClnt_Values<Side, float> meterPeakLevel{ owner, kValueMeterPeakLevel, -120.0f };
    ZTClnt_Values<Side, bool> clip{ owner, kValueClip, false };
    ZTClnt_Values<Channel, float> gain{ owner, kValueGain, 0.0f };
    ZTClnt_Values<Channel, float> gainDB{ owner, kValueGainDB, -240.0f };
    ZTClnt_Values<Channel, bool> supportsPan{ owner, kValueSupportsPan, false };
    ZTClnt_Values<Side, float> pan{ owner, kValuePan, 0.0f };
    ZTClnt_Values<Channel, bool> recordPreEffects{ owner, kValueRecordPreEffects, true };
    ZTClnt_Values<int, bool> supportsAltMon{ owner, kValueAltMonTrim, false };
    ZTClnt_Values<int, float> altMonTrim{ owner, kValueAltMonTrim, 0.0f };
    ZTClnt_Values<int, bool> altMonEnabled{ owner, kValueAltMonEnabled, false };
    ZTClnt_Values<Channel, bool> supportsSelectedOnFront{ owner, kValueSelectedOnFront, false };
    ZTClnt_Values<Channel, bool> selectedOnFront{ owner, kValueSelectedOnFront, false };
    ZTClnt_Values<int, bool> supportsControlRoomPGABypass{ owner, kValueControlRoomPGABypass, false };
    ZTClnt_Values<int, bool> controlRoomPGABypass{ owner, kValueControlRoomPGABypass, false };
    ZTClnt_Values<int, bool> supportsPGADisabledInLineMode{ owner, kValuePGADisabledInLineMode, false };
    ZTClnt_Values<int, bool> pgaDisabledInLineMode{ owner, kValuePGADisabledInLineMode, false };
    ZTClnt_Values<int, bool> talkbackEnabled{ owner, kValueTalkbackEnabled, false };
    ZTClnt_Values<int, bool> supportsSurroundOutput{ owner, kValueSurroundOutputEnabled, false };
    ZTClnt_Values<Channel, bool> surroundOutputEnabled{ owner, kValueSurroundOutputEnabled, false };
    ZTClnt_Values<Channel, bool> surroundStereoFoldDown{ owner, kValueSurroundStereoFoldDown, false };
    ZTClnt_Values<Channel, bool> supportsSurroundStereoFoldDown{ owner, kValueSupportsSurroundStereoFoldDown,
                                                                 false };
    ZTClnt_Values<Channel, float> surroundTrimLevel{ owner, kValueSurroundTrimLevel, 0.0f };
    ZTClnt_Values<Channel, bool> surroundSolo{ owner, kValueSurroundSolo, false };
    ZTClnt_Values<Channel, bool> surroundMute{ owner, kValueSurroundMute, false };
    ZTClnt_Values<int, String> channelOverridingApp{ owner, kValueChannelOverridingApp, {} };
    ZTClnt_Values<Channel, bool> channelHidden{ owner, kValueChannelHidden, false };
};
