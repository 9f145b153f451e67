#pragma once

#include <cstdint>
#include <vector>

/** Samples at one rate from samples at another: output n lies at the time of input n * from / to. */
class RateConverter
{
public:
    RateConverter (uint32_t from, uint32_t to);

    /** How many inputs before and after its own time an output needs. */
    uint32_t reach() const { return numTaps / 2; }

    /** The outputs that the inputs before this one are enough for. */
    uint64_t numOutputs (uint64_t numInputs) const;

    /** A ring of interleaved samples that holds frame f at (origin + f) & mask. */
    struct Ring
    {
        const float* samples;
        uint64_t origin, mask;
        uint32_t numChannels;
    };
    void convert (const Ring& input, uint64_t output, float* samples) const;

private:
    uint32_t up, down; // in lowest terms
    uint32_t numTaps;
    std::vector<float> taps; // for each of the `up` places between two inputs
};
