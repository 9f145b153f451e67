#pragma once

#include "driver/common/CZTK2DeviceMixer.h"
#include "driver/system/CDeviceBus.h"
#include "driver/system/CPluginInstance.h"
#include "driver/system/CResourcePool.h"

/** What runs on one DSP, and what still fits.

    Besides the real memories and load it keeps a second set on which the allocator tries out a new
    distribution (`real` false). Loads are in hundredths of a percent of the DSP.
*/
class CDSPResourceManager final : public CZTK2Object
{
public:
    static constexpr int32_t kNoLoadLimit = 0x7FFFFFFF;

    CDSPResourceManager (IZTK2DSP* dsp, CDeviceBus* bus);
    ZTK2Status Initialize();

    /** Forgets everything that was tried out. */
    void ResetDummyPool();

    /** The unit is gone. */
    void RemoveDSP();
    CZTRef<IZTK2DSP> DSP() const;
    uint64_t HardwareID() const { return m_hardwareID; }

    /** While an instance is being loaded, what was there before. */
    void GetDSPInfo (ZTK2DSPInfo* info, uint32_t sampleRate);

    /** How much of an empty DSP the instance takes, 0 when it does not fit on one. */
    uint32_t ComputeCost (const CPluginInstance& instance);

    /** How well the instance fits on this DSP as it is now; 0 and a status when it does not. */
    uint32_t ComputeScore (const CPluginInstance& instance, bool real, ZTK2Status* status);

    ZTK2Status LoadPlugin (CPluginInstance* instance, bool real);
    ZTK2Status UnloadPlugin (CPluginInstance* instance, bool keepSynchronousInputs);
    ZTK2Status AdjustLoad (CPluginInstance& instance, uint32_t load);
    ZTK2Status EnableSynchProcessing (bool enable, const ZTK2PluginAllocInfo& info,
                                      const CPrivateResource& instance, bool reinitialise);

    /** Held by whoever sends the DSP addresses of its memory, from asking for them until they are on the ring.
        Nothing moves meanwhile. Taken after the mutex. */
    CMacMutex& MemoryLock() { return m_memoryLock; }

    /** Where synchronous and asynchronous instances find their input samples. */
    uint32_t InputBase() const { return m_inputBase; }

    ZTK2Status QueueDescriptorLists (CDMADescriptor* commands, CDMADescriptor* responses);
    void Service();

    /** For a DSP that has lost its place among the commands: it starts afresh. Whatever was under way is given back as
        failed, so that everybody hears of it; the mixer's levels are sent again. Memory stays as it is. `isSilent`: it
        doesn't say so, but takes commands and answers none.
    */
    void RestartStream (bool isSilent = false);

    /** Takes messages from the DSP; a fault reaches every instance on it. */
    void ProcessMessages();

    /** False also while the DSP stands still: others have room, and nobody waits for it again. */
    bool AllocationEnabled() const;

    void SetShutDownInProgress() { m_shutDownInProgress = true; }
    void ClearShutDownInProgress();

    void SetLoadLimit (int32_t limit) { m_loadLimit = limit; }
    void SetBandwidthPercentHeadroom (uint32_t perMille) { m_headroom = perMille; }
    void SetAllocationWeighting (uint32_t freeLoad, uint32_t sharedResources)
    {
        m_freeLoadWeight = freeLoad;
        m_sharedWeight = sharedResources;
    }

    /** In the order in which they were loaded. */
    std::vector<CZTRef<CPluginInstance>> Instances() const;

private:
    struct Books
    {
        /** Empties the pools. Without a DSP they are for trying out. */
        void begin (const ZTK2DSPMemoryMap& map, IZTK2DSP* dsp);

        CResourcePool pools[kZTK2NumPools];
        int64_t load = 0;
    };
    struct Needs
    {
        uint64_t words[kZTK2NumPools] = {};   // that have to be found
        uint64_t present[kZTK2NumPools] = {}; // shared resources that are there already
    };
    struct Mapped
    {
        uint32_t numShared = 0;
        uint32_t numPrivate = 0;
        bool synchSlots = false;
        bool bandwidth = false;
    };

    ~CDSPResourceManager() override = default;

    // All with the mutex held.
    ZTK2Status loadPlugin (CPluginInstance& instance, CResourcePool::Load& load, Mapped& mapped);
    ZTK2Status mapResources (CPluginInstance& instance, Books& books, CResourcePool::Load& load,
                             Mapped& mapped);
    ZTK2Status growScratch (const CPluginInstance::Scratch& needs, Books& books, CResourcePool::Load& load);
    ZTK2Status reserveBandwidth (CPluginInstance& instance);
    ZTK2Status claimSynchSlots (CPluginInstance& instance);
    void _unloadPlugin (CPluginInstance& instance, const Mapped& mapped, bool keepSynchronousInputs);
    void releaseSynchSlots (CPluginInstance& instance, bool keepSynchronousInputs);
    void afterCompaction();
    ZTK2Status sendMemorySpecs (const CPluginInstance& instance, bool wait);
    ZTK2Status queueDMACommandBuffer (CMacDMABuffer* buffer, uint32_t words, bool wait);
    ZTK2Status sendSynchCommand (bool enable, const ZTK2PluginAllocInfo& info, uint32_t value,
                                 bool reinitialise);
    ZTK2DSPInfo describeBooks() const;
    Needs needsOf (const CPluginInstance& instance, const Books* books) const;

    uint32_t audioOverhead (uint32_t sampleRate) const;
    int64_t clockAdjusted (int64_t load) const { return load * m_clockFactor / 65536; }
    int64_t actualLoadLimit (uint32_t sampleRate) const;
    int64_t instanceLoad (const CPluginInstance& instance) const;
    uint32_t withHeadroom (uint32_t bandwidth) const;
    CZTRef<CZTK2DeviceMixer> mixer() const;

    mutable CMacMutex m_dspLock; // guards the pointer only
    CZTRef<IZTK2DSP> m_dsp;
    const CZTRef<CDeviceBus> m_bus;

    mutable CMacMutex m_mutex; // "CDSPResourceManager mutex"
    CMacMutex m_restartLock;   // one restart at a time
    CMacMutex m_memoryLock;
    CMacMutex m_infoLock; // short
    ZTK2DSPInfo m_lastInfo{};
    Books m_real, m_planned;
    ZTK2DSPMemoryMap m_memoryMap{};
    CZTDynamicArray<CPluginInstance> m_instances;

    std::atomic<int32_t> m_loadLimit{ 10000 };
    std::atomic<uint32_t> m_freeLoadWeight{ 100 }, m_sharedWeight{ 20 }, m_headroom{ 526 };
    std::atomic<bool> m_shutDownInProgress{ false };
    uint64_t m_hardwareID = 0;
    uint32_t m_architecture = 2;
    uint32_t m_inputBase = 0;
    bool m_audioCapable = false;
    bool m_newerFirmware = false;
    uint32_t m_overhead44 = 0, m_overhead192 = 0;
    std::atomic<uint32_t> m_sampleRate{ 44100 };
    uint32_t m_clockFactor = 0x10000; // 16.16 fixed point
};
