#pragma once

#include "ZTToolkit.h"

/** While one lives, no change is recorded for undo. */
class StDisableUndo
{
public:
    StDisableUndo();
    ~StDisableUndo();

    static bool Active();

private:
    const bool before;
    JUCE_DECLARE_NON_COPYABLE (StDisableUndo)
};
