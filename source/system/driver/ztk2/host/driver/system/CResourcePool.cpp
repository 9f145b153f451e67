/*
 * Keeps the books of one DSP memory as an ordered list of used and free blocks, and sends the DSP
 * the matching load, move and release messages. Mapping tries a first fit, then takes back places
 * that were released quietly, and only then moves blocks together. The list begins at the side
 * where resources are packed, so it runs upwards in code memory and downwards in data memory, and
 * its last entry is the free end block. Scratch changes take from that end block or give to it,
 * which is why it must never be used up.
 */
#include "driver/system/CResourcePool.h"

#include <algorithm>
#include <cstring>

#define ZTLOG_FILE 0x23
#define ZTLOG_FACILITY kZTK2FacResourceManager

namespace
{
/** Messages to the DSP: code << 16 | number of words. */
enum PoolMessage : uint32_t
{
    // The word count includes the message word itself: a move has three arguments and so a count
    // of 4. Where the count is 0, makeMessage() fills in the real length.
    kMsgLoadCode = 0x00010000,
    kMsgCodeCompacted = 0x00020001,
    kMsgReleaseCode = 0x00030002,
    kMsgLoadData = 0x00040000,
    kMsgMoveShared = 0x00050004,
    kMsgReleaseData = 0x00060003,
    kMsgOverwrite = 0x00070000,
    kMsgSetUpPrivate = 0x00080004,
    kMsgMovePrivate = 0x00090004,
    kMsgSynchBypass = 0x00220003
};

constexpr uint32_t kReplyWords = 4;
constexpr uint32_t kBlockAccepted = 0x80070004;
constexpr uint32_t kTransportError = 0x80020044;
constexpr uint32_t kReplyTimeoutMs = 6000;

struct Refusal
{
    uint32_t reason;
    ZTK2Status status;
};
constexpr Refusal blockRefusals[] = { { 5, kZTK2ErrInvalidBlock },
                                      { 12, kZTK2ErrInvalidBlockContents },
                                      { 13, kZTK2ErrInvalidBlockSignature },
                                      { 20, kZTK2ErrBlockOverwrite },
                                      { 21, kZTK2ErrBlockMisaligned } };
constexpr Refusal transportErrors[] = { { 1, kZTK2ErrUnplugged },       { 2, kZTK2ErrStreamCorrupt },
                                        { 3, kZTK2ErrCommandOverflow }, { 4, kZTK2ErrBusReset },
                                        { 5, kZTK2ErrCommandSequence }, { 6, kZTK2ErrDSPProtocol },
                                        { 7, kZTK2ErrDSPProtocol },     { 8, kZTK2ErrDSPStopped },
                                        { 9, kZTK2ErrInterruptTimeout } };

template <size_t count>
ZTK2Status findRefusal (const Refusal (&table)[count], uint32_t reason, ZTK2Status otherwise)
{
    for (const Refusal& row : table)
        if (row.reason == reason)
            return row.status;
    return otherwise;
}

/** What the DSP says to a block that it was sent. */
ZTK2Status judgeReply (const volatile uint32_t* reply, uint32_t resourceID)
{
    // The resource ID has to match as well; an acceptance that names another resource ends as a
    // protocol error.
    if (reply[0] == kBlockAccepted && reply[1] == 0 && reply[2] == resourceID)
        return kZTK2OK;
    // A second word of 0xF0010014 carries reason 20 and gives kZTK2ErrBlockOverwrite. A reason
    // that is not in the table becomes kZTK2ErrInvalidBlock.
    if (reply[0] == kBlockAccepted && reply[1] >> 16 == 0xF001)
        return findRefusal (blockRefusals, reply[1] & 0xFFFF, kZTK2ErrInvalidBlock);
    if (reply[0] == kTransportError && reply[1] == 0 && reply[2] == 0 && reply[3] >> 16 == 0xF006)
        return findRefusal (transportErrors, reply[3] & 0xFFFF, kZTK2ErrDSPProtocol);
    // Four zero words are taken as no answer at all, anything else unknown as a protocol error.
    const bool empty = reply[0] == 0 && reply[1] == 0 && reply[2] == 0 && reply[3] == 0;
    return empty ? kZTK2ErrRequestTimedOut : kZTK2ErrDSPProtocol;
}

/** Instances ask their own blocks where they are. */
void tellAddress (CResource& resource, uint32_t address)
{
    if (! resource.IsShared())
        static_cast<CPrivateResource&> (resource).SetAddress (address);
}

/** A buffer with a two-word header and the data behind it. */
CZTRef<CMacDMABuffer> makeMessage (IZTK2DSP& dsp, uint32_t code, uint32_t address,
                                   const std::vector<uint32_t>& data)
{
    const auto words = uint32_t (data.size() + 2);
    const auto message =
        CZTOS::AllocDMABuffer (words * 4, CZTOS::kDMABufferForDevice, nullptr, dsp.Device()->DMAContext());
    if (message != nullptr)
    {
        // 1000 words of data make a message of 1002, so kMsgLoadCode becomes 0x000103EA. The
        // length must fit into the lower 16 bits, or it would change the code.
        message->Words()[0] = code | words;
        message->Words()[1] = address;
        std::memcpy (message->Words() + 2, data.data(), data.size() * 4);
    }
    return message;
}
} // namespace

ZTK2Status CResourcePool::Initialize (IZTK2DSP* dsp, ZTK2ResourceType type, uint32_t start, uint32_t size,
                                      uint32_t scratch)
{
    m_dsp = CZTRef<IZTK2DSP> (dsp);
    m_type = type;
    m_startAddr = RoundUpToEven (start);
    m_size = size & ~1u;
    ZTASSERT (size > 0);
    // The initial scratch size is also the minimum below which ChangeScratchSize() never goes.
    // With start 0, size 1000 and scratch 101, the scratch area takes 102 words and the end block
    // gets 898 words from address 102.
    m_currScratchSize = m_minScratchSize = std::min (RoundUpToEven (scratch), m_size);
    m_free = m_size - m_currScratchSize;
    ZTASSERT (m_free <= m_size);
    m_blocks.clear();
    m_blocks.push_back ({ nullptr, m_startAddr + m_currScratchSize, m_free, 0 });
    return kZTK2OK;
}

const char* CResourcePool::PoolName() const
{
    static constexpr const char* names[] = { "Code ", "DM   ", "PM   ", "SDRAM" };
    return uint32_t (m_type) < std::size (names) ? names[m_type] : "???";
}

std::vector<CResourcePool::Mapping>::iterator CResourcePool::find (const CResource* resource)
{
    return std::find_if (m_blocks.begin(), m_blocks.end(),
                         [resource] (const Mapping& block) { return block.resource.get() == resource; });
}

uint32_t CResourcePool::ResourceAddress (const CResource* resource) const
{
    const auto found = const_cast<CResourcePool*> (this)->find (resource);
    // Free blocks have a null resource, so a search for null could find one of them; the check
    // keeps its address from being returned.
    return resource != nullptr && found != m_blocks.end() ? found->startAddr : CResource::kNotMapped;
}

// ---- finding room ----

/** First fit. The end block always keeps at least one word. */
std::vector<CResourcePool::Mapping>::iterator CResourcePool::_mapResource (CResource* resource)
{
    const uint32_t size = resource->FunctionalSize();
    for (auto block = m_blocks.begin(); block != m_blocks.end(); ++block)
    {
        const bool isEnd = block + 1 == m_blocks.end();
        // An exact fit is refused for the end block only. Used up, it would no longer be there as
        // the free last entry that compaction and scratch changes work on.
        if (block->resource != nullptr || block->mayBeInUse || block->size < size
            || (isEnd && block->size == size))
            continue;
        m_free -= size;
        if (block->size == size)
        {
            block->resource = CZTRef<CResource> (resource);
            block->useCount = 1;
            return block;
        }
        block->size -= size;
        // Data goes to the top of the free block: 100 words from a block of 898 at address 102 are
        // placed at 900, and 798 stay free below. Code goes to the bottom, and the start of the
        // free block moves up instead.
        uint32_t address = block->startAddr + block->size;
        if (isCode())
        {
            address = block->startAddr;
            block->startAddr += size;
        }
        // Inserting before the free remainder keeps the list in packing order and the end block
        // last.
        return m_blocks.insert (block, { CZTRef<CResource> (resource), address, size, 1 });
    }
    return m_blocks.end();
}

ZTK2Status CResourcePool::MapResource (CResource* resource, Load& load, bool& mapped)
{
    mapped = false;
    auto block = find (resource);
    if (block != m_blocks.end())
    {
        ++block->useCount;
        mapped = true;
        return kZTK2OK;
    }

    block = _mapResource (resource);
    if (block == m_blocks.end())
    {
        // Quietly released places are given up only when nothing else fits, as the DSP may still
        // be using them.
        takeBackAll();
        block = _mapResource (resource);
    }
    // Enough free words in total means that only holes stand in the way. A mere plan does not move
    // anything and gives up here.
    if (block == m_blocks.end() && load.real && m_free >= resource->FunctionalSize())
    {
        _compact (load);
        block = _mapResource (resource);
    }
    if (block == m_blocks.end())
        return kZTK2ErrNotEnoughDSPMem;
    // Set before the DSP is told: if announce() fails, the block stays in the books and the caller
    // has to unmap it.
    mapped = true;
    if (load.real)
        tellAddress (*block->resource, block->startAddr);
    return load.real ? announce (*resource, block->startAddr) : kZTK2OK;
}

void CResourcePool::PauseSynchronousPlugins (IZTK2DSP& dsp, bool pause)
{
    dsp.SendCommand (kMsgSynchBypass, pause ? 1 : 0, pause ? 0 : 1u << 30);
}

/** Moves all resources together, away from the end block, which gets all the holes. */
void CResourcePool::_compact (Load& load)
{
    // Several compactions can share one Load. Only the first closes the lock and pauses the
    // plug-ins, and neither is undone here, because the new addresses still have to be sent.
    if (! load.compacted && load.memoryLock.mutex() != nullptr)
        load.memoryLock.lock();
    if (load.audioCapable && ! load.compacted && m_dsp != nullptr)
        PauseSynchronousPlugins (*m_dsp, true);
    load.compacted = true;
    uint32_t gap = 0;
    std::vector<Mapping> packed;
    for (auto block = m_blocks.begin(); block + 1 != m_blocks.end(); ++block)
    {
        if (block->resource == nullptr)
        {
            gap += block->size;
            continue;
        }
        if (gap > 0)
        {
            const uint32_t from = block->startAddr;
            // The gap is the sum of the holes passed so far. Code with a hole of 4 words at 10
            // moves its next block from 14 to 10; in data memory a block of 6 words below a hole
            // at 86 moves from 80 to 84. Going in list order, a block moves only into space that
            // is already vacated or its own.
            block->startAddr = isCode() ? from - gap : from + gap;
            if (load.real)
                tellAddress (*block->resource, block->startAddr);
            if (! isCode() && m_dsp != nullptr)
            {
                const CResource& resource = *block->resource;
                if (resource.IsShared())
                    m_dsp->SendCommand (kMsgMoveShared, resource.Id(), resource.Pool(), block->startAddr);
                else
                    m_dsp->SendCommand (kMsgMovePrivate, from, block->startAddr, block->size);
            }
        }
        packed.push_back (*block);
    }
    Mapping end = m_blocks.back();
    // The end block takes over all holes, so its size now equals m_free, which itself does not
    // change. In data memory it grows upwards and keeps its start at the scratch area.
    end.size += gap;
    if (isCode())
        end.startAddr -= gap;
    ZTASSERT (isCode() || m_startAddr + m_currScratchSize == end.startAddr);
    packed.push_back (end);
    m_blocks = std::move (packed);
    if (isCode() && m_dsp != nullptr)
        m_dsp->SendCommand (kMsgCodeCompacted);
}

// ---- giving room back ----

ZTK2Status CResourcePool::UnmapResource (const CResource* resource, bool quiet)
{
    const auto block = find (resource);
    if (resource == nullptr || block == m_blocks.end())
        return kZTK2ErrNotFound;
    // Other users remain, so the resource keeps its place and the DSP hears nothing.
    if (--block->useCount > 0)
        return kZTK2OK;

    if (! quiet && m_dsp != nullptr && resource->IsShared())
    {
        if (isCode())
            m_dsp->SendCommand (kMsgReleaseCode, resource->Id());
        else
            m_dsp->SendCommand (kMsgReleaseData, resource->Id(), m_type);
    }
    m_free += block->size;
    // The address is reset before the reference is dropped, since that may be the last one to keep
    // the resource alive.
    tellAddress (*block->resource, CResource::kNotMapped);
    block->resource = nullptr;
    block->mayBeInUse = quiet;
    merge (size_t (block - m_blocks.begin()));
    return kZTK2OK;
}

/** Those who need the room come first. */
void CResourcePool::takeBackAll()
{
    for (auto& block : m_blocks)
        block.mayBeInUse = false;
    // Runs from the back, because merging erases entries and would otherwise shift those still to
    // be visited.
    for (size_t i = m_blocks.size(); i-- > 0;)
        merge (i);
}

/** Joins a free block with the free ones beside it. */
void CResourcePool::merge (size_t index)
{
    const auto joinWithNext = [this] (size_t first)
    {
        if (first + 1 >= m_blocks.size() || m_blocks[first].resource != nullptr
            || m_blocks[first + 1].resource != nullptr
            || m_blocks[first].mayBeInUse != m_blocks[first + 1].mayBeInUse)
            return;
        // The later entry survives, so the end block stays last. The lower start is right for both
        // list directions. Blocks that may still be in use are not mixed with the others, or the
        // mark would be lost or spread.
        m_blocks[first + 1].size += m_blocks[first].size;
        m_blocks[first + 1].startAddr = std::min (m_blocks[first].startAddr, m_blocks[first + 1].startAddr);
        m_blocks.erase (m_blocks.begin() + ptrdiff_t (first));
    };
    joinWithNext (index);
    if (index > 0)
        joinWithNext (index - 1);
}

ZTK2Status CResourcePool::ChangeScratchSize (uint32_t size, Load& load)
{
    ZTASSERT (m_type != kResourceCode);
    ZTASSERT (! (size & 0x1));
    size = std::max (size, m_minScratchSize);
    if (size > m_currScratchSize)
    {
        const uint32_t diff = size - m_currScratchSize;
        // Equality is not enough, as the end block must keep a word. Growing scratch from 102 to
        // 150 needs 48 words, so the end block must have at least 49.
        if (diff >= m_blocks.back().size)
            takeBackAll();
        if (diff >= m_blocks.back().size)
        {
            if (m_free <= diff)
            {
                ZTLOG (2, m_type, diff, m_free);
                return kZTK2ErrNotEnoughDSPMem;
            }
            _compact (load);
        }
        m_blocks.back().startAddr += diff;
        m_blocks.back().size -= diff;
        m_free -= diff;
    }
    else
    {
        const uint32_t diff = m_currScratchSize - size;
        // Shrinking moves no resource: the end block just extends down to the new border. An
        // unchanged size gives a difference of 0.
        m_blocks.back().startAddr -= diff;
        m_blocks.back().size += diff;
        m_free += diff;
    }
    m_currScratchSize = size;
    ZTASSERT (m_startAddr + m_currScratchSize == m_blocks.back().startAddr);
    return kZTK2OK;
}

// ---- bringing resources to the DSP ----

ZTK2Status CResourcePool::announce (const CResource& resource, uint32_t address)
{
    // The books already hold the resource at this point, but without a DSP it cannot be loaded.
    if (m_dsp == nullptr)
        return kZTK2ErrDSPRemoved;
    // A private block has no image to send; the DSP gets only its address and size.
    if (! resource.IsShared())
        return m_dsp->SendCommand (kMsgSetUpPrivate, address, 0, resource.FunctionalSize());
    const ZTK2Status status = _transmitResource (static_cast<const CSharedResource&> (resource), address);
    if (ZTFAILED (status))
        ZTLOG (1, m_dsp->Index(), resource.Id(), status);
    return status;
}

ZTK2Status CResourcePool::_transmitResource (const CSharedResource& resource, uint32_t address)
{
    // An overwritable resource goes out in two steps, and the real data follow only once the DSP
    // has accepted the first block.
    const ZTK2Status status = sendBlock (resource, address);
    return ZTSUCCEEDED (status) && resource.IsOverwritable() ? sendOverwritableData (resource, address)
                                                             : status;
}

ZTK2Status CResourcePool::sendBlock (const CSharedResource& resource, uint32_t address)
{
    const std::vector<uint32_t> data =
        resource.IsOverwritable() ? resource.GetOverwritableResourceAlgorithmicData() : resource.Data();
    if (data.size() + 2 > CDMADescriptor::kMaxWords)
        return kZTK2ErrInvalidSize; // the length would run into the message's code

    const auto message = makeMessage (*m_dsp, isCode() ? kMsgLoadCode : kMsgLoadData, address, data);
    const auto reply = CZTOS::AllocDMABuffer (kReplyWords * 4, CZTOS::kDMABufferForDevice, nullptr,
                                              m_dsp->Device()->DMAContext());
    if (message == nullptr || reply == nullptr)
        return kZTK2ErrNotEnoughMem;

    CMacEvent answered;
    const CZTDescriptorList commands (
        CDMADescriptor::AllocForRange (message.get(), 0, uint32_t (data.size() + 2)));
    const CZTDescriptorList responses (CDMADescriptor::AllocForRange (reply.get(), 0, kReplyWords));
    if (! commands || ! responses)
        return kZTK2ErrNotEnoughMem;
    responses->SetCallback ([] (void* event, ZTK2Status) { static_cast<CMacEvent*> (event)->Signal(); },
                            &answered);

    ZTK2Status status = m_dsp->QueueDescriptors (commands.get(), responses.get());
    if (ZTSUCCEEDED (status))
        status = m_dsp->Await (answered, kReplyTimeoutMs);
    // The event lives on this stack frame. After a timeout a late reply could still signal it, so
    // the callback has to be detached before returning.
    responses->DetachCallback();
    // Failures count in order: queueing or waiting first, then the transfer of the reply, and last
    // what the reply says.
    if (ZTSUCCEEDED (status))
        status =
            ZTFAILED (responses->Status()) ? responses->Status() : judgeReply (reply->Words(), resource.Id());
    return status;
}

ZTK2Status CResourcePool::sendOverwritableData (const CSharedResource& resource, uint32_t address)
{
    const std::vector<uint32_t> data = resource.OverwritableData();
    // The resource's own start address is right here, because for anything but code the tail is as
    // long as the resource in DSP words.
    const auto message = makeMessage (*m_dsp, kMsgOverwrite, address, data);
    if (message == nullptr)
        return kZTK2ErrNotEnoughMem;
    const CZTDescriptorList commands (
        CDMADescriptor::AllocForRange (message.get(), 0, uint32_t (data.size() + 2)));
    // No reply is awaited, so success means only that the overwrite was queued.
    return commands ? m_dsp->QueueDescriptors (commands.get(), nullptr) : kZTK2ErrNotEnoughMem;
}
