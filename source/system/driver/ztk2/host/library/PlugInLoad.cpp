/*
 * Estimates DSP load from fixed costs that grow with the sample rate, in hundredths of a percent.
 */
#include "library/PlugInLoad.h"

int32_t PlugInLoad::ofTransport (uint32_t numPrograms, uint32_t numStreams, uint32_t sampleRate)
{
    // One program and 4 streams at 44100 give 23 + 87 = 110, or 1.1 percent. The 64-bit product
    // keeps the multiplication by the rate from overflowing.
    return int32_t (uint64_t (23 * numPrograms + numStreams * 87 / 4) * sampleRate / 44100);
}

int32_t PlugInLoad::ofConsoleInsert (const ConsoleInsert& insert)
{
    const auto rate = float (insert.sampleRate);
    const bool isHigh = rate > 100000;
    const bool stereo = insert.isStereo;

    const int auxBuses = insert.isAux ? (isHigh ? 1 : 2) : 0; // that the insert does not feed
    // Signed, because a mixer with few buses makes the difference negative.
    float load = 0.08125f * float (int (insert.numBuses) - auxBuses - (isHigh ? 4 : 5));
    if (! insert.isSpanner)
        load += rate > 99999 ? (stereo ? 0.6775f : 0.46375f) : (stereo ? 1.21f : 0.965f);
    if (! insert.isAux && rate < 100000)
        load += stereo ? 0.025f : 0.1f;
    if (insert.hasDelayCompensation)
        load += isHigh ? 44100 / rate * (stereo ? 1.725f : 0.9375f) * (192000 / rate)
                       : (stereo ? 0.55f : 0.3125f);
    // Adding 0.5 before the cut rounds a positive load to the nearest whole number.
    return int32_t (0.5f + load * 100 * rate / 44100);
}
