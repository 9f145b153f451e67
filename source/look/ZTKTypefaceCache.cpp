#include "look/ZTKTypefaceCache.h"

#include "look/ZTCompletedTypeface.h"

ZTKTypefaceCache* ZTKTypefaceCache::instance = nullptr;

ZTKTypefaceCache::~ZTKTypefaceCache() { instance = nullptr; }

juce::Font ZTKTypefaceCache::getFont (const void* data, int size)
{
    if (instance == nullptr)
        instance = new ZTKTypefaceCache();

    auto& typeface = instance->typefaces[data];
    if (typeface == nullptr)
    {
        juce::MemoryInputStream stream (data, static_cast<size_t> (size), false);
        typeface = ZTCompletedTypeface::ofBuiltIn (new juce::CustomTypeface (stream));
    }
    return juce::Font (typeface).withHeight (14.0f);
}
