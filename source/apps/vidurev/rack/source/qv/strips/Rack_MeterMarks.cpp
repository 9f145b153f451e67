#include "strips/Rack_MeterMarks.h"

#include "paint/Rack_LookAndFeel.h"

namespace
{
constexpr float allMarks[] = { 0, -3, -6, -9, -12, -15, -18, -21, -27, -36, -46, -60 };
constexpr float fewMarks[] = { 0, -9, -18, -32, -60 };
constexpr auto closestMarks = 10.0f, lowestScale = 45.0f;

/** From where to where a part of a mark reaches; nothing when both are the same. */
struct Reach
{
    int from, to;
};

struct Style
{
    Reach major, minor, text;
};

Style styleFor (Rack_MeterMarks::EType type, int width)
{
    switch (type)
    {
        case Rack_MeterMarks::kRightWithText:
            return { { 0, 3 }, { 0, 1 }, { 3, 18 } };
        case Rack_MeterMarks::kRightWithoutText:
            return { { 0, 3 }, { 0, 1 }, {} };
        case Rack_MeterMarks::kLeftWithText:
            return { { width - 3, width }, { width - 1, width }, { width - 18, width - 3 } };
        case Rack_MeterMarks::kLeftWithoutText:
            return { { width - 3, width }, { width - 1, width }, {} };
        case Rack_MeterMarks::kCenterWithText:
            return { {}, { width / 2 - 1, width / 2 + 1 }, { 0, width } };
    }
    return {};
}

/** As a rectangle: the toolkit draws a line as a path, for which it scans the height of all that is being painted. */
void drawTick (juce::Graphics& g, Reach reach, float y)
{
    if (reach.from != reach.to)
        g.fillRect (static_cast<float> (reach.from), y - 0.5f, static_cast<float> (reach.to - reach.from),
                    1.0f);
}
} // namespace

void Rack_MeterMarks::SetMeter (Rack_Meter* newMeter)
{
    if (newMeter == meter.getComponent())
        return;

    if (meter != nullptr)
        meter->RemoveListener (this);
    meter = newMeter;
    if (newMeter != nullptr)
        newMeter->AddListener (this);
    repaint();
}

void Rack_MeterMarks::SetType (EType newType)
{
    if (std::exchange (type, newType) != newType)
        repaint();
}

void Rack_MeterMarks::SetOffset (int newOffset)
{
    if (std::exchange (offset, newOffset) != newOffset)
        repaint();
}

void Rack_MeterMarks::paint (juce::Graphics& g)
{
    // In a very low window the numbers would lie over each other.
    if (meter == nullptr || meter->GetTaper().Get (-60) - meter->GetTaper().Get (0) < lowestScale)
        return;

    g.setColour (meter->GetMarkColor());
    g.setFont (meter->GetMarkFont());

    auto y = -1.0f;
    const auto paintAll = [&] (const auto& marks)
    {
        for (const auto decibels : marks)
            y = PaintLine (g, decibels, y);
    };
    if (meter->GetTaper().Get (-3) - meter->GetTaper().Get (0) > closestMarks)
        paintAll (allMarks);
    else
        paintAll (fewMarks);
}

float Rack_MeterMarks::PaintLine (juce::Graphics& g, float decibels, float previousY)
{
    const auto y = meter->GetTaper().Get (decibels) + static_cast<float> (offset);
    const auto style = styleFor (type, getWidth());

    drawTick (g, style.major, y);
    if (previousY > 0)
    {
        const auto middle = (previousY + y) * 0.5f;
        drawTick (g, style.minor, type == kCenterWithText ? std::floor (middle) : middle);
    }
    if (style.text.from != style.text.to)
        GetRackLookAndFeel()->drawText (g, juce::String (juce::roundToInt (std::abs (decibels))),
                                        style.text.from, static_cast<int> (y - 4),
                                        style.text.to - style.text.from, 9, juce::Justification::centred, 1);
    return y;
}
