#pragma once

#include "vocabulary/CMxObject.h"

namespace DMixer
{
/** Remembers, while a session loads, what was switched on at the units before. The outermost scope holds the
    memory. */
class StHardwareCache
{
public:
    StHardwareCache();
    ~StHardwareCache();

    /** Takes the state of the tree; inner scopes keep what the outermost one recorded. */
    void initialize (CMxObject* root);

    /** Whether any scope is open. */
    static bool isOpen();

    static bool wasMixerOnline (CMxObject* mixer);
    static bool was48vOn (CMxObject* input);

private:
    JUCE_DECLARE_NON_COPYABLE (StHardwareCache)
};
} // namespace DMixer
