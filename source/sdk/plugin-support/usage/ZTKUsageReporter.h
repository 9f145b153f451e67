#pragma once

#include "library/ZTK2Export.h"

/** Usage reports for programs that load the plug-in support library. They are sent only with the user's consent, in the
    background. */

struct ZTKUsageReporter;

extern "C"
{
    /** The name is the one under which this process opens the driver. */
    ZTK2_EXPORT ZTKUsageReporter* ZTK_CreateUsageReporter (const char* driverClientName);

    /** Reports that units have come: the profile is a JSON object that lists them under "hardware_ids". This and the
        next answer 0, or the negative status that kept the report from being queued. */
    ZTK2_EXPORT int ZTK_SendConnectEvent (ZTKUsageReporter*, const char* profileJSON);

    /** Sends again what could not be sent earlier. */
    ZTK2_EXPORT int ZTK_SendCachedUsageData (ZTKUsageReporter*);

    /** 1 while anything is still being sent. */
    ZTK2_EXPORT int ZTK_IsUsageReporterRunning (const ZTKUsageReporter*);

    /** Breaks off what is still being sent and keeps it for another time. */
    ZTK2_EXPORT void ZTK_DestroyUsageReporter (ZTKUsageReporter*);
}
