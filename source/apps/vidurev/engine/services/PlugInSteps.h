#pragma once

#include "ZTToolkit.h"

#include <map>

/** The texts of the steps of each stepped parameter, by parameter number. They come from the description
    that a plug-in may have beside its shared object, the same name with the extension ".vstxml". */
using PlugInSteps = std::map<int, juce::StringArray>;

PlugInSteps ReadPlugInSteps (const juce::File& plugIn);
