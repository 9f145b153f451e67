/*
 * Keeps a table of units and the virtual inputs reserved for each, and lends these out in twos.
 * reserve() has to come before take(), and giveBack() ends a loan; until then reserve() refuses to
 * change that unit. An id of 0 marks a free record, which is why reserve() rejects it as a unit.
 */
#include "library/ChainSpans.h"

#include "interface/ZTK2PluginRecords.h"
#include <algorithm>

ChainSpans::Device* ChainSpans::find (uint64_t id)
{
    const auto found = std::find_if (devices.begin(), devices.end(),
                                     [id] (const Device& device) { return device.id == id; });
    return found != devices.end() ? &*found : nullptr;
}

ZTK2Status ChainSpans::reserve (uint64_t id, uint32_t firstInput, uint32_t numInputs, uint32_t extraLatency)
{
    // In 64 bits, so that a huge firstInput cannot wrap round and pass the range check.
    const uint64_t end = uint64_t (firstInput) + numInputs;
    if (id == 0
        || (numInputs > 0
            && (firstInput < kFirstVirtualInput || end > kFirstVirtualInput + kNumVirtualInputs)))
        return kZTK2ErrInvalidArgument;
    Device* device = find (id);
    if (device != nullptr && numInUse (id) > 0)
        return kZTK2ErrSpansInUse;
    if (numInputs == 0)
    {
        // Sets the id back to 0, which frees the record for another unit.
        if (device != nullptr)
            *device = {};
        return kZTK2OK;
    }

    if (device == nullptr)
        device = find (0);
    if (device == nullptr)
        return kZTK2ErrNotEnoughMem;
    *device = { id, {}, firstInput - kFirstVirtualInput, uint32_t (end) - kFirstVirtualInput, extraLatency };
    return kZTK2OK;
}

uint32_t ChainSpans::take (uint64_t id)
{
    if (Device* const device = find (id))
        for (uint32_t i = device->first; i + 1 < device->end; i += 2)
            if (! device->inUse[i] && ! device->inUse[i + 1])
            {
                device->inUse[i] = device->inUse[i + 1] = true;
                return kFirstVirtualInput + i;
            }
    return kZTK2NoSynchInput;
}

// Expects the number that take() returned: 26 clears flags 2 and 3.
void ChainSpans::giveBack (uint64_t id, uint32_t input)
{
    if (Device* const device = find (id))
        device->inUse[input - kFirstVirtualInput] = device->inUse[input + 1 - kFirstVirtualInput] = false;
}

// Counts single inputs, so one loan makes 2.
uint32_t ChainSpans::numInUse (uint64_t id) const
{
    const Device* const device = find (id);
    return device != nullptr ? uint32_t (std::count (device->inUse.begin(), device->inUse.end(), true)) : 0;
}

uint32_t ChainSpans::extraLatency (uint64_t id) const
{
    const Device* const device = find (id);
    return device != nullptr ? device->extraLatency : 0;
}
