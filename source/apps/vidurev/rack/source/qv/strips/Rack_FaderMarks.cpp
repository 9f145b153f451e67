/*
 * Draws the decibel marks beside a fader. SetRange() takes the slot's rows and has the taper
 * filled for that length, and paint() then chooses a dense or a sparse set of marks by the room
 * there is.
 */
#include "strips/Rack_FaderMarks.h"

#include "paint/Rack_LookAndFeel.h"
#include "strips/MeterScale.h"
#include "strips/Rack_Fader.h"

namespace
{
constexpr float allMarks[] = { 12, 6, 0, -6, -12, -20, -32, -56, -144 };
constexpr float fewMarks[] = { 12, 0, -12, -32, -144 };
constexpr auto closestMarks = 10.0f;
constexpr auto plainFontHeight = 9.0f, infinityScale = 1.3f;
} // namespace

void Rack_FaderMarks::SetRange (int newTop, int newBottom)
{
    top = newTop;
    bottom = newBottom;
    // Called directly, since the range can change while the component keeps its size.
    resized();
}

void Rack_FaderMarks::resized()
{
    MeterScale::fillFader (scale, bottom - top);
    repaint();
}

void Rack_FaderMarks::paint (juce::Graphics& g)
{
    g.setColour (fader != nullptr ? fader->GetMarkColor() : juce::Colours::black);

    const auto paintAll = [&] (const auto& marks)
    {
        for (const auto decibels : marks)
            PaintMark (g, decibels);
    };
    // Rows grow downwards, so -6 lies below 0. With 12 rows between them every mark is drawn, with
    // exactly 10 only the few.
    if (scale.get (-6) - scale.get (0) > closestMarks)
        paintAll (allMarks);
    else
        paintAll (fewMarks);
}

void Rack_FaderMarks::PaintMark (juce::Graphics& g, float decibels)
{
    // The taper counts from the slot's upper end, not from this component's.
    const auto y = scale.get (decibels) + static_cast<float> (top);
    g.fillRect (1.0f, y - 0.25f, 4.0f, 0.5f); // much cheaper than a line, which is a path

    const auto isInfinite = decibels < -100;
    // The sign is dropped: 12 and -12 both read 12.
    const auto text = isInfinite ? juce::String (juce::CharPointer_UTF8 ("\xe2\x88\x9e"))
                                 : juce::String (juce::roundToInt (std::abs (decibels)));
    const auto font = fader != nullptr ? fader->GetMarkFont() : juce::Font (plainFontHeight);
    g.setFont (isInfinite ? font.withHeight (font.getHeight() * infinityScale) : font);
    GetRackLookAndFeel()->drawText (g, text, 8, static_cast<int> (y - 4), 15, 9,
                                    juce::Justification::centredLeft, 1);
}
