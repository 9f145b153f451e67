#pragma once

#include "ZTToolkit.h"

/** Small helpers of the console window. Message thread only. */
namespace Rack_Utils
{
/** "red,green,blue" or "red,green,blue,alpha", the colours from 0 to 255 and alpha from 0 to 1; anything shorter is
    opaque white. */
juce::Colour StringToColor (const juce::String&);

/** The part of the component that its ancestors don't clip, in its own coordinates. */
juce::Rectangle<int> GetLocalUnclippedArea (juce::Component*);

/** How many steps up both parent chains, taken together, lead to the same component; 0 for the same one. */
int GetCommonParentDepth (juce::Component*, juce::Component*);

/** Prints how long its scope took. */
class StPerfDisplay
{
public:
    explicit StPerfDisplay (juce::String label, void* pointer = nullptr);
    virtual ~StPerfDisplay();

private:
    juce::String label;
    void* pointer;
    juce::int64 started;

    JUCE_DECLARE_NON_COPYABLE (StPerfDisplay)
};

/** While one exists, GetLocalUnclippedArea() works out each ancestor once. Nothing may move meanwhile. */
class StCacheLocalUnclippedArea
{
public:
    StCacheLocalUnclippedArea();
    ~StCacheLocalUnclippedArea();

private:
    JUCE_DECLARE_NON_COPYABLE (StCacheLocalUnclippedArea)
};
} // namespace Rack_Utils
