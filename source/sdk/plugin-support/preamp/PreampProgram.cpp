#include "preamp/PreampProgram.h"

#include "interface/ZTK2SmallestResource.h"
#include "interface/ZTKPlugInterfaces.h"
#include "library/IZTK2PlugIn.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>

namespace
{
constexpr ZTK2SmallestResource resources[] = { { 235, kResourceCode },
                                               { 218, kResourceCode },
                                               { 165, kResourceCode },
                                               { 194, kResourcePM },
                                               { 299, kResourceCode } };
constexpr uint32_t numBlocks = 5;

constexpr uint32_t minScratchPM = 128, minScratchDM = 448;
constexpr uint32_t isPreamp = ZTK2_AF_INTEGRATED_PREAMP | 0x200;

/** In hundredths of a percent of a DSP. */
uint32_t loadAt (float sampleRate, bool isStereo)
{
    constexpr float highRate = 170000;
    const bool isHigh = sampleRate > highRate;
    const float perRate = isHigh ? (isStereo ? 3.64f : 2.875f) : (isStereo ? 1.5f : 1.2f);
    const float rate = sampleRate / (isHigh ? 192000.0f : 44100.0f);
    return (uint32_t) std::ceil (100.0 * (double) perRate * (double) rate);
}

/** A filter's coefficients as the bits of floats, behind an element that is 0. */
constexpr uint32_t numCoefficients = 8;
using Coefficients = uint32_t[numCoefficients];

struct Filters
{
    Coefficients a, b;
};

constexpr Filters lowRate = {
    { 0, 0x3CB55044, 0xBF7FEFD0, 0x3F7FF7F0, 0x391565E1, 0x3F7FFFEF, 0xBC3573EB, 0xBBD23BA2 },
    { 0, 0x3E3B3F3D, 0xBF7BAF04, 0x3F7DD5F1, 0x3C20D8D2, 0x3F7FFCD7, 0xBDBC4DC9, 0xBD565D96 }
};
constexpr Filters middleRate = {
    { 0, 0x3C76AF8A, 0xBF7FF898, 0x3F7FFC44, 0x38893A86, 0x3F7FFFFC, 0xBBF6B20E, 0xBB8E6863 },
    { 0, 0x3E04F704, 0xBF7DD529, 0x3F7EEA30, 0x3BA0D951, 0x3F7FFF36, 0xBD855748, 0xBD18E14F }
};
constexpr Filters highRate = {
    { 0, 0x3C2E7056, 0xBF7FFC44, 0x3F7FFE2A, 0x38092B1E, 0x3F7FFFFF, 0xBBAE7117, 0xBB498CFC },
    { 0, 0x3DAA574A, 0xBF7F1CEB, 0x3F7F8E5C, 0x3B20D96C, 0x3F7FFFCD, 0xBD2AA2E7, 0xBCF07AC9 }
};

const Filters& filtersAt (float sampleRate)
{
    return sampleRate < 50000.0f ? lowRate : sampleRate > 100000.0f ? highRate : middleRate;
}
} // namespace

bool PreampProgram::hasRoom (const ZTK2PluginAllocInfo& info)
{
    return info.numResources <= kZTK2MaxResources - std::size (resources)
           && info.numBlocks <= kZTK2MaxMemoryBlocks - numBlocks;
}

uint32_t PreampProgram::append (ZTK2PluginAllocInfo& info, float sampleRate, uint32_t firstBlockId)
{
    for (const auto& resource : resources)
        info.resources[info.numResources++] = reinterpret_cast<uint64_t> (&resource.header);

    const uint32_t first = info.numBlocks;
    const ZTK2MemoryBlock blocks[numBlocks] = {
        { kResourceDM, 56, firstBlockId, 0 },
        { kResourcePM, 16, ZTK2MakeMemSpec (first, 54), 2 },
        { kResourceDM, 16, ZTK2MakeMemSpec (first, 55), 2 },
        { kResourceSDRAM, 16, ZTK2MakeMemSpec (first, 27), 0 },
        { kResourceDM, 4, ZTK2MakeMemSpec (first, 28), 0 },
    };
    for (const auto& block : blocks)
        info.blocks[info.numBlocks++] = block;

    info.scratchPM = std::max<uint32_t> (info.scratchPM, minScratchPM);
    info.scratchDM = std::max<uint32_t> (info.scratchDM, minScratchDM);
    info.load += loadAt (sampleRate, info.numInputs == 2);
    info.flags |= isPreamp;
    return first;
}

void PreampProgram::setInitialParameters (IZTKPlug& plug, uint32_t firstBlock, float sampleRate)
{
    const auto word = [=] (uint32_t offset) { return ZTK2MakeMemSpec (firstBlock, offset); };
    const auto setFilter = [&] (ZTK2MemSpec where, const Coefficients& bits)
    {
        float values[numCoefficients];
        std::memcpy (values, bits, sizeof (values));
        plug.SetFloatArray (where, values, numCoefficients, 1, 0);
    };

    for (const uint32_t offset : { 23, 24 })
        plug.SetFloatVar (word (offset), -2.0f, 0);
    plug.SetRamp (word (29), 16, 4.0, 0.05);
    for (const uint32_t offset : { 34, 36, 53 })
        plug.SetIntVar (word (offset), 1, 0);

    const auto& filters = filtersAt (sampleRate);
    const ZTK2MemSpec filterMemory = ZTK2MakeMemSpec (firstBlock + 3, 0);
    for (const ZTK2MemSpec where : { filterMemory, word (37), word (45) })
        setFilter (where, filters.a);
    setFilter (filterMemory + 8, filters.b);
}
