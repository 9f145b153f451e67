#include "driver/system/CDSPResourceManager.h"
#include "interface/ZTK2Models.h"

#include <algorithm>

#define ZTLOG_FILE 0x24
#define ZTLOG_FACILITY kZTK2FacResourceManager

namespace
{
/** Messages to the DSP. */
enum ManagerMessage : uint32_t
{
    kMsgMemorySpecs = 0x00150000,
    kMsgSynchConsole = 0x001F0004,
    kMsgSynchOther = 0x00200004,
    kMsgConnect = 0x00230002
};

constexpr int64_t kFullLoad = 10000;
constexpr int64_t kMaxOverload = 1000 * kFullLoad; // times any weight fits in 64 bits
constexpr uint32_t kNewerFirmwareFrom = 0x030C0000;
constexpr uint32_t kSlowBusCapacity = 0x0C7FFFFF;
constexpr uint32_t kSixDSPClockFactor = 0x1046A;
constexpr uint32_t kConsoleInsert = 1;
constexpr uint32_t kOldVirtualInputs = 24; // older firmware has none from here on
constexpr uint32_t kDMACommandTimeoutMs = 6000;
constexpr uint32_t kPoolWeight = 20;
} // namespace

void CDSPResourceManager::Books::begin (const ZTK2DSPMemoryMap& map, IZTK2DSP* dsp)
{
    pools[kResourceCode].Initialize (dsp, kResourceCode, map.codeStart, map.codeSize, 0);
    pools[kResourceDM].Initialize (dsp, kResourceDM, map.dmStart, map.dmSize, map.dmScratch);
    pools[kResourcePM].Initialize (dsp, kResourcePM, map.pmStart, map.pmSize, map.pmScratch);
    pools[kResourceSDRAM].Initialize (dsp, kResourceSDRAM, map.sdramStart, map.sdramSize, map.sdramScratch);
    load = 0;
}

CDSPResourceManager::CDSPResourceManager (IZTK2DSP* dsp, CDeviceBus* bus) : m_dsp (dsp), m_bus (bus) {}

ZTK2Status CDSPResourceManager::Initialize()
{
    CZTLock held (m_mutex);
    ZTK2Status status = m_dsp->GetProperty (kDSPMemoryMap, &m_memoryMap, sizeof (m_memoryMap));
    if (ZTFAILED (status))
        return status;
    m_inputBase = m_memoryMap.dmStart;
    m_real.begin (m_memoryMap, m_dsp.get());

    ZTK2DeviceInfo info{};
    IZTK2Device* const device = m_dsp->Device();
    m_hardwareID = device->Hwid();
    status = device->GetDeviceInfo (&info, sizeof (info));
    if (ZTFAILED (status))
        return status;
    m_architecture = m_dsp->Property (kDSPArchitecture);
    ZTLOG (3, m_dsp->Index(), m_architecture == 0 ? 21369 : 21469);

    m_audioCapable = ZTK2Models::IsInterface (info.type);
    if (m_audioCapable)
    {
        const bool smallMixer = info.type == kZTK2VeskFirewire || info.type == kZTK2Vesk;
        m_newerFirmware = info.firmwareVersion >= kNewerFirmwareFrom;
        m_overhead44 = smallMixer ? 90 : 110;
        m_overhead192 = smallMixer ? 190 : 200;
    }
    if (ZTK2Models::Has (info.type, ZTK2Model::sixDSPs))
        m_clockFactor = kSixDSPClockFactor;
    held.unlock();
    ResetDummyPool();
    return kZTK2OK;
}

void CDSPResourceManager::ResetDummyPool()
{
    const CZTLock held (m_mutex);
    m_planned.begin (m_memoryMap, nullptr);
}

CZTRef<IZTK2DSP> CDSPResourceManager::DSP() const
{
    const CZTLock held (m_dspLock);
    return m_dsp;
}

void CDSPResourceManager::RemoveDSP()
{
    {
        const CZTLock held (m_dspLock);
        m_dsp = nullptr;
    }
    const CZTLock held (m_mutex);
    for (CResourcePool& pool : m_real.pools)
        pool.RemoveDSP();
}

CZTRef<CZTK2DeviceMixer> CDSPResourceManager::mixer() const
{
    const CZTRef<IZTK2DSP> dsp = DSP();
    return dsp != nullptr ? dsp->Device()->Query<CZTK2DeviceMixer>() : nullptr;
}

bool CDSPResourceManager::AllocationEnabled() const
{
    const CZTRef<IZTK2DSP> dsp = DSP();
    return dsp != nullptr && dsp->Device()->Connected() && dsp->Device()->AllocationEnabled()
           && ! dsp->StandsStill();
}

std::vector<CZTRef<CPluginInstance>> CDSPResourceManager::Instances() const
{
    const CZTLock held (m_mutex);
    std::vector<CZTRef<CPluginInstance>> instances;
    for (CPluginInstance* const instance : m_instances)
        instances.emplace_back (instance);
    return instances;
}

// ---- load arithmetic ----

uint32_t CDSPResourceManager::audioOverhead (uint32_t sampleRate) const
{
    const uint64_t rate = sampleRate != 0 ? sampleRate : m_sampleRate.load();
    if (! m_audioCapable)
        return 0;
    return uint32_t (rate <= 100000 ? rate * m_overhead44 / 44100 : rate * m_overhead192 / 192000);
}

int64_t CDSPResourceManager::actualLoadLimit (uint32_t sampleRate) const
{
    return std::max<int64_t> (int64_t (m_loadLimit) - clockAdjusted (audioOverhead (sampleRate)), 0);
}

int64_t CDSPResourceManager::instanceLoad (const CPluginInstance& instance) const
{
    int64_t load = clockAdjusted (instance.Load());
    if (! instance.IsSynchronous() && m_audioCapable)
    {
        const uint64_t perStream = uint64_t (instance.SampleRate()) * 22 / 44100;
        load += clockAdjusted (int64_t (std::max (instance.NumStreams(), 1u) * perStream / 2));
    }
    return load;
}

ZTK2Status CDSPResourceManager::AdjustLoad (CPluginInstance& instance, uint32_t load)
{
    const CZTLock held (m_mutex);
    const int64_t delta = int64_t (load) - int64_t (instance.Load());
    const int64_t newLoad = m_real.load + clockAdjusted (delta);
    if (delta > 0 && newLoad >= actualLoadLimit (instance.SampleRate()))
        return kZTK2ErrNotEnoughCycles;
    m_real.load = std::max<int64_t> (newLoad, 0);
    instance.SetLoad (load);
    return kZTK2OK;
}

// ---- does it fit? ----

/** Without books every resource counts as missing. */
CDSPResourceManager::Needs CDSPResourceManager::needsOf (const CPluginInstance& instance,
                                                         const Books* books) const
{
    Needs needs;
    for (CSharedResource* const resource : instance.SharedResources())
    {
        if (! resource->SupportsArchitecture (m_architecture))
            continue;
        const ZTK2ResourceType pool = resource->Pool();
        const bool present =
            books != nullptr && books->pools[pool].ResourceAddress (resource) != CResource::kNotMapped;
        (present ? needs.present : needs.words)[pool] += resource->FunctionalSize();
    }
    for (CPrivateResource* const resource : instance.PrivateResources())
        needs.words[resource->Pool()] += resource->FunctionalSize();
    return needs;
}

uint32_t CDSPResourceManager::ComputeCost (const CPluginInstance& instance)
{
    const CZTLock held (m_mutex);
    if (DSP() == nullptr)
        return 0;
    m_sampleRate = instance.SampleRate() != 0 ? instance.SampleRate() : m_sampleRate.load();
    const int64_t load = instanceLoad (instance);
    if (load >= actualLoadLimit (0))
    {
        ZTLOG (2, load, actualLoadLimit (0));
        return 0;
    }
    const Needs needs = needsOf (instance, nullptr);
    uint64_t cost = 1 + uint64_t (load) * 100 / kFullLoad;
    for (uint32_t i = 0; i < kZTK2NumPools; ++i)
    {
        const uint64_t size = m_real.pools[i].Size();
        if (needs.words[i] > size)
        {
            ZTLOG (2, i, needs.words[i], size);
            return 0;
        }
        cost += size > 0 ? needs.words[i] * 100 / size : 0;
    }
    return uint32_t (cost);
}

uint32_t CDSPResourceManager::withHeadroom (uint32_t bandwidth) const
{
    return uint32_t (
        std::min<uint64_t> (bandwidth + (uint64_t (bandwidth) * m_headroom + 500) / 1000, 0xFFFFFFFF));
}

uint32_t CDSPResourceManager::ComputeScore (const CPluginInstance& instance, bool real, ZTK2Status* status)
{
    const CZTLock held (m_mutex);
    const auto refuse = [status] (ZTK2Status reason)
    {
        *status = reason;
        return 0u;
    };
    const CZTRef<IZTK2DSP> dsp = DSP();
    if (dsp == nullptr)
        return refuse (kZTK2ErrNoDSPs);
    if (instance.SampleRate() != 0)
        m_sampleRate = instance.SampleRate();

    if (real)
    {
        ZTK2BandwidthMetrics metrics;
        dsp->Device()->GetBandwidthMetrics (metrics);
        const uint64_t half = metrics.capacity / 2;
        if (metrics.capacity <= kSlowBusCapacity
            && (metrics.usedCommand + uint64_t (withHeadroom (instance.CommandBandwidth())) > half
                || metrics.usedResponse + uint64_t (withHeadroom (instance.ResponseBandwidth())) > half))
            return refuse (kZTK2ErrNotEnoughBandwidth);
    }

    const Books& books = real ? m_real : m_planned;
    const int64_t load = books.load + instanceLoad (instance);
    const int64_t limit = actualLoadLimit (0);
    if (load >= limit)
    {
        ZTLOG (2, load, limit);
        return refuse (kZTK2ErrNotEnoughCycles);
    }

    const Needs needs = needsOf (instance, &books);
    int64_t score = 1;
    for (uint32_t i = 0; i < kZTK2NumPools; ++i)
    {
        const CResourcePool& pool = books.pools[i];
        const uint64_t total = needs.words[i] + needs.present[i];
        if (needs.words[i] > pool.Free())
            return refuse (kZTK2ErrNotEnoughDSPMem);
        if (load < kFullLoad && total != 0)
            score += int64_t (needs.present[i] * m_sharedWeight / total);
        if (pool.Size() != 0)
            score += int64_t (uint64_t (pool.Free()) * kPoolWeight / pool.Size());
        else
            ZTLOG (3, i);
    }

    // Without a load limit a DSP may have more than it can do: the further it is beyond that, the worse.
    const int64_t freeLoad = std::max<int64_t> (kFullLoad - load, -kMaxOverload);
    score += freeLoad * m_freeLoadWeight / kFullLoad;
    *status = kZTK2OK;
    return uint32_t (std::clamp<int64_t> (score, 1, 0x7FFFFFFF));
}

// ---- loading ----

ZTK2Status CDSPResourceManager::LoadPlugin (CPluginInstance* instance, bool real)
{
    const CZTLock held (m_mutex);
    Mapped mapped;
    CResourcePool::Load load{ real, m_audioCapable };
    if (! real)
        return loadPlugin (*instance, load, mapped);

    load.memoryLock = CZTLock (m_memoryLock, std::defer_lock);
    const ZTK2Status status = loadPlugin (*instance, load, mapped);
    if (ZTFAILED (status))
    {
        ZTLOG (1, instance->AllocInfo().pluginID, status);
        _unloadPlugin (*instance, mapped, false);
    }
    if (load.compacted)
        afterCompaction();
    return status;
}

ZTK2Status CDSPResourceManager::loadPlugin (CPluginInstance& instance, CResourcePool::Load& load,
                                            Mapped& mapped)
{
    const bool real = load.real;
    if (DSP() == nullptr)
        return kZTK2ErrNoDSPs;
    if (instance.SampleRate() != 0)
        m_sampleRate = instance.SampleRate();

    ZTK2Status status = kZTK2OK;
    if (real)
    {
        status = reserveBandwidth (instance);
        mapped.bandwidth = ZTSUCCEEDED (status);
        if (ZTSUCCEEDED (status))
            status = m_instances.Add (&instance);
        if (ZTFAILED (status))
            return status;
        ZTLOG (3, instance.AllocInfo().pluginID, m_architecture);
    }

    Books& books = real ? m_real : m_planned;
    books.load += instanceLoad (instance);
    if (books.load >= actualLoadLimit (0))
        return kZTK2ErrNotEnoughCycles;

    status = growScratch (instance.ScratchNeeds(), books, load);
    if (ZTSUCCEEDED (status))
        status = mapResources (instance, books, load, mapped);
    if (! real)
        return status;

    if (ZTSUCCEEDED (status) && instance.PrivateResources().NumObjects() > 1)
        status = sendMemorySpecs (instance, true);
    if (ZTSUCCEEDED (status) && instance.IsSynchronous())
    {
        status = claimSynchSlots (instance);
        mapped.synchSlots = ZTSUCCEEDED (status);
    }
    return status;
}

ZTK2Status CDSPResourceManager::reserveBandwidth (CPluginInstance& instance)
{
    const uint32_t command = withHeadroom (instance.CommandBandwidth());
    const uint32_t response = withHeadroom (instance.ResponseBandwidth());
    const CZTRef<IZTK2DSP> dsp = DSP();
    const ZTK2Status status =
        m_bus->AllocatePluginBandwidth (dsp != nullptr ? dsp->Device() : nullptr, command, response);
    if (ZTASSERT_MESSAGE (ZTSUCCEEDED (status), "Could not allocate plugin bandwidth when loading."))
        instance.SetReservedBandwidth (command, response);
    return status;
}

ZTK2Status CDSPResourceManager::growScratch (const CPluginInstance::Scratch& needs, Books& books,
                                             CResourcePool::Load& load)
{
    const std::pair<ZTK2ResourceType, uint32_t> wanted[] = { { kResourceDM, needs.dm },
                                                             { kResourcePM, needs.pm },
                                                             { kResourceSDRAM, needs.sdram } };
    for (const auto& [type, size] : wanted)
        if (CResourcePool::RoundUpToEven (size) > books.pools[type].ScratchSize())
            if (const ZTK2Status status =
                    books.pools[type].ChangeScratchSize (CResourcePool::RoundUpToEven (size), load);
                ZTFAILED (status))
                return status;
    return kZTK2OK;
}

ZTK2Status CDSPResourceManager::mapResources (CPluginInstance& instance, Books& books,
                                              CResourcePool::Load& load, Mapped& mapped)
{
    const auto mapAll = [&] (const auto& resources, uint32_t& count, const auto& wanted) -> ZTK2Status
    {
        for (auto* const resource : resources)
        {
            bool taken = false;
            const ZTK2Status status = wanted (*resource)
                                          ? books.pools[resource->Pool()].MapResource (resource, load, taken)
                                          : kZTK2OK;
            if (taken || ! wanted (*resource))
                ++count;
            if (ZTFAILED (status))
                return status;
        }
        return kZTK2OK;
    };
    const ZTK2Status status = mapAll (instance.SharedResources(), mapped.numShared,
                                      [this] (const CSharedResource& resource)
                                      { return resource.SupportsArchitecture (m_architecture); });
    return ZTFAILED (status) ? status
                             : mapAll (instance.PrivateResources(), mapped.numPrivate,
                                       [] (const CPrivateResource&) { return true; });
}

ZTK2Status CDSPResourceManager::claimSynchSlots (CPluginInstance& instance)
{
    const CZTRef<CZTK2DeviceMixer> deviceMixer = mixer();
    const ZTK2PluginAllocInfo& info = instance.AllocInfo();
    if (! m_audioCapable || deviceMixer == nullptr)
        return kZTK2ErrSynchNotSupported;
    if (deviceMixer->GetPluginForSynchMapping (info.insertKind, info.synchInput1) != nullptr
        || deviceMixer->GetPluginForSynchMapping (info.insertKind, info.synchInput2) != nullptr)
        return kZTK2ErrSynchSlotOccupied;
    deviceMixer->SetPluginForSynchMapping (info.insertKind, info.synchInput1, &instance);
    deviceMixer->SetPluginForSynchMapping (info.insertKind, info.synchInput2, &instance);
    return kZTK2OK;
}

/** Blocks lie elsewhere now: every instance has to learn its addresses, and the paused plug-ins may go on. */
void CDSPResourceManager::afterCompaction()
{
    for (CPluginInstance* const instance : m_instances)
        if (instance->PrivateResources().NumObjects() > 1)
        {
            instance->SetMemoryMoved();
            sendMemorySpecs (*instance, false); // audio waits: what follows on the ring comes after it
        }
    if (const CZTRef<IZTK2DSP> dsp = DSP(); dsp != nullptr && m_audioCapable)
        CResourcePool::PauseSynchronousPlugins (*dsp, false);
}

/** Tells the DSP where each private block of the instance lies and, for blocks that point into another one,
    where. */
ZTK2Status CDSPResourceManager::sendMemorySpecs (const CPluginInstance& instance, bool wait)
{
    const auto& blocks = instance.PrivateResources();
    const uint32_t words = 2 * blocks.NumObjects() - 1;
    const CZTRef<IZTK2DSP> dsp = DSP();
    if (dsp == nullptr)
        return kZTK2ErrDSPRemoved;
    const auto buffer =
        CZTOS::AllocDMABuffer (words * 4, CZTOS::kDMABufferForDevice, nullptr, dsp->Device()->DMAContext());
    if (buffer == nullptr)
        return kZTK2ErrNotEnoughMem;

    uint32_t* const message = buffer->Words();
    message[0] = kMsgMemorySpecs | words;

    uint32_t i = 0;
    uint32_t firstOfMember = 0;
    for (const ZTK2PluginAllocInfo& member : instance.Parts())
    {
        for (uint32_t b = 0; b < member.numBlocks; ++b, ++i)
        {
            if (i == 0)
                continue; // the first block is the instance's own address, which every command carries
            const uint32_t location = blocks[i]->Location();
            const uint32_t base = b == 0 ? 0 : firstOfMember; // the chain's first block names its members
            const CPrivateResource* const target = blocks[base + (location >> 24)];
            const uint32_t offset = location & 0xFFFFFF;
            if (location == kZTK2NoLocation || target == nullptr)
                return kZTK2ErrInvalidMemDesc;
            if (offset >= target->FunctionalSize())
                return kZTK2ErrInvalidBufferOffset;
            message[2 * i - 1] = target->Address() + offset;
            message[2 * i] = blocks[i]->Address();
        }
        firstOfMember = i;
    }
    return queueDMACommandBuffer (buffer.get(), words, wait);
}

ZTK2Status CDSPResourceManager::queueDMACommandBuffer (CMacDMABuffer* buffer, uint32_t words, bool wait)
{
    const CZTRef<IZTK2DSP> dsp = DSP();
    const CZTDescriptorList commands (CDMADescriptor::AllocForRange (buffer, 0, words));
    if (dsp == nullptr || ! commands)
        return dsp == nullptr ? kZTK2ErrDSPRemoved : kZTK2ErrNotEnoughMem;
    if (! wait)
        return dsp->QueueDescriptors (commands.get(), nullptr);

    CMacEvent passed; // "CDSPResourceManager queueDMACommandBuffer event"
    CDMADescriptor* last = commands.get();
    while (last->Next() != nullptr)
        last = last->Next();
    last->SetCallback ([] (void* event, ZTK2Status) { static_cast<CMacEvent*> (event)->Signal(); }, &passed);
    ZTK2Status status = dsp->QueueDescriptors (commands.get(), nullptr);
    if (ZTSUCCEEDED (status))
        status = dsp->Await (passed, kDMACommandTimeoutMs);
    last->DetachCallback();
    if (ZTSUCCEEDED (status))
        return last->Status();
    ZTLOG (1, dsp->Index(), words);
    return status;
}

// ---- unloading ----

ZTK2Status CDSPResourceManager::UnloadPlugin (CPluginInstance* instance, bool keepSynchronousInputs)
{
    const CZTLock held (m_mutex);
    const CZTRef<CPluginInstance> keep (instance);
    if (std::find (m_instances.begin(), m_instances.end(), instance) == m_instances.end())
        return kZTK2ErrNotFound;
    _unloadPlugin (*instance,
                   { instance->SharedResources().NumObjects(), instance->PrivateResources().NumObjects(),
                     instance->IsSynchronous(), true },
                   keepSynchronousInputs);
    return kZTK2OK;
}

void CDSPResourceManager::_unloadPlugin (CPluginInstance& instance, const Mapped& mapped,
                                         bool keepSynchronousInputs)
{
    m_instances.Remove (&instance);
    if (mapped.synchSlots)
        releaseSynchSlots (instance, keepSynchronousInputs);

    CPluginInstance::Scratch needs;
    m_real.load = 0;
    for (const CPluginInstance* const other : m_instances)
    {
        const CPluginInstance::Scratch scratch = other->ScratchNeeds();
        needs.pm = std::max (needs.pm, scratch.pm);
        needs.dm = std::max (needs.dm, scratch.dm);
        needs.sdram = std::max (needs.sdram, scratch.sdram);
        m_real.load += instanceLoad (*other);
    }

    const bool quiet = m_shutDownInProgress;
    for (uint32_t i = 0; i < mapped.numShared; ++i)
    {
        CSharedResource* const resource = instance.SharedResources()[i];
        if (resource->SupportsArchitecture (m_architecture))
            m_real.pools[resource->Pool()].UnmapResource (resource, quiet);
    }
    for (uint32_t i = 0; i < mapped.numPrivate; ++i)
    {
        CPrivateResource* const resource = instance.PrivateResources()[i];
        m_real.pools[resource->Pool()].UnmapResource (resource, quiet);
    }

    CResourcePool::Load load{ true, m_audioCapable };
    const std::pair<ZTK2ResourceType, uint32_t> wanted[] = { { kResourcePM, needs.pm },
                                                             { kResourceDM, needs.dm },
                                                             { kResourceSDRAM, needs.sdram } };
    for (const auto& [type, size] : wanted)
        if (CResourcePool::RoundUpToEven (size) < m_real.pools[type].ScratchSize())
            m_real.pools[type].ChangeScratchSize (CResourcePool::RoundUpToEven (size), load);

    if (mapped.bandwidth)
    {
        const CZTRef<IZTK2DSP> dsp = DSP();
        m_bus->FreePluginBandwidth (dsp != nullptr ? dsp->Device() : nullptr,
                                    instance.ReservedCommandBandwidth(),
                                    instance.ReservedResponseBandwidth());
    }
}

void CDSPResourceManager::releaseSynchSlots (CPluginInstance& instance, bool keepSynchronousInputs)
{
    const CZTRef<CZTK2DeviceMixer> deviceMixer = mixer();
    if (deviceMixer == nullptr)
        return;
    const ZTK2PluginAllocInfo& info = instance.AllocInfo();
    deviceMixer->SetPluginForSynchMapping (info.insertKind, info.synchInput1, nullptr);
    deviceMixer->SetPluginForSynchMapping (info.insertKind, info.synchInput2, nullptr);
    if (m_shutDownInProgress)
        return;
    sendSynchCommand (false, info, 0, false);
    deviceMixer->MoveInputToDSP (info.synchInput1, 0, ! keepSynchronousInputs);
    if (info.synchInput2 != kZTK2NoSynchInput)
        deviceMixer->MoveInputToDSP (info.synchInput2, 0, ! keepSynchronousInputs);
}

// ---- synchronous processing ----

ZTK2Status CDSPResourceManager::sendSynchCommand (bool enable, const ZTK2PluginAllocInfo& info,
                                                  uint32_t value, bool reinitialise)
{
    const CZTRef<IZTK2DSP> dsp = DSP();
    if (dsp == nullptr)
        return kZTK2ErrDSPRemoved;
    const uint32_t flags = reinitialise ? 1u << 29 : 0;
    if (info.insertKind != kConsoleInsert)
        return dsp->SendCommand (kMsgSynchOther, info.synchInput1, enable ? value : 0, flags);
    if (info.synchInput1 >= kOldVirtualInputs && ! m_newerFirmware)
        return kZTK2OK;
    const bool noSecond = info.synchInput2 == kZTK2NoSynchInput;
    const uint32_t second = noSecond && ! m_newerFirmware ? kOldVirtualInputs : info.synchInput2;
    return dsp->SendCommand (kMsgSynchConsole, second << 16 | info.synchInput1, enable ? value : 0, flags);
}

ZTK2Status CDSPResourceManager::EnableSynchProcessing (bool enable, const ZTK2PluginAllocInfo& info,
                                                       const CPrivateResource& instance, bool reinitialise)
{
    if ((info.flags & ZTK2_AF_SYNCH_PLUGIN) == 0 || ! m_audioCapable)
        return kZTK2ErrSynchNotSupported;
    if (info.insertKind == 0)
        return kZTK2ErrInvalidArgument;

    const CZTLock held (m_mutex);
    const CZTRef<IZTK2DSP> dsp = DSP();
    const CZTRef<CZTK2DeviceMixer> deviceMixer = mixer();
    if (deviceMixer == nullptr)
        return kZTK2ErrSynchNotSupported;
    ZTK2Status status = sendSynchCommand (enable, info, instance.Address(), reinitialise);
    if (ZTSUCCEEDED (status))
        status = deviceMixer->MoveInputToDSP (info.synchInput1, dsp->Index(), false);
    if (ZTSUCCEEDED (status) && info.synchInput2 != kZTK2NoSynchInput)
        status = deviceMixer->MoveInputToDSP (info.synchInput2, dsp->Index(), false);
    return status;
}

// ---- traffic ----

ZTK2Status CDSPResourceManager::QueueDescriptorLists (CDMADescriptor* commands, CDMADescriptor* responses)
{
    const CZTRef<IZTK2DSP> dsp = DSP();
    return dsp != nullptr ? dsp->QueueDescriptors (commands, responses) : kZTK2ErrUnplugged;
}

void CDSPResourceManager::Service()
{
    if (const CZTRef<IZTK2DSP> dsp = DSP())
        dsp->ServiceQueues();
}

void CDSPResourceManager::RestartStream (bool isSilent)
{
    const CZTLock restarting (m_restartLock);
    const CZTRef<IZTK2DSP> dsp = DSP();
    if (dsp == nullptr || (! isSilent && dsp->Property (kDSPFault) != kDSPFaultCorruptStream))
        return; // somebody else was faster
    ZTLOG (1, dsp->Index());
    dsp->ResetDSP();
    if (const CZTRef<CZTK2DeviceMixer> deviceMixer = mixer())
        deviceMixer->SendAgain();
}

void CDSPResourceManager::ProcessMessages()
{
    const CZTRef<IZTK2DSP> dsp = DSP();
    DSPMessage message;
    while (dsp != nullptr && dsp->ReadMessages (&message, 1) == 1)
    {
        ZTK2Status fault;
        switch (message.type)
        {
            case DSPMessage::kFlashWriteFailed:
                fault = kZTK2ErrFlashWrite;
                break;
            case DSPMessage::kProtocolError:
            case DSPMessage::kErrorVector1:
            case DSPMessage::kErrorVector2:
                fault = kZTK2ErrDSPProtocol;
                break;
            default:
                continue;
        }
        const CZTLock held (m_mutex);
        if (DSP() == nullptr)
            return; // its unit may be gone
        for (CPluginInstance* const instance : m_instances)
            instance->SetErrorStatus (fault);
        dsp->Device()->SetAllocationErrorDisabled (true);
    }
}

void CDSPResourceManager::ClearShutDownInProgress()
{
    const CZTLock held (m_mutex);
    const CZTRef<IZTK2DSP> dsp = DSP();
    if (m_shutDownInProgress.exchange (false) && dsp != nullptr && dsp->Property (kDSPTakesConnect) != 0)
        dsp->SendCommand (kMsgConnect, 0);
}

void CDSPResourceManager::GetDSPInfo (ZTK2DSPInfo* info, uint32_t sampleRate)
{
    const bool wantsMeasuredLoad = info->measuredLoad != 0;
    const CZTRef<IZTK2DSP> dsp = DSP();
    if (dsp == nullptr)
    {
        *info = {};
        info->recordSize = sizeof (*info);
        info->state = kDSPNone;
        info->architecture = 2;
        return;
    }

    // Whoever asks keeps the unit from everybody else, faders included.
    constexpr int patienceMs = 20;
    CZTLock held (m_mutex, std::try_to_lock);
    for (int ms = 0; ms < patienceMs && ! held.owns_lock(); ++ms)
    {
        CZTOS::Sleep (1);
        held.try_lock();
    }
    {
        const CZTLock updating (m_infoLock);
        if (held.owns_lock())
            m_lastInfo = describeBooks();
        *info = m_lastInfo;
    }
    info->recordSize = sizeof (*info);
    info->state = dsp->HasStoodStill() ? uint32_t (kDSPCrashed) : dsp->Property (kDSPState);
    info->architecture = m_architecture;
    info->load += uint32_t (clockAdjusted (audioOverhead (sampleRate)));
    info->measuredLoad = wantsMeasuredLoad ? dsp->Property (kDSPMeasuredLoad) : 0;
}

/** What is on the DSP. */
ZTK2DSPInfo CDSPResourceManager::describeBooks() const
{
    ZTK2DSPInfo info{};
    for (const CPluginInstance* const instance : m_instances)
    {
        info.numPlugins += instance->NumCountedPlugins();
        info.completionWaits = std::max (info.completionWaits, instance->CompletionWaits());
        info.numAsynchronous += instance->IsSynchronous() ? 0 : 1;
    }
    const auto describe = [this] (ZTK2ResourceType type) -> ZTK2DSPMemoryInfo
    {
        const CResourcePool& pool = m_real.pools[type];
        const uint32_t size = pool.Size() - pool.ScratchSize();
        return { size, size - pool.Free(), pool.ScratchSize() };
    };
    const ZTK2DSPMemoryInfo code = describe (kResourceCode);
    info.codeSize = code.size;
    info.codeUsed = code.used;
    info.pm = describe (kResourcePM);
    info.dm = describe (kResourceDM);
    info.sdram = describe (kResourceSDRAM);
    info.load = uint32_t (m_real.load);
    return info;
}
