#pragma once

#include "engine/model/CMxBase.h"
#include "engine/root/ClockTables.h"
#include "engine/services/ZTDeviceManager.h"

class CMxMixer;
class CMxOverridingApp;
class ComputerRoutes;
class MixOnItsWay;
class OverriddenSession;
class UnitArrivals;

/**
    The single node at the top of the mixer tree.

    It holds what belongs to the whole system rather than to one interface unit: clocking, talkback, total
    loads, the names of the current session and snapshot. Its children are the mixers, one for each unit, and
    the driver's routes. It also is the engine's device manager and hears the driver's messages.

    Mixers come in two orders: by position, as FindChild goes, means their multi-unit order with the master
    first; storage order is that of the children list.
*/
class CMxRoot : public CMxBase, public ZTDeviceManager
{
public:
    /** "kPropClockMasterHwId" while no unit is the clock master. */
    static constexpr std::uint64_t kNoClockMaster = ~std::uint64_t{};

    CMxRoot();
    ~CMxRoot() override;

    //==================================================================================================================
    /** A mixer by its multi-unit order, any other child by storage position. */
    CMxBase* FindChild (DMixer::ObjectType, unsigned index) override;

    /** The mixer at that storage position, or null. */
    CMxMixer* BaseFindMixer (unsigned index) const;

    /** The mixer at that position, or null: positions can have gaps. */
    CMxMixer* MixerAt (unsigned position);

    /** All mixers as they stand now, in storage order. */
    std::vector<CMxMixer*> MixersInStorageOrder() const;

    /** All mixers as they stand now, by position, gaps left out. */
    std::vector<CMxMixer*> MixersByPosition();

    /** The first mixer in storage order whose id equals this one exactly, offline mark included, or null. */
    CMxMixer* GetMixerObjectFromDeviceHwId (std::uint64_t id);

    //==================================================================================================================
    bool ExportedAsString (DMixer::Property) override;
    void GetExportedProperties (std::set<DMixer::Property>&) override;
    std::unique_ptr<juce::UndoableAction> CreateUndoableAction (DMixer::Property,
                                                                const DMixer::PropValue& newValue) override;

    /** Whether the session differs from its file. */
    bool HasMixerTreeBeenModified() const { return dirty != 0; }

    /** Does nothing while the tree is being built or a StSuppressDirtying lives. Clients hear of it on the
        next slow tick. */
    void MixerTreeHasBeenModified (bool modified);
    /** Marks the object's mixer changed, too, unless it is the engine itself that changes it. */
    void ObjectHasChanged (CMxBase&, bool isTracked) override;
    std::unique_ptr<CMxBase> CreateObject (DMixer::ObjectType) override;

    int GetSoloCount();
    int GetClipHold() const;
    int GetPeakHold() const;
    int ClipHoldDurationMs() const; ///< -1 holds forever
    int PeakHoldDurationMs() const; ///< -1 holds forever

    //==================================================================================================================
    // Clocking. The device half of a change goes to the hardware, the mixer-server half follows its
    // confirmation.
    void SetSampleRate (int rate);
    DMixer::Status SetSampleRateInDevice (int rate);
    DMixer::Status SetSampleRateInMixerServer();
    /** The units may have lost the rate: the next push sends it whatever they say. */
    void ForgetSentSampleRate() { unitsWithRate.clear(); }
    void SetClockSource (int mixerServerId);
    DMixer::Status SetClockSourceInDevice (int mixerServerId);
    DMixer::Status SetClockSourceInMixerServer (int mixerServerId);
    void SetClockMasterHwId (std::uint64_t id);
    std::uint64_t GetClockMasterHwId() const { return clockMasterHwId; }
    void SetClockMasterInDevice();
    void SetMaximumDelayCompFromEnum (int setting);
    DMixer::Status SetMaximumDelayCompInMixerServer (int samples);
    DMixer::Status SetMaximumDelayCompInDevice (int samples);

    /** The identifier the device services have for a rate in Hz, -1 when there is none. */
    int GetZTK2SampleRateIdFromSampleRate (int rate) const;
    juce::String GetSampleRateNameFromId (int id) const;

    /** Mutes the outputs for that many seconds, those of the master alone when asked. Below 1 does
        nothing. */
    void MuteUntilSettleDown (int seconds, bool onlyFirst);
    void CheckMuteUntilSettleDown();

    int GetCueBusCount();
    /** The count as the master can have it, and whether it can be chosen at all. */
    int GetActualCueBusCount (bool& settable);

    void SetTempo (float beatsPerMinute);
    /** Clears all solos, or brings the cleared ones back when there are none. */
    void SoloClear();

    //==================================================================================================================
    /** Asks for work on the next slow tick, however often it is asked for. */
    void RequestDelayCompCheck() { delayCompCheckPending = true; }
    void RequestLatencyUpdate() { latencyUpdatePending = true; }

    void UpdateLatencyInfo();
    /** Looks at all inserts, and announces where one has begun to be heard, or no longer is. */
    void UpdateEffectStatus();
    void UpdateEffectStatusForChannel (CMxBase& channel, bool updatePaste);
    /** Some plug-in has just found no room: it gets what becomes free from now on. */
    void PluginLacksRoom();
    void actionListenerCallback (const juce::String& message) override;

    //==================================================================================================================
    /** A block of MIDI input and when it came, in milliseconds since 1970. */
    using MidiBlocks = std::map<std::int64_t, juce::MidiBuffer>;

    /** The MIDI input of the last half second, and that of the latest fast tick. */
    const MidiBlocks& GetRecentMidi() const { return recentMidi; }
    const juce::MidiBuffer& GetMidiBlock() const { return midiBlock; }
    void setupMidiInputDevice (const juce::String& name);

    /** Has the DSP chains written to a file of that name in the log folder. */
    void DumpChains (const juce::String& fileName);

    //==================================================================================================================
    juce::String GetCurrentSessionRelativeName() const;
    void SetSnapshotName (const juce::String&, bool notify);
    void SetPrimedSnapshotName (const juce::String&, bool notify);
    /** Forgets the name that the property ("kPropSnapshot" or "kPropPrimedSnapshot") holds when its file is
        gone. */
    void ValidateSnapshot (DMixer::Property);
    void SetModifiedSession (const juce::String&);

    //==================================================================================================================
    // Settings that several units share, passed on by the unit they were changed on.
    void NotifyMasterMixer (DMixer::Property, const DMixer::PropValue&, unsigned flags, CMxMixer* source);
    void NotifyRemoteMonitorMixers (DMixer::Property, const DMixer::PropValue&, unsigned flags,
                                    int altMonitor, CMxMixer* source);
    void NotifyExpanderMixers (DMixer::Property, const DMixer::PropValue&, unsigned flags, int synchOut);

    /** Whether another application has the mixer. */
    bool IsOverridden() const;
    /** Gives the mixer back to the user, whoever holds it. To be called before the state is saved at quit. */
    void EndOverridingApp();

    //==================================================================================================================
    /** Brings the mixers in step with the units that are there. A nested call does nothing. */
    void CheckDeviceListAndMixerList (bool = false);
    /** Posts a look at the device list. */
    void TriggerCheckForDeviceListChange();
    /** What the posted message does. */
    void CheckForDeviceListChange();

    void ValidateAndFixMultiUnitOrder();
    int GetMaxOnlineAudioDevices();
    int OnlineMixerCount();

    UnitArrivals& GetArrivals() { return *arrivals; }
    /** What channels send to the units passes there. */
    MixOnItsWay& GetMixOnItsWay() { return *mixOnItsWay; }
    bool isDeviceInSystem (std::uint64_t id) const;
    /** Loosely, the unit of an offline mixer counts, too. */
    bool isDeviceAssignedToMixer (std::uint64_t id, bool exact) const;
    /** False for one that has just gone, or whose driver has just come. */
    bool DoesUnitAnswer (std::uint64_t id) const;
    /** Whether the mixer could be online now with that unit. */
    bool CanComeOnline (CMxMixer&, std::uint64_t id);
    bool IsInFirewireMode();
    void GoOffline();
    /** The smallest software id that no mixer holds, 0 when all are taken. */
    std::uint64_t GetSoftDeviceHwID();
    void ValidateFlexRoutes();

    //==================================================================================================================
    DMixer::Status UpdateHardwareState (DMixer::Property) override;
    /** Sends the settings that every unit has to know to one unit. */
    void PushDeviceStateToHardware (std::uint64_t id);

    //==================================================================================================================
    // What ComputerRoutes does for others.
    void PopulateSavedIORoutesMap (bool markRestored);
    void UpdateIORoutesActiveStates();
    void LeaveDefaultIORoutes();
    std::uint64_t GetUnitForSavedIOMap (std::uint64_t id) const;
    int GetNumAvailableLLMOutputs();

    /** "B Line 1" for "Line 1" on the second unit; the name unchanged without an object or when not asked. */
    juce::String IORouteNameAddPrefix (const juce::String& name, DMixer::CMxObject*, bool add);
    DMixer::Status RemoveAllChildrenExceptIOMapTypes();

    //==================================================================================================================
    // While a program records, nothing that would interrupt it begins.

    bool IsRecording() const { return audioStreaming != 0; }
    /** Why a set of the property is refused now, for the user; empty when it would not be. */
    juce::String WhyNotWhileRecording (DMixer::Property);
    /** For an engine that starts meanwhile: shows the rate and the routes that the units have. */
    void TakeOverFromUnits();

    /** Switches the master's alternate monitors off and on again around surround monitoring. */
    void DisableAltMons();
    void RestoreDisabledAltMons();

protected:
    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyInfo (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;
    void TimerCallback (MixerTimerPriority) override;
    DMixer::Status SaveStateToXml (juce::XmlElement*) override;
    bool ShouldLoadPropertyOnRestoreState (DMixer::Property, juce::String& text) override;

private:
    struct Kept;
    static const Kept* FindKept (DMixer::Property);

    /** Each sets what is of its kind and answers nothing for the others: how the studio works, what belongs to a session
        or its history, and what is a request rather than a value. */
    std::optional<DMixer::Status> SetOfStudio (DMixer::Property, const DMixer::PropValue&);
    std::optional<DMixer::Status> SetOfSession (DMixer::Property, const DMixer::PropValue&);
    std::optional<DMixer::Status> CarryOut (DMixer::Property, const DMixer::PropValue&);

    bool IsOnlineWithDevices();
    bool CanMergeMixers();
    std::unique_ptr<juce::StringPairArray> GetOfferedSampleRates();
    static juce::String GetSerialNumberOfFirstUnit();
    juce::var GetSampleRateInfo();
    juce::var GetClockSourceInfo();
    juce::var GetCueBusCountInfo();
    void SetControlsMode (int mode);
    void SetMixerState (int state);
    void HandleDeviceListChanged();
    void IdentifyMaster (std::uint64_t command);
    DMixer::Status SetCueBusCount (int count);
    DMixer::Status SetOverridingApp (const juce::String& name);
    void TellHeaderPluginOfOverride (bool active);

    void InitializeSampleRateListWithDefaults();
    void InitializeClockSourceListWithDefaults();
    void InitializeDeviceConnectionModesWithDefaults();
    ZTDeviceType GetZTDeviceTypeForCurrentConnectionMode();

    void InitializeCommands();
    void InitializeMidi();
    void TakeMidiBlock();

    void SlowTick();
    void UpdateFromSharedSettings();
    template <typename Function>
    void ForEachChannelWithInserts (Function&&);
    void UpdatePluginClipboard();
    void UpdateTotalLoads();
    void RetryPlugins();
    void RetryPluginsWithRoom (float loads, int numCrashed);

    void DeviceClockChanged();
    void DeviceClockNamesChanged();
    void DeviceSyncChanged();
    void DeviceSyncNamesChanged();
    void DeviceMounted();
    void DeviceUnmounted();
    void DeviceMasterChanged();
    void DeviceLockChanged();
    void AnnounceSampleRateList();

    DMixer::Status OpenSessionFile (const juce::String& relativeName);
    DMixer::Status LoadModifiedSession (const juce::String&);
    DMixer::Status setSnapshot (const juce::String&);

    void CheckMixersForOnlineStatusChanges();
    bool IsUnitWaiting();
    void CheckForDevicesWithoutAMixer();
    bool areAllDevicesAssignedToAMixer (bool exact) const;
    /** The hardware ids of the device list, in its order. */
    static std::vector<std::uint64_t> GetConnectedUnits();
    void updateOnlineDevices();
    bool _checkFirmwareMajorVersion (std::uint64_t id, bool needsSurround);
    void moveOnLineMixersToFront();
    void getRidOfBogusBrisaMixerMaybe();
    void fixCorvaneCueNameForDeviceConnectionMode (CMxBase&);
    void updateMixersForDeviceConnectionModeChange();
    void updateSampleRateForDeviceChange();
    void updateTalkbackMaster();
    void updateSurroundMode();

    bool HoldsWhileRecording (DMixer::Property, const DMixer::PropValue&);
    void RecordingHasEnded();

    void PushVirtualSoundCheck();
    void PushDeviceModeAllDevices();

    //==================================================================================================================
    const std::unique_ptr<UnitArrivals> arrivals;
    const std::unique_ptr<ComputerRoutes> routes;
    const std::unique_ptr<MixOnItsWay> mixOnItsWay;
    int sampleRate = ClockTables::kFirstRate;
    int previousSampleRate = ClockTables::kFirstRate;
    juce::StringPairArray sampleRates; ///< display name to device identifier
    int clockSource = 0;
    int previousClockSource = 0;
    juce::StringPairArray clockSources; ///< display name to mixer-server identifier
    int clockLocked = 0;
    std::uint64_t clockMasterHwId = kNoClockMaster;
    int bufferSize = 512;
    int usbStreamingMode = 0;
    int audioStreaming = 0;
    int maximumDelayComp = 0;
    int maximumDelayCompSamples = 0;
    juce::StringPairArray connectionModes; ///< display name to "kPropDeviceConnectionMode"

    std::set<std::uint64_t> unitsWithRate; ///< the rate was sent to these, and they have not left since

    // What could not be sent because the device was offline; sent when it is mounted.
    bool sampleRatePending = false;
    bool clockSourcePending = false;
    bool clockMasterPending = false;
    bool delayCompPending = false;

    // The last value of the device that was answered with the engine's own, so that a device which insists on
    // it is not answered again and again.
    std::optional<int> refusedDeviceRate;
    std::optional<int> refusedDeviceSync;

    int mixerState = 0;
    int controlsMode = 0;
    int ptMode = 0;
    int v2Cue4Mode = 0;
    int converterMode = 0;
    int madiTxSmux = 0;
    int madiRxSmux = 0;
    int madi56 = 0;
    int talkbackOn = 0;
    int talkbackMaster = -1;
    int talkbackMicSelect = 0;
    int channelNamesInSession = 0;
    int remoteSolo = 0;
    int latency = -1;
    int useAlternateResetKey = 0;
    std::uint64_t virtualSoundCheck = ~std::uint64_t{};
    int virtualSoundCheckEnable = 0;
    float tempo = 120.0f;
    float totalDSPLoad = 0.0f;
    float totalPGMLoad = 0.0f;
    float totalMEMLoad = 0.0f;
    std::uint64_t meterPulse = 0;

    int dirty = 0;
    bool dirtyChanged = false; ///< clients have not been told yet
    juce::String sessionFileName;
    juce::String snapshotName;
    juce::String primedSnapshotName;
    juce::String modifiedSessionName;

    bool deviceListCheckRunning = false;
    bool deviceChangeRunning = false;
    bool deviceListChanged = false;
    bool delayCompCheckPending = false;
    int unitsWithoutPlugins = 0; ///< switched off for them by the user
    float claimedLoads = 0;  ///< of all DSPs, with the places that are kept, in percent of each kind of room
    int crashedDSPs = 0;
    bool latencyUpdatePending = false;
    int muteCountdown = 0;                        ///< slow ticks until the outputs are un-muted
    std::set<std::uint64_t> unitsWithOldFirmware; ///< the user has been told of these

    juce::File pluginClipboardFile;
    juce::Time pluginClipboardTime;

    juce::MidiMessageCollector midiCollector;
    juce::MidiBuffer midiBlock;
    MidiBlocks recentMidi;
    juce::String midiInputDevice;

    const std::unique_ptr<CMxOverridingApp> overridingApp;
    const std::unique_ptr<OverriddenSession> overriddenSession;

    int disabledAltMons = 0;

    JUCE_DECLARE_NON_COPYABLE (CMxRoot)
};
