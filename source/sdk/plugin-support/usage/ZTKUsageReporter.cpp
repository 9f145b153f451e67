/*
 * Backs the C interface with a DataReporter: the create function allocates one for the caller, the
 * others pass their calls on to it, and it must not be used once the destroy function has deleted
 * it.
 */
#include "usage/ZTKUsageReporter.h"

#include "usage/DataReporter.h"

struct ZTKUsageReporter : DataReporter
{
    using DataReporter::DataReporter;
};

ZTKUsageReporter* ZTK_CreateUsageReporter (const char* driverClientName)
{
    return new ZTKUsageReporter (driverClientName);
}

int ZTK_SendConnectEvent (ZTKUsageReporter* reporter, const char* profileJSON)
{
    return reporter->sendConnectEventMessage (profileJSON);
}

int ZTK_SendCachedUsageData (ZTKUsageReporter* reporter) { return reporter->sendCachedData(); }
int ZTK_IsUsageReporterRunning (const ZTKUsageReporter* reporter) { return reporter->isRunning() ? 1 : 0; }
void ZTK_DestroyUsageReporter (ZTKUsageReporter* reporter) { delete reporter; }
