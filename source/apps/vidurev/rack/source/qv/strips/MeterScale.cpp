#include "strips/MeterScale.h"

namespace
{
constexpr float barMarks[] = { 0, -3, -6, -9, -12, -15, -18, -21, -27, -36, -46, -60 };

/** How brightly the light burns, from 0 to 1. */
constexpr std::pair<float, float> lightMarks[] = { { 0.0f, 1.0f },          { -3.0f, 0.86288416f },
                                                   { -6.0f, 0.72458625f },  { -10.0f, 0.5460993f },
                                                   { -16.0f, 0.36643028f }, { -22.0f, 0.22695035f },
                                                   { -32.0f, 0.09692669f }, { -60.0f, 0.0f } };

constexpr float faderMarks[] = { 12, 6, 0, -6, -12, -18, -32, -56, -144 };
} // namespace

void MeterScale::fillBar (ZTQVTaper& taper, int height)
{
    taper.Clear();
    for (size_t i = 0; i < std::size (barMarks); ++i)
        taper.Add (barMarks[i], static_cast<float> (i) / 11.0f * static_cast<float> (height));
}

void MeterScale::fillLight (ZTQVTaper& taper, int lastFrame)
{
    taper.Clear();
    for (const auto& [decibels, brightness] : lightMarks)
        taper.Add (decibels, brightness * static_cast<float> (lastFrame));
}

void MeterScale::fillFader (ZTTaper& taper, int height)
{
    CMxTaper::InitializeStandardTapers();
    const auto& main = CMxTaper::sFaderTapers.at (3);

    taper.clear();
    for (const auto decibels : faderMarks)
        taper.add (decibels, (1.0f - main.Get (decibels)) * static_cast<float> (height));
}

int MeterScale::round (float value)
{
    constexpr auto limit = 2147483648.0f;
    value += value < 0 ? -0.5f : 0.5f;
    return value > -limit && value < limit ? static_cast<int> (value) : std::numeric_limits<int>::min();
}

juce::String MeterScale::toText (float decibels)
{
    const juce::String text (decibels, 1);
    return text == "-0.0" ? juce::String ("0.0") : text;
}
