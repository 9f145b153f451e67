#include "look/ZTFrame.h"

#include "paint/ZTPaint.h"
#include "platform/app/ToolkitDisplay.h"

#include <X11/extensions/shape.h>

namespace
{
/** How many pixels of a row a quarter circle leaves out. */
int leftOut (int row, int radius)
{
    const double down = radius - row - 0.5;
    return juce::roundToInt (radius - std::sqrt (radius * radius - down * down));
}

void cut (juce::Component& window)
{
    auto* const peer = window.getPeer();
    auto* const display = ToolkitDisplay();
    if (peer == nullptr || display == nullptr)
        return;

    const auto native = (::Window) peer->getNativeHandle();
    // The window itself has its size only when the window manager has given it.
    const double scale = peer->getPlatformScaleFactor() * window.getDesktopScaleFactor();
    const int width = juce::roundToInt (window.getWidth() * scale);
    const int height = juce::roundToInt (window.getHeight() * scale);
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

/** Goes with its window. */
class Scissors : private juce::ComponentListener
{
public:
    static void watch (juce::Component& window)
    {
        auto& all = get();
        if (all.count (&window) == 0)
            all[&window].reset (new Scissors (window));
        cut (window);
    }

    static bool forget (juce::Component& window) { return get().erase (&window) != 0; }

    ~Scissors() override { window.removeComponentListener (this); }

private:
    explicit Scissors (juce::Component& w) : window (w) { window.addComponentListener (this); }

    static std::map<juce::Component*, std::unique_ptr<Scissors>>& get()
    {
        static std::map<juce::Component*, std::unique_ptr<Scissors>> all;
        return all;
    }

    void componentMovedOrResized (juce::Component&, bool, bool wasResized) override
    {
        if (wasResized)
            cut (window);
    }
    void componentVisibilityChanged (juce::Component&) override
    {
        if (window.isVisible())
            cut (window);
    }
    void componentBeingDeleted (juce::Component&) override { forget (window); }

    juce::Component& window;
};
} // namespace

void ZTFrame::paint (juce::Graphics& g, juce::Rectangle<int> window, Corners corners)
{
    // A line that ends between pixels would be wider on one side than on the other.
    const float pixels = g.getInternalContext().getPhysicalPixelScaleFactor();
    const float line = juce::jmax (1.0f, std::floor (pixels)) / pixels;
    const float radius = ZTPaint::popoverCorner;

    const auto area = window.toFloat();
    juce::Path edge;
    edge.setUsingNonZeroWinding (false);
    edge.addRoundedRectangle (area, corners == Corners::round ? radius : 0);
    edge.addRoundedRectangle (area.reduced (line), corners == Corners::square ? 0 : radius - line);
    g.setColour (ZTPalette::colour (ZTRole::edge));
    g.fillPath (edge);
}

void ZTFrame::cutCorners (juce::Component& window) { Scissors::watch (window); }

void ZTFrame::keepCorners (juce::Component& window)
{
    auto* const peer = window.getPeer();
    if (Scissors::forget (window) && peer != nullptr && ToolkitDisplay() != nullptr)
        ::XShapeCombineMask (ToolkitDisplay(), (::Window) peer->getNativeHandle(), ShapeBounding, 0, 0, None,
                             ShapeSet);
}
