/*
 * Draws lines, points, rectangles and pictures with plain juce::Graphics calls, each at once.
 * Callers reach a painter through Get(), which falls back on this class when none is installed.
 * The rectangle methods share forEachVisible(), which trims every shape to the clip first, while
 * the line methods gather one path and hand it to stroke(). The pending-batch number and the alpha
 * of pictures have no effect here.
 */
#include "paint/Rack_Painter.h"

#include "paint/Rack_Images.h"

namespace
{
using Points = std::vector<juce::Point<float>>;

// Butt ends stop exactly at the end points, so a line is no longer than its coordinates say.
void stroke (juce::Graphics& g, const juce::Path& path, float thickness)
{
    g.strokePath (
        path, juce::PathStrokeType (thickness, juce::PathStrokeType::mitered, juce::PathStrokeType::butt));
}

/** Calls `draw` with what each rectangle has in common with the clip and a little around it. */
template <typename Number, typename Draw>
void forEachVisible (juce::Rectangle<int> clip, const std::vector<juce::Rectangle<Number>>& rectangles,
                     Draw&& draw)
{
    // The margin keeps the edges that trimming creates out of the clip. With a clip from x 0 to
    // 100, an outline from -50 to 50 is cut to -10 to 50, and its false left edge lies at -10. A
    // rectangle without width or height has an empty intersection and is skipped.
    const auto visible = clip.expanded (10).template toType<Number>();
    for (const auto& rectangle : rectangles)
        if (const auto part = rectangle.getIntersection (visible); ! part.isEmpty())
            draw (part);
}
} // namespace

Rack_Painter& Rack_Painter::Get()
{
    // Built on the first call and kept until the program ends, so the reference stays valid. The
    // installed pointer is read once, so the one tested is the one returned.
    static Rack_Painter plain;
    auto* installed = GetInstance();
    return installed != nullptr ? *installed : plain;
}

void Rack_Painter::DrawLineSegments (juce::Graphics& g, const Points& points, float thickness)
{
    if (points.empty())
        return;

    juce::Path path;
    // Takes the points in pairs; a last one without a partner is left out, so 5 points give two
    // lines.
    for (size_t i = 1; i < points.size(); i += 2)
    {
        path.startNewSubPath (points[i - 1]);
        path.lineTo (points[i]);
        path.closeSubPath();
    }
    stroke (g, path, thickness);
}

void Rack_Painter::DrawLine (juce::Graphics& g, juce::Rectangle<int>, const Points& points, float thickness)
{
    // A single point makes no line.
    if (points.size() < 2)
        return;

    juce::Path path;
    path.startNewSubPath (points.front());
    for (size_t i = 1; i < points.size(); ++i)
        path.lineTo (points[i]);
    stroke (g, path, thickness);
}

void Rack_Painter::DrawPoints (juce::Graphics& g, juce::Rectangle<int>, const Points& points, float size)
{
    // Each point becomes a square around it: size 3 at (10, 10) covers 8.5 to 11.5 both ways.
    for (const auto& point : points)
        g.fillRect (juce::Rectangle<float> (size, size).withCentre (point));
}

void Rack_Painter::FillFloatRect (juce::Graphics& g, juce::Rectangle<int> clip,
                                  juce::Rectangle<float> rectangle)
{
    // A list of one, so that a single rectangle is trimmed just like many.
    FillFloatRects (g, clip, { rectangle });
}

void Rack_Painter::FillFloatRects (juce::Graphics& g, juce::Rectangle<int> clip,
                                   const std::vector<juce::Rectangle<float>>& rectangles)
{
    forEachVisible (clip, rectangles, [&] (auto part) { g.fillRect (part); });
}

void Rack_Painter::FillIntRects (juce::Graphics& g, juce::Rectangle<int> clip,
                                 const std::vector<juce::Rectangle<int>>& rectangles)
{
    forEachVisible (clip, rectangles, [&] (auto part) { g.fillRect (part); });
}

void Rack_Painter::DrawRects (juce::Graphics& g, juce::Rectangle<int> clip,
                              const std::vector<juce::Rectangle<float>>& rectangles)
{
    forEachVisible (clip, rectangles, [&] (auto part) { g.drawRect (part, 1.0f); });
}

void Rack_Painter::DrawIntRects (juce::Graphics& g, juce::Rectangle<int> clip,
                                 const std::vector<juce::Rectangle<int>>& rectangles)
{
    forEachVisible (clip, rectangles, [&] (auto part) { g.drawRect (part, 1); });
}

void Rack_Painter::DrawImage (juce::Graphics& g, juce::Rectangle<int>, const std::string&,
                              const juce::Image& image, int x, int y, int width, int height, int sourceX,
                              int sourceY, int sourceWidth, int sourceHeight, float,
                              bool fillAlphaWithCurrentColour, unsigned)
{
    if (width <= 0 || height <= 0)
        return;

    // Gives the caller its own opacity back after the change below.
    const juce::Graphics::ScopedSaveState state (g);
    // juce::Graphics draws pictures with the opacity of the current fill, so a faint colour set
    // earlier would fade the picture. When the picture only serves as a mask, the colour and its
    // opacity are what is wanted, and stay.
    if (! fillAlphaWithCurrentColour)
        g.setOpacity (1.0f);
    g.drawImage (image, x, y, width, height, sourceX, sourceY, sourceWidth, sourceHeight,
                 fillAlphaWithCurrentColour);
}

void Rack_Painter::Draw9SliceImage (juce::Graphics& g, const std::string& name, juce::Image& image, int x,
                                    int y, int width, int height, bool halfScale, float,
                                    juce::BorderSize<int>* borders, bool, unsigned)
{
    Rack_Images::DrawFinished9SliceImage (g, name, image, { x, y, width, height }, halfScale, borders);
}
