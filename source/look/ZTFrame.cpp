#include "look/ZTFrame.h"

#include "paint/ZTPaint.h"
#include "platform/app/ToolkitDisplay.h"

#include <X11/extensions/shape.h>

namespace
{
constexpr float line = 1.5f;

/** How many pixels of a row a quarter circle leaves out. */
int leftOut (int row, int radius)
{
    const double down = radius - row - 0.5;
    return juce::roundToInt (radius - std::sqrt (radius * radius - down * down));
}
} // namespace

void ZTFrame::paint (juce::Graphics& g, juce::Rectangle<int> window, bool hasRoundCorners)
{
    // The corners are filled whole: what lies outside of them is cut, pixel by pixel.
    const auto area = window.toFloat();
    juce::Path edge;
    edge.setUsingNonZeroWinding (false);
    edge.addRectangle (area);
    edge.addRoundedRectangle (area.reduced (line), hasRoundCorners ? ZTPaint::popoverCorner - line : 0);
    g.setColour (ZTPalette::colour (ZTRole::brightKey));
    g.fillPath (edge);
}

void ZTFrame::cutCorners (juce::Component& window)
{
    auto* const peer = window.getPeer();
    auto* const display = ToolkitDisplay();
    if (peer == nullptr || display == nullptr)
        return;

    const auto native = (::Window) peer->getNativeHandle();
    ::XWindowAttributes size; // between pixels, the toolkit's units don't tell it
    if (::XGetWindowAttributes (display, native, &size) == 0)
        return;

    const int width = size.width, height = size.height;
    const double scale = peer->getPlatformScaleFactor() * window.getDesktopScaleFactor();
    const int radius = juce::jmin (juce::roundToInt (ZTPaint::popoverCorner * scale), width / 2, height / 2);

    std::vector<XRectangle> rows;
    const auto add = [&] (int left, int top, int rowHeight)
    {
        rows.push_back (
            { (short) left, (short) top, (unsigned short) (width - 2 * left), (unsigned short) rowHeight });
    };
    for (int row = 0; row < radius; ++row)
        add (leftOut (row, radius), row, 1);
    add (0, radius, height - 2 * radius);
    for (int row = radius; --row >= 0;)
        add (leftOut (row, radius), height - 1 - row, 1);
    ::XShapeCombineRectangles (display, native, ShapeBounding, 0, 0, rows.data(), (int) rows.size(), ShapeSet,
                               YXSorted);
}
