/*
 * Moves the edges of an area to whole pixels of the screen, and draws pictures into such areas. It
 * works out where the area lands on the screen, rounds there, and goes back to the coordinates of
 * the caller. This is done only for the software renderer at a scale that is no whole number;
 * otherwise the area stays as it is.
 */
#include "look/ZTPixels.h"

namespace
{
using Renderer = juce::LowLevelGraphicsSoftwareRenderer;

/** The toolkit keeps to itself where it paints. */
struct Insight : Renderer
{
    static juce::AffineTransform read (const Renderer& renderer)
    {
        // A protected member can be named only through the derived class, but the pointer belongs
        // to the base, so it works on any renderer without a cast.
        constexpr auto states = &Insight::stack;
        return (renderer.*states)->transform.getTransform();
    }
};

bool isWhole (float scale) { return juce::approximatelyEqual (scale, std::round (scale)); }
} // namespace

juce::Rectangle<float> ZTPixels::snap (juce::Graphics& g, juce::Rectangle<int> area)
{
    auto& context = g.getInternalContext();
    const auto* renderer = dynamic_cast<const Renderer*> (&context);
    if (renderer == nullptr || isWhole (context.getPhysicalPixelScaleFactor()))
        return area.toFloat();

    const auto toPixels = Insight::read (*renderer);
    const auto pixels = area.toFloat().transformedBy (toPixels);
    // Rounds edges, not sizes. At scale 1.25 an area from 1 to 3 lands on 1.25 to 3.75 and becomes
    // 1 to 4. A neighbour that begins at 3 is rounded to 4 as well, so no gap opens.
    const auto snapped = juce::Rectangle<float>::leftTopRightBottom (
        std::round (pixels.getX()), std::round (pixels.getY()), std::round (pixels.getRight()),
        std::round (pixels.getBottom()));
    return snapped.transformedBy (toPixels.inverted());
}

void ZTPixels::draw (juce::Graphics& g, const juce::Image& image, juce::Rectangle<int> area)
{
    const auto place = snap (g, area);
    g.drawImageTransformed (image,
                            juce::AffineTransform::scale (place.getWidth() / (float) image.getWidth(),
                                                          place.getHeight() / (float) image.getHeight())
                                .translated (place.getPosition()));
}
