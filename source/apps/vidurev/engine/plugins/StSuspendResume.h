#pragma once

#include "ZTToolkit.h"

#include <vector>

class CMxPluginHelper;

/** Holds the wiring of all channels back until a long operation ends: each channel that is taken apart
    meanwhile is wired once, at the end. Scopes nest; the outermost one does the work. */
class StSuspendResume
{
public:
    StSuspendResume();
    ~StSuspendResume();

    static bool isActive() { return sSuspendResume != nullptr; }

private:
    friend class CMxPluginHelper;

    /** Each answers true when the scope has taken the matter over. */
    static bool suspendAndDisconnect (CMxPluginHelper*);
    static bool resumeAndConnect (CMxPluginHelper*);
    static void deleteHelper (CMxPluginHelper*);

    /** In the order in which they were first taken apart, with disconnects less reconnects. */
    std::vector<std::pair<CMxPluginHelper*, int>> m_helpers;
    bool m_outermost;

    static StSuspendResume* sSuspendResume;

    JUCE_DECLARE_NON_COPYABLE (StSuspendResume)
};
