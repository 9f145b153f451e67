#pragma once

#include "ZTToolkit.h"

/** What the root of a window and its content add to painting when a graphics card draws them. The painting calls them
    in this order, under the message manager's lock; without a graphics card it calls none.
*/
class Rack_PaintHooks
{
public:
    virtual ~Rack_PaintHooks() = default;

    /** Whether fastPaint() is wanted for each frame. */
    virtual bool wantsFastPaint() const { return false; }

    /** Paints what changes all the time. True when anything was drawn. */
    virtual bool fastPaint (juce::Graphics&) { return false; }

    /** Puts the kept frame on the screen. */
    virtual void paintCachedOpenGLImage (juce::Graphics&) {}

    /** Paints above everything. True when anything was drawn. */
    virtual bool drawLayers (juce::Graphics&) { return false; }
};
