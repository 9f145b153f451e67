// What the plug-ins' library adds to a block of audio on its way to a DSP and back, and that it allocates nothing there.

#include "library/ZTK2PluginSupport.h"
#include "sdk-plug/PlugEffect.h"
#include "support/DriverProcess.h"
#include "support/PrivateHome.h"

namespace
{
thread_local size_t numAllocations = 0; // other threads have their own work

constexpr int numBlocks = 20000, frames = 64, rate = 48000;

// Gathers one time for each block, but a single sum of allocations over all of them.
struct Result
{
    std::vector<double> microseconds;
    size_t allocations = 0;

    // Reorders the times, and needs all 20000 of them to be there.
    double median()
    {
        std::nth_element (microseconds.begin(), microseconds.begin() + numBlocks / 2, microseconds.end());
        return microseconds[numBlocks / 2];
    }
};

template <typename Process>
void measure (Result& result, Process&& process)
{
    // Both readings of the counter enclose the work alone, so storing the time afterwards can't
    // count as an allocation of the block.
    const size_t before = numAllocations;
    const auto start = std::chrono::steady_clock::now();
    process();
    const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
    result.allocations += numAllocations - before;
    result.microseconds.push_back (time.count());
}
} // namespace

// Replaces the operator for the whole program, so allocations with new inside the library are
// seen, while direct calls of malloc are not.
void* operator new (size_t size)
{
    ++numAllocations;
    return std::malloc (size);
}
// Memory comes from malloc above, so it has to go back through free.
void operator delete (void* block) noexcept { std::free (block); }
void operator delete (void* block, size_t) noexcept { std::free (block); }

int main()
{
    const PrivateHome home;
    DriverProcess driver;
    if (! driver.start())
        return 1;

    PlugHost host;
    PlugEffect effect;
    effect.start (frames, rate);

    ZTK2PluginAllocInfo record{};
    // The effect's own description creates the bare plug-in too, so both do the same work on the
    // DSP and differ only in the library.
    effect.GetZTK2PluginAllocInfo (&record);
    auto* const bare = CreateZTK2PlugIn2 (kIZTK2PlugIn4, &record, nullptr);
    const uint32_t load = record.load;
    if (bare == nullptr || ZTFAILED (bare->Allocate (&load, "Tests", rate, frames, 2, 2)))
        return 1;

    // The input is silence, and both ways use the same buffers.
    float in[2][frames] = {}, out[2][frames];
    float *inputs[] = { in[0], in[1] }, *outputs[] = { out[0], out[1] };
    Result withLibrary, without;
    // Room for all times at once, so the vectors never grow between blocks.
    for (auto* result : { &withLibrary, &without })
        result->microseconds.reserve (numBlocks);

    // Turn by turn, so that a busy machine is as busy for both.
    for (int block = 0; block < numBlocks; ++block)
    {
        measure (withLibrary, [&] { effect.plug->ProcessZTK (inputs, outputs, frames, 0); });
        measure (without, [&] { bare->Process (inputs, outputs, frames, 0, nullptr); });
    }
    // The bare plug-in was created by hand, outside the effect, and must be released by hand.
    bare->Release();

    // The difference is relative to the bare plug-in: 11 us beside 10 us print +10.0 %.
    const double library = withLibrary.median(), alone = without.median();
    std::printf ("a block of %d frames: %.2f us with the library, %.2f us without (%+.1f %%)\n"
                 "allocations in %d blocks: %zu and %zu\n",
                 frames, library, alone, 100 * (library / alone - 1), numBlocks, withLibrary.allocations,
                 without.allocations);
    return 0;
}
