#include "shared/ZTPlugInEditor.h"

#include "platform/app/ToolkitDisplay.h"
#include "shared/ZTPlugInInstance.h"

#include <X11/extensions/shape.h>

namespace
{
constexpr int idleInterval = 50;

constexpr int fourLetters (char a, char b, char c, char d) { return (a << 24) + (b << 16) + (c << 8) + d; }
constexpr int scaleRequest = fourLetters ('P', 'r', 'e', 'S'), scaleValue = fourLetters ('A', 'e', 'C', 's');
} // namespace

ZTPlugInEditor::ZTPlugInEditor (ZTPlugInInstance& plugIn)
    : AudioProcessorEditor (plugIn), ComponentMovementWatcher (this), m_plugIn (plugIn),
      m_window (true, false)
{
    setOpaque (true);
    addAndMakeVisible (m_window);

    // Most plug-ins have a connection of their own, on which the window must be known already.
    if (auto* display = ToolkitDisplay())
        ::XSync (display, False);

    fitToPlugIn();
    m_plugIn.Dispatch (ZTVst2::effEditOpen, 0, 0, reinterpret_cast<void*> (m_window.getHostWindowID()));
    fitToPlugIn(); // some know their size only once they are open
    startTimer (idleInterval);
}

ZTPlugInEditor::~ZTPlugInEditor()
{
    stopTimer();
    m_plugIn.Dispatch (ZTVst2::effEditClose);
    m_plugIn.editorBeingDeleted (this);
}

void ZTPlugInEditor::fitToPlugIn()
{
    ZTVst2::ERect* size = nullptr;
    m_plugIn.Dispatch (ZTVst2::effEditGetRect, 0, 0, &size);
    if (size != nullptr)
        setSize (juce::jmax (1, size->right - size->left), juce::jmax (1, size->bottom - size->top));
}

void ZTPlugInEditor::setScaleFactor (float scale)
{
    if (std::exchange (m_scale, scale) == scale
        || m_plugIn.Dispatch (ZTVst2::effCanDo, 0, 0, const_cast<char*> ("supportsViewDpiScaling")) <= 0)
        return;

    m_plugIn.vendorSpecific (scaleRequest, scaleValue, nullptr, scale);
    fitToPlugIn();
}

double ZTPlugInEditor::getPixelScale() const
{
    auto* peer = getPeer();
    return peer != nullptr ? peer->getPlatformScaleFactor() * peer->getComponent().getDesktopScaleFactor()
                           : 0.0;
}

/** The toolkit moves the plug-in's window only with this component itself, not with those round it. */
void ZTPlugInEditor::componentMovedOrResized (bool, bool)
{
    auto* display = ToolkitDisplay();
    if (display == nullptr || getPeer() == nullptr)
        return;

    const auto place =
        getTopLevelComponent()->getLocalPoint (this, juce::Point<int>()).toDouble() * getPixelScale();
    ::XMoveWindow (display, m_window.getHostWindowID(), juce::roundToInt (place.x),
                   juce::roundToInt (place.y));
}

void ZTPlugInEditor::componentVisibilityChanged()
{
    if (auto* display = ToolkitDisplay(); display != nullptr && getPeer() != nullptr)
        (isShowing() ? ::XMapWindow : ::XUnmapWindow) (display, m_window.getHostWindowID());
}

void ZTPlugInEditor::clipTo (juce::Rectangle<int> visible)
{
    auto* display = ToolkitDisplay();
    const auto scale = getPixelScale();
    if (display == nullptr || scale == 0.0)
        return;

    const auto pixels = (visible.toDouble() * scale).getSmallestIntegerContainer();
    XRectangle shape{ (short) pixels.getX(), (short) pixels.getY(), (unsigned short) pixels.getWidth(),
                      (unsigned short) pixels.getHeight() };
    for (const int kind : { ShapeBounding, ShapeInput })
        ::XShapeCombineRectangles (display, m_window.getHostWindowID(), kind, 0, 0, &shape, 1, ShapeSet,
                                   Unsorted);
}

juce::Image ZTPlugInEditor::getPicture()
{
    auto* display = ToolkitDisplay();
    const ::Window window = m_window.getHostWindowID();
    XWindowAttributes attributes{};
    if (display == nullptr || ::XGetWindowAttributes (display, window, &attributes) == 0
        || attributes.map_state != IsViewable)
        return {};

    auto* pixels = ::XGetImage (display, window, 0, 0, (unsigned) attributes.width,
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

void ZTPlugInEditor::resize (ZTPlugInInstance& plugIn, int width, int height)
{
    if (auto* editor = plugIn.getActiveEditor(); editor != nullptr && width > 0 && height > 0)
        editor->setSize (width, height);
}

void ZTPlugInEditor::paint (juce::Graphics& g) { g.fillAll (juce::Colours::black); }
void ZTPlugInEditor::resized() { m_window.setBounds (getLocalBounds()); }
void ZTPlugInEditor::timerCallback() { m_plugIn.Dispatch (ZTVst2::effEditIdle); }
