#include "driver/system/CPluginInstance.h"

#include "driver/system/CDSPResourceManager.h"
#include <algorithm>

#define ZTLOG_FILE 0x27
#define ZTLOG_FACILITY kZTK2FacPlugin

namespace
{
constexpr uint32_t kMaxSideChainInputs = 30;
constexpr uint32_t kMaxAudioInputs = 2;
constexpr uint64_t kMaxBufferSize = 64u << 20;
constexpr size_t kMaxMessages = 256;

constexpr uint32_t divideUp (uint32_t value, uint32_t by) { return value / by + (value % by != 0 ? 1 : 0); }
} // namespace

CPluginInstance::CPluginInstance() = default;

CPluginInstance::~CPluginInstance()
{
    for (TransactionGroup& group : m_groups)
    {
        if (group.last != nullptr)
            group.last->DetachCallback();
        CDMADescriptor::ReleaseList (group.commands);
        CDMADescriptor::ReleaseList (group.responses);
    }
    for (CDMADescriptor* const descriptor : m_freeDescriptors)
        descriptor->RemoveRef();
}

// ---- set-up ----

ZTK2Status CPluginInstance::AddSharedResource (CSharedResource* resource)
{
    for (const CSharedResource* const known : m_sharedResources)
        if (known->Key() == resource->Key())
            return kZTK2OK;
    return m_sharedResources.Add (resource);
}

ZTK2Status CPluginInstance::checkMember (const ZTK2PluginAllocInfo& member) const
{
    if (member.numBlocks > kZTK2MaxMemoryBlocks || member.numReadbackRegions > kZTK2MaxReadbackRegions)
        return kZTK2ErrInvalidBuffer;
    if ((member.flags & ZTK2_AF_SYNCH_PLUGIN) != 0
        && (member.synchInput1 >= kZTK2NoSynchInput || member.synchInput2 > kZTK2NoSynchInput))
        return kZTK2ErrInvalidParameter;
    for (uint32_t b = 0; b < member.numBlocks; ++b)
        if (member.blocks[b].kind > kResourceDMOverwritable || member.blocks[b].length == 0)
            return kZTK2ErrInvalidMemDesc;

    uint64_t readbackWords = 0;
    for (uint32_t r = 0; r < member.numReadbackRegions; ++r)
        readbackWords += uint64_t (member.readbackRegions[r].length) + 2;
    return readbackWords <= kReadbackWords ? kZTK2OK : kZTK2ErrReadbackTooBig;
}

ZTK2Status CPluginInstance::Initialize (const Members& members, const task_t& client, uint32_t sampleRate)
{
    for (const ZTK2PluginAllocInfo& member : members)
    {
        if (const ZTK2Status status = checkMember (member); ZTFAILED (status))
            return status;

        m_firstResources.push_back (m_privateResources.NumObjects());
        for (uint32_t b = 0; b < member.numBlocks; ++b)
        {
            const auto block = CZTRef<CPrivateResource>::adopt (new CPrivateResource (member.blocks[b]));
            if (ZTFAILED (m_privateResources.Add (block.get())))
                return kZTK2ErrNotEnoughMem;
            if (block->IsSideChain())
                m_sideChains.push_back (block.get());
        }
        m_load += member.load;
        m_numCountedParts += (member.flags & ZTK2_AF_NOT_COUNTED) == 0 ? 1 : 0;
        m_numReadbackRegions += member.numReadbackRegions;
        m_scratch.pm = std::max (m_scratch.pm, member.scratchPM);
        m_scratch.dm = std::max (m_scratch.dm, member.scratchDM);
        m_scratch.sdram = std::max (m_scratch.sdram, member.scratchSDRAM);
    }
    m_parts = members;
    m_parameterWords.resize (members.size());
    m_client = client;
    m_sampleRate = sampleRate;
    ZTLOG (4, AllocInfo().pluginID, members.size(), m_load.load());
    return kZTK2OK;
}

ZTK2Status CPluginInstance::AllocateSharedBuffers (uint32_t blockSize)
{
    const ZTK2PluginAllocInfo& info = AllocInfo();
    if (info.numSideChainInputs > kMaxSideChainInputs || info.numInputs > kMaxAudioInputs
        || info.numOutputs > kZTK2MaxOutputs)
        return kZTK2ErrInvalidChannelCount;
    if (blockSize == 0)
        return kZTK2ErrInvalidBlockSize;
    if (m_sampleRate == 0)
        return kZTK2ErrInvalidSampleRate;

    const uint64_t blockTicks = divideUp (blockSize, ZTK2_TICK_SIZE);
    const uint64_t delayTicks = divideUp (info.bufferDelay, ZTK2_TICK_SIZE);
    const uint64_t maxPending = blockTicks + delayTicks;
    const uint64_t maxParameterGroups = (info.flags & ZTK2_AF_LIMIT_PARAM_RATE) != 0 ? 3 : maxPending;
    const uint64_t numInputs = info.numInputs + info.numSideChainInputs;

    const uint64_t bufferWords = (delayTicks + 2 * blockTicks) * kBlockWords + 2 * kBlockWords;
    const uint64_t audioWords = bufferWords * (numInputs + info.numOutputs);
    const uint64_t parameters = (audioWords + kParameterWords - 1) / kParameterWords * kParameterWords;
    const uint64_t parameterWords = (maxParameterGroups + 1) * m_parts.size() * kParameterWords;
    const uint64_t unheard = parameters + parameterWords + parameterWords / 2;
    const uint64_t totalWords = unheard + kBlockWords;
    if (std::max (totalWords, bufferWords) * 4
        > kMaxBufferSize) // also without a channel there is a group for each tick
        return kZTK2ErrInvalidSize;

    constexpr uint32_t flags = CZTOS::kDMABufferMapNow | CZTOS::kDMABufferForDevice;
    const auto buffer = CZTOS::AllocDMABuffer (uint32_t (totalWords * 4), flags, m_client, nullptr);
    if (buffer == nullptr)
    {
        ZTOUT_OF_MEMORY();
        return kZTK2ErrNotEnoughMem;
    }
    m_blockSize = blockSize;
    m_groups = std::vector<TransactionGroup> (size_t (maxPending) + 1);
    m_maxPendingParameters = uint32_t (maxParameterGroups);
    {
        const CZTLock held (m_stateLock);
        m_buffer = buffer;
        m_layout.numInputs = uint32_t (numInputs);
        m_layout.numOutputs = info.numOutputs;
        m_layout.bufferWords = uint32_t (bufferWords);
        m_layout.parameters = uint32_t (parameters);
        m_layout.parameterWords = uint32_t (parameterWords);
        m_layout.readback = uint32_t (parameters + parameterWords);
        m_layout.unheard = uint32_t (unheard);
    }
    computeBandwidth (uint32_t (maxParameterGroups));

    const uint64_t perGroup = std::max (info.numOutputs, 1u) + numInputs + 1;
    const uint64_t perParameterGroup = 2 * uint64_t (m_numReadbackRegions) + m_parts.size();
    const uint64_t numDescriptors = (perGroup * maxPending + maxParameterGroups * perParameterGroup) * 2;
    m_freeDescriptors.reserve (numDescriptors);
    keepDescriptors (CDMADescriptor::Alloc (uint32_t (numDescriptors)));
    return m_freeDescriptors.size() == numDescriptors ? kZTK2OK : kZTK2ErrNotEnoughMem;
}

void CPluginInstance::computeBandwidth (uint32_t maxParameterGroups)
{
    constexpr uint32_t bytesPerResponse = 272, consoleInsert = 1;
    const ZTK2PluginAllocInfo& info = AllocInfo();
    const uint64_t ticksPerSecond = m_sampleRate / ZTK2_TICK_SIZE;
    uint64_t command = (m_layout.numInputs * 66 + 4) * ticksPerSecond * 4;
    uint64_t response = ticksPerSecond * m_layout.numOutputs * bytesPerResponse;
    if (info.insertKind == consoleInsert)
        command = response = 0; // the interface's mixer brings the audio

    uint64_t readbackWords = 0;
    for (const ZTK2PluginAllocInfo& part : m_parts)
        for (uint32_t r = 0; r < part.numReadbackRegions; ++r)
            readbackWords += part.readbackRegions[r].length + 2;
    const uint64_t rounds =
        std::max (4 * (m_sampleRate / m_blockSize), 1u)
        * uint64_t ((info.flags & ZTK2_AF_LIMIT_PARAM_RATE) != 0 ? 1 : maxParameterGroups);
    response += readbackWords * rounds;
    command += uint64_t (4) * m_numReadbackRegions * rounds;
    m_commandBandwidth = uint32_t (std::min<uint64_t> (command, 0xFFFFFFFF));
    m_responseBandwidth = uint32_t (std::min<uint64_t> (response, 0xFFFFFFFF));
}

// ---- placement ----

bool CPluginInstance::CanLoadOnDSP (uint32_t dsp, uint64_t hardwareID) const
{
    const ZTK2PluginAllocInfo& info = AllocInfo();
    return dsp < 64 && (info.dspMask >> dsp & 1) != 0
           && ((info.flags & ZTK2_AF_FIXED_DSP) == 0 || info.fixedDSP == dsp)
           && (! IsSynchronous() || info.hardwareID == hardwareID);
}

bool CPluginInstance::SharesSynchInput (const CPluginInstance& other) const
{
    const ZTK2PluginAllocInfo &a = AllocInfo(), &b = other.AllocInfo();
    const bool sameChannels = IsSynchronous() && other.IsSynchronous() && a.hardwareID == b.hardwareID
                              && a.insertKind == b.insertKind;
    const auto isOneOfB = [&b] (uint32_t input)
    { return input != kZTK2NoSynchInput && (input == b.synchInput1 || input == b.synchInput2); };
    return sameChannels && (isOneOfB (a.synchInput1) || isOneOfB (a.synchInput2));
}

CZTRef<CDSPResourceManager> CPluginInstance::DSPResourceManager() const
{
    const CZTLock held (m_stateLock);
    return m_manager;
}

ZTK2Status CPluginInstance::SetDSPResourceManager (CDSPResourceManager* manager)
{
    {
        const CZTLock held (m_stateLock);
        m_manager = CZTRef<CDSPResourceManager> (manager);
    }
    const CZTRef<IZTK2DSP> dsp = manager->DSP();
    if (dsp == nullptr)
        return kZTK2ErrUnplugged;
    if (m_privateResources.NumObjects() == 0)
        return kZTK2ErrInvalidInstanceAddress;
    const ZTK2Status status = m_buffer->MapForDevice (dsp->Device()->DMAContext());
    if (ZTFAILED (status))
        return status;
    return m_sideChains.size() == AllocInfo().numSideChainInputs ? kZTK2OK : kZTK2ErrInvalidChannelCount;
}

void CPluginInstance::UnloadForRebalance()
{
    ZTLOG (2, AllocInfo().pluginID);
    m_mutex.Acquire();
    _unload (true);
}

void CPluginInstance::EndRebalance()
{
    ZTLOG (2, AllocInfo().pluginID);
    m_mutex.Release();
}

void CPluginInstance::Unload()
{
    ZTLOG (1, AllocInfo().pluginID);
    m_retired = true;
    const CZTLock held (m_mutex);
    _unload (false);
}

void CPluginInstance::_unload (bool keepSynchronousInputs)
{
    while (m_numPending > 0)
        finishOldestGroup();
    CZTRef<CDSPResourceManager> manager;
    {
        const CZTLock held (m_stateLock);
        std::swap (manager, m_manager);
    }
    if (manager != nullptr)
        manager->UnloadPlugin (this, keepSynchronousInputs);
}

ZTK2Status CPluginInstance::AdjustLoad (uint32_t load)
{
    const CZTLock held (m_mutex); // it stays on its DSP meanwhile
    const CZTRef<CDSPResourceManager> manager = DSPResourceManager();
    if (manager == nullptr)
    {
        ZTLOG (2, load);
        return kZTK2ErrNotAllocated;
    }
    return manager->AdjustLoad (*this, load);
}

ZTK2Status CPluginInstance::EnableSynchProcessing (bool enable)
{
    const ZTK2PluginAllocInfo& m_allocInfo = AllocInfo();
    ZTASSERT (m_allocInfo.flags & ZTK2_AF_SYNCH_PLUGIN);
    const CZTLock held (m_mutex);
    const CZTRef<CDSPResourceManager> manager = DSPResourceManager();
    if (manager == nullptr)
        return kZTK2ErrNotAllocated;
    return manager->EnableSynchProcessing (enable, m_allocInfo, *m_privateResources[0],
                                           std::exchange (m_reinitialise, false));
}

// ---- errors ----

ZTK2Status CPluginInstance::SetErrorStatus (ZTK2Status status)
{
    ZTK2Status previous = m_errorStatus;
    while (status < previous && ! m_errorStatus.compare_exchange_weak (previous, status))
    {
    }
    return previous;
}

// ---- what the program sees ----

uint64_t CPluginInstance::userAddress (uint32_t word) const
{
    const CZTLock held (m_stateLock);
    return m_buffer != nullptr ? m_buffer->UserModeVirtualAddr (word * 4) : 0;
}

uint64_t CPluginInstance::UserModeInputBuffer (uint32_t index) const
{
    return index < m_layout.numInputs ? userAddress (m_layout.input (index)) : 0;
}

uint64_t CPluginInstance::UserModeOutputBuffer (uint32_t index) const
{
    return index < m_layout.numOutputs ? userAddress (m_layout.output (index)) : 0;
}

uint64_t CPluginInstance::UserModeParamBuffer() const { return userAddress (m_layout.parameters); }
uint64_t CPluginInstance::UserModeReadbackBuffer() const { return userAddress (m_layout.readback); }

ZTK2Status CPluginInstance::QueueMessage (const ZTK2Message& message, bool replace)
{
    const CZTLock held (m_stateLock);
    const auto waiting =
        std::find_if (m_messages.begin(), m_messages.end(),
                      [&message] (const ZTK2Message& other) { return other.type == message.type; });
    if (replace && waiting != m_messages.end())
    {
        *waiting = message;
        return kZTK2OK;
    }
    if (m_messages.size() == kMaxMessages)
        m_messages.pop_front();
    m_messages.push_back (message);
    return kZTK2OK;
}

uint32_t CPluginInstance::ReadMessages (ZTK2Message* messages, uint32_t maxCount)
{
    const CZTLock held (m_stateLock);
    const auto count = std::min<size_t> (maxCount, m_messages.size());
    std::copy_n (m_messages.begin(), count, messages);
    m_messages.erase (m_messages.begin(), m_messages.begin() + ptrdiff_t (count));
    return uint32_t (count);
}

void CPluginInstance::DumpStateToLog() const
{
    ZTLOG (3, m_sampleRate, m_blockSize);
    const CZTRef<CDSPResourceManager> manager = DSPResourceManager();
    const CZTRef<IZTK2DSP> dsp = manager != nullptr ? manager->DSP() : nullptr;
    if (dsp != nullptr)
        ZTLOG (3, dsp->Index(), AllocInfo().pluginID, AllocInfo().chainID);
}
