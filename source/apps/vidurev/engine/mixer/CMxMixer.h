#pragma once

#include "engine/channels/ChannelSends.h"
#include "engine/channels/IOTypes.h"
#include "engine/model/CMxBase.h"
#include "engine/model/ReadbackLag.h"
#include "interface/ZTK2Models.h"

#include <array>
#include <bitset>
#include <optional>
#include <vector>

class CMxInput;
class CMxOutput;
class CMxPluginHelper;
class CMxRoot;
class MixerTypeBase;
class UnitPanel;

/** The node of one interface unit.

    A mixer lives on without its unit: its device hardware id is then a software id, or the id of the unit
    that went away with the offline bit set. Only an online mixer sends anything to hardware.

    Several of its properties (alternate monitor, function switch, dim, talkback in the control room, 24 dB
    mode, surround mode, remote monitor controller) are engine settings, the same for every unit.
*/
class CMxMixer : public CMxBase
{
public:
    CMxMixer();
    ~CMxMixer() override;

    /** The model of this unit; null until "kPropMixerTypeId" is set. */
    MixerTypeBase* GetTopology() const { return m_topology; }
    int GetMixerTypeId() const { return m_mixerTypeId; }
    bool IsOnline() const { return m_online != 0; }

    /** The id of the unit. Reading it first checks that the unit still is what this mixer was made for,
        which can convert or detach the mixer. */
    std::uint64_t GetDeviceHwID();
    DMixer::Status GetDeviceHwID (std::uint64_t*) override;
    int GetNumInserts() override;
    /** The id as it stands, without that check. */
    std::uint64_t GetStoredDeviceHwID() const { return m_deviceHwID; }
    /** Takes another unit; 0 detaches the mixer from its unit. */
    void SetDeviceHwID (std::uint64_t);

    /** The place of the unit, 0 for the master and -1 unknown. */
    int GetMultiUnitOrder();
    /** For the mixer manager, which works out the places of all units. */
    void StoreMultiUnitOrder (int order) { m_multiUnitOrder = order; }

    /** Whether somebody has changed the mix since the mixer was made. A removal that nobody has confirmed must not take
        such a mix away. */
    bool HasBeenChanged() const { return m_changed; }
    /** Of its element. Sessions of older versions have none, and their mixers count as changed. */
    static constexpr auto changedAttribute = "changed";
    void SetChanged (bool);

    /** The output of that I/O type that comes first, or null. */
    CMxOutput* FindOutput (DMixer::IOType);

    //==================================================================================================================
    /** What an optical port carries, 2 for S/PDIF or 3 for ADAT. */
    unsigned GetTOSLINKInputType();
    unsigned GetTOSLINKOutputType();
    DMixer::Status SetTOSLINKInputType (unsigned type);
    DMixer::Status SetTOSLINKOutputType (unsigned type);

    /** Whether this unit follows the master's monitor section and controls it. Never true for the master. */
    bool GetRemoteMonitorController();
    void SetRemoteMonitorController (bool on);
    /** Whether the model can be such a unit and wants to be told. */
    bool SupportsRemoteMonitorController();
    void SetAltMonSelection (unsigned selection);
    /** A selection made on the unit. It is ignored for a moment after the user has made one here. */
    void SetAltMonSelectionFromHardware (unsigned selection, bool cameFromRemote);

    //==================================================================================================================
    /** The physical outputs that inputs, aux buses and outputs offer as their direct output. */
    bool SupportsOutputDestination();
    DMixer::Status getOutputDestinationPropertyInfo (DMixer::PropValue& info, int current, bool stereo,
                                                     DMixer::ObjectType asking);
    bool IsSyncOutSupported (int synchOut, bool stereo);
    /** Whether an output is free for an object that now has `current`. */
    bool IsSyncOutEnabled (int synchOut, int current, bool stereo, bool fromInput, const CMxBase* asking);
    /** Takes away the destinations that have become impossible. */
    void ValidateFlexRoutes();

    void refreshCustomPreampGainText();
    void CreateDefaultIORoutesObjects();
    void UpdateIORoutePropertyStates();

    //==================================================================================================================
    DMixer::Status UpdateHardwareState (DMixer::Property) override;
    void PushStateToHardware() override;
    /** False for a while after the unit was connected or the machine woke up. */
    bool UnitAnswers();
    /** Sends the unit everything: the mixer, then its channels. */
    void PushEntireMixerTreeToHardware();
    /** Tells the unit its place among the others and the modes of its ports and converters. */
    void PushDeviceMode();
    int _getDeviceMultiModeFromPosition (int position);
    int GetMADIChannelBlockIndex();

    void SetMultiUnitOrder (unsigned order);
    /** Applies the order to all units, worked out anew when asked. */
    void UpdateMultiUnitOrder (bool refresh);
    void DidBecomeMixMaster();
    void SynchDependentPropertiesFromMaster();

    /** Runs the plug-ins of those channels only that the unit offers in its present mode. */
    void _disableInactiveChannels (bool reconnect);
    void UpdateActiveStates();
    /** What the channels to the computer are now, which follows from the rate and from all units. */
    void TellDriverChannels();
    void UpdateTalkbackEnabled();

    //==================================================================================================================
    /** DSP spans take the place of the highest virtual inputs. */
    void setMaxSpans (unsigned spans);
    void UpdateMaxSpans();
    void ConfigureSpans();
    int activeDSPSpans();

    /** The lowest free disk channel, or -1. Its DSP port and its name go into the two results. */
    int AllocateLLMDiskChannel (int* dspPort, juce::String* channelName);
    void ReleaseLLMDiskChannel (int channel);
    int availableLLMDiskChannels();
    void DisableLLMDiskChannels();
    int MaxNumLLMOutputs();

    static constexpr unsigned noDirectOutputSignal = 255;
    unsigned AllocateDirectOutputSignal();
    void FreeDirectOutputSignal (unsigned signal);

    /** Counts the soloed inputs of all units and tells inputs whether a solo is in progress: the changed
        one alone, or all of them after the first solo and the last. */
    void UpdateSoloState (CMxBase* changedInput);
    /** Clears the solos and remembers them, or brings them back. */
    void SoloClear (bool clear);

    void getAltMonObjects (CMxOutput*& altMon1, CMxOutput*& altMon2);
    /** Switches the alternate monitors off and later as many on again. */
    void DisableAltMons (int& count);
    void RestoreDisabledAltMons (int& count);

    /** To be called when a switch that is on the front panel too is sent to the unit. */
    void PanelSwitchSent();
    void PreampSwitchSent (int channel, unsigned code, int value);
    /** The same for a knob of a custom preamp. */
    void PanelKnobSent();

    /** The surround trim that the unit was sent last, in tenths of a dB. */
    void SetHighestSurroundTrim (int trim) { m_highestSurroundTrim = trim; }
    int GetHighestSurroundTrim() const { return m_highestSurroundTrim; }

    //==================================================================================================================
    // The plug-ins of all channels.
    void ForEachPluginRow (const std::function<void (CMxPluginHelper&)>&);
    void PluginSuspendAll();
    /** Before they are taken down: their unit plays on, but without them. */
    void PluginSilenceAll();
    void PluginResumeAll();
    /** Wires them anew when one of them has found no place on a DSP. */
    void PluginRetryAll();
    /** Only those that got no place, one after the other for as long as the function agrees; all others play on.
        True when one of them runs now. */
    bool PluginRetryFailed (const std::function<bool()>& mayGoOn);
    void PluginDeallocateAll (bool includingHeader);
    void PluginSetSampleRateAll (int rate);
    void PluginSetTempoAll (float tempo);
    bool PluginCheckForDelayCompOverload();

    /** What the unit offers the driver: as master, as it is now, as an expander. */
    void MaxASIOChannelCount (unsigned* inputs, unsigned* outputs);
    void CurrentASIOChannelCount (unsigned* inputs, unsigned* outputs);
    void ExpanderASIOChannelCount (unsigned* inputs, unsigned* outputs);

    /** Follow-up work when this mixer has taken over another unit. */
    void DoMixerConversionUpdates (std::uint64_t oldId, std::uint64_t orphanId);
    void UpdateChannelNames (std::uint64_t oldId);
    void ResetToDefaultPostFaderState();

    //==================================================================================================================
    DMixer::Status FromOwnXml (juce::XmlElement&, bool createNew, std::uint64_t hardwareId) override;
    bool ExportedAsString (DMixer::Property) override;
    void CallPropertyChangeCallbacks (DMixer::Property, const DMixer::PropValue&) override;
    void GetExportedProperties (std::set<DMixer::Property>&) override;

protected:
    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyInfo (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;
    void TimerCallback (MixerTimerPriority) override;
    DMixer::Status SaveStateToXml (juce::XmlElement*) override;
    DMixer::Status RestoreStateFromXml (const juce::XmlElement&) override;
    DMixer::Status UpdateXml (juce::XmlElement&) override;
    bool ShouldLoadPropertyOnRestoreState (DMixer::Property, juce::String& text) override;

private:
    /** The master unit's mixer, which is this one when nobody knows better. */
    CMxMixer* GetMaster();
    int* FindField (DMixer::Property);
    void WireAll (bool headerOnly);
    /** Takes the step when all chains are wired, which can be a while later. It replaces one that is waiting. */
    void WhenWired (void (CMxMixer::*step)());
    void CheckHeaders();
    void WireInserts();
    void TellLatencies();

    void HandSettingsOn (std::uint64_t id);
    bool IsForUnit (std::uint64_t id) const;
    /** What a session has of a mixer without a unit: its settings, and the identifier that they stand under. */
    void TakeSavedSettings (const juce::XmlElement&);
    void TellUnitSettings();
    DMixer::Status SetDeviceHwIDProperty (std::uint64_t);
    void TakeUnit (std::uint64_t);
    DMixer::Status SetOnline (int online);
    DMixer::Status SetMixerTypeId (int typeId);
    DMixer::Status SetMaxSpansProperty (int spans);
    DMixer::Status SetAltMonSelectionProperty (const DMixer::PropValue&, unsigned flags);
    DMixer::Status SetSurroundMonitorMode (int mode);
    void OpticalModeChanged();
    void ReapplyDefaultIOMap();
    /** Leaves a clock source that the optical port no longer carries. */
    void CheckClockSource();
    /** Whether an output is in use by a physical output of the unit. */
    bool OccupiesSyncOut (CMxOutput& physical, int synchOut, bool stereo);

    void SendOtherParam (unsigned code, int value);
    /** For settings that are the same for all units. */
    void SendToOtherUnits (DMixer::Property);
    /** Those who listen to the other units hear of such a setting, too. */
    void TellOfOtherUnits (DMixer::Property);
    /** The switch decides where every input of every unit taps that send. */
    void ResendSendLevels (DMixer::Property mixerSwitch);
    void FeedSendAgain (const ChannelSend&);
    /** Looks again when the id still says that the unit is away. An online mixer whose unit is gone goes
        offline. */
    bool ConfirmUnit();
    int FirewireModeWord (CMxRoot&, int position, int converterMode);
    void TakePlace();

    /** What a unit's channels and outputs are told depends on whether it is the master, and on the master's
        switches. */
    struct Role
    {
        bool isMaster;
        std::array<int, kNumChannelSends> postFader;
    };
    Role GetRole();
    /** Sends again what another role has changed. */
    void FollowRole();
    void ResetMastersParams();
    int FirstSpannedChannel();

    MixerTypeBase* m_topology = nullptr; ///< the factory's
    int m_mixerTypeId = kMixerTypeNone;
    int m_xmlDeviceVersion = 0;
    bool m_restoringWithoutVersion = false;
    std::uint64_t m_deviceHwID = 0;
    bool m_changed = false;
    int m_online = 0;
    int m_multiUnitOrder = -1;
    std::optional<Role> m_sentRole; ///< none before the unit has been sent everything

    std::array<int, kNumChannelSends> m_sendPostFader{ 1, 1, 0, 0, 0, 0 }; ///< in the order of kChannelSends
    int m_outputsAttenuate = 0;
    float m_temperature = 30;
    int m_lowNoisePreamps = 1;
    int m_cueBusCount = 2;
    int m_inputJackSensingDisabled = 0;
    int m_talkbackOn = 0;
    int m_talkbackMaster = -1;
    int m_highestSurroundTrim = 0;

    friend class StPluginsStay;
    /** What its plug-ins depend on, beside their channels. */
    std::vector<int> GetPluginConditions();
    bool m_keepsPlugins = false;

    void (CMxMixer::*m_nextWiringStep)() = nullptr;
    int m_maxSpans = 0;
    int m_activeSpans = 0;
    int m_dspSpanning = 1;
    std::bitset<32> m_diskChannels; ///< those in use
    std::bitset<8> m_directOutputSignals;

    /** A channel's output that somebody else has while a unit is away. It counts for the same session only. */
    struct DisplacedRoute
    {
        juce::WeakReference<CMxBase> channel;
        int destination, session;
    };
    std::vector<DisplacedRoute> m_displacedRoutes;

    int m_soloCount = 0;
    std::vector<std::uint32_t> m_clearedSolos; ///< object identifiers

    ReadbackLag m_altMonLag;
    /** A remote monitor's selection is not told to the remote monitors again. */
    static bool s_altMonSelectionChangeCameFromRemote;

    const std::unique_ptr<UnitPanel> m_panel;
};
