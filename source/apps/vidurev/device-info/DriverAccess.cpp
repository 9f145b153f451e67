#include "device-info/DriverAccess.h"

#include "library/ZTK2PluginSupport.h"

namespace
{
DriverAccess::Opener standIn = nullptr;
const char* clientName = "Vidurev";
} // namespace

IZTK2Driver* DriverAccess::Open (const char* client, uint32_t version, ZTK2Status* status, uint32_t flags)
{
    if (standIn != nullptr)
        return standIn (client, version, status, flags);
    return static_cast<IZTK2Driver*> (OpenZTK2Driver2 (client, version, status, flags));
}

const char* DriverAccess::ClientName() { return clientName; }
void DriverAccess::SetClientName (const char* name) { clientName = name; }
void DriverAccess::SetOpener (Opener opener) { standIn = opener; }
