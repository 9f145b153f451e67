#include "usage/ZTKUsageReporter.h"

#include "interface/ZTK2Status.h"

struct ZTKUsageReporter
{
};

// Until events are composed and sent, they are refused.
ZTKUsageReporter* ZTK_CreateUsageReporter (const char*) { return new ZTKUsageReporter; }
int ZTK_SendConnectEvent (ZTKUsageReporter*, const char*) { return kZTK2ErrNotImplemented; }
int ZTK_SendCachedUsageData (ZTKUsageReporter*) { return kZTK2ErrNotImplemented; }
int ZTK_IsUsageReporterRunning (const ZTKUsageReporter*) { return 0; }
void ZTK_DestroyUsageReporter (ZTKUsageReporter* reporter) { delete reporter; }
