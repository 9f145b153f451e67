#pragma once

#include "driver/common/CZTContainers.h"
#include "driver/common/IZTK2Device.h"
#include "driver/system/CResource.h"
#include "interface/ZTK2PluginRings.h"
#include <deque>
#include <vector>

class CDSPResourceManager;
class CSession;

/** One plug-in, or one chain of them, on a DSP.

    The program that allocated it writes audio and parameters into its buffers and calls Process(), which
    hands the DSP a group of transfers and collects those of earlier calls. The allocator may move the
    instance to another DSP at any time; the next Process() then says so (-61) and the program sends its
    parameters again.

    Process(), unloading and moving exclude each other; everything else may be called at any time.
*/
class CPluginInstance final : public CZTK2Object
{
public:
    using Members = std::vector<ZTK2PluginAllocInfo>;

    /** Memories that an instance uses only while it runs, in DSP words. */
    struct Scratch
    {
        uint32_t pm = 0;
        uint32_t dm = 0;
        uint32_t sdram = 0;
    };

    CPluginInstance();

    // ---- set-up, in this order ----

    /** Keeps one reference for each different resource. */
    ZTK2Status AddSharedResource (CSharedResource* resource);

    /** The members of a chain, or a single one. */
    ZTK2Status Initialize (const Members& members, const task_t& client, uint32_t sampleRate);
    ZTK2Status AllocateSharedBuffers (uint32_t blockSize);

    // ---- what it needs ----

    const Members& Parts() const { return m_parts; }
    const ZTK2PluginAllocInfo& AllocInfo() const { return m_parts.front(); }
    const CZTDynamicArray<CSharedResource>& SharedResources() const { return m_sharedResources; }
    const CZTDynamicArray<CPrivateResource>& PrivateResources() const { return m_privateResources; }

    bool IsSynchronous() const { return (AllocInfo().flags & ZTK2_AF_SYNCH_PLUGIN) != 0; }
    uint32_t SampleRate() const { return m_sampleRate; }
    uint32_t Load() const { return m_load; } // of all parts, hundredths of a percent
    void SetLoad (uint32_t load) { m_load = load; }
    uint32_t NumStreams() const { return AllocInfo().numInputs + AllocInfo().numOutputs; }
    uint32_t NumCountedPlugins() const { return m_numCountedParts; }
    Scratch ScratchNeeds() const { return m_scratch; }
    uint32_t CommandBandwidth() const { return m_commandBandwidth; }
    uint32_t ResponseBandwidth() const { return m_responseBandwidth; }

    /** Whether the instance may run on the DSP with this number over all units, which is on this unit. */
    bool CanLoadOnDSP (uint32_t dsp, uint64_t hardwareID) const;

    /** Whether both would run in the same input's channel. */
    bool SharesSynchInput (const CPluginInstance& other) const;

    // ---- for the allocator ----

    uint32_t Cost() const { return m_cost; }
    void SetCost (uint32_t cost) { m_cost = cost; }
    CPluginInstance* NextPlugin() const { return m_nextPlugin; }
    void SetNextPlugin (CPluginInstance* next) { m_nextPlugin = next; }

    /** The instance was loaded on this manager's DSP. */
    ZTK2Status SetDSPResourceManager (CDSPResourceManager* manager);
    CZTRef<CDSPResourceManager> DSPResourceManager() const;

    /** Takes the instance off its DSP and keeps it locked until EndRebalance(). */
    void UnloadForRebalance();
    void EndRebalance();
    void SetMovedByRebalance() { m_movedByRebalance = true; }

    /** For good. */
    void Unload();

    /** No DSP took it when it was moved: its program learns that with its next call. */
    void LosePlace()
    {
        SetErrorStatus (kZTK2ErrNotEnoughDSP);
        m_retired = true;
    }

    /** Gets no place on a DSP any more. */
    bool IsRetired() const { return m_retired; }

    // ---- for the resource manager ----

    void SetReservedBandwidth (uint32_t command, uint32_t response)
    {
        m_reservedCommand = command;
        m_reservedResponse = response;
    }
    uint32_t ReservedCommandBandwidth() const { return m_reservedCommand; }
    uint32_t ReservedResponseBandwidth() const { return m_reservedResponse; }

    /** Blocks of the DSP's memory have moved. */
    void SetMemoryMoved() { m_memoryMoved = true; }

    /** Keeps the first error; only a more negative one replaces it. Returns the previous one. */
    ZTK2Status SetErrorStatus (ZTK2Status status);
    void ClearErrorStatus() { m_errorStatus = kZTK2OK; }

    /** Marks the output of the last call as failed, so that the program does not wait for it. */
    void InvalidateStream (uint32_t reason);
    uint32_t CompletionWaits() const { return m_completionWaits; }

    // ---- for the program ----

    uint32_t Id() const { return m_id; }
    void SetId (uint32_t id) { m_id = id; }

    ZTK2Status Process (const PluginProcessParams& params, const CSession& session, uint32_t& completedTicks);

    /** Copies inputs to outputs without any DSP. */
    ZTK2Status ProcessLoopback (const PluginProcessParams& params, uint32_t& ticks);

    ZTK2Status AdjustLoad (uint32_t load);
    ZTK2Status EnableSynchProcessing (bool enable);

    uint32_t InputBufferLength() const { return m_layout.bufferWords; }
    uint32_t OutputBufferLength() const { return m_layout.bufferWords; }
    uint64_t UserModeInputBuffer (uint32_t index) const;
    uint64_t UserModeOutputBuffer (uint32_t index) const;
    uint64_t UserModeParamBuffer() const;
    uint64_t UserModeReadbackBuffer() const;

    /** Queues a message for the program. `replace`: in place of a waiting one of the same identity. */
    ZTK2Status QueueMessage (const ZTK2Message& message, bool replace);

    /** Takes the oldest messages; returns how many. */
    uint32_t ReadMessages (ZTK2Message* messages, uint32_t maxCount);

    void DumpStateToLog() const;

private:
    static constexpr uint32_t ZTK2_TICK_SIZE = ZTK2PluginRings::kTickSize;
    static constexpr uint32_t kBlockWords = ZTK2PluginRings::kTickWords;
    static constexpr uint32_t kParameterWords = ZTK2PluginRings::kParameterWords;
    static constexpr uint32_t kReadbackWords = ZTK2PluginRings::kReadbackWords;

    /** What one Process() call sent: the DSP signals the event when it has passed all of it. */
    struct TransactionGroup
    {
        CDMADescriptor* commands = nullptr;
        CDMADescriptor* responses = nullptr;
        CDMADescriptor* last = nullptr; // carries the callback
        uint32_t numTicks = 0;
        uint32_t inputOffset = 0;
        bool hasParameters = false;
        CMacEvent finished{ true }; // "CPluginInstance finished event"
    };

    /** Where the buffers lie in the shared memory, in words. */
    struct Layout
    {
        uint32_t numInputs = 0; // side-chain inputs included
        uint32_t numOutputs = 0;
        uint32_t bufferWords = 0; // of each input and output buffer
        uint32_t parameters = 0;
        uint32_t parameterWords = 0; // all rounds and parts
        uint32_t readback = 0;
        uint32_t unheard = 0; // the answer of an instance without outputs goes here

        uint32_t input (uint32_t index) const { return index * bufferWords; }
        uint32_t output (uint32_t index) const { return (numInputs + index) * bufferWords; }

        /** The offset of the next tick: the last one that fits is followed by the first, wherever the program
            started. */
        uint32_t next (uint32_t offset) const
        {
            return offset + 2 * kBlockWords <= bufferWords ? offset + kBlockWords : 0;
        }
    };
    struct Transfer;

    ~CPluginInstance() override;
    uint64_t userAddress (uint32_t word) const;
    ZTK2Status checkMember (const ZTK2PluginAllocInfo& member) const;
    void computeBandwidth (uint32_t maxParameterGroups);

    // With the instance locked.
    ZTK2Status checkFault (const CZTRef<IZTK2DSP>& dsp, bool collecting = false);
    void restartStream();
    ZTK2Status checkOffsets (const PluginProcessParams& params) const;
    bool isUnderTickInFlight (const PluginProcessParams& params) const;
    ZTK2Status compareFormat (const PluginProcessParams& params, const CSession& session) const;
    ZTK2Status fixParameters (const PluginProcessParams& params, bool translate);
    ZTK2Status _fixParameterAddresses (uint32_t* begin, uint32_t* end, uint32_t* words,
                                       uint32_t firstResource, bool translate);
    ZTK2Status collect (const CZTRef<IZTK2DSP>& dsp, uint32_t ticksToCollect, bool sendsParameters,
                        uint32_t& completedTicks);
    ZTK2Status finishOldestGroup();
    ZTK2Status _waitUntilFinished (CMacEvent& event);
    ZTK2Status submit (const PluginProcessParams& params, bool sendsParameters);
    bool addParameters (const PluginProcessParams& params, Transfer& transfer);
    bool addTick (const PluginProcessParams& params, uint32_t tick, uint32_t flags, Transfer& transfer);
    bool addReadback (const PluginProcessParams& params, Transfer& transfer);
    uint32_t fixTimedParameters (uint32_t* input);
    uint32_t takeCommandFlags (uint32_t clientFlags);
    void _unload (bool keepSynchronousInputs);

    // Descriptors are kept from call to call, so that processing allocates nothing.
    CDMADescriptor* takeDescriptor();
    void keepDescriptors (CDMADescriptor* chain);
    void _dumpSystemInfo (const TransactionGroup& group) const;

    Members m_parts;
    std::vector<uint32_t> m_firstResources; // of each part, in m_privateResources
    std::vector<uint32_t> m_parameterWords; // of each part, to send now
    task_t m_client;
    uint32_t m_sampleRate = 0;
    uint32_t m_blockSize = 0;
    std::atomic<uint32_t> m_load{ 0 };
    uint32_t m_numCountedParts = 0;
    uint32_t m_numReadbackRegions = 0;
    Scratch m_scratch;
    CZTDynamicArray<CSharedResource> m_sharedResources;
    CZTDynamicArray<CPrivateResource> m_privateResources; // the first one is the instance's own address
    std::vector<const CPrivateResource*> m_sideChains;    // among them
    uint32_t m_commandBandwidth = 0, m_responseBandwidth = 0;
    uint32_t m_reservedCommand = 0, m_reservedResponse = 0;

    uint32_t m_cost = 0;
    CPluginInstance* m_nextPlugin = nullptr;
    uint32_t m_id = 0;

    CMacMutex m_mutex; // "CPluginInstance mutex"; guards everything down to the next lock
    std::vector<CDMADescriptor*> m_freeDescriptors;
    std::vector<TransactionGroup> m_groups; // a ring; one always stays empty
    uint32_t m_firstPending = 0, m_firstFree = 0;
    uint32_t m_numPending = 0, m_numPendingParameters = 0;
    uint32_t m_maxPendingParameters = 0;
    uint32_t m_groupsSinceMessages = 0;
    bool m_reinitialise = false;

    mutable CMacMutex m_stateLock; // short: what other threads ask for while the instance is busy
    CZTRef<CDSPResourceManager> m_manager;
    CZTRef<CMacDMABuffer> m_buffer;
    Layout m_layout;
    uint32_t m_lastOutputOffset = 0, m_lastNumTicks = 0;
    std::deque<ZTK2Message> m_messages;

    std::atomic<ZTK2Status> m_errorStatus{ kZTK2OK };
    std::atomic<bool> m_memoryMoved{ false }, m_movedByRebalance{ false }, m_retired{ false };
    std::atomic<uint32_t> m_completionWaits{ 0 };
};
