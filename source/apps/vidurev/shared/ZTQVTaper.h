#pragma once

#include "shared/CMxTaper.h"

#include <utility>
#include <vector>

/** A taper that keeps its points in the order they were added, rising or falling; the first two decide
    which. */
class ZTQVTaper
{
public:
    void Add (float x, float y);
    float Get (float x) const;
    float GetInverse (float y) const;
    bool GetEntryAt (int index, float& x, float& y) const;
    int Size() const { return static_cast<int> (forward.points.size()); }
    const TaperRange& GetRange() const { return range; }
    void Clear();

private:
    struct Points
    {
        std::vector<std::pair<float, float>> points;
        bool ascending = false;

        void Add (float key, float value);
        float Interpolate (float key) const;
    };

    Points forward, inverse;
    TaperRange range;
};
