#pragma once

#include "interface/ZTK2Status.h"
#include <array>
#include <cstdint>

/** The virtual inputs of units over which a chain may go on on another DSP, two at a time. */
class ChainSpans
{
public:
    static constexpr uint32_t kFirstVirtualInput = 24;
    static constexpr uint32_t kNumVirtualInputs = 8;

    /** Reserves inputs of a unit; none ends that. Refused while some are in use. */
    ZTK2Status reserve (uint64_t device, uint32_t firstInput, uint32_t numInputs, uint32_t extraLatency);

    /** The first of two inputs, or kZTK2NoSynchInput when there are none left. */
    uint32_t take (uint64_t device);
    void giveBack (uint64_t device, uint32_t input);

    uint32_t numInUse (uint64_t device) const;
    uint32_t extraLatency (uint64_t device) const;

private:
    struct Device
    {
        uint64_t id = 0; // free
        std::array<bool, kNumVirtualInputs> inUse{};
        uint32_t first = 0, end = 0; // from the first virtual input on
        uint32_t extraLatency = 0;
    };
    Device* find (uint64_t id);
    const Device* find (uint64_t id) const { return const_cast<ChainSpans*> (this)->find (id); }

    std::array<Device, 8> devices;
};
