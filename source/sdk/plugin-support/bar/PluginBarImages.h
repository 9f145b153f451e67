#pragma once

#include "PluginBarResources.h"
#include "ZTToolkit.h"

/** The bar's pictures, which are built in. */
namespace PluginBarImages
{
/** No image when there is none of that name or it can't be read. */
inline juce::Image get (const char* name)
{
    int size = 0;
    const auto* const data = PluginBarResources::getNamedResource (name, size);
    return data != nullptr ? juce::ImageCache::getFromMemory (data, size) : juce::Image();
}
} // namespace PluginBarImages

/** A picture of the bar, measured as it is drawn at 100 %. For larger screens there is one with twice as many pixels. */
class PluginBarPicture
{
public:
    explicit PluginBarPicture (const juce::String& name)
        : usual (PluginBarImages::get ((name + "_png").toRawUTF8())),
          large (PluginBarImages::get ((name + "_large_png").toRawUTF8()))
    {
    }

    bool isValid() const { return usual.isValid() && large.isValid(); }
    int getWidth() const { return usual.getWidth(); }
    int getHeight() const { return usual.getHeight(); }

    /** A part of it, in that measure. */
    juce::Image getPart (juce::Rectangle<int> part, float scale) const
    {
        return scale > 1 ? large.getClippedImage (part * 2) : usual.getClippedImage (part);
    }

    void draw (juce::Graphics& g, juce::Rectangle<int> place, juce::Rectangle<int> part) const
    {
        const auto image = getPart (part, g.getInternalContext().getPhysicalPixelScaleFactor());
        g.drawImage (image, place.toFloat());
    }

private:
    const juce::Image usual, large;
};
