// The even fader scale that every object has.

#include "engine/model/CMxBase.h"

namespace
{

/** Decibels at evenly spaced fader positions. */
struct TaperTable
{
    TaperTable (const float* table, unsigned count)
    {
        static constexpr std::array<float, 8> standard{ -144, -60, -38, -20, -15, -10, -5, 0 };
        const auto isGiven = table != nullptr && count > 0;
        values = isGiven ? table : standard.data();
        segments = static_cast<int> (isGiven ? count : standard.size()) - 1;
    }

    const float* values;
    int segments;
};

} // namespace

float CMxBase::taperTodB (float taper, const float* table, unsigned count)
{
    const TaperTable t (table, count);
    const auto segments = static_cast<float> (t.segments);
    if (! (taper >= 0.0f)) // also when it is not a number
        return t.values[0];

    for (int i = 0; i < t.segments; ++i)
        if (static_cast<float> (i + 1) / segments > taper)
            return t.values[i]
                   + (taper - static_cast<float> (i) / segments) * (t.values[i + 1] - t.values[i]) * segments;
    return t.values[t.segments];
}

float CMxBase::dBToTaper (float dB, const float* table, unsigned count)
{
    const TaperTable t (table, count);
    const auto segments = static_cast<float> (t.segments);
    if (! (dB >= t.values[0])) // also when it is not a number
        return 0.0f;

    for (int i = 0; i < t.segments; ++i)
        if (t.values[i + 1] > dB)
            return static_cast<float> (i) / segments
                   + (dB - t.values[i]) / segments / (t.values[i + 1] - t.values[i]);
    return 1.0f;
}
