/*
 * Interpolates between points in both directions. Each added point goes into two lists, once as
 * (x, y) and once as (y, x), and each list finds out for itself whether it rises or falls.
 */
#include "shared/ZTQVTaper.h"

#include "shared/TaperInterpolation.h"

#include <algorithm>
#include <tuple>

void ZTQVTaper::Points::Add (float key, float value)
{
    points.emplace_back (key, value);
    if (points.size() == 2)
        ascending = points[1].first > points[0].first;
}

float ZTQVTaper::Points::Interpolate (float key) const
{
    // Written so that a key that is not a number ends at the lowest point.
    const auto isReached = [=] (const auto& point)
    { return ascending ? ! (point.first < key) : point.first <= key; };
    return InterpolateTaper (points.begin(), points.end(),
                             std::find_if (points.begin(), points.end(), isReached), key);
}

void ZTQVTaper::Add (float x, float y)
{
    // Before forward.Add(), since the range must learn whether this is the first point.
    range.Include (x, y, forward.points.empty());
    forward.Add (x, y);
    inverse.Add (y, x);
}

float ZTQVTaper::Get (float x) const { return forward.Interpolate (x); }
float ZTQVTaper::GetInverse (float y) const { return inverse.Interpolate (y); }

bool ZTQVTaper::GetEntryAt (int index, float& x, float& y) const
{
    if (index < 0 || index >= Size())
        return false;
    std::tie (x, y) = forward.points[static_cast<std::size_t> (index)];
    return true;
}

void ZTQVTaper::Clear() { *this = {}; }
