#include "shared/ZTForeignEditor.h"

#include "platform/app/ToolkitDisplay.h"
#include "platform/app/WindowTree.h"

#include <X11/extensions/shape.h>
#include <X11/extensions/Xcomposite.h>

/** The window system keeps the window's content and shows it nowhere as long as this is there. */
class ZTForeignEditor::MovingPicture : public juce::Component, private juce::Timer
{
public:
    explicit MovingPicture (ZTForeignEditor& e) : editor (e)
    {
        constexpr int perSecond = 10;
        ::XCompositeRedirectWindow (ToolkitDisplay(), editor.getWindowID(), CompositeRedirectManual);
        setInterceptsMouseClicks (false, false);
        editor.addAndMakeVisible (this);
        parentSizeChanged();
        timerCallback();
        startTimerHz (perSecond);
    }

    ~MovingPicture() override
    {
        if (auto* display = ToolkitDisplay())
            ::XCompositeUnredirectWindow (display, editor.getWindowID(), CompositeRedirectManual);
    }

    void paint (juce::Graphics& g) override { g.drawImage (picture, getLocalBounds().toFloat()); }
    void parentSizeChanged() override { setBounds (editor.getLocalBounds()); }

private:
    void timerCallback() override
    {
        picture = editor.getPicture();
        repaint();
    }

    ZTForeignEditor& editor;
    juce::Image picture;
};

//======================================================================================================================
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

ZTForeignEditor::~ZTForeignEditor() = default;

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

/** Until the toolkit has put the other's window into ours, it lies on the desktop. Some window managers keep what is shown there
    for themselves, and it would stay black; the toolkit shows it afterwards. */
void ZTForeignEditor::componentVisibilityChanged()
{
    if (auto* display = ToolkitDisplay();
        display != nullptr && getPeer() != nullptr && findWindowAround (display, getWindowID()) != 0)
        (isShowing() ? ::XMapWindow : ::XUnmapWindow) (display, getWindowID());
    showingChanged (isShowing());
}

void ZTForeignEditor::clipTo (juce::Rectangle<int> visible)
{
    visiblePart = visible;
    auto* display = ToolkitDisplay();
    if (display == nullptr || getPeer() == nullptr)
        return;

    const auto pixels = (visible.toDouble() * getPixelScale()).getSmallestIntegerContainer();
    XRectangle shape{ (short) pixels.getX(), (short) pixels.getY(), (unsigned short) pixels.getWidth(),
                      (unsigned short) pixels.getHeight() };
    for (const int kind : { ShapeBounding, ShapeInput })
        ::XShapeCombineRectangles (display, getWindowID(), kind, 0, 0, &shape,
                                   kind == ShapeInput && movingPicture != nullptr ? 0 : 1, ShapeSet,
                                   Unsorted);
}

void ZTForeignEditor::showAsPicture (bool isOn)
{
    int event = 0, error = 0;
    auto* display = ToolkitDisplay();
    if (isOn == (movingPicture != nullptr) || display == nullptr || getPeer() == nullptr
        || ! ::XCompositeQueryExtension (display, &event, &error))
        return;

    movingPicture.reset (isOn ? new MovingPicture (*this) : nullptr);
    clipTo (visiblePart.value_or (getLocalBounds()));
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
    const juce::Image::BitmapData target (picture, juce::Image::BitmapData::writeOnly);
    for (int y = 0; y < pixels->height; ++y)
        for (int x = 0; x < pixels->width; ++x)
            target.setPixelColour (x, y,
                                   juce::Colour (0xff000000u | (juce::uint32) XGetPixel (pixels, x, y)));
    XDestroyImage (pixels);
    return picture;
}

void ZTForeignEditor::paint (juce::Graphics& g) { g.fillAll (juce::Colours::black); }
void ZTForeignEditor::resized() { window.setBounds (getLocalBounds()); }
