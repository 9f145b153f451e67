#pragma once

#include "ZTToolkit.h"

class ZTPlugInInstance;

/** A plug-in's own editor, in a window of its own inside this component. */
class ZTPlugInEditor : public juce::AudioProcessorEditor,
                       private juce::Timer,
                       private juce::ComponentMovementWatcher
{
public:
    explicit ZTPlugInEditor (ZTPlugInInstance& plugIn);
    ~ZTPlugInEditor() override;

    /** What the plug-in asks for. Does nothing while its editor is not open. */
    static void resize (ZTPlugInInstance& plugIn, int width, int height);

    /** Shows only this part, in its own coordinates: no component clips the plug-in's window. */
    void clipTo (juce::Rectangle<int> visible);
    juce::Image getPicture();

    /** Only plug-ins that scale themselves follow; all others keep their size. */
    void setScaleFactor (float) override;
    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void timerCallback() override;

    void fitToPlugIn();
    /** The factor from coordinates to pixels; 0 while it is in no window. */
    double getPixelScale() const;

    using juce::ComponentMovementWatcher::componentMovedOrResized;
    using juce::ComponentMovementWatcher::componentVisibilityChanged;
    void componentMovedOrResized (bool wasMoved, bool wasResized) override;
    void componentPeerChanged() override {}
    void componentVisibilityChanged() override;

    ZTPlugInInstance& m_plugIn;
    float m_scale = 1.0f;
    juce::XEmbedComponent m_window;
};
