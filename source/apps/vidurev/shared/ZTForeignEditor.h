#pragma once

#include "ZTToolkit.h"

/** An editor whose window belongs to somebody else. That window follows this component; nothing but clipTo() clips
    it. */
class ZTForeignEditor : public juce::AudioProcessorEditor, private juce::ComponentMovementWatcher
{
public:
    explicit ZTForeignEditor (juce::AudioProcessor&);
    ~ZTForeignEditor() override;

    /** Shows only this part, in its own coordinates. */
    void clipTo (juce::Rectangle<int> visible);
    /** While on, a picture of the window that keeps up with it is painted in its place, so that others can paint over it.
        The window takes no mouse then. */
    void showAsPicture (bool);
    juce::Image getPicture();

    void paint (juce::Graphics&) override;
    void resized() override;

protected:
    /** What the other side opens its window in. */
    unsigned long getWindowID() { return window.getHostWindowID(); }
    /** It has come into view, or has gone. */
    virtual void showingChanged (bool isShowing) {}

    /** The factor from coordinates to pixels: the main monitor's while it is in no window. */
    double getPixelScale() const;
    /** It has come into a window. */
    virtual void windowChanged() {}

private:
    using juce::ComponentMovementWatcher::componentMovedOrResized;
    using juce::ComponentMovementWatcher::componentVisibilityChanged;
    void componentMovedOrResized (bool wasMoved, bool wasResized) override;
    void componentPeerChanged() override { windowChanged(); }
    void componentVisibilityChanged() override;

    /** At 125 % it may end between pixels: then a line of its own ground is seen beside the other's window. */
    struct Window : juce::XEmbedComponent
    {
        Window() : XEmbedComponent (true, false) {}
        void paint (juce::Graphics& g) override { g.fillAll (juce::Colours::black); }
    };
    Window window;

    class MovingPicture;
    std::unique_ptr<MovingPicture> movingPicture;
    std::optional<juce::Rectangle<int>> visiblePart;
};
