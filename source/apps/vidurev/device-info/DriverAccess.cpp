#include "device-info/DriverAccess.h"

#include "library/ZTK2PluginSupport.h"

namespace
{
DriverAccess::Opener standIn = nullptr;
}

IZTK2Driver* DriverAccess::Open (const char* clientName, uint32_t version, ZTK2Status* status, uint32_t flags)
{
    if (standIn != nullptr)
        return standIn (clientName, version, status, flags);
    return static_cast<IZTK2Driver*> (OpenZTK2Driver2 (clientName, version, status, flags));
}

void DriverAccess::SetOpener (Opener opener) { standIn = opener; }
