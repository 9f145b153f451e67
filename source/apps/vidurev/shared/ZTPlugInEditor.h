#pragma once

#include "shared/ZTForeignEditor.h"

class ZTPlugInInstance;

/** A plug-in's own editor, in a window of its own inside this component. */
class ZTPlugInEditor : public ZTForeignEditor, private juce::Timer
{
public:
    explicit ZTPlugInEditor (ZTPlugInInstance& plugIn);
    ~ZTPlugInEditor() override;

    /** What the plug-in asks for. Does nothing while its editor is not open. */
    static void resize (ZTPlugInInstance& plugIn, int width, int height);

    /** Beside the screen's own factor. Only plug-ins that scale themselves follow; all others keep their pixels. */
    void setScaleFactor (float) override;

private:
    void timerCallback() override;
    void windowChanged() override;
    void fitToPlugIn();
    void setSizeInPixels (int width, int height);
    void tellScale();

    ZTPlugInInstance& m_plugIn;
    float m_scale = 1.0f, m_toldScale = 0.0f; ///< it may remember that of its last editor
};
