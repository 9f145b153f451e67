#pragma once

#include "ZTToolkit.h"

#include <vector>

class CMxBase;

/** While others come and go, the units that stay go on with their plug-ins. What takes those down and up again only counts
    when the outermost scope ends, and only where something is different then. */
class StPluginsStay
{
public:
    StPluginsStay();
    ~StPluginsStay();

private:
    struct Unit
    {
        juce::WeakReference<CMxBase> mixer;
        std::vector<int> conditions;
    };
    std::vector<Unit> units;

    JUCE_DECLARE_NON_COPYABLE (StPluginsStay)
};
