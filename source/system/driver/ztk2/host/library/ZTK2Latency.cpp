#include "library/ZTK2Latency.h"

#include <array>

namespace
{
constexpr uint32_t kBlock = 64;

constexpr std::array<uint32_t, kBlock> makeOffsets()
{
    std::array<uint32_t, kBlock> offsets{};
    for (uint32_t i = 0; i < kBlock; ++i)
        for (uint32_t step = kBlock; step >= 2 && i % step != 0;)
        {
            step /= 2;
            offsets[i] += step;
        }
    return offsets;
}
constexpr auto latencyOffsets = makeOffsets();

/** The first multiple of `frames` that is not below `least`. */
constexpr uint32_t FirstMultiple (uint32_t frames, uint32_t least)
{
    return (least + frames - 1) / frames * frames;
}

uint32_t Strict (uint32_t frames, bool forOutput)
{
    const uint32_t most = kBlock - 1;
    if (frames >= kBlock)
        return forOutput ? most : frames + most;
    return FirstMultiple (frames, forOutput ? kBlock : 2 * kBlock) + most;
}

uint32_t Steady (uint32_t frames, bool forOutput)
{
    const uint32_t through = forOutput ? 0 : frames;
    if (frames >= kBlock)
        return through + latencyOffsets[frames % kBlock];
    if (kBlock % frames == 0)
        return (forOutput ? kBlock : 2 * kBlock) - frames;
    return (forOutput ? 0 : FirstMultiple (frames, 2 * kBlock)) + kBlock - 1;
}
} // namespace

uint32_t ZTK2Latency::Offset (uint32_t frames) { return latencyOffsets[frames % kBlock]; }

uint32_t ZTK2Latency::Of (uint32_t frames, bool forOutput, bool strict)
{
    if (frames == 0)
        return 0;
    const uint32_t latency = strict ? Strict (frames, forOutput) : Steady (frames, forOutput);
    return latency + (frames % 2 == 0 ? latency % 2 : 0);
}
