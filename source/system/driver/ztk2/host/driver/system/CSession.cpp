/*
 * Keeps the state of one client program: its name and type, its audio format, and tables of
 * plug-in instances, chains and shared buffers. Programs are classed by name, and MarkStarted
 * freezes that class so that MarkEnded hands back the same one after a rename. One mutex guards
 * the name, the tables and the callback, while sample rate and block size are atomics outside it.
 * Lookups take a counted reference before the mutex is released, so an object once found stays
 * valid when another thread removes it from its table.
 */
#include "driver/system/CSession.h"

#include <algorithm>
#include <cstring>

#define ZTLOG_FILE 0x22
#define ZTLOG_FACILITY kZTK2FacSession

namespace
{
constexpr uint32_t kLowestRate = 44100;
constexpr uint32_t kHighestRate = 192000;
constexpr uint32_t kSessionInfoVersion = 100;

struct NamedSession
{
    const char* name;
    ZTK2SessionType type;
};
constexpr NamedSession namedSessions[] = {
    { "", kZTK2SessionUnnamed },         { "ZTK Meter", kZTK2SessionMeter },
    { "ZTTrayIcon", kZTK2SessionMeter }, { "Vidurev", kZTK2SessionEngine },
    { "Tarnwell", kZTK2SessionEngine },  { "Notification Handler", kZTK2SessionEngine },
};
} // namespace

CSession::~CSession()
{
    // Slots in between may be empty, so the loop runs over the capacity and not over the number of
    // objects.
    for (uint32_t id = 0; id < m_instances.Capacity(); ++id)
        if (CPluginInstance* const instance = m_instances[id])
            instance->Unload();
}

void CSession::SetName (const char* name, uint32_t maxLength)
{
    const CZTLock held (m_mutex);
    // Reading stops at maxLength, so the name need not be terminated, and the last byte of m_name
    // stays 0. The whole field is cleared first because GetInfo copies all of it, tail included.
    const size_t length = ::strnlen (name, std::min<size_t> (maxLength, sizeof (m_name) - 1));
    std::memset (m_name, 0, sizeof (m_name));
    std::memcpy (m_name, name, length);
}

ZTK2SessionType CSession::SessionType() const
{
    const CZTLock held (m_mutex);
    // The match is exact and case-sensitive; a name that is not in the table makes the session a
    // host.
    for (const NamedSession& entry : namedSessions)
        if (std::strcmp (m_name, entry.name) == 0)
            return entry.type;
    return kZTK2SessionHost;
}

void CSession::GetInfo (ZTK2SessionInfo* info) const
{
    *info = {};
    info->version = kSessionInfoVersion;
    // SessionType takes the mutex itself, so it is called before the lock below.
    info->type = SessionType();
    info->sampleRate = m_sampleRate;
    info->blockSize = m_blockSize;
    const CZTLock held (m_mutex);
    std::memcpy (info->name, m_name, sizeof (m_name));
    info->numPlugins = m_instances.NumObjects();
}

ZTK2Status CSession::SetSessionFormat (uint32_t sampleRate, uint32_t blockSize)
{
    // Both values are checked before either is stored, so a refused call leaves the old format
    // whole.
    if (sampleRate < kLowestRate || sampleRate > kHighestRate)
        return kZTK2ErrInvalidSampleRate;
    if (blockSize == 0)
        return kZTK2ErrInvalidBlockSize;
    m_sampleRate = sampleRate;
    m_blockSize = blockSize;
    return kZTK2OK;
}

bool CSession::MarkStarted (ZTK2SessionType& type)
{
    const ZTK2SessionType current = SessionType();
    const CZTLock held (m_mutex);
    // On a repeated start the caller's type is left untouched, and the stored one stays that of
    // the first start.
    if (std::exchange (m_started, true))
        return true;
    type = m_startedType = current;
    return false;
}

bool CSession::MarkEnded (ZTK2SessionType& type)
{
    const CZTLock held (m_mutex);
    // Written even if the session was not started, so the return value decides whether it means
    // anything.
    type = m_startedType;
    return std::exchange (m_started, false);
}

// ---- instances and chains ----

ZTK2Status CSession::AddPluginInstance (CPluginInstance* instance, uint32_t* id)
{
    if (instance == nullptr)
        return kZTK2ErrInvalidArgument;
    const CZTLock held (m_mutex);
    const ZTK2Status status = m_instances.Add (instance, id);
    if (ZTSUCCEEDED (status))
        instance->SetId (*id);
    return status;
}

CZTRef<CPluginInstance> CSession::FindPluginInstance (uint32_t id) const
{
    const CZTLock held (m_mutex);
    return CZTRef<CPluginInstance> (m_instances[id]);
}

/** The caller holds it: its last reference must not go under the lock. */
void CSession::RemovePluginInstance (const CPluginInstance& instance)
{
    const uint32_t id = instance.Id();
    const CZTLock held (m_mutex);
    const bool isKnown =
        m_instances[id] == &instance; // else freed twice, and the number may be another's now
    ZTLOG (3, id, isKnown);
    if (isKnown)
        m_instances.RemoveAtIndex (id);
}

void CSession::ForEachPluginInstance (const std::function<void (CPluginInstance&)>& visit) const
{
    // The references are gathered under the mutex and visited without it, so a visitor may call
    // back into the session, and an instance removed meanwhile lives on until the loop is through.
    std::vector<CZTRef<CPluginInstance>> instances;
    {
        const CZTLock held (m_mutex);
        for (uint32_t id = 0; id < m_instances.Capacity(); ++id)
            if (m_instances[id] != nullptr)
                instances.emplace_back (m_instances[id]);
    }
    for (const auto& instance : instances)
        visit (*instance);
}

ZTK2Status CSession::AddChain (CChain* chain, uint32_t* id)
{
    const CZTLock held (m_mutex);
    return m_chains.Add (chain, id);
}

CZTRef<CChain> CSession::FindChain (int32_t id) const
{
    if (id < 0)
        return nullptr;
    const CZTLock held (m_mutex);
    return CZTRef<CChain> (m_chains[uint32_t (id)]);
}

void CSession::RemoveChain (int32_t id)
{
    // Catches negative numbers and empty slots before the cast to unsigned, where -1 would become
    // 4294967295.
    if (FindChain (id) == nullptr)
    {
        ZTLOG (2, id);
        return;
    }
    const CZTLock held (m_mutex);
    m_chains.RemoveAtIndex (uint32_t (id));
}

// ---- shared buffers ----

uint64_t CSession::AllocSharedDMABuffer (uint32_t size)
{
    constexpr uint32_t flags = CZTOS::kDMABufferMapNow | CZTOS::kDMABufferForDevice;
    const auto buffer = CZTOS::AllocDMABuffer (size, flags, m_client, nullptr);
    if (buffer == nullptr)
        return 0;
    const CZTLock held (m_mutex);
    return ZTSUCCEEDED (m_sharedBuffers.Add (buffer.get())) ? buffer->UserModeVirtualAddr() : 0;
}

CZTRef<CMacDMABuffer> CSession::FindSharedDMABuffer (uint64_t address) const
{
    const CZTLock held (m_mutex);
    // Comparing the distance from the start avoids an overflow in start + size. A buffer of 0x200
    // bytes at 0x1000 holds 0x11FF but not 0x1200.
    for (CMacDMABuffer* const buffer : m_sharedBuffers)
        if (const uint64_t start = buffer->UserModeVirtualAddr();
            address >= start && address - start < buffer->Size())
            return CZTRef<CMacDMABuffer> (buffer);
    return nullptr;
}

bool CSession::HasSharedDMABuffers() const
{
    const CZTLock held (m_mutex);
    return m_sharedBuffers.NumObjects() > 0;
}

void CSession::FreeSharedDMABuffer (uint64_t address)
{
    // Declared before the lock and so destroyed after it: a last reference goes without the mutex
    // held. An address inside the buffer finds it too, but only its start address frees it.
    const CZTRef<CMacDMABuffer> freed = FindSharedDMABuffer (address);
    const CZTLock held (m_mutex);
    if (freed != nullptr && freed->UserModeVirtualAddr() == address)
        m_sharedBuffers.Remove (freed.get());
}

// ---- notifications ----

void CSession::RegisterNotificationCallback (NotificationCallback callback)
{
    const CZTLock held (m_mutex);
    m_callback = std::move (callback);
}

void CSession::SendNotification (uint32_t event, uint64_t argument) const
{
    const CZTLock held (m_mutex);
    if (m_callback)
        m_callback (event, argument);
}

void CSession::DumpStateToLog() const
{
    {
        const CZTLock held (m_mutex);
        ZTLOG (3, m_sampleRate.load(), m_blockSize.load(), m_instances.NumObjects(), m_chains.NumObjects());
    }
    ForEachPluginInstance ([] (CPluginInstance& instance) { instance.DumpStateToLog(); });
}
