#pragma once

#include "library/IZTK2Driver.h"
#include <atomic>

/** What stays true while a program runs, for callers that do not want to keep the driver open. */
class IZTK2DriverCachedInfo : public IZTK2Unknown
{
public:
    virtual uint32_t FirewireDevicePresent() = 0;

protected:
    ~IZTK2DriverCachedInfo() = default;
};

class CZTK2DriverCachedInfo final : public IZTK2DriverCachedInfo
{
public:
    /** With a reference for the caller, or null and the reason: the driver must answer once. */
    static IZTK2DriverCachedInfo* Create (const char* clientName, ZTK2Status& status);

    ZTK2Status QueryInterface (ZTK2Interface id, void** object) override;
    uint32_t AddRef() override { return ++references; }
    uint32_t Release() override;
    uint32_t FirewireDevicePresent() override { return firewireDevicePresent; }

private:
    explicit CZTK2DriverCachedInfo (uint32_t isPresent) : firewireDevicePresent (isPresent) {}

    std::atomic<uint32_t> references{ 1 };
    const uint32_t firewireDevicePresent;
};
