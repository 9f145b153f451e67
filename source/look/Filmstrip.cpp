#include "look/Filmstrip.h"

#include "look/ExternalImageCache.h"

namespace juce
{
Filmstrip::Filmstrip (const void* data, int size, int width, int height)
{
    setImageBuf (data, size);
    setSize (width, height);
}

void Filmstrip::setImageBuf (const void* data, int size)
{
    imageData = data;
    imageDataSize = size;
    autoSetup();
}

void Filmstrip::setImageFileName (const String& name)
{
    fileName = name;
    autoSetup();
}

void Filmstrip::setImageResourceID (int id)
{
    resourceId = id;
    autoSetup();
}

void Filmstrip::setSize (int width, int height)
{
    frameWidth = width;
    frameHeight = height;
    if (image.isValid())
        autoCalcFrames();
}

void Filmstrip::setFilmStripImage (const Image& newImage, FilmStripOrientation newOrientation, int count)
{
    image = newImage;
    orientation = newOrientation;
    numFrames = jmax (1, count);
}

void Filmstrip::autoSetup()
{
    auto found = fileName.isNotEmpty() ? ExternalImageCache::getFromResourceOrFilename (resourceId, fileName)
                                       : Image();
    if (found.isNull() && imageData != nullptr)
        found = ImageCache::getFromMemory (imageData, imageDataSize);
    if (found.isNull())
        return;

    image = found;
    autoCalcFrames();
}

void Filmstrip::autoCalcFrames()
{
    orientation = frameHeight < image.getHeight() ? stacked : sideBySide;
    const int length = orientation == stacked ? image.getHeight() : image.getWidth();
    const int frame = orientation == stacked ? frameHeight : frameWidth;

    // A frame wider than the picture still is one.
    numFrames = frame > 0 ? jmax (1, length / frame) : 1;
}

Rectangle<int> Filmstrip::frameArea (int index) const
{
    if (orientation == stacked)
    {
        const int height = image.getHeight() / numFrames;
        return { 0, index * height, image.getWidth(), height };
    }

    const int width = image.getWidth() / numFrames;
    return { index * width, 0, width, image.getHeight() };
}

Image Filmstrip::getFrame (int index) const
{
    if (image.isNull() || frameWidth <= 0 || frameHeight <= 0)
        return {};

    Image frame (image.getFormat(), frameWidth, frameHeight, true);
    Graphics g (frame);
    drawFrameAt (g, index, 0, 0, frameWidth, frameHeight);
    return frame;
}

void Filmstrip::drawFrameAt (Graphics& g, int index, int x, int y, int width, int height) const
{
    if (image.isNull())
    {
        drawPlaceholder (g, width, height);
        return;
    }

    const auto area = frameArea (index);
    g.drawImage (image, x == -1 ? (width - area.getWidth()) / 2 : x,
                 y == -1 ? (height - area.getHeight()) / 2 : y, area.getWidth(), area.getHeight(),
                 area.getX(), area.getY(), area.getWidth(), area.getHeight());
}

void Filmstrip::drawPlaceholder (Graphics& g, int width, int height) const
{
    const auto right = static_cast<float> (width), bottom = static_cast<float> (height);
    g.setColour (Colours::white.withAlpha (0.25f));
    g.fillRect (0, 0, width, height);
    g.setColour (Colours::black.withAlpha (0.5f));
    g.drawRect (0, 0, width, height);
    g.drawLine (0, 0, right, bottom);
    g.drawLine (0, bottom, right, 0);
    g.setFont (14.0f);
    g.drawText ("No Image ('" + fileName + "')", 0, 0, width, height / 2, Justification::centred, true);
}
} // namespace juce
