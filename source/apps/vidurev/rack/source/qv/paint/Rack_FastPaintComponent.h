#pragma once

#include "ZTToolkit.h"

/** A component that lays a shade over what it holds. */
class Rack_ShadingComponent
{
public:
    virtual ~Rack_ShadingComponent() = default;
    virtual bool HasShade() = 0;
};

/** A component that changes many times a second, such as a meter: it is painted over the window's last frame instead of
    having the window painted again.
*/
class Rack_FastPaintComponent : public juce::Component
{
public:
    explicit Rack_FastPaintComponent (bool enable = true);
    ~Rack_FastPaintComponent() override;

    void EnableFastPaint (bool);

    /** Takes what is to be painted now, and tells whether it differs from what was painted last. It is asked once for
        each frame, so it may also move on by one step. */
    virtual bool CacheFastPaintData() { return false; }

    /** Paints what was taken, in the component's own coordinates. */
    virtual void FastPaint (juce::Graphics& g) { paint (g); }

    /** For a window that is drawn without OpenGL, and below a shade: has what has changed painted again. */
    virtual void RepaintChange() { repaint(); }

    void parentHierarchyChanged() override;

private:
    bool enabled = false;

    JUCE_DECLARE_NON_COPYABLE (Rack_FastPaintComponent)
};
