#pragma once

#include "ZTToolkit.h"

#include <utility>

using ZTClnt_Channel = std::pair<int, int>;          ///< channel area, channel
using ZTClnt_Place = std::pair<ZTClnt_Channel, int>; ///< a channel's insert or side; or (unit, area), route
using ZTClnt_Unit = std::pair<long long, ZTClnt_Channel>; ///< hardware identifier, channel within the unit

/** Which member of a family of values has changed. */
struct ZTClnt_Key
{
    enum Kind
    {
        none = 1,
        number = 2,
        text = 4,
        channel = 8,
        place = 16,
        unit = 32
    };

    ZTClnt_Key() = default;
    ZTClnt_Key (int n) : kind (number), last (n) {}
    ZTClnt_Key (const juce::String& n) : kind (text), name (n) {}
    ZTClnt_Key (const ZTClnt_Channel& k) : kind (channel), middle (k.first), last (k.second) {}
    ZTClnt_Key (const ZTClnt_Place& k)
        : kind (place), first (k.first.first), middle (k.first.second), last (k.second)
    {
    }
    ZTClnt_Key (const ZTClnt_Unit& k) : kind (unit), middle (k.second.first), last (k.second.second) {}

    Kind kind = none;
    /** A channel is (middle, last); a number alone is the last. */
    int first = -1, middle = -1, last = -1;
    juce::String name;
};
