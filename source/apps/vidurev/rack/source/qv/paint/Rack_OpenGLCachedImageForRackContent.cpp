/*
 * Keeps the content's picture up to date without putting it on the screen, and lets a caller draw
 * over that picture in the same frame.
 */
#include "paint/Rack_OpenGLCachedImageForRackContent.h"

void Rack_OpenGLCachedImageForRackContent::paint (juce::Graphics& g)
{
    if (findCard (g) != nullptr)
        PaintToTexture (g);
    else
        owner.paintEntireComponent (g, false);
}

// `valid` isn't changed by the drawing, so what is drawn here stays in the picture until its area
// is invalidated and painted again.
bool Rack_OpenGLCachedImageForRackContent::PaintInFastPaintContext (
    juce::Graphics& g, const std::function<bool (juce::Graphics&)>& paint)
{
    if (findCard (g) == nullptr || ! initFramebuffer (g))
        return false;

    bool painted = false;
    try
    {
        drawIntoFrame (g, [&] (juce::Graphics& into) { painted = paint (into); });
    }
    catch (const std::exception&)
    {
        return false;
    }
    return painted;
}
