#pragma once

#include "interface/ZTK2PluginRecords.h"
#include "library/ParameterArea.h"
#include <atomic>
#include <vector>

/** One block of a plug-in's parameter memory as the host remembers it. */
struct ZTK2PlugInMemInfo
{
    /** Words that the DSP reports back. */
    struct Region
    {
        uint32_t first, last;
        uint32_t position; // of the first word among all that the sub-plug-in has reported
    };

    uint32_t length = 0;        // 0: the host cannot reach the block
    uint32_t numDirtyWords = 0; // of the bitmap
    std::vector<uint32_t> dirty;
    std::vector<std::atomic<uint32_t>> shadow; // read without a lock
    std::vector<uint32_t> copy;                // the values before the exclusion range was set
    std::vector<Region> regions;               // sorted

    void setLength (uint32_t newLength);
    bool contains (uint32_t offset, uint32_t count) const
    {
        return offset < length && count <= length - offset;
    }
    void set (uint32_t offset, uint32_t value);
    void markClean (uint32_t offset);

    /** All words that are not what a fresh DSP memory holds. */
    void markAllDirty();
    const Region* findRegion (uint32_t offset) const;
};

/** One DSP program of a plug-in instance with its parameters. */
struct SubPlugIn
{
    /** Words that are not sent for the time being. */
    struct Range
    {
        uint32_t block = UINT32_MAX; // none
        uint32_t first = 0, last = 0;

        bool isSet() const { return block != UINT32_MAX; }
        bool contains (uint32_t b, uint32_t offset) const
        {
            return b == block && offset >= first && offset <= last;
        }
    };

    ZTK2PluginAllocInfo info{};
    std::vector<ZTK2PlugInMemInfo> blocks;
    Range excluded;
    uint32_t nextBlock = 0, nextOffset = 0; // where packing goes on
    std::vector<uint32_t> readback;         // what the DSP has reported, region after region
    uint32_t firstSideChain = 0;            // of its side-chain inputs among those of the instance

    /** Null when not all of the words lie in a block that the host can reach. */
    ZTK2PlugInMemInfo* findBlock (ZTK2MemSpec spec, uint32_t count);

    ZTK2Status exclude (ZTK2MemSpec begin, ZTK2MemSpec end);

    /** Writes the changed words until all are sent or the area is full. */
    void pack (ParameterArea& area);

private:
    bool packWords (uint32_t block, uint32_t begin, uint32_t end, ParameterArea& area);
};

/** What a plug-in instance is made of. */
struct SubPlugIns
{
    std::vector<SubPlugIn> all; // a chain's first one is its head, which only knows the others
    uint32_t timedSub = 0, timedBlock = UINT32_MAX;
    uint32_t numSideChains = 0;

    bool isChain() const { return all.size() > 1; }
    bool hasTimedBlock() const { return timedBlock != UINT32_MAX; }
    bool isTimed (uint32_t sub, ZTK2MemSpec spec) const
    {
        return sub == timedSub && ZTK2MemSpecBlock (spec) == timedBlock;
    }

    /** Reads the record and those that follow it. Nothing is kept after a failure. */
    ZTK2Status init (const ZTK2PluginAllocInfo* record);

private:
    ZTK2Status addHead();
    ZTK2Status placeInChain (uint32_t sub);
    ZTK2Status addBlocks (uint32_t sub);
    ZTK2Status addReadback (SubPlugIn& sub) const;
};

/** Whether the record asks for an insert in the mixer of a unit, and there for one of an aux bus. */
bool IsConsoleInsert (const ZTK2PluginAllocInfo& info);
bool IsAuxInsert (const ZTK2PluginAllocInfo& info);
