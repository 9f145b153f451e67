/*
 * Places the members of a chain on DSPs, as one instance if they fit and as several if not. The
 * constructor gathers the usable members and settles one latency mode and one audio format for
 * them; place() then tries a single allocate(). Only a lack of room leads on to split(), which
 * places a first part and leaves the others to placeRest(). Ordinary chains may split repeatedly,
 * while inserts in a unit's mixer have one span, whose far end is an instance that starts with a
 * spanner. If the rest fails, the first part is undone too.
 */
#include "library/ChainPlacement.h"

#include "library/SpannerProgram.h"
#include "library/ZTK2PluginSupport.h"
#include <algorithm>

namespace
{
bool isSynchronous (const ZTK2PluginAllocInfo& record) { return (record.flags & ZTK2_AF_SYNCH_PLUGIN) != 0; }
} // namespace

// These are the failures that a smaller part may avoid. Any other ends the search for a size,
// since splitting would not help.
bool ChainPlacement::IsFull (ZTK2Status status)
{
    return status == kZTK2ErrNotEnoughDSP || status == kZTK2ErrNotEnoughCycles
           || status == kZTK2ErrNotEnoughDSPMem;
}

// Members keep plain pointers to the nodes, so the chain must outlive their use here.
ChainPlacement::ChainPlacement (CZTK2ChainManager& m, const CZTK2ChainManager::Chain& chain) : manager (m)
{
    for (const auto& node : chain)
        if (! node->IsErrorDisabled())
            members.push_back ({ node.get(), node->GetZTK2PluginAllocInfo(), node->ZTK2Load (true) });
    if (members.empty())
        return;
    agreeOnLatency (chain);
    float rate = 0;
    // The first usable member sets the channels, block size and rate for every instance made of
    // this chain.
    members[0].node->GetInfo (&numInputs, &numOutputs, &blockSize, &rate);
    sampleRate = uint32_t (rate + 0.5f);
}

/** A member that was told what its user wants counts more than those that were not. */
void ChainPlacement::agreeOnLatency (const CZTK2ChainManager::Chain& chain)
{
    bool isWanted = false, isWantedExplicitly = false, isExplicit = false;
    for (const Member& member : members)
    {
        const auto wish = member.node->GetZeroLatency();
        isExplicit = isExplicit || wish.isExplicit != 0;
        isWanted = isWanted || wish.wanted != 0;
        isWantedExplicitly = isWantedExplicitly || (wish.isExplicit != 0 && wish.wanted != 0);
    }
    // One explicit yes wins. If one member explicitly declines and another merely defaults to yes,
    // the result is no, because the default no longer counts. Members disabled by an error have no
    // say but are told the result below.
    zeroLatency = isExplicit ? isWantedExplicitly : isWanted;
    for (const auto& node : chain)
        node->ChainSetZeroLatency (zeroLatency);
}

ZTK2Status ChainPlacement::place()
{
    if (members.empty())
        return kZTK2ErrInvalidChain;
    const ZTK2Status status = allocate (0, members.size());
    const bool maySplit = manager.m_splittingEnabled && members.size() > 1 && splittingSupported();
    return IsFull (status) && maySplit ? split (0) : status;
}

/** In the mixer of a unit only some inputs can be led on, and none at high rates. */
bool ChainPlacement::splittingSupported() const
{
    constexpr uint32_t highRate = 100000;
    constexpr uint32_t fixedInputs = 1 << 10 | 1 << 11 | 0xF << 16; // talkback, unused, aux buses
    // The check against 32 must come before the shift, which is undefined from there on. Input 17
    // hits one of bits 16 to 19 and is refused; input 3 passes.
    const ZTK2PluginAllocInfo& first = members[0].record;
    return ! isSynchronous (first)
           || (sampleRate <= highRate && first.synchInput1 < 32
               && (fixedInputs >> first.synchInput1 & 1) == 0);
}

/** Makes one instance of some members. */
ZTK2Status ChainPlacement::allocate (size_t begin, size_t end, const ZTK2PluginAllocInfo* spanner)
{
    std::vector<ZTK2PluginAllocInfo> records;
    std::vector<uint32_t> loads;
    if (spanner != nullptr)
    {
        records.push_back (*spanner);
        loads.push_back (0);
    }
    for (size_t i = begin; i < end; ++i)
    {
        records.push_back (members[i].record);
        loads.push_back (members[i].load);
    }
    // Linked only once the vector is complete, because growing it could move the records and leave
    // the addresses stale. Three records link 0 to 1 to 2, and the last gets 0.
    for (size_t i = 0; i < records.size(); ++i)
        records[i].next = i + 1 < records.size() ? reinterpret_cast<uint64_t> (&records[i + 1]) : 0;

    ZTK2Status status = kZTK2OK;
    const auto instance = ZTK2Ref<CZTK2PlugIn>::adopt (
        static_cast<CZTK2PlugIn*> (CreateZTK2PlugIn2 (kIZTK2PlugIn4, records.data(), &status)));
    if (! instance)
        return status;
    instance->SetZeroLatency (zeroLatency);
    status = instance->Allocate (loads.data(), manager.m_clientName.c_str(), sampleRate, blockSize, numInputs,
                                 numOutputs);
    if (ZTFAILED (status))
        return status;

    // A lone ordinary plug-in is number 0. Otherwise 0 is the head: members start at 1, or at 2
    // when a spanner takes 1.
    uint32_t subPlug = records.size() > 1 || isSynchronous (records[0]) ? 1 : 0; // behind the chain's head
    if (spanner != nullptr)
        instance->ChainSetASIOSend (subPlug++, 0);
    for (size_t i = begin; i < end; ++i)
        members[i].node->SetZTK2PlugIn (*instance.get(), subPlug++);
    return status;
}

// ---- several instances ----

/** Places the members from `begin` on in two parts, and the second one in two again if need be. */
ZTK2Status ChainPlacement::split (size_t begin)
{
    const bool synchronous = isSynchronous (members[begin].record);
    // Without a span there is no way to lead the audio on, so nothing is allocated.
    if (synchronous && ! takeSpan (begin))
        return kZTK2ErrNotEnoughDSP;

    // There is only one span, so that the first part takes all that fits; elsewhere halves do.
    const size_t count = members.size() - begin;
    ZTK2Status status = kZTK2ErrNotEnoughDSP;
    // At least one member is left for the second part. With five members the sizes tried are 4, 3,
    // 2 and 1 with a span, and 2 and 1 without.
    size_t size = synchronous ? count - 1 : count / 2;
    for (; size > 0; size = synchronous ? size - 1 : size / 2)
    {
        status = allocate (begin, begin + size);
        if (! IsFull (status))
            break;
    }
    if (ZTSUCCEEDED (status))
        status = placeRest (begin, begin + size);
    // Needed here as well, because placeRest() is not reached when no first part could be placed.
    if (ZTFAILED (status))
        manager.freeSpan (*members[begin].node);
    return status;
}

ZTK2Status ChainPlacement::placeRest (size_t begin, size_t rest)
{
    const Member& first = members[begin];
    const bool synchronous = isSynchronous (first.record);
    ZTK2Status status = kZTK2ErrNotEnoughDSP;
    // The status keeps its initial value, so a chain tied to its DSP fails and goes through the
    // undoing below.
    if ((first.record.flags & ZTK2_AF_FIXED_DSP) != 0)
    {
        // Nothing may go elsewhere.
    }
    else if (synchronous)
    {
        // All the delay collected before the second instance: a first part of 100 and an extra 50
        // for the span make 150. The spanner carries it as its own latency, so sums over the
        // second instance include it.
        const uint32_t latency =
            latencyOf (begin, rest) + manager.m_spans.extraLatency (first.node->SpanDevice());
        const ZTK2PluginAllocInfo spanner = makeSpanner (begin, latency);
        status = allocate (rest, members.size(), &spanner);
        // An early send in the first part has to be known to the span, which otherwise is set up
        // without one.
        const bool hasSend =
            std::any_of (members.begin() + ptrdiff_t (begin), members.begin() + ptrdiff_t (rest),
                         [] (const Member& m) { return m.node->HasASIOSend() != 0; });
        if (ZTSUCCEEDED (status))
            first.node->ConfigureSpan (! hasSend, latency + latencyOf (rest, members.size()));
    }
    else
    {
        status = allocate (rest, members.size());
        // A single member cannot be divided further, so its failure stands.
        if (IsFull (status) && members.size() - rest > 1)
            status = split (rest);
    }

    // Undoes the first part, so that a failure does not leave half a chain placed. In nested
    // splits each level does this for its own members.
    if (ZTFAILED (status))
    {
        manager.freeSpan (*first.node); // while its instance still exists
        for (size_t i = begin; i < rest; ++i)
            members[i].node->UnsetZTK2PlugIn();
    }
    return status;
}

bool ChainPlacement::takeSpan (size_t begin)
{
    const Member& first = members[begin];
    // The result is stored even when no span was free; the node then tells whether it is valid.
    first.node->SetSpan (manager.m_spans.take (first.record.hardwareID), first.record.hardwareID);
    return first.node->IsSpanValid();
}

uint32_t ChainPlacement::latencyOf (size_t begin, size_t end) const
{
    uint32_t latency = 0;
    for (size_t i = begin; i < end; ++i)
        latency += members[i].record.latency;
    return latency;
}

ZTK2PluginAllocInfo ChainPlacement::makeSpanner (size_t begin, uint32_t latency) const
{
    const Member& first = members[begin];
    const bool isPair = first.record.synchInput2 != kZTK2NoSynchInput;

    ZTK2PluginAllocInfo record{};
    record.recordSize = sizeof (record);
    for (const PluginResourceHeader* const resource : SpannerProgram::resources())
        record.resources[record.numResources++] = reinterpret_cast<uint64_t> (resource);
    record.numBlocks = 1;
    record.blocks[0] = { kResourceDM, 23, kZTK2NoLocation, 0 };
    record.numInputs = record.numOutputs = 2;
    record.pluginID = SpannerProgram::kPluginID;
    record.load = uint32_t (0.33f * float (sampleRate) / 44100) * 100;
    record.flags = ZTK2_AF_SPANNER | ZTK2_AF_INTEGRATED_PREAMP | ZTK2_AF_NOT_COUNTED | ZTK2_AF_SYNCH_PLUGIN;
    record.latency = latency;
    record.insertKind = 1;
    record.hardwareID = first.node->SpanDevice();
    record.synchInput1 = first.node->SpanInput();
    // A pair uses two neighbouring inputs, as ConfigureSpan() also assumes: a span at input 4
    // takes 4 and 5.
    record.synchInput2 = isPair ? first.node->SpanInput() + 1 : kZTK2NoSynchInput;
    record.delayCompGroup = first.record.delayCompGroup;
    return record;
}
