#pragma once

#include "ZTToolkit.h"

/** Keeps the picture of a window's content on the graphics card. In software the content is painted as if this weren't
    there.
*/
class Rack_OpenGLCachedImageForRackContent : public juce::CachedComponentImage
{
public:
    explicit Rack_OpenGLCachedImageForRackContent (juce::Component& ownerToUse) : owner (ownerToUse) {}

    void paint (juce::Graphics& g) override { owner.paintEntireComponent (g, false); }
    bool invalidateAll() override { return true; }
    bool invalidate (const juce::Rectangle<int>&) override { return true; }
    void releaseResources() override {}

    /** Lets the function draw over the kept picture, and returns its answer; false when nothing is kept. */
    bool PaintInFastPaintContext (juce::Graphics&, std::function<bool (juce::Graphics&)>) { return false; }

    /** Draws the kept picture, over what is there or in place of it. */
    void BlitImage (juce::Graphics&, bool) {}

private:
    juce::Component& owner;

    JUCE_DECLARE_NON_COPYABLE (Rack_OpenGLCachedImageForRackContent)
};
