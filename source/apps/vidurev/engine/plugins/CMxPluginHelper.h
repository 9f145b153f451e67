#pragma once

#include "shared/ZTPlugInInstance.h"

#include <tuple>
#include <vector>

/** The plug-ins of one channel: a row of numbered slots, of which the active ones form a chain.

    Slot 0 holds the channel's header or preamp plug-in, the next slots hold its inserts and the last one
    the disk plug-in, which sits at the channel's send point. A slot is empty, suspended (it holds a plug-in
    that is not in the chain) or active. The plug-ins run on the units' DSPs; the chain tells each of them
    its neighbours and its place in the mixer, and processes nothing but silence.

    The row owns its plug-ins and gives them back through the plug-in manager. Message thread only.
*/
class CMxPluginHelper : private ZTPlugInHost, private juce::AudioProcessorListener
{
public:
    /** @param diskSlot the last slot; the disk plug-in has it */
    explicit CMxPluginHelper (int diskSlot);
    ~CMxPluginHelper() override;

    /** Puts a plug-in, suspended, into a slot, or empties the slot with null. The plug-in that was there is
        destroyed unless `keepPrevious` says that the caller keeps it. Without `reconnect` the chain stays
        as it is. */
    void PluginInsert (ZTPlugInInstance* instance, int slot, bool reconnect, bool keepPrevious);
    void PluginRemove (int slot, bool reconnect, bool keepPrevious)
    {
        PluginInsert (nullptr, slot, reconnect, keepPrevious);
    }
    /** Empties every slot. */
    void PluginRemoveGraph();
    /** Gives a plug-in that is in no slot back to the plug-in manager. Null is ignored. */
    static void PluginDestroy (ZTPlugInInstance* instance);

    /** Takes a slot out of the chain and puts it back in. Resuming an active slot wires the chain anew. */
    void PluginSuspend (int slot);
    void PluginResume (int slot);
    void PluginSuspendGraph() { suspendAndDisconnect(); }
    void PluginResumeGraph() { resumeAndConnect(); }

    /** Who changes a mix takes rows apart before anything has fallen. Their plug-ins play on until it is their turn
        (MixOnItsWay), or until this is called. */
    void PluginEndGraph();
    /** To be called for all rows before the first one is wired: what doesn't come back, or comes elsewhere, is in others' way. */
    void PluginMakeRoom();

    /** The chain runs while the mixer and the user both have it enabled. */
    void PluginSystemEnableGraph (bool reconnect);
    void PluginSystemDisableGraph();
    void PluginUserEnableGraph (bool reconnect);
    void PluginUserDisableGraph();
    bool isGraphEnabled() const { return m_systemEnabled && m_userEnabled; }
    /** True while the chain is wired and its plug-ins run. */
    bool PluginGraphIsRunning() const { return m_processing; }

    /** The plug-in in a slot, active or suspended, or null. */
    ZTPlugInInstance* PluginInSlot (int slot) const;
    int PluginSlotCount() const { return (int) m_slots.size(); }
    bool HasInserts() const;
    /** Which plug-ins are on beside the channel's own input stage, each with the values of its parameters behind. */
    std::vector<std::vector<double>> GetPluginSettings() const;
    /** Whether one of them can change the level. */
    virtual bool HasPlugIns() const { return HasInserts(); }
    virtual bool ServesAux() const { return false; }
    /** To be called when they come or go, or get other settings: levels that change with them follow later. */
    void PlugInsMove();
    /** Before they are taken down: the unit plays on, but without them. */
    void PluginSilence();
    /** Within a MixOnItsWay::StTogether: the same until they are back. */
    void PluginSilenceMeanwhile();
    bool PluginExistsAndResumed (int slot) const;
    /** True when the plug-in got no place on a DSP. */
    bool PluginIsErrorDisabled (int slot);
    /** True when it may get one. On a unit that is switched off for plug-ins, a try would cost the others theirs. */
    bool PluginLacksPlace (int slot);
    /** Why a plug-in that is on isn't heard, in words for the user; empty when it runs, is off or isn't there. All others ask
        "kPropEffectStatus", which comes from here. */
    virtual juce::String PluginStatus (int slot);
    /** Announces what has changed about that. */
    void TellPluginStatus();
    /** The look once a second: DSPs also go by themselves. It passes rows in which all is heard, and was. */
    void CheckPluginStatus();
    /** Starts one that got no place once more, without a word when there still is none. The others of the chain
        play on. Answers whether it runs. */
    bool PluginRetry (int slot);
    bool PluginDelayCompIsOverloaded();
    void suppressDSPOverloadErrorMessages (bool suppress);

    /** What the plug-ins are told about their surroundings. Each takes effect when the chain is wired
        next. */
    void PluginSetSampleRate (double rate) { m_sampleRate = rate; }
    void PluginSetChannels (int channels) { m_channels = channels; }
    int PluginGetChannels() const { return m_channels; }
    void PluginSetHardwareChannel (int channel) { m_hardwareChannel = channel; }
    unsigned PluginGetHardwareChannel() const { return static_cast<unsigned> (m_hardwareChannel); }
    /** The send point lies after slot 0, or after the last active slot of 0 to 4. */
    void PluginSetSendBeforeInserts (bool before) { m_sendBeforeInserts = before; }
    /** While plug-ins are on their way no take goes on behind them. True when this one does so now. */
    bool PluginMoveSendPoint();
    /** Only slot 0 is in the chain. */
    void PluginSetHeaderOnly (bool headerOnly) { m_headerOnly = headerOnly; }
    void PluginSetDelayCompGroup (int group, bool reconnect);
    int PluginGetDelayCompGroup() const { return m_delayCompGroup; }
    void PluginSetTempo (float tempo);

    /** The disk plug-in. `left` and `right` are the DSP's disk channels, -1 for none. */
    void PluginSetLLMDiskEnabled (bool enabled, int left, int right);
    void PluginSetLLMDiskGain (float gain);
    /** Switches between the disk channel and the input; `mix` keeps the input beside the disk channel. */
    void PluginSetLLMDiskSwitch (bool on, bool mix);

    /** Tells the plug-ins in the chain that their neighbours may have changed. */
    void PluginChainChanged();
    /** While one lives, the channel's plug-ins are not told about changes of the chain. */
    class StSuppressChainChanged
    {
    public:
        explicit StSuppressChainChanged (CMxPluginHelper& helper)
            : m_helper (helper), m_before (std::exchange (helper.m_chainChangedSuppressed, true))
        {
        }
        ~StSuppressChainChanged() { m_helper.m_chainChangedSuppressed = m_before; }

    private:
        CMxPluginHelper& m_helper;
        bool m_before;
        JUCE_DECLARE_NON_COPYABLE (StSuppressChainChanged)
    };

    /** One timer tick of the plug-ins in the chain. */
    void PluginProcessGraph();

    /** A plug-in with its settings, as session XML keeps it. */
    static void PluginSaveStateToXml (ZTPlugInInstance* instance, juce::XmlElement* element);
    /** The known plug-in that the element names, with its settings, owned by the caller; null when it is
        not installed. */
    static ZTPlugInInstance* PluginRestoreStateFromXml (const juce::XmlElement& element);
    static void LoadStateInformation (ZTPlugInInstance* instance, const juce::XmlElement& element);
    /** Whether the plug-in goes on with settings from the element. When these are passed over, it would keep others. */
    static bool CanTakeSettings (const ZTPlugInInstance& instance, const juce::XmlElement& element);

    /** While set, no chain is taken apart or wired. */
    static void SetIgnoreSuspendAndResume (bool ignore) { sIgnoreSuspendAndResume = ignore; }

    /** The unit on which the plug-ins run, 0 when there is none. */
    virtual juce::uint64 GetHwId() { return 0; }

protected:
    /** Gives all plug-ins back. A channel whose nodes look at them calls it when those nodes are gone. */
    void PluginReleaseAll();

private:
    friend class StSuspendResume;

    struct PluginNodeInfo
    {
        ZTPlugInInstance* plugin = nullptr;
        bool active = false;
    };

    using Place = std::tuple<juce::uint64, int, int, int, int, double>;

    /** Plug-ins in their order, and what they are told about their place. */
    struct Chain
    {
        std::vector<ZTPlugInInstance*> plugIns;
        ZTPlugInInstance* sendPoint = nullptr;
        Place place;

        bool operator== (const Chain& other) const
        {
            return plugIns == other.plugIns && sendPoint == other.sendPoint && place == other.place;
        }
    };

    const PluginNodeInfo* findNode (const ZTPlugInInstance*) const;
    std::vector<ZTPlugInInstance*> findActive() const;
    Place findPlace();
    Chain findChain();
    bool isAsBefore (const Chain&);
    void endPlugIn (ZTPlugInInstance&, bool keep);
    void suspendAndDisconnect();
    void resumeAndConnect();
    bool isOnItsWay (int slot) const;
    bool AskErrorState (int slot, int question);
    void SetDiskParameter (int index, float value);

    int PluginGetNeighbors (ZTPlugInInstance& asking, void* record) override;
    int PluginGetMixerInfo (ZTPlugInInstance& asking, void* record) override;
    void audioProcessorParameterChanged (juce::AudioProcessor*, int, float) override;
    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override {}

    std::vector<PluginNodeInfo> m_slots;
    Chain m_chain; ///< as it is wired
    /** Although the row is apart. Who is in no slot any more ends with that. */
    std::vector<ZTPlugInInstance*> m_playingOn;
    int m_diskSlot;

    double m_sampleRate = 44100;
    int m_blockSize = 512;
    int m_channels = 1;
    float m_tempo = 120;
    int m_hardwareChannel = 32;
    int m_delayCompGroup = 0;
    bool m_sendBeforeInserts = true;
    bool m_sendsBeforeInserts = false; ///< as it is wired
    bool m_headerOnly = false;
    bool m_systemEnabled = true;
    bool m_userEnabled = true;
    bool m_processing = false;
    bool m_wasAnySilent = false; ///< at the last look
    bool m_isApart = false;      ///< since it was taken apart, nothing has been wired
    bool m_chainChangedSuppressed = false;
    bool m_diskSwitch = true;
    float m_diskGain = 1.0f;
    juce::AudioBuffer<float> m_audio;

    static bool sIgnoreSuspendAndResume;

    JUCE_DECLARE_NON_COPYABLE (CMxPluginHelper)
};
