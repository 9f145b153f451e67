#pragma once

#include "engine/channels/ChannelMath.h"
#include "engine/channels/ChannelMeters.h"
#include "engine/channels/ChannelSends.h"
#include "engine/channels/CMxChannel.h"
#include "engine/channels/IOTypes.h"
#include "engine/channels/PreampSwitch.h"
#include "engine/model/KeptValue.h"
#include "engine/model/ReadbackLag.h"
#include "engine/plugins/CMxInsertEffectInfo.h"
#include "engine/plugins/CMxPluginHelper.h"
#include "vocabulary/PreampCallbacks.h"

#include <variant>

class CMxMeter;
class CMxMixer;
class CMxPreampEffect;
class MixerTypeBase;
class PreampModel;

/** An input channel of one mixer.

    Two inputs whose hardware numbers ("kPropFWSynchIn") differ only in the lowest bit can be linked to a
    stereo pair. The left one, with the even number, then speaks for both: it holds the plug-ins and feeds the
    buses.

    Values are kept as the user set them; the gains and codes of the unit are worked out when they are sent.
*/
class CMxInput : public CMxChannel, public CMxPluginHelper
{
public:
    CMxInput();
    ~CMxInput() override;

    //==================================================================================================================
    /** Hands one meter over to the tree. The topology calls this and AddSend when the input has joined its
        mixer. */
    void AddChildMeter (EMxInputMeter, const char* newName = nullptr);

    /** Hangs a send with its two meters below the input. */
    void AddSend (const juce::String& sendName, const juce::String& identifier, EMxInputMeter left,
                  EMxInputMeter right, DMixer::Property bypass, DMixer::Property gain,
                  DMixer::Property gainTapered, DMixer::Property pan, DMixer::Property postFaderOverride);

    /** Creates or removes the preamp child as the unit has a preamp for this input or not. */
    void updatePreampObject();

    //==================================================================================================================
    /** What the unit can do with this input. False while the input has no mixer or the mixer no topology. */
    bool SupportsPreamp();
    bool SupportsHiZ();
    bool SupportsHiZImpedance();
    bool SupportsTalkback();
    bool SupportsLinePGADisable();
    bool SupportsReferenceLevel();
    bool SupportsSRConvert() const { return m_ioType == DMixer::kIODigital; }
    bool SupportsOutputDestination();
    bool SupportsChannelOnHW();

    /** Whether a powered custom preamp owns the gain. The right channel of a pair can answer for its
        partner. */
    bool HasCustomPreamp (bool askPartner);
    /** Whether it is off only because it found no room. */
    bool HasPreampGivenUp() const;
    /** To be called when another unit has the mix: where nobody has given phantom power to the microphone that hangs there, the
        input goes off, and the user is asked. */
    void CheckPhantomPower();
    /** The pad, or the reference level of a line input, as the settings keep it for this channel. */
    bool GetPad();
    bool GetFixedLineMode();
    void SetFixedLineMode (bool on);

    //==================================================================================================================
    int GetIOType() const { return m_ioType; }
    int GetHardwareChannel() const { return m_hardwareChannel; }
    bool IsStereo() const { return m_stereo != 0; }
    bool IsSoloed() const { return m_solo != 0; }

    /** The other channel of the pair, linked or not. */
    CMxInput* GetStereoPartner (bool* isRight = nullptr);
    /** The right channel, asked of the left one of a linked pair; null for every other input. */
    CMxInput* GetLinkedRightChannel();
    /** Whether this is the right channel of a linked pair. */
    bool IsLinkedRightChannel();
    /** The record of undo, as CMxUndoableProperty counts them, before which the two were apart. A link that comes back has
        that of its first time. */
    std::int64_t GetPairedSince() { return GetSpeaker().m_pairedSince; }
    void SetPairedSince (std::int64_t record) { GetSpeaker().m_pairedSince = record; }
    /** The left channel of a linked pair, this one otherwise. */
    CMxInput& GetSpeaker() { return IsLinkedRightChannel() ? *GetStereoPartner() : *this; }

    /** The place of this input among the mixer's inputs of its I/O type, and their number. Mic and line
        are one type. */
    void GetIOTypeIndexAndCount (int& index, int& count);

    //==================================================================================================================
    juce::String GetChannelName (bool stereo);
    /** The user's name for this channel of its unit, empty when there is none. */
    juce::String GetChannelNameForDevice (bool stereo);
    juce::String GetDefaultChannelName (bool stereo);
    juce::String GetDefaultChannelBaseName();
    DMixer::Status SetChannelName (const juce::String&, bool stereo);

    /** The inputs of all units that use a direct output, and what is left as clients show it. */
    static int GetNumRoutesUsed();
    static juce::String GetRoutesAvailableStr();

    /** What a channel has because of its socket, not because of its mix. */
    static bool StaysWithSocket (DMixer::Property);
    /** Says in a copied mix, which has no link, whether it is that of a pair. */
    static constexpr auto copiedPair = "of_pair";

    //==================================================================================================================
    float dBToInputPGATaper (float dB);
    float inputPGATaperTodB (float position);
    /** Between a position and the nearest step of the unit's gain knob. */
    int ConvertNormToHWKnob (float position);
    float ConvertHWKnobToNorm (int step);

    //==================================================================================================================
    /** Some channel is soloed, or none is any more. An input that is neither soloed nor safe goes silent
        meanwhile. */
    DMixer::Status SetGlobalSoloInProgress (bool soloActive);

    /** True with an insert or a custom preamp, which can change the level. */
    bool HasPlugIns() const override;

    /** Takes a gain from the front panel, unless the user has just set one here. */
    void SetGainSettingFromHardware (float dB);
    /** Takes what somebody has set at the unit, and sends it only to the other microphone of a pair. A custom preamp's
        own values still go out, since its plug-in derives them from this one, and so do all others when asked. */
    void SetAtUnit (DMixer::Property, const DMixer::PropValue&, bool onlyThisProperty = false);
    void SetAtUnit (DMixer::Property property, int value, bool onlyThisProperty = false)
    {
        SetAtUnit (property, DMixer::PropValue::FromInt (value), onlyThisProperty);
    }
    /** To be called for all inputs before their whole unit is pushed: nothing is known of it, and their preamps
        switch side by side instead of one after the other. */
    void PrepareForUnit();
    /** The unit doesn't have all settings yet: what its panel shows is nobody's doing. */
    bool StateWaits() const;

    /** Whether the input works: switched on by the user, not lent to a DSP span, offered by the unit in
        its mode. */
    void UpdateActiveState();
    void UpdateTalkbackEnabled();
    void SetEclipsedBySpan (bool eclipsed);

    /** Amplitudes from the unit, the time in milliseconds, and how long peaks and clips are held (-1:
        until cleared). */
    void DoMetersMono (float level, juce::uint32 now, int peakHold, int clipHold);
    void DoMetersStereo (float left, float right, juce::uint32 now, int peakHold, int clipHold);

    //==================================================================================================================
    /** Puts the right plug-in in front of the inserts; the custom preamp can be passed over. */
    void AllocateHeaderPlugin (bool withoutCustomPreamp);
    void DeallocateAllPlugins (bool includingHeader);
    /** True when the plug-ins delay the signal by more than can be compensated. The user is told. */
    bool CheckForDelayCompOverload();
    /** The delay of this input's own plug-ins in samples. */
    int GetLocalLatency();
    /** The plug-in in front of the inserts. */
    const CMxInsertEffectInfo& GetHeaderPluginInfo() const { return m_header; }
    /** That one, or the custom preamp that is about to take its place. */
    ZTPlugInInstance* GetPreampPlugIn();
    /** Switches the custom preamp on the next tick, since the request may come from within that plug-in. */
    void DeferredPreampPowerChange (bool on);

    /** Tells a preamp plug-in about changes of a property, until it or the plug-in is gone. */
    DMixer::Status AddPreampListener (DMixer::Property, PreampCallbacks::Changed, void* refcon,
                                      std::uint64_t& id);
    DMixer::Status RemovePreampListener (DMixer::Property, std::uint64_t id);

    //==================================================================================================================
    // What a preamp model asks of its input.

    bool IsOnline();
    PreampSwitch& GetPreampSwitch() { return m_preampSwitch; }
    /** Asks both microphones of a pair. */
    bool IsAnyMicrophone (bool (PreampSwitch::*busy)() const);
    /** The gain of the unit's own stage, also while a model is in its place. */
    float GetOwnPreampGain() const { return m_savedPreampGain; }
    /** The knob stays where it is: it shows the model's. */
    void SetOwnPreampGain (float dB);
    CMxPreampEffect* GetPreampEffect();
    /** Another plug-in is shown there. */
    void PreampEffectChanged();

    /** A value as session XML has it. */
    juce::String GetAsText (DMixer::Property) override;
    DMixer::Status RestoreIsolatedStateFromXml (const juce::XmlElement&);
    juce::uint64 GetHwId() override;
    juce::String PluginStatus (int slot) override;

    //==================================================================================================================
    DMixer::Status Set (DMixer::Property, const DMixer::PropValue&, unsigned flags = 0) override;
    DMixer::Status RemoveAllChildren() override;
    void AddedToParent() override;
    void CallPropertyChangeCallbacks (DMixer::Property, const DMixer::PropValue&) override;
    DMixer::Status UpdateHardwareState (DMixer::Property) override;
    void PushStateToHardware() override;
    void UpdatePropertyStates() override;
    void GetExportedProperties (std::set<DMixer::Property>&) override;
    bool ExportedAsString (DMixer::Property) override;
    std::unique_ptr<juce::UndoableAction> CreateUndoableAction (DMixer::Property,
                                                                const DMixer::PropValue& newValue) override;
    bool CanComeBack (DMixer::Property, std::int64_t record) override;
    DMixer::Status FromOwnXml (juce::XmlElement&, bool createNew, std::uint64_t hardwareId) override;
    bool ContainsPreampInfo (const juce::XmlElement*) override;
    void LoadChannelStripPreampEffect (const juce::XmlElement*) override;
    void NamePreset (const juce::String& name) override { m_preset = name; }
    void NamePreampPreset (const juce::String&);
    void LoadChannelStripPreampProperties (const juce::XmlElement*) override;

protected:
    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyDefault (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyInfo (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;
    void TimerCallback (MixerTimerPriority) override;
    bool TrackChanges (DMixer::Property) override;
    bool CheckStringsForValueChange (DMixer::Property) override;
    DMixer::Status SaveStateToXml (juce::XmlElement*) override;
    DMixer::Status RestoreStateFromXml (const juce::XmlElement&) override;
    DMixer::Status UpdateXml (juce::XmlElement&) override;
    bool ShouldLoadPropertyOnRestoreState (DMixer::Property, juce::String& text) override;

private:
    /** One send as the user set it. */
    struct Send
    {
        float level = ChannelMath::kSilenceDB;
        float tapered = 0;
        float pan = 0;
        int bypass = 0;
        int postFaderOverride = -1;
    };

    /** What a property is to an input: whose it is in a pair, where its value lies, which inputs have it, and what a
        change takes along. SetProperty() has the code of those that need more. */
    struct Field
    {
        /** While two inputs are linked. */
        enum Whose
        {
            ofEach, ///< both have their own
            ofBoth, ///< both have their own, but the right one follows the left one
            ofPair ///< the left one's is the pair's: the right one shows it, and a set there is one of the pair
        };
        enum Traits : unsigned
        {
            withGain = 1,       ///< only inputs with a gain have it
            withPreamp = 2,     ///< only those with a preamp
            readOnly = 4,       ///< it shows what the plug-ins and disk channels are
            position = 8,       ///< of a fader; the counterpart is its level
            forAll = 16,        ///< a change for all inputs reaches all of them
            forAllPreamps = 32, ///< or those with a preamp
            resetAlone = 64,    ///< it goes back to its default when a channel is no right one any more
            ofSocket = 128      ///< it stays where it is when the channel is copied
        };

        template <auto member>
        static KeptValue Of (CMxInput& input, int)
        {
            return input.*member;
        }
        template <auto member>
        static KeptValue OfSend (CMxInput& input, int send)
        {
            return input.m_sends[static_cast<size_t> (send)].*member;
        }

        explicit operator bool() const { return place != nullptr; }
        bool Is (unsigned anyOf) const { return (traits & anyOf) != 0; }

        Whose whose = ofEach;
        unsigned traits = 0;
        KeptValue (*place) (CMxInput&, int index) = nullptr; ///< null when the value isn't just kept
        int index = 0;
        DMixer::Property counterpart = DMixer::kPropertyCount;
    };

    struct MeterTick
    {
        juce::uint32 now;
        int peakHold, clipHold;
    };

    /** The plug-in in front of the inserts. The plug-in manager makes all but the custom preamp. */
    enum EHeader
    {
        kLineHeader,
        kPreampHeader,
        kCustomPreamp,
        kTalkbackHeader,
        kNoHeader
    };

    /** One side of the channel's disk input. */
    struct DiskChannel
    {
        int allocation = -1; ///< the mixer's number
        int dspPort = -1;
        juce::String name;
    };

    /** Which other inputs take part when a change is made for all. */
    using GangCheck = bool (*) (CMxInput&, int argument);
    static bool IsThisInputAPreamp (CMxInput& input, int) { return input.SupportsPreamp(); }

    struct InputParameter;

    CMxMixer* GetMixer();
    MixerTypeBase* GetTopology();
    /** Switched on by the user and not lent to a DSP span. */
    bool IsInUse() const { return m_enabledByUser != 0 && ! m_eclipsedBySpan; }
    bool HasGain() const;
    /** Whether the DSP mixer applies the gain, unless there is a preamp to do it. */
    bool HasLineGain() const;
    int LedSteps();

    /** An empty one for a property of others. */
    static const Field& FindField (DMixer::Property);
    bool Has (const Field&);
    /** The left channel of the pair, asked of the right one for what is the pair's; null otherwise. */
    CMxInput* GetLeftThatHas (DMixer::Property);
    void NoteUnitHas (DMixer::Property);
    /** What the right channel has while this one, at its left, has its own: the next output, and the same of all else. */
    int GetOfRight (DMixer::Property);
    void LeadRight (CMxInput& right);
    /** Calls the function with each property of that kind that the input has, and its value. */
    template <typename Function>
    void ForEachProperty (Field::Whose, Function&&);
    /** The set of a property of its own. */
    DMixer::Status SetOwn (DMixer::Property, const DMixer::PropValue&, unsigned flags);
    DMixer::Status SetField (DMixer::Property, const DMixer::PropValue&, unsigned flags);
    DMixer::Status GetIOTypeInfo (DMixer::PropValue&);
    DMixer::Status GetOutputDestinationInfo (DMixer::PropValue&);

    DMixer::Status SetPostFaderOverride (int send, const DMixer::PropValue&, unsigned flags);
    DMixer::Status SetMainPan (DMixer::Property, const DMixer::PropValue&, unsigned flags);
    DMixer::Status SetSolo (const DMixer::PropValue&, unsigned flags);
    DMixer::Status SetPadSwitch (const DMixer::PropValue&, unsigned flags);
    DMixer::Status SetOutputDestination (const DMixer::PropValue&, unsigned flags);
    DMixer::Status SetPGADisabledInLineMode (bool disabled);
    DMixer::Status SetEnabledByUser (bool enabled);
    void SwitchPlugins (bool on, bool reconnect);
    DMixer::Status SetStereo (const DMixer::PropValue&, unsigned flags);
    /** Not while an instrument is plugged in at one of the two. */
    bool CanBeLinked();
    /** Makes a pair of this channel and its right neighbour, or two channels of a pair. */
    void ChangeStereo (bool link, CMxInput* right);
    /** What each of the two does by itself. */
    void SwitchStereo (bool link);
    void StereoHasChanged();
    /** Its mix ends; from now on it is the pair's. */
    void BecomeRightChannel();
    /** For the right channel of a pair whose left one was there first, as a session makes them. */
    void JoinPair (CMxInput& left);
    /** What the right channel shows of the pair has changed as a whole. */
    void AnnouncePair();
    void StartPlugins();
    /** For a switch that two neighbours share, linked or not. */
    void SetPartnerToo (DMixer::Property, bool on);
    void LinkPartner (CMxInput& right, bool bothHavePower);
    void ResetPartner (CMxInput& right);

    /** Applies a set to the inputs of all units when its flags ask for it. `change` is how far this one
        has moved. */
    void Gang (DMixer::Property, const DMixer::PropValue&, unsigned flags, float change = 0,
               GangCheck = nullptr, int argument = 0);

    DMixer::Status SetGain (float dB, unsigned flags);
    DMixer::Status SetGainTapered (const DMixer::PropValue&, unsigned flags);
    DMixer::Status Set48V (const DMixer::PropValue&, unsigned flags);

    bool IsPostFader (int send);
    /** The level with which a send leaves the channel. */
    float GetSendLevel (int send);
    DMixer::Status FeedBus (unsigned bus, const ChannelMath::PanPair&, float gain, bool followsFader,
                            bool rightChannel);
    DMixer::Status FeedMainSide (bool right);
    DMixer::Status FeedMainMix();
    DMixer::Status FeedSend (int send);
    DMixer::Status FeedFaderSends();

    /** Who gets a setting: the left channel of a pair sends what is the pair's for both. */
    enum Microphones : unsigned
    {
        ownMicrophone = 1,
        rightMicrophone = 2,
        bothMicrophones = 3
    };
    static const std::vector<InputParameter>& InputParameters();
    void SendParameters (DMixer::Property, unsigned microphones);
    std::optional<int> PadParameter();
    std::optional<int> LineGainParameter();
    void SendInputParam (unsigned code, int value, unsigned microphones);

    struct Levels
    {
        unsigned bus;
        std::array<float, 2> sides;
    };
    struct Setting
    {
        unsigned code;
        int value;
    };
    /** The one way by which anything that the unit is told of an input, or of the right channel beside it, leaves. */
    DMixer::Status Leave (bool ofRightChannel, const std::variant<Levels, Setting>&);

    /** Until a custom preamp that leaves is no longer heard, the unit's gain doesn't rise. */
    void KeepPreampGainDown();
    void SendCustomPreampSwitch();
    void PushWaitingState();
    void Push (std::initializer_list<DMixer::Property>);
    void PushPreamp();
    void PushMix();
    void ClearOutputDestinationOnHardware();
    DMixer::Status PushOutputDestination();

    void CreateMeters();
    void UpdateMeter (int index, float dB, const MeterTick&, float highest = 1000);
    void ClearMeters();
    /** Muted, or silenced by the solo of another channel. */
    bool IsSilent() const;

    EHeader ChooseHeader (bool withoutCustomPreamp);
    void InsertHeader (ZTPlugInInstance*);
    void ReplaceHeader (EHeader);
    void CheckHeaderPlace();
    DMixer::Status SetDiskEnabled (bool enabled);
    bool _allocateLLMDiskChannel();
    void _releaseLLMDiskChannel();
    void AnnounceDiskChannels();

    bool CanLoadPellaneXML (const juce::XmlElement&);
    void KeepSides (juce::XmlElement&);
    void FitCopy (juce::XmlElement&);
    void ClearInsertsAfter (const juce::XmlElement&);
    void CheckPowerOfOlderPair (const juce::XmlElement&);

    static constexpr char kOfflineGainText[] = "---";

    int m_ioType = DMixer::kIOUnassigned;
    int m_stereo = 0;
    std::int64_t m_pairedSince = 0; ///< that record of undo
    int m_phaseInvert = 0;
    int m_mute = 0;
    int m_solo = 0;
    int m_soloSafe = 0;
    int m_hardwareChannel = 32; ///< 32: none yet
    int m_enabledByUser = 1;
    int m_channelHidden = 0;
    int m_latency = 0;
    int m_sendBeforeInserts = 1;
    int m_talkbackEnabled = 0;
    int m_srcActive = 0;
    int m_limiter = 0;
    bool m_eclipsedBySpan = false;
    bool m_soloInProgress = false; ///< another channel is soloed, this one is not
    juce::String m_preset;

    float m_fader = 0;
    float m_faderTapered = 1;
    float m_pan[2] = { 0, 0 }; ///< of the left and of the right channel
    std::array<Send, kNumChannelSends> m_sends;

    int m_outputDestination = -1;
    int m_directOutputMonitorMix = 1;
    unsigned m_directOutputSignal = 255; ///< 255: none

    float m_gain = 0;
    float m_gainTapered = 0;
    float m_savedPreampGain = 10; ///< as GetOwnPreampGain() has it
    ReadbackLag m_gainLag;
    int m_48V = 0;
    int m_impedance = 4;
    int m_hiZImpedance = 1000000;
    int m_hiZ = 0;
    int m_lowCut = 0;
    int m_selectedOnFrontPanel = 0;
    int m_ledSteps = 0;

    CMxInsertEffectInfo m_header;
    EHeader m_headerKind = kNoHeader;
    bool m_replacingHeader = false;

    std::unique_ptr<PreampModel> m_preampModel;
    PreampSwitch m_preampSwitch;
    float m_preampOutputLevelTapered = 0;
    float m_preampOutputLevel = 0;
    float m_preampCleanOutputLevelTapered = 0;
    float m_preampCleanOutputLevel = 0;
    float m_preampPGAGain = 0;
    float m_preampMeterOffset = 0;
    float m_preampGainDisplay = 0;
    float m_preampOutputLevelDisplay = 0;
    float m_preampCleanOutputLevelDisplay = 0;
    int m_preampKnobSteps = 1;
    int m_preampSelectedParam = 0;
    juce::String m_preampGainText;

    int m_diskEnabled = 0;
    int m_diskSwitch = 0;
    int m_diskMix = 0;
    float m_diskTrim = 0;
    float m_diskTrimTapered = 0;
    DiskChannel m_disk[2]; ///< left, right

    std::array<CMxMeter*, kNumInputMeters> m_meters{};
    std::array<std::unique_ptr<CMxMeter>, kNumInputMeters> m_ownedMeters; ///< not yet handed to the tree
};
