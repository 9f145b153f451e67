/*
 * Splits a picture into an opaque rectangle without alpha and the remaining pieces with it, then
 * draws just the parts that the clip touches. The pieces don't overlap and together cover the
 * picture, so their order doesn't matter.
 */
#include "paint/FinishedPicture.h"

namespace
{
/** From a place that is inside to the first ones on both sides that are not. */
template <typename IsInside>
juce::Range<int> grow (int start, int end, IsInside&& isInside)
{
    // The end is exclusive. With 10 columns of which 2 to 7 are inside, the search starts at 5 and
    // gives 2 to 8. If neither the middle nor the place before it is inside, the range is empty.
    const int middle = (start + end) / 2;
    int first = middle, last = middle;
    while (first > start && isInside (first - 1))
        --first;
    while (last < end && isInside (last))
        ++last;
    return { first, last };
}

/** The opaque middle, which reaches to round corners and pale edges. */
juce::Rectangle<int> findOpaque (const juce::Image& picture)
{
    const juce::Image::BitmapData pixels (picture, juce::Image::BitmapData::readOnly);
    // The cast needs a picture with four-byte ARGB pixels.
    const auto isOpaque = [&] (int x, int y)
    { return reinterpret_cast<const juce::PixelARGB*> (pixels.getPixelPointer (x, y))->getAlpha() == 0xff; };
    const auto columns =
        grow (0, pixels.width, [&, y = pixels.height / 2] (int x) { return isOpaque (x, y); });
    // A row counts only if it is opaque across all columns found above. A plate of 40 by 20 with
    // corners 4 pixels high gives columns 0 to 40 and rows 4 to 16. Without any columns each row
    // passes, but the rectangle still has no width and so is empty.
    const auto rows = grow (0, pixels.height,
                            [&] (int y)
                            {
                                for (int x = columns.getStart(); x < columns.getEnd(); ++x)
                                    if (! isOpaque (x, y))
                                        return false;
                                return true;
                            });
    return { columns.getStart(), rows.getStart(), columns.getLength(), rows.getLength() };
}
} // namespace

FinishedPicture::FinishedPicture (const juce::Image& picture, int s) : scale (s)
{
    const auto opaque = findOpaque (picture);
    if (! opaque.isEmpty())
        parts.push_back ({ opaque, picture.getClippedImage (opaque).convertedToFormat (juce::Image::RGB) });

    juce::RectangleList<int> rest (picture.getBounds());
    rest.subtract (opaque);
    // A clipped image shares the pixels of its source; the copy lets go of the full picture.
    for (const auto& area : rest)
        parts.push_back ({ area, picture.getClippedImage (area).createCopy() });
}

void FinishedPicture::draw (juce::Graphics& g, juce::Point<int> place) const
{
    const juce::Graphics::ScopedSaveState state (g);
    // Images are drawn with the context's current opacity, which the caller may have left lower.
    g.setOpacity (1.0f);

    // The toolkit goes through every line of a picture, seen or not.
    const auto clip = (g.getClipBounds() - place) * scale;
    // The clip is now in pixels of the picture. At scale 2 and place 10, a clip from 20 to 30
    // becomes 20 to 40; what is seen at pixel 20 is drawn at 20 / 2 + 10 = 20 again.
    for (const auto& [area, image] : parts)
        if (const auto seen = area.getIntersection (clip); ! seen.isEmpty())
            g.drawImageTransformed (image.getClippedImage (seen - area.getPosition()),
                                    juce::AffineTransform::translation (seen.getPosition())
                                        .scaled (1.0f / static_cast<float> (scale))
                                        .translated (place));
}

size_t FinishedPicture::getBytes() const
{
    // Counts four bytes for a pixel in the part without alpha too: 40 by 20 gives 3200.
    size_t pixels = 0;
    for (const auto& part : parts)
        pixels += static_cast<size_t> (part.area.getWidth()) * static_cast<size_t> (part.area.getHeight());
    return pixels * sizeof (juce::PixelARGB);
}
