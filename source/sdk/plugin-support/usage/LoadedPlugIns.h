#pragma once

#include "usage/DataReporter.h"

class CZTKPlug;

/** What reports tell of a plug-in. It copies: the plug-in may go at any time afterwards. */
ReportedPlugIn DescribePlugIn (const CZTKPlug&);

/** Of all that are loaded in this process. */
std::vector<ReportedPlugIn> GetLoadedPlugIns();

/** Whether a plug-in only shows what another one does elsewhere; that is known once it has been loaded. One that has
    gone meanwhile does not. */
bool IsLoadedAsRemote (const CZTKPlug*);
