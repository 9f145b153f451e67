#include "window/Rack_Utils.h"

namespace Rack_Utils
{
namespace
{
int cacheDepth = 0;

std::unordered_map<juce::Component*, juce::Rectangle<int>>& unclippedAreas()
{
    static std::unordered_map<juce::Component*, juce::Rectangle<int>> areas;
    return areas;
}

juce::Rectangle<int> areaOfParent (juce::Component* parent)
{
    if (cacheDepth == 0)
        return GetLocalUnclippedArea (parent);

    if (const auto known = unclippedAreas().find (parent); known != unclippedAreas().end())
        return known->second;

    return unclippedAreas()[parent] = GetLocalUnclippedArea (parent);
}
} // namespace

juce::Colour StringToColor (const juce::String& text)
{
    const auto parts = juce::StringArray::fromTokens (text, ",", {});
    if (parts.size() < 3)
        return juce::Colours::white;

    const auto component = [&] (int i) { return static_cast<juce::uint8> (parts[i].getIntValue()); };
    const auto alpha = parts.size() > 3 ? parts[3].getFloatValue() : 1.0f;
    return { component (0), component (1), component (2), juce::jlimit (0.0f, 1.0f, alpha) };
}

juce::Rectangle<int> GetLocalUnclippedArea (juce::Component* component)
{
    const auto bounds = component->getLocalBounds();
    auto* parent = component->getParentComponent();
    if (bounds.isEmpty() || parent == nullptr)
        return bounds;

    const auto area = component->getLocalArea (parent, areaOfParent (parent));
    return area.isEmpty() ? area : area.getIntersection (bounds);
}

int GetCommonParentDepth (juce::Component* a, juce::Component* b)
{
    const auto parentOf = [] (juce::Component* c)
    { return c != nullptr ? c->getParentComponent() : nullptr; };

    int steps = 0;
    for (; a != b; ++steps)
    {
        a = parentOf (a);
        b = parentOf (b);
    }
    return steps;
}

StPerfDisplay::StPerfDisplay (juce::String labelToUse, void* pointerToUse)
    : label (std::move (labelToUse)), pointer (pointerToUse), started (juce::Time::currentTimeMillis())
{
}

StPerfDisplay::~StPerfDisplay()
{
    const auto elapsed = static_cast<long> (juce::Time::currentTimeMillis() - started);
    std::printf ("%s: %ld msec", label.toRawUTF8(), elapsed);
    if (pointer != nullptr)
        std::printf (", ptr = %p", pointer);
    std::printf ("\n");
}

StCacheLocalUnclippedArea::StCacheLocalUnclippedArea() { ++cacheDepth; }

StCacheLocalUnclippedArea::~StCacheLocalUnclippedArea()
{
    if (--cacheDepth == 0)
        unclippedAreas().clear();
}
} // namespace Rack_Utils
