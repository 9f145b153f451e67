#include "window/Rack_TaperConverter.h"

#include "shared/CMxTaper.h"

#include <algorithm>
#include <array>

namespace
{
const CMxTaper& getMainTaper()
{
    constexpr int mainFader = 3;
    CMxTaper::InitializeStandardTapers();
    return CMxTaper::sFaderTapers[mainFader];
}

/** dB at equal steps of the position. */
constexpr std::array<float, 10> inputFaderPoints{ -144, -60, -38, -20, -15, -10, -5, 0, 6, 12 };
constexpr int inputFaderSteps = (int) inputFaderPoints.size() - 1;

/** Above it a step is 2 dB. */
int getLastFineGain (int steps) { return steps == 54 ? 54 : 42; }
constexpr int lowestGain = 10;
} // namespace

float Rack_FaderTaperConverter::GetTaperedValue (float dB) const { return getMainTaper().Get (dB); }
float Rack_FaderTaperConverter::GetRealValue (float position) const
{
    return getMainTaper().GetInverse (position);
}

float Rack_FaderTaperConverter::turn (float position, float notches)
{
    constexpr float farther = 4;
    const auto notch = getMainTaper().Get (0) - getMainTaper().Get (-0.5f), low = getMainTaper().Get (-20);
    const auto toNotches = [&] (float p) { return (p - low) / (p < low ? farther * notch : notch); };
    const auto turned = toNotches (position) + notches;
    return std::clamp (low + turned * (turned < 0 ? farther * notch : notch), 0.0f, 1.0f);
}

//======================================================================================================================
float Rack_VeskInputFaderTaperConverter::GetTaperedValue (float dB) const
{
    const auto above = std::upper_bound (inputFaderPoints.begin(), inputFaderPoints.end(), dB);
    if (above == inputFaderPoints.begin())
        return 0.0f;
    if (above == inputFaderPoints.end())
        return 1.0f;

    const auto below = above - 1;
    const auto step = float (below - inputFaderPoints.begin());
    return (step + (dB - *below) / (*above - *below)) / inputFaderSteps;
}

float Rack_VeskInputFaderTaperConverter::GetRealValue (float position) const
{
    const auto steps = std::clamp (position, 0.0f, 1.0f) * inputFaderSteps;
    const auto below = std::min ((int) steps, inputFaderSteps - 1);
    const auto low = inputFaderPoints[(size_t) below], high = inputFaderPoints[(size_t) below + 1];
    return low + (steps - (float) below) * (high - low);
}

//======================================================================================================================
float Rack_PreampGainTaperConverter::GetTaperedValue (float dB) const
{
    const auto gain = std::max (1, int (dB - (lowestGain - 1) + 0.5f)); // counted from 1
    const auto lastFine = getLastFineGain (steps);
    if (gain > 56)
        return 1.0f;

    const auto step = gain > lastFine ? lastFine + (gain - lastFine) / 2 - 1 : gain - 1;
    return float (step) / float (steps);
}

float Rack_PreampGainTaperConverter::GetRealValue (float position) const
{
    const auto step = std::min (steps, int (float (steps) * std::max (position, 0.0f) + 0.5f));
    const auto lastFine = getLastFineGain (steps) - 1;
    const auto gain = step > lastFine ? lastFine + 2 * (step - lastFine) + 1 : step + 1;
    return float (gain + lowestGain - 1);
}
