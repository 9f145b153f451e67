#pragma once

#include "vocabulary/CMxObject.h"

class CMxBase;

/** While one lives, kChildrenChanged notices wait; the outermost one delivers a single notice for each
    object. */
class StCollectChildChanges
{
public:
    StCollectChildChanges();
    ~StCollectChildChanges();

    static bool active();
    static void add (CMxBase&, DMixer::ObjectChangeCallbackReason);
    static void remove (CMxBase*);

    JUCE_DECLARE_NON_COPYABLE (StCollectChildChanges)
};
