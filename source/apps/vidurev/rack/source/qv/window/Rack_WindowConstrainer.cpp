#include "window/Rack_WindowConstrainer.h"

#include "window/Rack_Selection.h"
#include "window/Rack_Window.h"
#include "window/ZTKeys.h"

namespace
{
constexpr int stripWidth = 96;
constexpr int dividerWidth = 4;

struct Limits
{
    EPage page;
    int minWidth, minHeight, maxWidth, maxHeight;
};

/** Channel and plug-in windows take theirs from what they show. */
constexpr Limits pageLimits[] = { { kPageVidurev, 288, 746, 0, 1480 },
                                  { kPageSnapshots, 640, 440, 0, 0 },
                                  { kPageSettings, 676, 856, 676, 0 },
                                  { kPageControlRoom, 288, 400, 288, 400 } };
} // namespace

Rack_WindowConstrainer::Rack_WindowConstrainer (Rack_Window& window) : Rack_WindowRef (window) {}

void Rack_WindowConstrainer::setLimit (int& limit, int value)
{
    limit = value;
    if (value == 0)
        return;

    auto& window = *GetWindow();
    const auto width =
        juce::jmax (minWidth, maxWidth > 0 ? juce::jmin (window.getWidth(), maxWidth) : window.getWidth());
    const auto height = juce::jmax (minHeight, maxHeight > 0 ? juce::jmin (window.getHeight(), maxHeight)
                                                             : window.getHeight());
    if (width != window.getWidth() || height != window.getHeight())
        window.setSize (width, height);
}

void Rack_WindowConstrainer::SetMinWidth (int width) { setLimit (minWidth, width); }
void Rack_WindowConstrainer::SetMinHeight (int height) { setLimit (minHeight, height); }
void Rack_WindowConstrainer::SetMaxWidth (int width) { setLimit (maxWidth, width); }
void Rack_WindowConstrainer::SetMaxHeight (int height) { setLimit (maxHeight, height); }

void Rack_WindowConstrainer::AdjustConstraints()
{
    auto& window = *GetWindow();
    const auto page = GetPage();

    if (window.UseSingleWindow())
    {
        minWidth = minHeight = maxWidth = maxHeight = 0;
    }
    else if (page != kPageChannel && page != kPagePlugIn)
    {
        Limits limits{};
        for (const auto& row : pageLimits)
            if (row.page == page)
                limits = row;

        if (page == kPageVidurev)
        {
            const auto aux = GetSelection()->ShowAuxSection();
            const auto controlRoom = GetSelection()->ShowControlRoom();
            limits.minWidth += (aux || controlRoom ? dividerWidth : 0) + (aux ? 2 * stripWidth : 0)
                               + (controlRoom ? stripWidth : 0);
        }

        // A low monitor has the last word.
        if (const auto* display =
                juce::Desktop::getInstance().getDisplays().getDisplayForRect (window.getBounds()))
            limits.minHeight = juce::jmin (limits.minHeight, display->userArea.getHeight());

        maxWidth = limits.maxWidth;
        maxHeight = limits.maxHeight;
        minWidth = limits.minWidth;
        setLimit (minHeight, limits.minHeight);
        setLimit (minWidth, limits.minWidth);
    }

    if (auto* maximise = window.getMaximiseButton())
    {
        const auto canChange = minWidth != maxWidth || minHeight != maxHeight || minWidth == 0;
        if (maximise->isVisible() != canChange)
        {
            maximise->setVisible (canChange);
            window.resized();
        }
    }
}

void Rack_WindowConstrainer::checkBounds (juce::Rectangle<int>& bounds, const juce::Rectangle<int>&,
                                          const juce::Rectangle<int>& limits, bool isStretchingTop,
                                          bool isStretchingLeft, bool isStretchingBottom,
                                          bool isStretchingRight)
{
    const auto setWidth = [&] (int width)
    { bounds = isStretchingLeft ? bounds.withLeft (bounds.getRight() - width) : bounds.withWidth (width); };
    const auto setHeight = [&] (int height)
    { bounds = isStretchingTop ? bounds.withTop (bounds.getBottom() - height) : bounds.withHeight (height); };

    if (bounds.getWidth() < minWidth)
        setWidth (minWidth);
    if (bounds.getHeight() < minHeight)
        setHeight (minHeight);
    if (maxWidth > 0 && bounds.getWidth() > maxWidth)
        setWidth (maxWidth);
    if (maxHeight > 0 && bounds.getHeight() > maxHeight)
        setHeight (maxHeight);

    const auto keys = juce::ModifierKeys::getCurrentModifiersRealtime();
    if ((isStretchingLeft || isStretchingRight) && GetPage() == kPageVidurev
        && ! ZTKeys::isOnlyCommand (keys))
    {
        const auto hasDivider = GetSelection()->ShowAuxSection() || GetSelection()->ShowControlRoom();
        setWidth ((bounds.getWidth() + stripWidth / 2) / stripWidth * stripWidth
                  + (hasDivider ? dividerWidth : 0));
    }

    if (limits.isEmpty())
        return;

    const auto top = juce::jmax (limits.getY(), juce::jmin (bounds.getY(), limits.getBottom() - 24));
    bounds = isStretchingTop ? bounds.withTop (top) : bounds.withY (top);

    if (bounds.getX() > limits.getRight() - 2 * stripWidth)
        bounds = isStretchingLeft ? bounds.withLeft (limits.getRight() - 2 * stripWidth)
                                  : bounds.withX (limits.getRight() - 2 * stripWidth);
    if (bounds.getRight() < limits.getX() + stripWidth)
        bounds = isStretchingRight ? bounds.withRight (limits.getX() + stripWidth)
                                   : bounds.withX (limits.getX() + stripWidth - bounds.getWidth());
    bounds = leaveLineFree (bounds);
}

juce::Rectangle<int> Rack_WindowConstrainer::leaveLineFree (juce::Rectangle<int> bounds)
{
    const auto* display = juce::Desktop::getInstance().getDisplays().getDisplayForRect (bounds);
    return display != nullptr && bounds == display->totalArea ? bounds.withTrimmedBottom (1) : bounds;
}
