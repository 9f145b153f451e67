#pragma once

#include "ZTToolkit.h"

/** Sets for its lifetime whether the maker's plug-ins leave out their own tool bar, which they decide while
    they or their editors are made. Afterwards the user's setting holds again. */
class StPluginBarDisabled
{
public:
    StPluginBarDisabled();
    ~StPluginBarDisabled();

    /** What the scopes set. */
    static void setDefault (bool disabled) { s_default = disabled; }
    static bool getDefault() { return s_default; }

private:
    const bool m_before;
    static inline bool s_default = false;
    JUCE_DECLARE_NON_COPYABLE (StPluginBarDisabled)
};

/** The user's setting; false when it can't be read. */
bool getPluginBarDisabled();
void setPluginBarDisabled (bool disabled);
