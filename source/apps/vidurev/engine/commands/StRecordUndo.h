#pragma once

#include "ZTToolkit.h"

/** Gathers all changes made while it lives in one undo step. */
class StRecordUndo
{
public:
    StRecordUndo();
    ~StRecordUndo();

private:
    const bool before;
    JUCE_DECLARE_NON_COPYABLE (StRecordUndo)
};
