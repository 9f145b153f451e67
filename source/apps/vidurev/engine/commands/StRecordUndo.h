#pragma once

#include "ZTToolkit.h"

/** Gathers all changes made while it lives in one undo step, or in the one that is open already. */
class StRecordUndo
{
public:
    StRecordUndo();
    ~StRecordUndo();

private:
    const bool begins;
    JUCE_DECLARE_NON_COPYABLE (StRecordUndo)
};
