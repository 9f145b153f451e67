#pragma once

#include "device-info/CZTK2Info.h"

/** Says whether a program other than the system's own uses the DSPs. A negative status means that
    not every program's session could be looked at. */
inline ZTK2Status FindHostSession (CZTK2Info& info, bool& hasHost)
{
    hasHost = false;
    constexpr uint32_t sizeThatAllKnow = 28;
    ZTK2SystemInfo system{};
    if (const auto status = info.GetSystemInfo (&system, sizeThatAllKnow); status != kZTK2OK)
        return status;

    ZTK2Status result = kZTK2OK;
    for (uint32_t i = 0; i < system.numSessions && ! hasHost; ++i)
    {
        ZTK2SessionInfo session{};
        const auto status = info.GetSessionInfo ((int) i, &session, sizeof (session));
        if (status == kZTK2OK)
            hasHost = session.type == kZTK2SessionHost;
        else if (result == kZTK2OK)
            result = status;
    }
    return result;
}
