#pragma once

#include "interface/ZTK2PluginRecords.h"

/** The smallest resource image that the driver takes.

    It holds no instructions: a unit that executes its programs needs the maker's.
*/
struct ZTK2SmallestResource
{
    static constexpr uint32_t functionalSize = 6;

    constexpr ZTK2SmallestResource (uint32_t id, ZTK2ResourceType type)
        : header{ kPluginResourceMagicHost, id, uint16_t (type), 0, 0, sizeof (words), functionalSize }
    {
    }

    PluginResourceHeader header;
    uint32_t words[functionalSize + 8] = {}; // what belongs to the driver in front
};
