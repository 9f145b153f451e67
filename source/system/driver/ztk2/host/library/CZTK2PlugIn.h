#pragma once

#include "library/PlugInMember.h"
#include "library/PlugInParameters.h"
#include <chrono>
#include <memory>
#include <optional>

/** A DSP plug-in instance: one effect, or a chain of them that one request runs.

    Process() sends what has changed of the parameters along with the audio, and all of them again after the
    driver has moved the instance to another DSP. The operations that begin with Chain take the sub-plug-in
    they mean; those of the interface mean the first.
*/
class CZTK2PlugIn final : public PlugInMember
{
public:
    CZTK2PlugIn() = default;

    /** Reads the record and those that follow it. A second call changes nothing. */
    ZTK2Status Init (const ZTK2PluginAllocInfo* record);

    uint32_t Release() override;
    ZTK2Status Allocate (const uint32_t* loads, const char* clientName, uint32_t sampleRate,
                         uint32_t maxFrames, uint32_t numInputs, uint32_t numOutputs) override;
    ZTK2Status Deallocate() override;
    ZTK2Status SendAllParameters() override;
    ZTK2Status SetReadbackFrequency (float) override { return kZTK2OK; }
    ZTK2Status Process (const float* const* inputs, float* const* outputs, uint32_t frames, uint32_t sum,
                        int32_t* subPlug) override;
    ZTK2Status AdjustLoad (uint32_t load) override { return ChainAdjustLoad (0, load); }
    ZTK2Status SetZeroLatency (uint32_t enabled) override;
    uint32_t ZeroLatencyEnabled() override { return m_zeroLatency; }
    ZTK2Status SetGlobalBypass (uint32_t bypassed) override;
    uint32_t GlobalBypassEnabled() override { return m_bypassed; }
    uint32_t IsSessionStillLoading() override;
    ZTK2Status GetInfo (ZTK2PluginInfo* info, uint32_t size) override;
    ZTK2Status ResetBuffering() override;
    IZTK2Driver* Driver() override { return m_driver; }
    ZTK2Status GetLatency (uint32_t* samples) override;
    ZTK2Status SetRamp (ZTK2MemSpec spec, uint32_t target, double rate, double seconds) override
    {
        return ChainSetRamp (0, spec, target, rate, seconds);
    }
    int32_t ReadMessages (ZTK2Message* messages, uint32_t maxCount) override;
    ZTK2Status ClearOldSamples() override;
    ZTK2Status SetBypassInDSP (uint32_t) override { return kZTK2ErrNotImplemented; }
    uint32_t IsChainEnd() override { return 1; }
    ZTK2Status EnableSynchProcessing (uint32_t enabled) override;
    ZTK2Status SetASIOSend (uint32_t) override { return kZTK2ErrNotImplemented; }
    uint32_t DelayCompIsOverloaded() override { return m_delayCompOverloaded || m_spanOverloaded; }
    ZTK2Status SetSideChainData (uint32_t sub, uint32_t channel, uint32_t frames,
                                 const float* samples) override;

    //==================================================================================================================
    PlugInParameters& Parameters() { return m_parameters; }

    ZTK2Status ChainAdjustLoad (uint32_t sub, uint32_t load);
    ZTK2Status ChainSetRamp (uint32_t sub, ZTK2MemSpec spec, uint32_t target, double rate, double seconds);
    bool ChainIsEnd (uint32_t sub) const { return sub + 1 == subs().size(); }

    /** What the sub-plug-in puts out goes to the computer early. Only in the mixer of a unit. */
    ZTK2Status ChainSetASIOSend (uint32_t sub, uint32_t enabled);
    uint32_t ChainHasASIOSend (uint32_t sub) const { return sub != 0 && m_asioSendSub == sub; }

    /** Leads an insert's audio on over a virtual input of its unit; kZTK2NoSynchInput ends that. */
    ZTK2Status ConfigureSpan (uint32_t position, uint32_t noASIOSend, uint32_t latency);

private:
    using Records = CZTK2DriverPlugin::Records;

    ~CZTK2PlugIn() override;

    PlugInParameters* parameters() override { return &m_parameters; }
    uint32_t subPlugNumber() const override { return 0; }

    const std::vector<SubPlugIn>& subs() const { return m_parameters.layout().all; }
    const ZTK2PluginAllocInfo& info() const { return subs()[0].info; }
    bool isSynchronous() const { return (info().flags & ZTK2_AF_SYNCH_PLUGIN) != 0; }
    bool hasInputStrip() const { return IsConsoleInsert (info()) && ! IsAuxInsert (info()); }
    uint32_t latencyUpTo (uint32_t lastSub) const;
    ZTK2Status setWord (uint32_t sub, uint32_t offset, uint32_t value);

    // Allocation.
    ZTK2Status openDriver (const char* clientName);
    ZTK2Status registerResources();
    ZTK2Status allocateLink (const uint32_t* loads, uint32_t numInputs, uint32_t numOutputs);
    Records makeRecords (uint32_t numInputs, uint32_t numOutputs) const;
    void initInputStripHeaderLatency();
    void writeStandardWords (const Records& records);
    void release();

    // Load.
    int64_t sumOfLoads() const;
    int32_t loadAdjustment() const;

    // Processing, with the mutex held.
    ZTK2Status exchange (const float* const* inputs, float* const* outputs, uint32_t frames, uint32_t sum,
                         int32_t* subPlug);
    ZTK2Status sendPending();
    ZTK2Status runLink (uint32_t ticks, bool withParameters, bool withReadback, uint32_t framesWanted);
    const float* const* inputChannels (const float* const* inputs);
    bool mayGoOn (ZTK2Status status);
    ZTK2Status reportOnce (ZTK2Status status);

    PlugInParameters m_parameters;

    ZT::CStaticMutex m_mutex; // the link and everything that moves with it
    CZTK2Driver* m_driver = nullptr;
    std::unique_ptr<CZTK2DriverPlugin> m_link;
    std::vector<uint32_t> m_resources; // registered with the driver
    uint32_t m_sampleRate = 0, m_maxFrames = 0;
    uint32_t m_latency = 0;
    uint32_t m_rampStep = 0;
    std::vector<uint32_t> m_loads; // of each sub-plug-in; 0 while it is idle
    bool m_assumeMaxLoad = false;

    std::atomic<bool> m_zeroLatency{ false }, m_bypassed{ false }, m_clearOldSamples{ false };
    bool m_limitsParameterRate = false;
    bool m_hasProcessed = false;
    bool m_parametersLost = false; // the DSP has none since the driver moved the instance, or misses some
    std::optional<std::chrono::steady_clock::time_point> m_stoodStillAt; // the DSP
    uint32_t m_framesSincePacking = 0;
    bool m_hasReported[2] = {}; // that other programs work with another format

    // An insert in the mixer of a unit gets its audio there.
    bool m_synchronousMode = false;
    bool m_synchProcessing = false; // the DSP knows
    uint32_t m_maxDelayComp = 0;
    std::atomic<bool> m_delayCompOverloaded{ false }, m_spanOverloaded{ false };
    std::atomic<uint32_t> m_asioSendSub{ 0 };

    std::vector<const float*> m_channels;
    std::vector<std::vector<float>> m_sideChains;
    std::vector<bool> m_hasSideChain; // for the next call
};
