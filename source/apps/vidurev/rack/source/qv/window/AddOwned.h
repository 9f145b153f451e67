#pragma once

#include "ZTToolkit.h"

/** Makes a visible child that its parent deletes. For parents that own their children, as every Rack_Background does. */
template <typename T, typename... Args>
T& AddOwned (juce::Component& parent, Args&&... args)
{
    auto* child = new T (std::forward<Args> (args)...);
    parent.addAndMakeVisible (child);
    return *child;
}
