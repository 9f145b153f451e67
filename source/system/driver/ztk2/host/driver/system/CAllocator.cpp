#include "driver/system/CAllocator.h"

#include <algorithm>
#include <cstring>

#define ZTLOG_FILE 0x25
#define ZTLOG_FACILITY kZTK2FacAllocator

namespace
{
constexpr uint32_t kMaxHeadroom = 1000;
constexpr uint64_t kSessionLoadingTime = 250000000; // ns
constexpr uint32_t kUnpluggedReason = 1;
} // namespace

ZTK2Status CAllocator::Initialize() { return kZTK2OK; }

// ---- DSPs ----

void CAllocator::applySettings (CDSPResourceManager& manager) const
{
    manager.SetLoadLimit (m_loadLimitEnabled ? int32_t (m_loadLimit) : CDSPResourceManager::kNoLoadLimit);
    manager.SetAllocationWeighting (m_freeLoadWeight, m_sharedWeight);
    manager.SetBandwidthPercentHeadroom (m_headroom);
}

ZTK2Status CAllocator::AddDSP (IZTK2DSP* dsp, CDeviceBus* bus)
{
    const auto manager = CZTRef<CDSPResourceManager>::adopt (new CDSPResourceManager (dsp, bus));
    const ZTK2Status status = manager->Initialize();
    if (ZTFAILED (status))
    {
        ZTLOG (1, dsp->Index(), status);
        return status;
    }
    const CZTLock held (m_mutex);
    applySettings (*manager);
    const CZTLock changing (m_listLock);
    return m_managers.Add (manager.get());
}

void CAllocator::RemoveDSP (IZTK2DSP* dsp)
{
    const CZTLock held (m_mutex);
    for (uint32_t i = 0; i < m_managers.NumObjects(); ++i)
    {
        const CZTRef<CDSPResourceManager> manager (m_managers[i]);
        if (manager->DSP().get() != dsp)
            continue;
        for (const auto& instance : manager->Instances())
        {
            instance->SetErrorStatus (kZTK2ErrUnplugged);
            instance->InvalidateStream (kUnpluggedReason);
            removeFromCostSortedList (*instance); // it will not run again, and needs no room elsewhere
        }
        manager->RemoveDSP();
        const CZTLock changing (m_listLock);
        m_managers.RemoveAtIndex (i);
        return;
    }
}

uint32_t CAllocator::NumDSPs() const
{
    const CZTLock held (m_listLock);
    return m_managers.NumObjects();
}

int32_t CAllocator::IndexOfDSP (const IZTK2DSP* dsp) const
{
    const CZTLock held (m_listLock);
    for (uint32_t i = 0; i < m_managers.NumObjects(); ++i)
        if (m_managers[i]->DSP().get() == dsp)
            return int32_t (i);
    return -1;
}

ZTK2Status CAllocator::GetDSPInfo (const IZTK2DSP* dsp, ZTK2DSPInfo* info, uint32_t sampleRate)
{
    CZTRef<CDSPResourceManager> manager;
    {
        const CZTLock held (m_listLock);
        for (CDSPResourceManager* const candidate : m_managers)
            if (candidate->DSP().get() == dsp)
                manager = CZTRef<CDSPResourceManager> (candidate);
    }
    if (manager == nullptr)
        return kZTK2ErrNotFound;
    manager->GetDSPInfo (info, sampleRate);
    return kZTK2OK;
}

// ---- sessions ----

void CAllocator::AddSession (CSession* session)
{
    m_sessionLoading = true;
    const CZTLock held (m_listLock);
    m_sessions.Add (session);
}

void CAllocator::RemoveSession (CSession* session)
{
    {
        const CZTLock held (m_listLock);
        m_sessions.Remove (session);
    }
    bool hasStrips = false;
    session->ForEachPluginInstance ([&hasStrips] (const CPluginInstance& instance)
                                    { hasStrips |= instance.IsSynchronous(); });
    if (hasStrips && ! ShutDownInProgress())
        closeGate (session); // the mixer has died: its units play on with the inserts that they have
    session->ForEachPluginInstance ([this] (CPluginInstance& instance) { FreePluginInstance (instance); });
    if (m_shutDownOwner == session)
        ClearShutDownInProgress();
}

uint32_t CAllocator::NumSessions() const
{
    const CZTLock held (m_listLock);
    return m_sessions.NumObjects();
}

ZTK2Status CAllocator::GetSessionInfo (uint32_t index, ZTK2SessionInfo* info) const
{
    const CZTLock held (m_listLock);
    if (index >= m_sessions.NumObjects())
        return kZTK2ErrNotFound;
    m_sessions[index]->GetInfo (info);
    return kZTK2OK;
}

void CAllocator::NotifySessions (uint32_t event, uint64_t argument) const
{
    const CZTLock held (m_listLock);
    for (const CSession* const session : m_sessions)
        session->SendNotification (event, argument);
}

bool CAllocator::IsSessionStillLoading()
{
    if (! m_sessionLoading)
        return false;
    if (m_rebalancing || CZTOS::Uptime() - m_lastAllocation <= kSessionLoadingTime)
        return true;
    ZTLOG (3, m_lastAllocation.load());
    m_sessionLoading = false;
    return false;
}

// ---- shared resources ----

CSharedResource* CAllocator::findSharedResource (uint32_t key) const
{
    const auto* const found =
        std::find_if (m_sharedResources.begin(), m_sharedResources.end(),
                      [key] (const CSharedResource* resource) { return resource->Key() == key; });
    return found != m_sharedResources.end() ? *found : nullptr;
}

ZTK2Status CAllocator::RegisterSharedResource (const std::vector<uint8_t>& image)
{
    PluginResourceHeader header{};
    if (image.size() >= sizeof (header))
        std::memcpy (&header, image.data(), sizeof (header));
    if ((header.magic != kPluginResourceMagic && header.magic != kPluginResourceMagicHost)
        || header.length == 0 || header.functionalSize == 0)
    {
        ZTLOG (1, header.id, header.magic);
        return kZTK2ErrInvalidSharedResource;
    }

    const CZTLock held (m_mutex);
    const uint32_t key = header.id | uint32_t (header.architecture) << 24;
    if (CSharedResource* const known = findSharedResource (key))
    {
        if (known->IsOverwritable())
            ZTLOG (3, header.id, known->Update (image));
        return kZTK2OK;
    }
    const auto resource = CZTRef<CSharedResource>::adopt (CSharedResource::Create (image));
    const ZTK2Status status =
        resource != nullptr ? m_sharedResources.Add (resource.get()) : kZTK2ErrInvalidArgument;
    ZTLOG (3, header.id, header.type == kResourceDMOverwritable ? uint32_t (kResourceDM) : header.type);
    ZTASSERT (ZTSUCCEEDED (status));
    return status;
}

// ---- the gate ----

void CAllocator::closeGate (const CSession* owner)
{
    m_shutDownOwner = owner;
    m_shutDownEvent.Reset();
    const CZTLock held (m_mutex);
    for (CDSPResourceManager* const manager : m_managers)
        manager->SetShutDownInProgress();
}

void CAllocator::SetShutDownInProgress (const CSession* owner)
{
    closeGate (owner);
    if (owner != nullptr && owner->IsClosed())
        ClearShutDownInProgress(); // its program died meanwhile, and nobody else would
}

void CAllocator::ClearShutDownInProgress()
{
    if (! ShutDownInProgress())
        return; // programs that start do not wait for those that load plug-ins
    {
        const CZTLock held (m_mutex);
        for (CDSPResourceManager* const manager : m_managers)
            manager->ClearShutDownInProgress();
    }
    m_shutDownOwner = nullptr;
    m_shutDownEvent.Signal();
}

/** False when the program that waits is gone. */
bool CAllocator::waitForShutDown (const CSession& session)
{
    constexpr uint32_t sliceMs = 200;
    while (! session.IsClosed())
        if (m_shutDownEvent.Wait (sliceMs) == 0)
            return true;
    return false;
}

// ---- settings ----

ZTK2Status CAllocator::SetLoadLimit (uint32_t limit, bool enabled)
{
    const CZTLock held (m_mutex);
    m_loadLimit = std::min (limit, kMaxLoadLimit);
    m_loadLimitEnabled = enabled;
    for (CDSPResourceManager* const manager : m_managers)
        applySettings (*manager);
    return kZTK2OK;
}

ZTK2Status CAllocator::SetBandwidthPercentHeadroom (uint32_t, uint32_t perMille)
{
    const CZTLock held (m_mutex);
    m_headroom = std::min (perMille, kMaxHeadroom);
    for (CDSPResourceManager* const manager : m_managers)
        applySettings (*manager);
    return kZTK2OK;
}

ZTK2Status CAllocator::SetAllocationWeighting (uint32_t freeLoad, uint32_t sharedResources)
{
    const CZTLock held (m_mutex);
    m_freeLoadWeight = freeLoad;
    m_sharedWeight = sharedResources;
    for (CDSPResourceManager* const manager : m_managers)
        applySettings (*manager);
    return kZTK2OK;
}

void CAllocator::DumpStateToLog() const
{
    const CZTLock held (m_listLock);
    ZTLOG (3, m_managers.NumObjects(), m_sessions.NumObjects());
    for (const CSession* const session : m_sessions)
        session->DumpStateToLog();
}
