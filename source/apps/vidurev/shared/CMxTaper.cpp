#include "shared/CMxTaper.h"

#include "shared/TaperInterpolation.h"

#include <algorithm>
#include <tuple>

void TaperRange::Include (float x, float y, bool isFirst)
{
    if (isFirst)
    {
        *this = { x, x, y, y };
        return;
    }
    minX = std::min (minX, x);
    maxX = std::max (maxX, x);
    minY = std::min (minY, y);
    maxY = std::max (maxY, y);
}

//======================================================================================================================
void CMxTaper::Add (float x, float y)
{
    range.Include (x, y, forward.empty());
    forward.emplace (x, y);
    inverse.emplace (y, x);
}

static float Interpolate (const std::map<float, float>& points, float key)
{
    return InterpolateTaper (points.begin(), points.end(), points.lower_bound (key), key);
}

float CMxTaper::Get (float x) const { return Interpolate (forward, x); }
float CMxTaper::GetInverse (float y) const { return Interpolate (inverse, y); }

bool CMxTaper::GetEntryAt (int index, float& x, float& y) const
{
    if (index < 0 || index >= Size())
        return false;
    std::tie (x, y) = *std::next (forward.begin(), index);
    return true;
}

void CMxTaper::Clear() { *this = {}; }

//======================================================================================================================
std::vector<CMxTaper> CMxTaper::sFaderTapers;
std::vector<CMxTaper> CMxTaper::sMeterTapers;

namespace
{

struct Point
{
    float dB, position;
};

const std::vector<std::vector<Point>> kFaderPoints = { {},
                                                       { { 0, 1 },
                                                         { -6, 0.8666667f },
                                                         { -9, 0.8f },
                                                         { -12, 0.73333335f },
                                                         { -18, 0.6f },
                                                         { -28, 0.37777779f },
                                                         { -32, 0.32777777f },
                                                         { -40, 0.2550505f },
                                                         { -56, 0.17505051f },
                                                         { -86, 0.081300505f },
                                                         { -144, 0 } },
                                                       { { 6, 1 },
                                                         { 0, 0.88f },
                                                         { -6, 0.76f },
                                                         { -9, 0.7f },
                                                         { -12, 0.64f },
                                                         { -18, 0.52f },
                                                         { -28, 0.36615384f },
                                                         { -32, 0.31909502f },
                                                         { -40, 0.26748213f },
                                                         { -56, 0.16425632f },
                                                         { -86, 0.0625614f },
                                                         { -144, 0 } },
                                                       { { 12, 1 },
                                                         { 6, 0.8909091f },
                                                         { 0, 0.7818182f },
                                                         { -6, 0.6727273f },
                                                         { -9, 0.6181818f },
                                                         { -12, 0.56363636f },
                                                         { -18, 0.47132868f },
                                                         { -28, 0.35368162f },
                                                         { -32, 0.3066228f },
                                                         { -40, 0.2550099f },
                                                         { -56, 0.15178408f },
                                                         { -86, 0.050089166f },
                                                         { -144, 0 } },
                                                       { { 18, 1 },
                                                         { 6, 0.8153846f },
                                                         { 0, 0.72307694f },
                                                         { -6, 0.63076925f },
                                                         { -9, 0.5846154f },
                                                         { -12, 0.53846157f },
                                                         { -18, 0.44615385f },
                                                         { -28, 0.34089068f },
                                                         { -32, 0.29878542f },
                                                         { -40, 0.2503006f },
                                                         { -56, 0.15333088f },
                                                         { -86, 0.051635966f },
                                                         { -144, 0 } } };

const std::vector<std::vector<Point>> kMeterPoints = { {},
                                                       { { 0, 1 },
                                                         { -3, 0.90909094f },
                                                         { -6, 0.8181818f },
                                                         { -9, 0.72727275f },
                                                         { -12, 0.6363636f },
                                                         { -15, 0.54545456f },
                                                         { -18, 0.45454547f },
                                                         { -21, 0.36363637f },
                                                         { -27, 0.27272728f },
                                                         { -36, 0.18181819f },
                                                         { -46, 0.09090909f },
                                                         { -60, 0 } } };

std::vector<CMxTaper> MakeTapers (const std::vector<std::vector<Point>>& table)
{
    std::vector<CMxTaper> tapers (table.size());
    for (std::size_t i = 0; i < table.size(); ++i)
        for (const auto& point : table[i])
            tapers[i].Add (point.dB, point.position);
    return tapers;
}

} // namespace

void CMxTaper::InitializeStandardTapers()
{
    if (! sFaderTapers.empty())
        return;
    sFaderTapers = MakeTapers (kFaderPoints);
    sMeterTapers = MakeTapers (kMeterPoints);
}
