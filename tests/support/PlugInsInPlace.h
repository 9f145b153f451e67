#pragma once

#include "engine/channels/MixOnItsWay.h"
#include "support/ToolkitLoop.h"

/** Waits until the units have all plug-ins that have come, gone or moved, however busy the computer is. */
inline bool untilPlugInsAreInPlace()
{
    return runUntil ([] { return ! MixOnItsWay::get()->getPlugIns().isAny(); });
}
