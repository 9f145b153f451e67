#include "library/CZTK2DriverCachedInfo.h"

#include "library/CZTK2Driver.h"

IZTK2DriverCachedInfo* CZTK2DriverCachedInfo::Create (const char* clientName, ZTK2Status& status)
{
    IZTK2Driver* const driver = CZTK2Driver::OpenShared (clientName, status, true);
    if (driver == nullptr)
        return nullptr;
    const uint32_t isPresent = driver->FirewireDevicePresent();
    driver->Release();
    return new CZTK2DriverCachedInfo (isPresent);
}

ZTK2Status CZTK2DriverCachedInfo::QueryInterface (ZTK2Interface id, void** object)
{
    if (object == nullptr)
        return kZTK2ErrInvalidParameter;
    const bool known = id == kIZTK2Unknown || id == kIZTK2DriverCachedInfo;
    *object = known ? static_cast<IZTK2DriverCachedInfo*> (this) : nullptr;
    if (known)
        AddRef();
    return known ? kZTK2OK : kZTK2ErrInvalidInterface;
}

uint32_t CZTK2DriverCachedInfo::Release()
{
    const uint32_t left = --references;
    if (left == 0)
        delete this;
    return left;
}
