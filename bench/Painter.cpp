// What a page of keys costs, drawn from the skin, beside pictures of the same size that need no stretching.

#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_Painter.h"

namespace
{
// 400 keys in 25 columns make 16 rows, so a page is 1250 by 800 pixels.
constexpr int keySize = 50, columns = 25, keys = 400;

// Prints and returns the median time for a full page. All rounds draw over the same picture, so
// creating it isn't counted.
template <typename Draw>
double measure (const char* what, Draw&& drawKey)
{
    constexpr int rounds = 50;
    juce::Image page (juce::Image::RGB, columns * keySize, keys / columns * keySize, true);
    juce::Graphics g (page);

    std::vector<double> times;
    for (int round = 0; round < rounds; ++round)
    {
        const auto start = juce::Time::getMillisecondCounterHiRes();
        // Fills the page row by row: key 30 is in column 5 of row 1, so it goes to x 250, y 50.
        for (int i = 0; i < keys; ++i)
            drawKey (g, i % columns * keySize, i / columns * keySize);
        times.push_back (juce::Time::getMillisecondCounterHiRes() - start);
    }
    // With a median, whatever a way of drawing does only in its first round doesn't show.
    std::nth_element (times.begin(), times.begin() + rounds / 2, times.end());
    std::printf ("%-24s %6.2f ms\n", what, times[rounds / 2]);
    return times[rounds / 2];
}
} // namespace

int main()
{
    juce::ScopedJuceInitialiser_GUI toolkit;
    Rack_Images::initialize();
    Rack_LookAndFeelMgr::Get()->Initialize();

    const auto* record = Rack_LookAndFeelMgr::Get()->GetButtonInfo ("Switch");
    auto* image = record != nullptr ? record->GetImgOff() : nullptr;
    // Without the skin's picture there is nothing to measure.
    if (image == nullptr)
        return 1;

    juce::Image finished (juce::Image::ARGB, keySize, keySize, true);
    {
        // The inner block ends the drawing before the picture is used as a source.
        juce::Graphics g (finished);
        Rack_Images::Draw9SliceImage (g, *image, 0, 0, keySize, keySize, true);
    }

    const auto name = record->imgOff.toStdString();
    // The yardstick: keys already stretched to their final size, which only have to be copied.
    const auto plain =
        measure ("finished pictures", [&] (auto& g, int x, int y) { g.drawImageAt (finished, x, y); });
    measure ("nine slices", [&] (auto& g, int x, int y)
             { Rack_Images::Draw9SliceImage (g, *image, x, y, keySize, keySize, true); });
    const auto painted =
        measure ("the painter", [&] (auto& g, int x, int y)
                 { Rack_Painter::Get().Draw9SliceImage (g, name, *image, x, y, keySize, keySize, true); });
    // 3 ms beside 2 ms would print 1.50.
    std::printf ("%-24s %6.2f\n", "painter / finished", painted / plain);
    return 0;
}
