#pragma once

#include "ZTToolkit.h"

/** While one lives, changes of the tree do not mark the session modified. */
class StSuppressDirtying
{
public:
    StSuppressDirtying() { ++count; }
    ~StSuppressDirtying() { --count; }

    static bool isActive() { return count > 0; }

private:
    inline static int count = 0;
    JUCE_DECLARE_NON_COPYABLE (StSuppressDirtying)
};
