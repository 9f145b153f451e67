#include "RateConverter.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace
{
constexpr double kPi = 3.14159265358979323846;

double bessel (double x)
{
    double sum = 1, term = 1;
    for (int k = 1; k < 40; ++k)
    {
        term *= x / (2 * k) * (x / (2 * k));
        sum += term;
    }
    return sum;
}

double sinc (double x) { return x == 0 ? 1 : std::sin (kPi * x) / (kPi * x); }
} // namespace

RateConverter::RateConverter (uint32_t from, uint32_t to)
{
    constexpr double halfLength = 24, steepness = 9, passBand = 0.94;
    const uint32_t divisor = std::gcd (from, to);
    up = to / divisor;
    down = from / divisor;
    const double bandwidth = std::min (1.0, double (to) / from);
    numTaps = 2 * uint32_t (std::ceil (halfLength / bandwidth));
    taps.resize (size_t (up) * numTaps);
    for (uint32_t place = 0; place < up; ++place)
    {
        float* const row = &taps[size_t (place) * numTaps];
        double sum = 0;
        for (uint32_t tap = 0; tap < numTaps; ++tap)
        {
            const double distance = double (tap) - (numTaps / 2 - 1) - double (place) / up;
            const double edge = distance / (numTaps / 2);
            const double window = bessel (steepness * std::sqrt (std::max (0.0, 1 - edge * edge)));
            row[tap] = float (sinc (distance * bandwidth * passBand) * window);
            sum += double (row[tap]);
        }
        for (uint32_t tap = 0; tap < numTaps; ++tap)
            row[tap] = float (double (row[tap]) / sum);
    }
}

uint64_t RateConverter::numOutputs (uint64_t numInputs) const
{
    return numInputs > reach() ? ((numInputs - reach()) * up + down - 1) / down : 0;
}

void RateConverter::convert (const Ring& input, uint64_t output, float* samples) const
{
    const uint64_t time = output * down;
    const float* const row = &taps[size_t (time % up) * numTaps];
    const uint64_t first = input.origin + time / up - (numTaps / 2 - 1);
    std::fill_n (samples, input.numChannels, 0.0f);
    for (uint32_t tap = 0; tap < numTaps; ++tap)
    {
        const float* const frame = input.samples + ((first + tap) & input.mask) * input.numChannels;
        for (uint32_t channel = 0; channel < input.numChannels; ++channel)
            samples[channel] += row[tap] * frame[channel];
    }
}
