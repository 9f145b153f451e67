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
