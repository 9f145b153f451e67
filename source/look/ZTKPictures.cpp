#include "look/ZTKPictures.h"

#include "look/ZTCompletedTypeface.h"
#include "look/ZTPixels.h"

#include "ZTKLookAndFeelResources.h"

namespace ZTKPictures
{
State stateOf (bool isMouseOver, bool isButtonDown)
{
    if (! isMouseOver)
        return normal;

    return isButtonDown ? clicked : hover;
}

juce::Image image (const juce::String& name)
{
    int size = 0;
    const auto* data = ZTKLookAndFeelResources::getNamedResource ((name + "_png").toRawUTF8(), size);
    jassert (data != nullptr);
    return juce::ImageCache::getFromMemory (data, size);
}

juce::Image image (const juce::String& name, State state)
{
    static constexpr const char* states[] = { "_default", "_hover", "_clicked" };
    return image (name + states[state]);
}

juce::Typeface::Ptr typeface (const char* name)
{
    int size = 0;
    const auto* data = ZTKLookAndFeelResources::getNamedResource (name, size);
    juce::MemoryInputStream stream (data, static_cast<size_t> (size), false);
    return ZTCompletedTypeface::ofBuiltIn (new juce::CustomTypeface (stream));
}

void tile (juce::Graphics& g, const juce::Image& picture, juce::Rectangle<int> area)
{
    if (area.isEmpty() || picture.isNull())
        return;

    g.setTiledImageFill (picture, area.getX(), area.getY(), 1.0f);
    g.fillRect (ZTPixels::snap (g, area));
}
} // namespace ZTKPictures
