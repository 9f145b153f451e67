#pragma once

#include "ZTToolkit.h"

class Rack_OpenGLRenderer;
class Rack_OpenGLComponent;

/** Keeps the picture of a component on the graphics card, and paints again only what has become invalid.

    Outside the drawing of its own window, as for a snapshot, and wherever there is no graphics card, the component is
    painted as if this weren't there.
*/
class Rack_OpenGLCachedImage : public juce::CachedComponentImage
{
public:
    explicit Rack_OpenGLCachedImage (juce::Component& owner);
    ~Rack_OpenGLCachedImage() override;

    void paint (juce::Graphics&) override;
    bool invalidateAll() override;
    bool invalidate (const juce::Rectangle<int>&) override;
    void releaseResources() override;

    /** Draws the kept picture, over what is there or in place of it. */
    void BlitImage (juce::Graphics&, bool replace);

    /** All pictures that live in this context are let go. It must be current. */
    static void OpenGLContextIsDestoying (juce::OpenGLContext&);

protected:
    /** The component that owns the card, while that draws this picture's window; else null. */
    Rack_OpenGLComponent* findCard (juce::Graphics&) const;

    void PaintToTexture (juce::Graphics&);

    /** Calls `draw` with a context that draws into the kept picture. */
    void drawIntoFrame (juce::Graphics&, const std::function<void (juce::Graphics&)>& draw);

    /** Makes room for the picture; false when it can't be had. */
    bool initFramebuffer (juce::Graphics&);

    juce::Component& owner;

private:
    void paintInvalid (juce::Graphics&, const juce::RectangleList<int>&);
    void freeAtOpenGLThread();
    void forgetFrame();

    juce::OpenGLContext* context = nullptr; ///< in which the frame lives
    std::shared_ptr<juce::OpenGLFrameBuffer> frameBuffer;
    juce::RectangleList<int> valid;

    static std::set<Rack_OpenGLCachedImage*>& s_caches();

    JUCE_DECLARE_NON_COPYABLE (Rack_OpenGLCachedImage)
};
