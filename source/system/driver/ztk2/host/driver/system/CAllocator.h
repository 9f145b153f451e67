#pragma once

#include "driver/system/CDSPResourceManager.h"
#include "driver/system/CSession.h"

/** Decides which plug-in instance runs on which DSP, and knows the sessions and the shared resources.

    Each DSP says how well an instance would fit; the best one gets it. When it fits nowhere, a new
    distribution of all instances is tried out on paper, and carried out if it works.

    Lock order: device manager, allocator, plug-in instance, resource manager.
*/
class CAllocator final : public CZTK2Object
{
public:
    static constexpr uint32_t ZTK2_MAX_DELAY_COMP_GROUPS = 32;
    static constexpr uint32_t kMaxLoadLimit = 10000;

    ZTK2Status Initialize();

    // ---- DSPs ----

    ZTK2Status AddDSP (IZTK2DSP* dsp, CDeviceBus* bus);

    /** Instances on the DSP fail from now on. */
    void RemoveDSP (IZTK2DSP* dsp);
    uint32_t NumDSPs() const;
    ZTK2Status GetDSPInfo (const IZTK2DSP* dsp, ZTK2DSPInfo* info, uint32_t sampleRate);

    /** The DSP's number over all units, or -1. */
    int32_t IndexOfDSP (const IZTK2DSP* dsp) const;

    // ---- sessions ----

    void AddSession (CSession* session);

    /** Unloads its instances. Opens the shut-down gate if this session closed it. */
    void RemoveSession (CSession* session);
    uint32_t NumSessions() const;
    ZTK2Status GetSessionInfo (uint32_t index, ZTK2SessionInfo* info) const;
    void NotifySessions (uint32_t event, uint64_t argument) const;

    /** True from a new session on until 250 ms have passed without an allocation. */
    bool IsSessionStillLoading();

    // ---- shared resources ----

    /** `image`: a PluginResourceHeader and its data. Registered images stay as long as the driver. */
    ZTK2Status RegisterSharedResource (const std::vector<uint8_t>& image);
    ZTK2Status UnregisterSharedResource (uint32_t) { return kZTK2OK; }

    // ---- plug-in instances ----

    /** Makes an instance and loads it on a DSP. Waits while a shut-down is in progress. */
    ZTK2Status CreatePluginInstance (const CPluginInstance::Members& members, const CSession& session,
                                     CZTRef<CPluginInstance>* result);

    /** Unloads the instance for good. */
    void FreePluginInstance (CPluginInstance& instance);

    /** Moves every instance to the DSP before its own, if it may run there. */
    ZTK2Status RotateAllocation();

    /** Opens or closes a unit for new instances. Waits until those that are being moved have their places, which
        the plan may have on that unit. */
    void SetAllocationEnabled (IZTK2Device& device, bool enabled);

    /** Sends a message to all instances, when it is meant for all. */
    ZTK2Status SendSystemMessage (const ZTK2Message& message);

    // ---- the gate in front of new allocations ----

    /** `owner` is the session on whose behalf it closes, or null. */
    void SetShutDownInProgress (const CSession* owner);
    void ClearShutDownInProgress();
    bool ShutDownInProgress() const { return ! m_shutDownEvent.IsSignalled(); }

    // ---- settings, handed to every DSP ----

    ZTK2Status SetLoadLimit (uint32_t limit, bool enabled);
    uint32_t LoadLimit() const { return m_loadLimit; }
    bool LoadLimitEnabled() const { return m_loadLimitEnabled; }
    ZTK2Status SetBandwidthPercentHeadroom (uint32_t busType, uint32_t perMille);
    ZTK2Status SetAllocationWeighting (uint32_t freeLoad, uint32_t sharedResources);

    void DumpStateToLog() const;

private:
    void closeGate (const CSession* owner);

    using Managers = CZTDynamicArray<CDSPResourceManager>;

    /** Where an instance is to go. */
    struct Place
    {
        CPluginInstance* instance;
        CDSPResourceManager* manager; // null: it is being freed
    };

    ~CAllocator() override = default;

    // All with the mutex held.
    void applySettings (CDSPResourceManager& manager) const;
    CSharedResource* findSharedResource (uint32_t key) const;
    ZTK2Status place (CPluginInstance& instance);
    ZTK2Status _findBestScoreForPlugin (const CPluginInstance& instance, bool real, uint32_t& index) const;
    ZTK2Status loadOn (CPluginInstance& instance, CDSPResourceManager& manager);
    ZTK2Status loadOnBest (CPluginInstance& instance, uint32_t index);
    ZTK2Status rebalance (CPluginInstance& newInstance);
    ZTK2Status planRebalance (std::vector<Place>& plan);
    ZTK2Status planRotation (std::vector<Place>& plan);
    ZTK2Status carryOut (const std::vector<Place>& plan, const CPluginInstance* newInstance);
    void moveAnywhere (CPluginInstance& instance);
    void endMove (CPluginInstance& instance);
    void addToCostSortedList (CPluginInstance& instance);
    void removeFromCostSortedList (CPluginInstance& instance);
    void raiseWorstCaseLatency (const CPluginInstance& instance);
    void lowerWorstCaseLatency (const CPluginInstance& removed);
    void broadcastWorstCaseLatency (uint32_t delayCompGroup);

    ZTK2Status addSharedResources (CPluginInstance& instance, const CPluginInstance::Members& members) const;
    bool waitForShutDown (const CSession& session);

    mutable CMacMutex m_mutex; // "CAllocator mutex"; held while a DSP is loaded, which may take seconds
    CZTDynamicArray<CSharedResource> m_sharedResources;

    mutable CMacMutex m_listLock; // short; taken after the mutex
    Managers m_managers;          // changed with both held
    CZTDynamicArray<CSession> m_sessions;
    CPluginInstance* m_costSortedList = nullptr; // linked by NextPlugin(); the list holds a reference to each
    int32_t m_worstCaseLatencies[ZTK2_MAX_DELAY_COMP_GROUPS] = {};

    std::atomic<uint32_t> m_loadLimit{ kMaxLoadLimit };
    std::atomic<bool> m_loadLimitEnabled{ false };
    uint32_t m_freeLoadWeight = 100;
    uint32_t m_sharedWeight = 20;
    uint32_t m_headroom = 526;

    mutable CMacEvent m_shutDownEvent{ true }; // signalled while no shut-down is in progress
    std::atomic<const CSession*> m_shutDownOwner{ nullptr };
    std::atomic<bool> m_sessionLoading{ true };
    std::atomic<bool> m_rebalancing{ false };
    std::atomic<uint64_t> m_lastAllocation{ 0 };
};
