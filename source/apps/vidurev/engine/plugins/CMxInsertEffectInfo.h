#pragma once

#include "shared/ZTPlugInInstance.h"

/** What a node knows of the plug-in it shows. The channel's plug-in row owns the instance, never this
    record. */
struct CMxInsertEffectInfo
{
    ZTPlugInInstance* instance = nullptr;
    juce::String name; ///< as the instance reports it
    int power = 0;     ///< 0 off
    int exists = 0;    ///< 1 while an instance is assigned
};
