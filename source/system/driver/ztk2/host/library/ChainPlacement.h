#pragma once

#include "library/CZTK2ChainManager.h"

/** One attempt to put a chain onto the DSPs: as one instance if there is room, else as several.

    The parts of an ordinary chain exchange their audio through the host. A chain in the mixer of a unit goes
    on over virtual inputs, which a spanner in front of the second part picks up.
*/
class ChainPlacement
{
public:
    ChainPlacement (CZTK2ChainManager& manager, const CZTK2ChainManager::Chain& chain);

    ZTK2Status place();

    /** Whether another part of the chain might fit. */
    static bool IsFull (ZTK2Status status);

private:
    struct Member
    {
        CZTK2ChainNode* node;
        ZTK2PluginAllocInfo record;
        uint32_t load;
    };

    void agreeOnLatency (const CZTK2ChainManager::Chain& chain);
    bool splittingSupported() const;
    ZTK2Status allocate (size_t begin, size_t end, const ZTK2PluginAllocInfo* spanner = nullptr);
    ZTK2Status split (size_t begin);
    ZTK2Status placeRest (size_t begin, size_t rest);
    bool takeSpan (size_t begin);
    ZTK2PluginAllocInfo makeSpanner (size_t begin, uint32_t latency) const;
    uint32_t latencyOf (size_t begin, size_t end) const;

    CZTK2ChainManager& manager;
    std::vector<Member> members; // those that are not disabled by an error
    bool zeroLatency = false;
    uint32_t numInputs = 0, numOutputs = 0, blockSize = 0, sampleRate = 0;
};
