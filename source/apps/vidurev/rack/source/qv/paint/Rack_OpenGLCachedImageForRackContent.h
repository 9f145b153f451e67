#pragma once

#include "paint/Rack_OpenGLCachedImage.h"

/** The kept picture of a window's content. The window's root puts it on the screen, after what changes all the time has
    been painted over it.
*/
class Rack_OpenGLCachedImageForRackContent : public Rack_OpenGLCachedImage
{
public:
    using Rack_OpenGLCachedImage::Rack_OpenGLCachedImage;

    void paint (juce::Graphics&) override;

    /** Lets the function draw over the kept picture, and returns its answer; false when nothing is kept. */
    bool PaintInFastPaintContext (juce::Graphics&, const std::function<bool (juce::Graphics&)>&);
};
