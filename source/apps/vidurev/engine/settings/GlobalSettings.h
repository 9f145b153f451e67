#pragma once

#include "engine/settings/IOMap.h"
#include "engine/settings/OutputMixSettings.h"
#include "engine/settings/SettingValues.h"
#include "engine/settings/UnitSettings.h"
#include "platform/app/ZTSettingsFile.h"

#include <functional>
#include <memory>

/** The engine settings: everything that outlives a session, in one file for each user.

    A setter changes memory only. What changed is written with the next tick of the slow update timer and
    when the engine stops. Hardware ids of the per-device settings are passed without their offline bit
    (HardwareIds::withoutOfflineBit). Message thread only.
*/
class GlobalSettings : private juce::DeletedAtShutdown
{
public:
    using SIOMapEntry = ::SIOMapEntry;

    GlobalSettings();
    ~GlobalSettings() override;

    //==================================================================================================================
    /** Opens the file, reads everything and writes it back. Called once by the engine's start, before any
        other use. A file that can't be read is kept beside the new one. One that doesn't say how units are
        connected asks whether the user comes from FireWire. */
    void Init (const std::function<bool()>& comesFromFireWire = {});

    /** Writes what changed, or the whole file by force. */
    void WriteAllSettings (bool force);

    /** Writes what changed while everybody else goes on. */
    void WriteInBackground();

    /** Writes what changed, if the file is open. */
    void Cleanup();

    //==================================================================================================================
    // Values that the engine only reads.
    bool GetShouldCallSetShutdownInProgressOnQuit() const { return app.dontDeallocatePluginsOnQuit; }
    bool GetShouldCallSetShutdownInProgressOnSleep() const { return app.dontDeallocatePluginsOnSleep; }
    bool GetMuteControlRoomOnSessionLoad() const { return app.muteControlRoomOnSessionLoad; }
    int GetMsecToWaitOnHWConnect() const { return app.msecToWaitOnHWConnect; }
    float GetMeterDecayCoefficient() const { return (float) app.meterDecayCoefficient; }
    int GetDelayCompShortSamples() const { return app.delayCompShortSamples; }
    int GetDelayCompMediumSamples() const { return app.delayCompMediumSamples; }
    int GetDelayCompMediumLongSamples() const { return app.delayCompMediumLongSamples; }
    int GetDelayCompLongSamples() const { return app.delayCompLongSamples; }
    int GetExtraInputLatencySamples() const { return app.extraInputLatencySamples; }
    int GetExtraOutputLatencySamples() const { return app.extraOutputLatencySamples; }
    bool GetEnableFWMultiunitCorvane() const { return app.enableFWMultiunitCorvane; }
    bool GetEnableTBMultiunitCorvane() const { return true; }
    bool GetEnableSurround() const { return app.enableSurround; }
    int GetUpdateRateHighMsec() const { return app.updateRateHighMsec; }
    int GetUpdateRateLowMsec() const { return app.updateRateLowMsec; }
    int GetSecsToMuteOnSurroundModeChange() const { return app.secsToMuteOnSurroundModeChange; }
    int GetSecsToMuteOnSampleRateChange() const { return app.secsToMuteOnSampleRateChange; }
    int GetSecsToMuteOnClockChange() const { return app.secsToMuteOnClockChange; }
    int GetDefaultMixerType() const { return app.defaultMixerType; } ///< -1 for no preference
    bool GetEnableHiddenFlexRouting() const { return app.enableHiddenFlexRouting; }
    bool GetEnableSessionChannelNames() const { return app.enableSessionChannelNames; }
    bool GetRequireOwnHostName() const { return app.requireOwnHostName; }
    bool GetSupport4XSampleRates() const { return true; }
    bool GetSupportCorvaneAndC16() const { return true; }

    /** The setter's value lasts until the engine stops. */
    bool GetEnableHiddenChannelsInSession() const { return app.enableHiddenChannelsInSession; }
    void SetEnableHiddenChannelsInSession (bool enable) { app.enableHiddenChannelsInSession = enable; }

    /** Lives in memory only. */
    bool GetV2Cue4Mode() const { return v2Cue4Mode; }
    void SetV2Cue4Mode (bool on) { v2Cue4Mode = on; }

    //==================================================================================================================
    // Clocking and streaming.
    int GetSampleRate() const { return server.sampleRate; }
    void SetSampleRate (int rate) { server.sampleRate = rate; }
    int GetBufferSize() const { return server.bufferSize; }
    void SetBufferSize (int samples) { server.bufferSize = samples; }
    int GetUSBStreamingMode() const { return server.usbStreamingMode; }
    void SetUSBStreamingMode (int mode) { server.usbStreamingMode = mode; }
    int GetClockSource() const { return server.clockSource; }
    void SetClockSource (int source) { server.clockSource = source; }
    std::uint64_t GetClockMasterHwId() const { return server.clockMasterHwId; }
    void SetClockMasterHwId (std::uint64_t id) { server.clockMasterHwId = id; }
    int GetMaxDelayComp() const { return server.maxDelayComp; }
    void SetMaxDelayComp (int choice) { server.maxDelayComp = choice; }
    int GetDeviceConnectionMode() const { return server.deviceConnectionMode; }
    void SetDeviceConnectionMode (int mode) { server.deviceConnectionMode = mode; }
    int GetFirstMADIChannelBlockIndex() const { return server.firstMADIChannelBlockIndex; }
    void SetFirstMADIChannelBlockIndex (int index) { server.firstMADIChannelBlockIndex = index; }

    //==================================================================================================================
    // Meters, remote control and the mixer as a whole.
    int GetClipHold() const { return server.clipHold; }
    void SetClipHold (int choice) { server.clipHold = choice; }
    int GetPeakHold() const { return server.peakHold; }
    void SetPeakHold (int choice) { server.peakHold = choice; }
    bool GetPTMode() const { return server.ptMode; }
    void SetPTMode (bool on) { server.ptMode = on; }
    bool GetPostFaderMetering() const { return server.postFaderMetering; }
    void SetPostFaderMetering (bool on) { server.postFaderMetering = on; }
    bool GetNetworkingEnabled() const { return server.networkingEnabled; }
    void SetNetworkingEnabled (bool on) { server.networkingEnabled = on; }
    int GetCueBusCount() const { return server.cueBusCount; } ///< -1 until somebody has chosen
    void SetCueBusCount (int count) { server.cueBusCount = count; }
    juce::String GetMidiInputDevice() const { return server.midiInputDevice; }
    void SetMidiInputDevice (const juce::String& name) { server.midiInputDevice = name; }
    bool GetEnable24dBMode() const { return server.enable24dBMode; }
    void SetEnable24dBMode (bool on) { server.enable24dBMode = on; }
    bool GetDeletedVestigialDefaultSession() const { return server.deletedVestigialDefaultSession; }
    void SetDeletedVestigialDefaultSession() { server.deletedVestigialDefaultSession = true; }

    //==================================================================================================================
    // The monitor section.
    double GetControlRoomMonitorLevel() const { return server.controlRoomMonitorLevel; }
    void SetControlRoomMonitorLevel (double dB) { server.controlRoomMonitorLevel = dB; }
    bool GetControlRoomMonitorMute() const { return server.controlRoomMonitorMute; }
    void SetControlRoomMonitorMute (bool on) { server.controlRoomMonitorMute = on; }
    bool GetControlRoomToSPDIF() const { return server.controlRoomToSPDIF; }
    void SetControlRoomToSPDIF (bool on) { server.controlRoomToSPDIF = on; }
    bool GetControlRoomDimOn() const { return server.controlRoomDimOn; }
    void SetControlRoomDimOn (bool on) { server.controlRoomDimOn = on; }
    bool GetControlRoomPGABypass() const { return server.controlRoomPGABypass; }
    void SetControlRoomPGABypass (bool on) { server.controlRoomPGABypass = on; }
    int GetDimAttenuation() const { return server.dimAttenuation; }
    void SetDimAttenuation (int dB) { server.dimAttenuation = dB; }
    int GetFuncSwitchMode() const { return server.funcSwitchMode; }
    void SetFuncSwitchMode (int mode) { server.funcSwitchMode = mode; }
    bool GetRemoteMonitorController() const { return server.remoteMonitorController; }
    void SetRemoteMonitorController (bool on) { server.remoteMonitorController = on; }
    bool GetMonMixToMono() const { return server.monMixToMono; }
    void SetMonMixToMono (bool on) { server.monMixToMono = on; }
    int GetMonMixInSource() const { return server.monMixInSource; }
    void SetMonMixInSource (int source) { server.monMixInSource = source; }
    bool GetTalkbackInPhysicalCR() const { return server.talkbackInPhysicalCR; }
    void SetTalkbackInPhysicalCR (bool on) { server.talkbackInPhysicalCR = on; }
    int GetTalkbackTrim() const { return server.talkbackTrim; } ///< in dB

    /** The alternate monitors have the indices 0 and 1. Switching the first one off switches the second
        one off too. */
    int GetAltMonitorSelection() const { return server.altMonitorSelection; }
    void SetAltMonitorSelection (int selection) { server.altMonitorSelection = selection; }
    double GetAltMonitorTrim (unsigned index) const;
    void SetAltMonitorTrim (unsigned index, double dB);
    bool GetAltMonitorEnable (unsigned index) const;
    void SetAltMonitorEnable (unsigned index, bool enable);

    //==================================================================================================================
    // Cue and headphone outputs, keyed by cue number, or by unit and headphone number.
    /** -1 for none. */
    int GetCueOutputDestination (unsigned cue) const { return outputMixes.getCueDestination (cue); }
    void SetCueOutputDestination (unsigned cue, int to) { outputMixes.setCueDestination (cue, to); }
    bool GetCueMixToMono (unsigned cue) const { return outputMixes.getCueMono (cue); }
    void SetCueMixToMono (unsigned cue, bool on) { outputMixes.setCueMono (cue, on); }
    int GetCueMixInSource (unsigned cue) const { return outputMixes.getCueSource (cue); }
    void SetCueMixInSource (unsigned cue, unsigned source) { outputMixes.setCueSource (cue, (int) source); }
    int GetHpDeviceMixInSource (std::uint64_t id, unsigned headphone) const;
    void SetHpDeviceMixInSource (std::uint64_t id, unsigned headphone, unsigned source);

    //==================================================================================================================
    // The computer-audio I/O map. A direction is 1 for inputs and 0 for outputs, as the driver counts them.

    /** The entry of that route, to be read or changed in place; null beyond the list. */
    SIOMapEntry* GetIOMapEntry (unsigned index, int direction) { return ioMap.getEntry (index, direction); }
    void SetIOMapEntry (unsigned index, int direction, const SIOMapEntry& e)
    {
        ioMap.setEntry (index, direction, e);
    }
    void SetIOMapSize (int direction, unsigned size) { ioMap.setSize (direction, size); }

    /** Null when the list is empty. */
    std::unique_ptr<juce::XmlElement> GetIOMapXML (int direction) const { return ioMap.toXml (direction); }

    /** Null in stereo. */
    std::unique_ptr<juce::XmlElement> GetSurroundMonitorModeForIOMapXML() const;

    /** Takes over the surround mode, stereo if there is none, and each direction that the element has. */
    void SetIOMapFromXml (const juce::XmlElement*);

    /** The name of the preset that the map was last saved to or recalled from; empty when the map has
        changed since. */
    juce::String GetIOMapPresetFile() const { return ioMap.presetName; }
    void SetIOMapPresetFile (const juce::String& name) { ioMap.presetName = name; }

    /** Set by the root: the routes are the default ones, so the file keeps no map. */
    bool ioMapUsingDefault = true;

    //==================================================================================================================
    // Settings of single units.

    /** Where they all are, for whoever gives a mixer another unit. */
    UnitSettings& Units() { return units; }

    /** With nothing stored, only an input without a preamp is padded. */
    bool GetPad (std::uint64_t id, bool isOutput, int index, bool inputHasPreamp) const;
    void SetPad (std::uint64_t id, bool isOutput, int index, bool on)
    {
        units.channels.setPad (id, isOutput, index, on);
    }
    bool GetFixedLineMode (std::uint64_t id, int index) const
    {
        return units.channels.getFixedLineMode (id, index);
    }
    void SetFixedLineMode (std::uint64_t id, int index, bool on)
    {
        units.channels.setFixedLineMode (id, index, on);
    }

    /** The mode of an optical port, 2 for S/PDIF or 3 for ADAT; 12 when none is stored. */
    unsigned GetTOSLINKInputType (std::uint64_t id) const { return units.channels.getOpticalInput (id); }
    void SetTOSLINKInputType (std::uint64_t id, unsigned type) { units.channels.setOpticalInput (id, type); }
    unsigned GetTOSLINKOutputType (std::uint64_t id) const { return units.channels.getOpticalOutput (id); }
    void SetTOSLINKOutputType (std::uint64_t id, unsigned type)
    {
        units.channels.setOpticalOutput (id, type);
    }

    juce::String GetChannelNameForDevice (std::uint64_t id, int channel, bool stereo) const;
    void SetChannelNameForDevice (std::uint64_t id, int channel, bool stereo, const juce::String& name);

    /** The place of a unit among the units of a set. Each set of units has an order of its own, made from
        that of the most similar set when it is first asked for. */
    int GetMultiUnitOrder (const HardwareIds::Set&, std::uint64_t id);
    void SetMultiUnitOrder (const HardwareIds::Set&, std::uint64_t id, unsigned position);

    /** 0 when there is no such place. */
    std::uint64_t GetHardwareIDAtIndex (const HardwareIds::Set&, int index);

    //==================================================================================================================
    // Surround monitoring. The trims are those of the master unit in the current mode.
    int GetSurroundMonitorMode() const;
    void SetSurroundMonitorMode (ESurroundModes);
    unsigned GetSurroundMonitorModeChannelCount() const
    {
        return SurroundChannelCount (server.surroundMonitorMode);
    }
    bool GetSurroundStereoFoldDown() const { return server.surroundStereoFoldDown; }
    void SetSurroundStereoFoldDown (bool on) { server.surroundStereoFoldDown = on; }
    float GetSurroundTrimLevel (unsigned channel) const { return units.surround.getTrim (channel); }
    void SetSurroundTrimLevel (unsigned channel, float dB);
    float GetLargestTrimValue() const { return units.surround.getLargestTrim (server.surroundMonitorMode); }

    //==================================================================================================================
    // The console's hidden channels, applied once to each unit that a session says nothing about.
    void SetClientHiddenChannelCache (const juce::String& json) { units.hiddenChannels.setCache (json); }
    void UpdateMixerTreeFromClientHiddenChannelCache() { units.hiddenChannels.applyToTree(); }
    void SetSessionHasHiddenChannelData (bool has) { units.hiddenChannels.setSessionHasData (has); }
    void SetHiddenChannelsHaveBeenSet (std::uint64_t id) { units.hiddenChannels.markSet (id); }
    /** 0 stands for all units. */
    void ClearHiddenChannelsHaveBeenSet (std::uint64_t id) { units.hiddenChannels.clearSet (id); }

    /** Forgets units that are gone where more than "MaxDevicesSaved" are kept. Called after the start's
        session load. */
    void LastSessionLoaded();

private:
    void openFile();
    void readMixerServerSettings (const std::function<bool()>& comesFromFireWire);
    void readInterfaceSettings();
    void bringFileUpToDate();
    void writeInterfaceSettings();

    std::unique_ptr<ZTSettingsFile> file;
    AppSettings app;
    MixerServerSettings server;
    bool v2Cue4Mode = false;

    OutputMixSettings outputMixes;
    IOMap ioMap;
    UnitSettings units;

    /** The file is of the first generation, whose unit orders are written in decimal. */
    bool firstGenerationFile = false;

    JUCE_DECLARE_WEAK_REFERENCEABLE (GlobalSettings)
    JUCE_DECLARE_NON_COPYABLE (GlobalSettings)
};
