#pragma once

#include "vocabulary/CMxObject.h"

/** The monitor output of the first mixer, null when there is none. */
DMixer::CMxObject* FindMonitorOutput();
