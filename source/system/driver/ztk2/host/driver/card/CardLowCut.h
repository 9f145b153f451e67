#pragma once

#include <cmath>

/** A low cut with 12 dB an octave. What is no number comes out as silence, and is forgotten at once. */
class CardLowCut
{
public:
    struct Coefficients
    {
        Coefficients (double hertz, double sampleRate)
            : g (float (std::tan (3.14159265358979323846 * hertz / sampleRate))), damping (std::sqrt (2.0f)),
              share (1 / (1 + g * (g + damping)))
        {
        }
        const float g, damping, share;
    };

    float next (const Coefficients& c, float sample)
    {
        const float high = (sample - (c.g + c.damping) * first - second) * c.share;
        const float band = first + c.g * high, low = second + c.g * band;
        first = band + c.g * high;
        second = low + c.g * band;
        if (std::isfinite (first) && std::isfinite (second))
            return high;
        *this = {};
        return 0;
    }

    /** As if that sample had always been there: for who begins in the middle of a sound. */
    void settle (float sample)
    {
        first = 0;
        second = sample;
    }

private:
    float first = 0, second = 0;
};
