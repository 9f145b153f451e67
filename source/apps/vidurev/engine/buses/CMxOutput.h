#pragma once

#include "engine/buses/CMxMeter.h"
#include "engine/channels/CMxChannel.h"
#include "engine/channels/IOTypes.h"
#include "engine/model/CMxPropertyOwner.h"
#include "engine/model/ReadbackLag.h"

class CMxMixer;
class GlobalSettings;
class MixerTypeBase;

/** The node of one physical output of a unit: line, digital, headphone, cue or monitor.

    The monitor, cue and headphone settings are engine settings: every unit shows the same ones and they
    outlive sessions. The master unit holds them. A unit that is a remote monitor hands the user's changes
    to the master, and the master tells the remote monitors.
*/
class CMxOutput : public CMxChannel
{
public:
    CMxOutput();

    DMixer::IOType GetIOType() const { return (DMixer::IOType) m_ioType; }
    /** The channel of the unit's mixer that this output takes, -1 for none. */
    int GetSynchOut() const { return m_synchOut; }
    bool IsStereo() const { return m_stereo; }

    CMxMixer* GetMixer();
    /** Null without a mixer or while the mixer has no model. */
    MixerTypeBase* GetTopology();
    /** The output that makes a pair with this one, or null. */
    CMxOutput* GetStereoPartner (bool* isRightChannel = nullptr);
    /** The place of this output among the mixer's outputs of its I/O type. */
    void GetIOTypeIndexAndCount (int& index, int& count);

    /** What the unit can do with this output. All false or 0 without a mixer or model. */
    bool SupportsPad();
    bool SupportsHPMonitorLevel();
    int SupportsAltMon (bool requireMaster); ///< 1 or 2, the alternate monitor this output is
    int SupportsAltMonEnabled();
    bool SupportsCRPGABypass();
    bool SupportsCueOutputDestination();
    bool SupportsMixInSource();
    bool SupportsPhysicalHPMixInSource();
    bool SupportsDim();
    bool SupportsSelectedOnFrontPanel() const;
    bool SupportsSurroundOutput (bool requireMaster);
    bool SupportsSurroundFoldDown();
    bool SupportsSurroundMetering();
    bool SupportsChannelOnHW();

    /** Takes a level from the front panel, unless the user has set one here within the last 200 ms. */
    void SetCRMonitorLevelFromHardware (float dB);
    /** Whether the unit offers this output in its present mode; a right channel is not offered on its own. */
    void UpdateActiveState();

    /** Announces a change of the mixer that this output shows as its own. False when it shows none. */
    bool AnnounceMixerChange (DMixer::Property mixerProperty, const DMixer::PropValue&);

    float CRPGATaperTodB (float position);
    float dBToCRPGATaper (float dB);

    /** The two meters of the output; null once the node has lost its children. */
    CMxMeter* GetMeter (bool right) const { return m_meters[right ? 1 : 0]; }
    /** The meter of a surround channel from 2 upward, counted from 0, or null. */
    CMxMeter* GetSurroundMeter (int index) const;

    DMixer::Status RemoveAllChildren() override;
    bool ExportedAsString (DMixer::Property) override;
    void GetExportedProperties (std::set<DMixer::Property>&) override;
    void PushStateToHardware() override;
    DMixer::Status UpdateHardwareState (DMixer::Property) override;
    void CallPropertyChangeCallbacks (DMixer::Property, const DMixer::PropValue&) override;

protected:
    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyDefault (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyInfo (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;
    bool TrackChanges (DMixer::Property) override;
    DMixer::Status SaveStateToXml (juce::XmlElement*) override;
    DMixer::Status RestoreStateFromXml (const juce::XmlElement&) override;
    DMixer::Status UpdateXml (juce::XmlElement&) override;
    bool ShouldLoadPropertyOnRestoreState (DMixer::Property, juce::String& text) override;

private:
    bool IsMaster();
    bool IsRemoteMonitor();
    bool IsRightChannel() const { return m_synchOut >= 0 && (m_synchOut & 1) != 0; }
    /** 0 to 3 for a cue output, 1 or 2 for a headphone output, -1 when the sync out belongs to none of
        them. */
    int CueNumber() const;
    int HeadphoneNumber() const;

    // The settings behind the properties.
    int GetMixInSource();
    int DefaultHeadphoneSource() const;
    /** Headphones whose source can't be chosen while their unit is the master. The choice is kept for later. */
    bool HasFixedSource();
    bool GetMixToMono();
    int GetCueOutputDestination();
    bool GetAltMonitorEnable();
    float GetAltMonitorTrim();
    float GetSurroundTrimLevel();
    void SetCRToSPDIF (bool on);
    void SetCRPGABypass (bool bypass);
    DMixer::Status StoreMixInSource (int wanted, unsigned flags);
    DMixer::Status StoreCueMono (bool mono, unsigned flags);
    DMixer::Status StoreMonitorSwitch (DMixer::Property, void (GlobalSettings::*store) (bool), bool on,
                                       unsigned flags);
    DMixer::Status StoreOutputDestination (int destination, unsigned flags);
    DMixer::Status StoreMonitorLevel (float dB, unsigned flags);
    DMixer::Status StoreMonitorLevelTapered (float position);
    DMixer::Status StoreAltMonitorEnable (bool enable, unsigned flags);
    DMixer::Status StoreAltMonitorTrim (const DMixer::PropValue& dB);
    /** Announces a property on the other outputs that are the same alternate monitor. */
    void AnnounceOnAltMonitor (DMixer::Property, int number);
    DMixer::Status StoreSurround (DMixer::Property, const DMixer::PropValue&);
    DMixer::Status GetMeterProperty (DMixer::Property, DMixer::PropValue&);
    void MapSendPostFader();

    void TellRemoteMonitors (DMixer::Property, const DMixer::PropValue&, unsigned flags, int altMonitor = 0);
    void TellMaster (DMixer::Property, const DMixer::PropValue&, unsigned flags);
    void SetOtherCues (DMixer::Property, const DMixer::PropValue&, bool tellExpanders);

    void SendOther (int code, int value);
    void SendToUnit (DMixer::Property);
    void FollowOnOtherUnits (DMixer::Property, const DMixer::PropValue&);
    void SendMonoAndMute();
    void SendSurroundTrims();

    int m_ioType = DMixer::kIOLine;
    bool m_stereo = false;
    int m_selectedOnFrontPanel = 0;
    int m_synchOut = -1;
    int m_synchOut2 = -1;
    std::array<CMxMeter*, 2> m_meters{};
    std::array<CMxMeter*, 6> m_surroundMeters{};
    bool m_surroundSolo = false;
    bool m_surroundMute = false;
    int m_surroundOutputEnabled = 0;

    float m_headphoneLevel = -96.0f;
    bool m_headphoneLevelGiven = false;
    ReadbackLag m_levelLag;

    CMxPropertyOwner m_owner;
};
