#pragma once

#include <iterator>

/** The value at a key between two points, given the first point that isn't before the key. The end points'
    values hold beyond them; without points it is 0. */
template <typename Iterator>
float InterpolateTaper (Iterator begin, Iterator end, Iterator next, float key)
{
    if (begin == end)
        return 0.0f;
    if (next == begin)
        return begin->second;

    const auto& [key0, value0] = *std::prev (next);
    if (next == end)
        return value0;
    return value0 + (key - key0) / (next->first - key0) * (next->second - value0);
}
