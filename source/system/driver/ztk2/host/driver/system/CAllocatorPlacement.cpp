#include "driver/system/CAllocator.h"

#include <algorithm>

#define ZTLOG_FILE 0x26
#define ZTLOG_FACILITY kZTK2FacAllocator

// ---- the list of all instances: synchronous ones first, each kind by falling cost ----

namespace
{
bool comesBefore (const CPluginInstance& a, const CPluginInstance& b)
{
    return a.IsSynchronous() != b.IsSynchronous() ? a.IsSynchronous() : a.Cost() >= b.Cost();
}

bool hasDelayCompGroup (const CPluginInstance& instance)
{
    return instance.IsSynchronous()
           && instance.AllocInfo().delayCompGroup < CAllocator::ZTK2_MAX_DELAY_COMP_GROUPS;
}
} // namespace

void CAllocator::addToCostSortedList (CPluginInstance& instance)
{
    CPluginInstance* previous = nullptr;
    CPluginInstance* next = m_costSortedList;
    while (next != nullptr && comesBefore (*next, instance))
    {
        previous = next;
        next = next->NextPlugin();
    }
    instance.AddRef();
    instance.SetNextPlugin (next);
    if (previous != nullptr)
        previous->SetNextPlugin (&instance);
    else
        m_costSortedList = &instance;
}

/** Nothing happens to one that is not there: its unit may have been pulled out. */
void CAllocator::removeFromCostSortedList (CPluginInstance& instance)
{
    CPluginInstance* previous = nullptr;
    CPluginInstance* entry = m_costSortedList;
    while (entry != nullptr && entry != &instance)
    {
        previous = entry;
        entry = entry->NextPlugin();
    }
    if (entry == nullptr)
        return;
    if (previous != nullptr)
        previous->SetNextPlugin (instance.NextPlugin());
    else
        m_costSortedList = instance.NextPlugin();
    instance.SetNextPlugin (nullptr);
    lowerWorstCaseLatency (instance);
    instance.RemoveRef();
}

/** The instance stays in the list until its DSP has let go of it: whoever makes room for others waits for that. */
void CAllocator::FreePluginInstance (CPluginInstance& instance)
{
    instance.Unload();
    const CZTLock held (m_mutex);
    removeFromCostSortedList (instance);
}

// ---- delay compensation: each group knows its slowest member ----

void CAllocator::raiseWorstCaseLatency (const CPluginInstance& instance)
{
    if (! hasDelayCompGroup (instance))
        return;
    const uint32_t group = instance.AllocInfo().delayCompGroup;
    m_worstCaseLatencies[group] =
        std::max (m_worstCaseLatencies[group], int32_t (instance.AllocInfo().latency));
    broadcastWorstCaseLatency (group);
}

void CAllocator::lowerWorstCaseLatency (const CPluginInstance& removed)
{
    if (! hasDelayCompGroup (removed))
        return;
    const uint32_t group = removed.AllocInfo().delayCompGroup;
    if (m_worstCaseLatencies[group] != int32_t (removed.AllocInfo().latency))
        return;
    int32_t worst = 0;
    for (const CPluginInstance* other = m_costSortedList; other != nullptr; other = other->NextPlugin())
        if (hasDelayCompGroup (*other) && other->AllocInfo().delayCompGroup == group)
            worst = std::max (worst, int32_t (other->AllocInfo().latency));
    if (worst == m_worstCaseLatencies[group])
        return;
    m_worstCaseLatencies[group] = worst;
    broadcastWorstCaseLatency (group);
}

void CAllocator::broadcastWorstCaseLatency (uint32_t delayCompGroup)
{
    ZTASSERT (delayCompGroup < ZTK2_MAX_DELAY_COMP_GROUPS);
    ZTK2Message message{};
    message.type = kZTK2MessageDelayComp;
    message.values[0] = uint32_t (m_worstCaseLatencies[delayCompGroup]);
    message.values[1] = delayCompGroup;
    for (CPluginInstance* member = m_costSortedList; member != nullptr; member = member->NextPlugin())
        if (hasDelayCompGroup (*member) && member->AllocInfo().delayCompGroup == delayCompGroup)
            member->QueueMessage (message, true);
}

ZTK2Status CAllocator::SendSystemMessage (const ZTK2Message& message)
{
    if (message.word0 != kZTK2MessageToAll)
        return kZTK2OK;
    const CZTLock held (m_mutex);
    for (CPluginInstance* instance = m_costSortedList; instance != nullptr; instance = instance->NextPlugin())
        if (const ZTK2Status status = instance->QueueMessage (message, true); ZTFAILED (status))
            return status;
    return kZTK2OK;
}

// ---- a new instance ----

ZTK2Status CAllocator::addSharedResources (CPluginInstance& instance,
                                           const CPluginInstance::Members& members) const
{
    const CZTLock held (m_mutex);
    for (const ZTK2PluginAllocInfo& member : members)
        for (uint32_t i = 0; i < member.numResources; ++i)
        {
            CSharedResource* const resource = findSharedResource (uint32_t (member.resources[i]));
            if (resource == nullptr)
            {
                ZTLOG (1, member.resources[i], member.pluginID);
                return kZTK2ErrInvalidSharedResource;
            }
            if (const ZTK2Status status = instance.AddSharedResource (resource); ZTFAILED (status))
                return status;
        }
    return kZTK2OK;
}

ZTK2Status CAllocator::CreatePluginInstance (const CPluginInstance::Members& members, const CSession& session,
                                             CZTRef<CPluginInstance>* pRetPI)
{
    for (const ZTK2PluginAllocInfo& member : members)
        ZTLOG (3, member.pluginID, member.load, member.flags, member.chainID);
    if (! ZTASSERT (pRetPI) || members.empty())
        return kZTK2ErrInvalidArgument;
    if (! waitForShutDown (session))
        return kZTK2ErrInvalidArgument;
    if (m_sessionLoading)
        m_lastAllocation = CZTOS::Uptime();
    if (NumDSPs() == 0)
        return kZTK2ErrNoDSPs;

    const auto instance = CZTRef<CPluginInstance>::adopt (new CPluginInstance);
    ZTK2Status status = addSharedResources (*instance, members);
    if (ZTSUCCEEDED (status))
        status = instance->Initialize (members, session.Client(), session.SampleRate());
    if (ZTSUCCEEDED (status))
        status = instance->AllocateSharedBuffers (session.BlockSize());
    if (ZTFAILED (status))
        return status;

    const CZTLock held (m_mutex);
    status = session.IsClosed() ? kZTK2ErrNotAllocated
                                : place (*instance); // its program may have died in the queue
    if (ZTSUCCEEDED (status))
    {
        raiseWorstCaseLatency (*instance);
        *pRetPI = instance;
        return status;
    }
    ZTLOG (2, instance->AllocInfo().pluginID, status);
    removeFromCostSortedList (*instance);
    return status;
}

ZTK2Status CAllocator::place (CPluginInstance& instance)
{
    if (m_managers.NumObjects() == 0)
        return kZTK2ErrNoDSPs;
    const uint32_t cost = m_managers[0]->ComputeCost (instance);
    if (cost < 1)
        return kZTK2ErrNotEnoughDSP;
    instance.SetCost (cost);
    addToCostSortedList (instance);

    uint32_t index = 0;
    const ZTK2Status status = _findBestScoreForPlugin (instance, true, index);
    if (ZTSUCCEEDED (status))
        return loadOnBest (instance, index);
    return m_managers.NumObjects() > 1 && status != kZTK2ErrNotEnoughBandwidth ? rebalance (instance)
                                                                               : status;
}

ZTK2Status CAllocator::_findBestScoreForPlugin (const CPluginInstance& instance, bool real,
                                                uint32_t& index) const
{
    uint32_t best = 0;
    ZTK2Status aggregate = kZTK2ErrNoDSPs;
    for (uint32_t i = 0; i < m_managers.NumObjects(); ++i)
    {
        CDSPResourceManager& manager = *m_managers[i];
        if (! manager.AllocationEnabled() || ! instance.CanLoadOnDSP (i, manager.HardwareID()))
        {
            ZTLOG (4, i);
            continue;
        }
        ZTK2Status status = kZTK2OK;
        const uint32_t score = manager.ComputeScore (instance, real, &status);
        if (score > best)
        {
            best = score;
            index = i;
        }
        if (ZTFAILED (status))
            aggregate = aggregate == kZTK2ErrNoDSPs || aggregate == status ? status : kZTK2ErrNotEnoughDSP;
    }
    return best > 0 ? kZTK2OK : aggregate;
}

ZTK2Status CAllocator::loadOn (CPluginInstance& instance, CDSPResourceManager& manager)
{
    if (! manager.AllocationEnabled())
        return kZTK2ErrRequestTimedOut;
    ZTK2Status status = manager.LoadPlugin (&instance, true);
    if (ZTFAILED (status))
        return status;
    status = instance.SetDSPResourceManager (&manager);
    if (ZTFAILED (status))
        manager.UnloadPlugin (&instance, false);
    return status;
}

/** `index` is the DSP with the best score. One that stands still or was pulled out meanwhile has none any more, and
    the next best one takes the instance. */
ZTK2Status CAllocator::loadOnBest (CPluginInstance& instance, uint32_t index)
{
    ZTK2Status status = loadOn (instance, *m_managers[index]);
    for (uint32_t i = 1; i < m_managers.NumObjects() && ZTFAILED (status); ++i)
    {
        if (m_managers[index]->AllocationEnabled()
            || ZTFAILED (_findBestScoreForPlugin (instance, true, index)))
            break;
        status = loadOn (instance, *m_managers[index]);
    }
    return status;
}

// ---- moving instances ----

ZTK2Status CAllocator::planRebalance (std::vector<Place>& plan)
{
    ZTK2Status status = kZTK2OK;
    for (CPluginInstance* instance = m_costSortedList; instance != nullptr && ZTSUCCEEDED (status);
         instance = instance->NextPlugin())
    {
        plan.push_back ({ instance, nullptr });
        if (instance->IsRetired())
            continue;
        uint32_t index = 0;
        status = _findBestScoreForPlugin (*instance, false, index);
        if (ZTSUCCEEDED (status))
            status = m_managers[index]->LoadPlugin (instance, false);
        if (ZTSUCCEEDED (status))
            plan.back().manager = m_managers[index];
        else
            ZTLOG (2, instance->AllocInfo().pluginID, status);
    }
    for (CDSPResourceManager* const manager : m_managers)
        manager->ResetDummyPool();
    return status;
}

/** Everybody goes where the plan has him, and not where he would fit best by now: whoever is freed meanwhile would
    change that, and the last ones might find no room. */
ZTK2Status CAllocator::rebalance (CPluginInstance& newInstance)
{
    for (CPluginInstance* other = m_costSortedList; other != nullptr; other = other->NextPlugin())
        if (other != &newInstance && ! other->IsRetired() && other->SharesSynchInput (newInstance))
            return kZTK2ErrSynchSlotOccupied; // else the new one could be there first
    std::vector<Place> plan;
    const ZTK2Status status = planRebalance (plan);
    return ZTFAILED (status) ? status : carryOut (plan, &newInstance);
}

/** The result is that of the new instance, if there is one. */
ZTK2Status CAllocator::carryOut (const std::vector<Place>& plan, const CPluginInstance* newInstance)
{
    ZTK2Status result = kZTK2OK;
    m_rebalancing = true;
    for (const Place& place : plan)
        if (place.instance != newInstance)
            place.instance->UnloadForRebalance();
    std::vector<CPluginInstance*> homeless; // because a unit was pulled out just now
    for (const Place& place : plan)
    {
        const bool isWanted = place.manager != nullptr && ! place.instance->IsRetired();
        const ZTK2Status status = isWanted ? loadOn (*place.instance, *place.manager) : kZTK2OK;
        if (place.instance == newInstance)
            result = status;
        else if (ZTASSERT (status == kZTK2OK))
            endMove (*place.instance);
        else
            homeless.push_back (place.instance);
    }
    for (CPluginInstance* const instance : homeless)
    {
        moveAnywhere (*instance);
        endMove (*instance);
    }
    IOLog ("ZTK2System: ...Rebalancing completed.\n");
    m_rebalancing = false;
    if (m_sessionLoading)
        m_lastAllocation = CZTOS::Uptime();
    return result;
}

/** The instance is unloaded and locked. */
void CAllocator::moveAnywhere (CPluginInstance& instance)
{
    uint32_t index = 0;
    ZTK2Status status = _findBestScoreForPlugin (instance, true, index);
    if (ZTSUCCEEDED (status))
        status = loadOnBest (instance, index);
    if (ZTSUCCEEDED (status))
        return;
    ZTLOG (1, instance.AllocInfo().pluginID, status);
    instance.LosePlace();
}

void CAllocator::endMove (CPluginInstance& instance)
{
    instance.SetMovedByRebalance();
    instance.EndRebalance();
}

/** Everybody goes one DSP down, those of the first one to the last. Those that are bound to their DSP or to their unit
    stay where they are. */
ZTK2Status CAllocator::planRotation (std::vector<Place>& plan)
{
    ZTK2Status status = kZTK2OK;
    const uint32_t numDSPs = m_managers.NumObjects();
    for (uint32_t target = 0; target < numDSPs; ++target)
    {
        CDSPResourceManager* const from = m_managers[(target + 1) % numDSPs];
        CDSPResourceManager* const to = m_managers[target];
        auto instances = from->Instances();
        if (target + 1 < numDSPs)
            std::reverse (instances.begin(), instances.end());
        for (const auto& instance : instances)
            if (instance->IsRetired())
                plan.push_back ({ instance.get(), nullptr });
            else if (to->AllocationEnabled() && instance->CanLoadOnDSP (target, to->HardwareID()))
                plan.push_back ({ instance.get(), to });
            else if (ZTSUCCEEDED (status))
                status = from->LoadPlugin (instance.get(), false);
    }
    for (const Place& place : plan)
        if (place.manager != nullptr && ZTSUCCEEDED (status))
            status = place.manager->LoadPlugin (place.instance, false);
    for (CDSPResourceManager* const manager : m_managers)
        manager->ResetDummyPool();
    return status;
}

ZTK2Status CAllocator::RotateAllocation()
{
    const CZTLock held (m_mutex);
    if (m_managers.NumObjects() == 0)
        return kZTK2ErrNoDSPs;
    if (m_managers.NumObjects() == 1)
        return kZTK2OK;
    std::vector<Place> plan;
    const ZTK2Status status = planRotation (plan);
    return ZTFAILED (status) ? status : carryOut (plan, nullptr);
}

void CAllocator::SetAllocationEnabled (IZTK2Device& device, bool enabled)
{
    const CZTLock held (m_mutex);
    device.SetAllocationEnabled (enabled);
}
