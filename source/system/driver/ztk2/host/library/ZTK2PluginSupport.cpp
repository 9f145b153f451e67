#include "library/ZTK2PluginSupport.h"

#include "library/CZTK2Driver.h"
#include "library/CZTK2DriverCachedInfo.h"
#include <algorithm>

void* OpenZTK2Driver2 (const char* clientName, uint32_t version, ZTK2Status* status, uint32_t flags)
{
    constexpr uint32_t cachedInfo = 9, checkVersion = 1;
    constexpr uint32_t driverVersions[] = { 1, 8, 11, 12, 13, 14 };

    ZTK2Status result = kZTK2ErrInvalidInterface;
    void* object = nullptr;
    if (version == cachedInfo)
        object = CZTK2DriverCachedInfo::Create (clientName, result);
    else if (std::find (std::begin (driverVersions), std::end (driverVersions), version)
             != std::end (driverVersions))
        object = CZTK2Driver::OpenShared (clientName, result, (flags & checkVersion) != 0);
    if (status != nullptr)
        *status = result;
    return object;
}

void* OpenZTK2Driver (const char* clientName, uint32_t version)
{
    return OpenZTK2Driver2 (clientName, version, nullptr, 1);
}
