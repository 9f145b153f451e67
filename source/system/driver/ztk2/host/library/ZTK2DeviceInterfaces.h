#pragma once

#include "library/IZTK2DeviceInterface.h"
#include "library/ZTK2SystemDevice.h"

/** The interface that `id` names for one unit, without a reference; null when there is none of that name, or
    none for the bus that the unit hangs on.
*/
IZTK2DeviceInterface* CreateZTK2DeviceInterface (ZTK2Interface id, bool isOnFirewire, ZTK2Handle handle,
                                                 uint32_t device);
