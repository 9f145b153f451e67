#pragma once

#include "ZTToolkit.h"

/** While one lives, the mixer's last state is saved or loaded, not a session: its XML also says which inputs
    are isolated. */
class StLastUsedSession
{
public:
    StLastUsedSession() { active = true; }
    ~StLastUsedSession() { active = before; }

    static bool Active() { return active; }

private:
    static inline bool active = false;
    const bool before = active;

    JUCE_DECLARE_NON_COPYABLE (StLastUsedSession)
};
