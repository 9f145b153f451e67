#pragma once

#include "driver/common/CZTContainers.h"
#include "driver/common/IZTK2Device.h"

/** The way between the computer and some of the units, and who may use how much of it. */
class CDeviceBus final : public CZTK2Object
{
public:
    static constexpr uint32_t kMaxDevices = 8;

    CDeviceBus (ZTK2BusType type, uint64_t busID, uint32_t flags, uint32_t maximumUsableBandwidth,
                uint32_t speed);

    static ZTK2BusType BusTypeForDevice (const IZTK2Device& device);

    ZTK2BusType Type() const { return m_type; }
    uint64_t BusID() const { return m_busID; }
    uint32_t Flags() const { return m_flags; }

    bool IsParentOfDevice (const IZTK2Device& device) const;
    ZTK2Status AddDevice (IZTK2Device* device);
    void RemoveDevice (IZTK2Device* device);
    uint32_t NumDevices() const;

    /** Reserves the bandwidth of one plug-in instance. -85 when the bus or the unit has not that much
        left. */
    ZTK2Status AllocatePluginBandwidth (IZTK2Device* device, uint32_t command, uint32_t response);
    void FreePluginBandwidth (IZTK2Device* device, uint32_t command, uint32_t response);

    /** Shares the bandwidth out among the units and starts them. */
    ZTK2Status StartTransports (uint32_t flags);
    void StopTransports (uint32_t reason);

    /** `apply` retunes transports that run. */
    ZTK2Status SetMaximumUsableBusBandwidth (uint32_t percent, bool apply);
    void SetMaxBusSpeed (uint32_t speed);

    ZTK2Status GetBusInfo (ZTK2BusInfo* info) const;
    void DumpStateToLog() const;

    /** Sends a request with one 32-bit argument to every unit. */
    void BroadcastRequest (uint32_t request, uint32_t argument);

private:
    bool contains (const IZTK2Device* device) const;
    ZTK2Status distributeBandwidth (uint32_t percent,
                                    const std::function<void (IZTK2Device&, uint32_t share)>& give);

    const ZTK2BusType m_type;
    const uint64_t m_busID;
    const uint32_t m_flags;
    mutable CMacMutex m_mutex;
    uint32_t m_allocatedBandwidth = 0x32000000;
    uint32_t m_consumedBandwidth = 0;
    uint32_t m_maximumUsableBandwidth;
    uint32_t m_maximumSpeed;
    CZTDynamicArray<IZTK2Device> m_devices;
};
