#pragma once

#include "shared/ZTPlugInInstance.h"

#include <functional>
#include <memory>

/** How those who don't link the engine get installed plug-ins. The shell lends it; without that there are none. */
struct ZTPlugInLoader
{
    /** An instance of the installed plug-in with that full name, or null. A name never leads to any other file. */
    std::function<std::unique_ptr<ZTPlugInInstance> (const juce::String& name)> create;
    /** Gives it saved settings, but never again those that brought the program down. */
    std::function<void (ZTPlugInInstance&, const juce::MemoryBlock& state)> restoreState;

    static inline ZTPlugInLoader* lent = nullptr;
};
