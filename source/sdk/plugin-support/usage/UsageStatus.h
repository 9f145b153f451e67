#pragma once

#include "interface/ZTK2Status.h"

/** Failures of the driver's list that only reports know. */
enum : ZTK2Status
{
    kZTK2ErrTimedOut = -129,
    kZTK2ErrNetwork = -131
};
