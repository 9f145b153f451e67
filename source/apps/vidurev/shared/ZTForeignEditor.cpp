#include "shared/ZTForeignEditor.h"

#include "platform/app/ToolkitDisplay.h"

#include <X11/extensions/shape.h>

ZTForeignEditor::ZTForeignEditor (juce::AudioProcessor& plugIn)
    : AudioProcessorEditor (plugIn), ComponentMovementWatcher (this)
{
    setOpaque (true);
    addAndMakeVisible (window);

    // Most others have a connection of their own, on which the window must be known already.
    if (auto* display = ToolkitDisplay())
    {
        ::XSetWindowBackground (display, getWindowID(), 0);
        ::XSync (display, False);
    }
}

double ZTForeignEditor::getPixelScale() const
{
    if (auto* peer = getPeer())
        return peer->getPlatformScaleFactor() * peer->getComponent().getDesktopScaleFactor();

    const auto* monitor = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay();
    return monitor != nullptr ? monitor->scale : 1.0;
}

/** The toolkit moves the window only with this component itself, not with those round it. */
void ZTForeignEditor::componentMovedOrResized (bool, bool)
{
    auto* display = ToolkitDisplay();
    if (display == nullptr || getPeer() == nullptr)
        return;

    const auto place =
        getTopLevelComponent()->getLocalPoint (this, juce::Point<int>()).toDouble() * getPixelScale();
    ::XMoveWindow (display, getWindowID(), juce::roundToInt (place.x), juce::roundToInt (place.y));
}

void ZTForeignEditor::componentVisibilityChanged()
{
    if (auto* display = ToolkitDisplay(); display != nullptr && getPeer() != nullptr)
        (isShowing() ? ::XMapWindow : ::XUnmapWindow) (display, getWindowID());
    showingChanged (isShowing());
}

void ZTForeignEditor::clipTo (juce::Rectangle<int> visible)
{
    auto* display = ToolkitDisplay();
    if (display == nullptr || getPeer() == nullptr)
        return;

    const auto pixels = (visible.toDouble() * getPixelScale()).getSmallestIntegerContainer();
    XRectangle shape{ (short) pixels.getX(), (short) pixels.getY(), (unsigned short) pixels.getWidth(),
                      (unsigned short) pixels.getHeight() };
    for (const int kind : { ShapeBounding, ShapeInput })
        ::XShapeCombineRectangles (display, getWindowID(), kind, 0, 0, &shape, 1, ShapeSet, Unsorted);
}

juce::Image ZTForeignEditor::getPicture()
{
    auto* display = ToolkitDisplay();
    XWindowAttributes attributes{};
    if (display == nullptr || ::XGetWindowAttributes (display, getWindowID(), &attributes) == 0
        || attributes.map_state != IsViewable)
        return {};

    auto* pixels = ::XGetImage (display, getWindowID(), 0, 0, (unsigned) attributes.width,
                                (unsigned) attributes.height, AllPlanes, ZPixmap);
    if (pixels == nullptr)
        return {};

    juce::Image picture (juce::Image::RGB, pixels->width, pixels->height, false);
    for (int y = 0; y < pixels->height; ++y)
        for (int x = 0; x < pixels->width; ++x)
            picture.setPixelAt (x, y, juce::Colour (0xff000000u | (juce::uint32) XGetPixel (pixels, x, y)));
    XDestroyImage (pixels);
    return picture;
}

void ZTForeignEditor::paint (juce::Graphics& g) { g.fillAll (juce::Colours::black); }
void ZTForeignEditor::resized() { window.setBounds (getLocalBounds()); }
