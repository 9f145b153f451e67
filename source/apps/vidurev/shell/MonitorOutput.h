#pragma once

#include "engine/model/CMxObject.h"

/** The monitor output of the first mixer, null when there is none. */
DMixer::CMxObject* FindMonitorOutput();
