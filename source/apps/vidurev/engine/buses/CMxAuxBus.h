#pragma once

#include "engine/buses/CMxMeter.h"
#include "engine/channels/ChannelMath.h"
#include "engine/channels/ChannelMeters.h"
#include "engine/channels/CMxChannel.h"
#include "engine/model/CMxPropertyOwner.h"
#include "engine/plugins/CMxInsertEffectInfo.h"
#include "engine/plugins/CMxPluginHelper.h"

class CMxMixer;
class MixerTypeBase;

/** The stereo return of an aux mix of a unit, with its fader, its sends into the cue mixes and its inserts.
    A mixer has two of them. */
class CMxAuxBus : public CMxChannel, public CMxPluginHelper
{
public:
    CMxAuxBus();
    ~CMxAuxBus() override;

    CMxMixer* GetMixer();

    /** Announces a change of the mixer that this bus shows as its own. False when it shows none. */
    bool AnnounceMixerChange (DMixer::Property mixerProperty, const DMixer::PropValue&);

    /** Whether the bus works: enabled by the user, on the master unit, and there at the present sample
        rate. */
    void UpdateActiveState();

    void AllocateHeaderPlugin();
    void DeallocateAllPlugins (bool includingHeader);

    /** One meter tick with the levels of the bus in dB. Holds are in milliseconds, -1 until cleared. */
    void DoMeters (float left, float right, std::uint32_t now, bool clipLeft, bool clipRight, int peakHold,
                   int clipHold, bool postFaderMetering);

    juce::uint64 GetHwId() override;

    bool ServesAux() const override { return true; }

    void AddedToParent() override;
    DMixer::Status RemoveAllChildren() override;
    bool ExportedAsString (DMixer::Property) override;
    void CallPropertyChangeCallbacks (DMixer::Property, const DMixer::PropValue&) override;
    void GetExportedProperties (std::set<DMixer::Property>&) override;
    void PushStateToHardware() override;
    DMixer::Status UpdateHardwareState (DMixer::Property) override;

protected:
    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyDefault (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyInfo (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;
    void NamePreset (const juce::String& name) override { m_preset = name; }
    void TimerCallback (MixerTimerPriority) override;
    DMixer::Status SaveStateToXml (juce::XmlElement*) override;
    DMixer::Status UpdateXml (juce::XmlElement&) override;
    bool ShouldLoadPropertyOnRestoreState (DMixer::Property, juce::String& text) override;
    bool TrackChanges (DMixer::Property property) override
    {
        return property == kPropMixToMono || CMxChannel::TrackChanges (property); // sessions keep it
    }

private:
    /** One of the four cue sends, HP1 to HP4 in the properties' names. */
    struct Send
    {
        float level = ChannelMath::kSilenceDB;
        float tapered = 0.0f;
        bool bypass = false;
        int postFaderOverride = -1;
    };

    static constexpr int kNumSends = 4;

    /** A channel of the unit's disk recording, held while the bus is recorded. */
    struct DiskChannel
    {
        int handle = -1;
        int number = -1;
        juce::String name;
    };

    MixerTypeBase* GetTopology();
    bool SupportsOutputDestination();
    bool IsInFirewireMode() const;
    bool IsPostFader (int send);
    void CreateMeter (int index, CMxBase& parent);
    void AddSend (const char* sendName, int send);
    void MapSendPostFader();

    DMixer::Status GetSendProperty (DMixer::Property, DMixer::PropValue&);
    DMixer::Status GetMeterProperty (DMixer::Property, DMixer::PropValue&);
    DMixer::Status StoreSendProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags);
    DMixer::Status StoreLevel (float& stored, float dB, DMixer::Property tapered);
    DMixer::Status StoreTapered (DMixer::Property, float& stored, float position, DMixer::Property level,
                                 unsigned flags);
    DMixer::Status StoreOutputDestination (int destination, unsigned flags);
    DMixer::Status StoreDiskEnabled (bool enable);
    void StoreEnabledByUser (bool enable);
    void StoreStereo (bool stereo);
    void SetOthers (DMixer::Property, const DMixer::PropValue&, unsigned flags, float delta = 0.0f);

    bool _allocateLLMDiskChannel();
    void _releaseLLMDiskChannel();
    void AnnounceDiskChannels();

    void _UpdateCRSend();
    void _UpdateHPSend (int send, bool onlyIfPostFader);
    void SendMonoAndMute();
    /** Sends a parameter that the two buses have under codes of their own. */
    void SendOther (int firstBusCode, int secondBusCode, int value);
    void SendBusLevel (unsigned bus, float gain);

    float m_effectInputFaderLevel = 0.0f;
    float m_faderLevel = 0.0f;
    float m_faderLevelTapered;
    int m_outputDestination = -1;
    int m_synchIn = 32;
    bool m_mute = false;
    bool m_mono = false;
    bool m_stereo = false;
    bool m_enabledByUser = true;
    std::array<Send, kNumSends> m_sends;
    juce::String m_preset;

    /** By EMxInputMeter; null for the sends that the model lacks. */
    std::array<CMxMeter*, kNumInputMeters> m_meters{};

    CMxInsertEffectInfo m_header;
    bool m_headerAllocated = false;

    std::array<DiskChannel, 2> m_disk;
    bool m_diskEnabled = false;
    float m_diskTrimLevel = 0.0f;
    float m_diskTrimLevelTapered;

    CMxPropertyOwner m_owner;
};
