#pragma once

#include "interface/ZTK2Records.h"
#include <initializer_list>

/** A set of device types, for questions of the form "does this model have ...?". */
class ZTK2DeviceTypeSet
{
public:
    constexpr ZTK2DeviceTypeSet (std::initializer_list<ZTK2DeviceType> types)
    {
        for (const ZTK2DeviceType type : types)
            bits |= 1u << type;
    }

    constexpr bool contains (ZTK2DeviceType type) const
    {
        return type >= 0 && type < 32 && (bits >> type & 1) != 0;
    }

private:
    uint32_t bits = 0;
};

namespace ZTK2DeviceTypes
{
constexpr ZTK2DeviceTypeSet firewire{ 2, 3, 6, 9, 10 };
constexpr ZTK2DeviceTypeSet usb{ 16, 27 };

/** Interfaces whose audio firmware streams, links peer to peer and has a version of its own. */
constexpr ZTK2DeviceTypeSet streaming{ 5, 7, 8, 11, 12, 13, 14, 15, 18, 19, 20, 21, 22, 23, 25, 26, 28 };

/** Units whose DSPs want to know that the computer is there. */
constexpr ZTK2DeviceTypeSet dspLink{ 4, 5, 7, 8, 11, 12, 13, 14, 15, 18, 19, 20, 21, 22, 23, 24, 25, 26, 28 };

/** Interfaces: their DSPs also run the built-in mixer. */
constexpr ZTK2DeviceTypeSet withMixer{ 3,  5,  6,  7,  8,  9,  10, 11, 12, 13, 14, 15,
                                       16, 18, 19, 20, 21, 22, 23, 25, 26, 27, 28 };

constexpr ZTK2DeviceTypeSet withOutputMute{ 19, 28 };

/** At most one of these at a time. */
constexpr ZTK2DeviceTypeSet desktop{ 8, 18, 19, 25, 26, 28 };

/** Six DSPs, but able to run with two; also faster clocked, and with a presence flag. */
constexpr ZTK2DeviceTypeSet sixDSPs{ 20, 21, 22, 23 };
} // namespace ZTK2DeviceTypes
