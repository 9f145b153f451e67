#pragma once

#include "library/ZTK2PluginSupport.h"

/** While one lives, what this thread sets in the units' mixers and the plug-ins that it gives back wait, and then leave
    for the driver in one piece, which wakes it once. Each unit gets its settings in one moment. Other calls don't overtake
    them. */
class StSettingsTogether
{
public:
    StSettingsTogether() { GatherZTK2MixerSettings (1); }
    ~StSettingsTogether() { GatherZTK2MixerSettings (0); }
    StSettingsTogether (const StSettingsTogether&) = delete;
    StSettingsTogether& operator= (const StSettingsTogether&) = delete;
};
