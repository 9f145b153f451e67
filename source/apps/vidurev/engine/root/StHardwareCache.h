#pragma once

#include "vocabulary/CMxObject.h"

namespace DMixer
{
/** Remembers, while a session loads, which units were on before. The outermost scope holds the memory. */
class StHardwareCache
{
public:
    StHardwareCache();
    ~StHardwareCache();

    /** Takes the state of the tree; inner scopes keep what the outermost one recorded. */
    void initialize (CMxObject* root);

    static bool wasMixerOnline (CMxObject* mixer);

    /** Of a pair, both microphones. St48VPower knows that of each, whoever's mix its unit had. */
    static bool was48vOn (CMxObject* input);

private:
    JUCE_DECLARE_NON_COPYABLE (StHardwareCache)
};
} // namespace DMixer
