#pragma once

#include "SnapshotEditorResources.h"
#include "ZTToolkit.h"

/** The pictures that are built into the plug-in. */
namespace EditorImages
{
inline juce::Image get (const char* name)
{
    int size = 0;
    const auto* data = SnapshotEditorResources::getNamedResource (name, size);
    return juce::ImageCache::getFromMemory (data, size);
}
} // namespace EditorImages
