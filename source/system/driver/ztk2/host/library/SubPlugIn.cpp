#include "library/SubPlugIn.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr uint32_t kWordBits = 32;

/** Of ZTK2MemoryBlock. */
enum BlockFlags : uint32_t
{
    kBlockHasNoShadow = 0x2,
    kBlockMayBeExcluded = 0x4,
    kBlockIsTimed = 0x8
};

constexpr uint32_t kMaxSideChains = 31;
constexpr int32_t kMaxDelayCompGroup = 31; // -1 is none
constexpr uint32_t kSmallestRecord = 2744;

/** What behind the samples of a tick is free for messages. */
constexpr uint32_t kTimedWords = 61;

/** A chain's first block: a few words on the chain, then {its first block, its program} for each member. */
constexpr uint32_t memberWord (uint32_t sub) { return 2 * sub + 4; }

/** Memory of the unit's input strip that an insert works with: where in its first block the pointers lie. */
constexpr uint32_t kStripPointers[] = { 14, 15, 6, 7 };

constexpr uint32_t divideUp (uint32_t value, uint32_t by) { return value / by + (value % by != 0 ? 1 : 0); }
} // namespace

bool IsConsoleInsert (const ZTK2PluginAllocInfo& info)
{
    constexpr uint32_t console = 1;
    return (info.flags & ZTK2_AF_SYNCH_PLUGIN) != 0 && info.insertKind == console;
}

bool IsAuxInsert (const ZTK2PluginAllocInfo& info)
{
    const auto isAux = [] (uint32_t input) { return input >= 16 && input <= 19; };
    return isAux (info.synchInput1) || isAux (info.synchInput2);
}

// ---- one block ----

void ZTK2PlugInMemInfo::setLength (uint32_t newLength)
{
    length = newLength;
    dirty.assign (divideUp (length, kWordBits), 0);
    shadow = std::vector<std::atomic<uint32_t>> (length);
}

void ZTK2PlugInMemInfo::set (uint32_t offset, uint32_t value)
{
    uint32_t& bits = dirty[offset / kWordBits];
    numDirtyWords += bits == 0 ? 1 : 0;
    bits |= 1u << offset % kWordBits;
    shadow[offset].store (value, std::memory_order_relaxed);
}

void ZTK2PlugInMemInfo::markClean (uint32_t offset)
{
    uint32_t& bits = dirty[offset / kWordBits];
    bits &= ~(1u << offset % kWordBits);
    numDirtyWords -= bits == 0 ? 1 : 0;
}

void ZTK2PlugInMemInfo::markAllDirty()
{
    for (uint32_t offset = 0; offset < length; ++offset)
        if (shadow[offset] != 0)
            set (offset, shadow[offset]);
}

const ZTK2PlugInMemInfo::Region* ZTK2PlugInMemInfo::findRegion (uint32_t offset) const
{
    const auto found = std::find_if (regions.begin(), regions.end(),
                                     [offset] (const Region& region)
                                     { return offset >= region.first && offset <= region.last; });
    return found != regions.end() ? &*found : nullptr;
}

// ---- one sub-plug-in ----

ZTK2PlugInMemInfo* SubPlugIn::findBlock (ZTK2MemSpec spec, uint32_t count)
{
    const uint32_t block = ZTK2MemSpecBlock (spec);
    return block < blocks.size() && blocks[block].contains (ZTK2MemSpecOffset (spec), count) ? &blocks[block]
                                                                                             : nullptr;
}

ZTK2Status SubPlugIn::exclude (ZTK2MemSpec begin, ZTK2MemSpec end)
{
    const uint32_t block = ZTK2MemSpecBlock (begin);
    if (excluded.isSet())
        return kZTK2ErrRangeAlreadySet;
    ZTK2PlugInMemInfo* const info = findBlock (begin, 1);
    if (info == nullptr || block != ZTK2MemSpecBlock (end) || end < begin || findBlock (end, 1) == nullptr)
        return kZTK2ErrInvalidRange;

    info->copy.assign (info->shadow.begin(), info->shadow.end());
    excluded = { block, ZTK2MemSpecOffset (begin), ZTK2MemSpecOffset (end) };
    if (excluded.contains (nextBlock, nextOffset))
    {
        nextOffset = excluded.last + 1;
        if (nextOffset >= info->length)
        {
            nextOffset = 0;
            nextBlock = (block + 1) % uint32_t (blocks.size());
        }
    }
    return kZTK2OK;
}

void SubPlugIn::pack (ParameterArea& area)
{
    // Around the circle: from the stored place to the end of its block, the other blocks, the words before.
    const uint32_t firstBlock = nextBlock, firstOffset = nextOffset;
    const auto numBlocks = uint32_t (blocks.size());
    for (uint32_t i = 0; i <= numBlocks && numBlocks > 0; ++i)
    {
        const uint32_t block = (firstBlock + i) % numBlocks;
        const uint32_t begin = i == 0 ? firstOffset : 0;
        const uint32_t end = i == numBlocks ? firstOffset : blocks[block].length;
        if (! packWords (block, begin, end, area))
            return;
    }
}

bool SubPlugIn::packWords (uint32_t block, uint32_t begin, uint32_t end, ParameterArea& area)
{
    ZTK2PlugInMemInfo& info = blocks[block];
    if (info.numDirtyWords == 0)
        return true;
    for (uint32_t word = begin / kWordBits; word * kWordBits < end; ++word)
        for (uint32_t bits = info.dirty[word]; bits != 0; bits &= bits - 1)
        {
            const uint32_t offset = word * kWordBits + uint32_t (__builtin_ctz (bits));
            if (offset < begin || offset >= end || excluded.contains (block, offset))
                continue;
            if (! area.addWord (ZTK2MakeMemSpec (block, offset), info.shadow[offset]))
            {
                nextBlock = block;
                nextOffset = offset;
                return false;
            }
            info.markClean (offset);
        }
    return true;
}

// ---- from the records to the sub-plug-ins ----

ZTK2Status SubPlugIns::init (const ZTK2PluginAllocInfo* record)
{
    SubPlugIns made;
    for (const ZTK2PluginAllocInfo* next = record; next != nullptr || made.all.empty();)
    {
        if (next == nullptr || next->recordSize < kSmallestRecord)
            return kZTK2ErrInvalidArgument;
        SubPlugIn& sub = made.all.emplace_back();
        std::memcpy (&sub.info, next, std::min<size_t> (next->recordSize, sizeof (sub.info)));
        sub.info.recordSize = sizeof (sub.info);
        if (sub.info.numBlocks > kZTK2MaxMemoryBlocks)
            return kZTK2ErrInvalidBlockCount;
        if (sub.info.numResources > kZTK2MaxResources)
            return kZTK2ErrInvalidResourceCount;
        if (sub.info.numReadbackRegions > kZTK2MaxReadbackRegions)
            return kZTK2ErrInvalidReadbackCount;
        next = reinterpret_cast<const ZTK2PluginAllocInfo*> (sub.info.next);
    }

    ZTK2Status status = kZTK2OK;
    if (made.isChain() || (made.all[0].info.flags & ZTK2_AF_SYNCH_PLUGIN) != 0)
        status = made.addHead();
    uint32_t firstBlock = 0;
    for (uint32_t sub = 0; sub < made.all.size() && ZTSUCCEEDED (status); ++sub)
    {
        made.all[sub].info.firstBlock = firstBlock;
        status = made.addBlocks (sub);
        firstBlock += made.all[sub].info.numBlocks;
    }
    if (ZTSUCCEEDED (status) && made.numSideChains >= kMaxSideChains)
        status = kZTK2ErrInvalidChannelCount;
    if (ZTSUCCEEDED (status))
        *this = std::move (made);
    return status;
}

ZTK2Status SubPlugIns::addHead()
{
    const ZTK2PluginAllocInfo& first = all[0].info;
    if (int32_t (first.delayCompGroup) > kMaxDelayCompGroup)
        return kZTK2ErrInvalidArgument;

    SubPlugIn head;
    head.info.recordSize = sizeof (head.info);
    head.info.flags = first.flags | ZTK2_AF_NOT_COUNTED;
    head.info.fixedDSP = first.fixedDSP;
    head.info.insertKind = first.insertKind;
    head.info.hardwareID = first.hardwareID;
    head.info.synchInput1 = first.synchInput1;
    head.info.synchInput2 = first.synchInput2;
    head.info.delayCompGroup = first.delayCompGroup;
    head.info.numInputs = first.numInputs;
    head.info.numOutputs = all.back().info.numOutputs;
    head.info.numBlocks = 1;
    head.info.blocks[0] = { kResourceDM, memberWord (uint32_t (all.size() + 1)), kZTK2NoLocation, 0 };
    all.insert (all.begin(), std::move (head));

    for (uint32_t sub = 1; sub < all.size(); ++sub)
        if (const ZTK2Status status = placeInChain (sub); ZTFAILED (status))
            return status;
    return kZTK2OK;
}

ZTK2Status SubPlugIns::placeInChain (uint32_t sub)
{
    ZTK2PluginAllocInfo& info = all[sub].info;
    if (info.blocks[0].location != kZTK2NoLocation)
        return kZTK2ErrInvalidArgument;
    info.blocks[0].location = memberWord (sub);

    if (sub != 1 || ! IsConsoleInsert (info))
        return kZTK2OK;
    if ((info.flags & ZTK2_AF_INTEGRATED_PREAMP) == 0)
        return kZTK2ErrNoInputStrip;
    if (IsAuxInsert (info))
        return kZTK2OK;
    if (info.numBlocks + std::size (kStripPointers) > kZTK2MaxMemoryBlocks)
        return kZTK2ErrInvalidBlockCount;
    for (const uint32_t pointer : kStripPointers)
        info.blocks[info.numBlocks++] = { kResourceSDRAM, 2, pointer, kBlockHasNoShadow };
    return kZTK2OK;
}

ZTK2Status SubPlugIns::addBlocks (uint32_t sub)
{
    SubPlugIn& plugIn = all[sub];
    const ZTK2PluginAllocInfo& info = plugIn.info;
    plugIn.blocks.resize (info.numBlocks);
    uint32_t numSideChainBlocks = 0;
    for (uint32_t b = 0; b < info.numBlocks; ++b)
    {
        const ZTK2MemoryBlock& block = info.blocks[b];
        if (block.length == 0)
            return kZTK2ErrInvalidMemDesc;
        numSideChainBlocks += block.flags == kZTK2SideChainBlock ? 1 : 0;
        if ((block.flags & kBlockHasNoShadow) == 0)
            plugIn.blocks[b].setLength (block.length);
        if ((block.flags & kBlockMayBeExcluded) != 0)
            plugIn.blocks[b].copy.reserve (block.length);
        if ((block.flags & kBlockIsTimed) == 0)
            continue;
        const uint64_t messageWords =
            uint64_t (block.length) + 3 * uint64_t (divideUp (block.length, kWordBits));
        if (hasTimedBlock() || b + info.firstBlock > UINT8_MAX || messageWords > kTimedWords)
            return kZTK2ErrInvalidMemDesc;
        timedSub = sub;
        timedBlock = b;
    }
    if (numSideChainBlocks != info.numSideChainInputs || numSideChainBlocks > kMaxSideChains)
        return kZTK2ErrInvalidChannelCount;
    plugIn.firstSideChain = numSideChains;
    numSideChains += numSideChainBlocks;
    return addReadback (plugIn);
}

ZTK2Status SubPlugIns::addReadback (SubPlugIn& sub) const
{
    uint32_t position = 0;
    for (uint32_t r = 0; r < sub.info.numReadbackRegions; ++r)
    {
        const ZTK2ReadbackRegion& region = sub.info.readbackRegions[r];
        if (region.length == 0)
            return kZTK2ErrInvalidReadbackCount;
        ZTK2PlugInMemInfo* const block = sub.findBlock (region.id, region.length);
        if (block == nullptr)
            return kZTK2ErrInvalidParameter;
        const uint32_t first = ZTK2MemSpecOffset (region.id);
        const ZTK2PlugInMemInfo::Region added{ first, first + region.length - 1, position };
        const auto behind = std::find_if (block->regions.begin(), block->regions.end(),
                                          [first] (const auto& other) { return other.first > first; });
        block->regions.insert (behind, added);
        position += region.length;
    }
    sub.readback.assign (position, 0);
    return kZTK2OK;
}
