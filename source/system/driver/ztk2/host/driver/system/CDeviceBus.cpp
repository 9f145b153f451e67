/*
 * Divides the bandwidth of one bus among the units on it and keeps count of what plug-in instances
 * reserve. Starting or retuning the transports runs distributeBandwidth, which sets the allocated
 * total; a reservation is then checked against that total and against the unit's own capacity. The
 * unit list and both counters are guarded by one mutex, which stays held while units are called.
 */
#include "driver/system/CDeviceBus.h"
#include "interface/ZTK2Models.h"

#include <algorithm>

#define ZTLOG_FILE 0x21
#define ZTLOG_FACILITY kZTK2FacDeviceBus

namespace
{
constexpr uint32_t kOverheadPerDevice = 64000; // bytes per second that are always kept free
}

CDeviceBus::CDeviceBus (ZTK2BusType type, uint64_t busID, uint32_t flags, uint32_t maximumUsableBandwidth,
                        uint32_t speed)
    : m_type (type), m_busID (busID), m_flags (flags), m_maximumUsableBandwidth (maximumUsableBandwidth),
      m_maximumSpeed (speed)
{
}

// FireWire is asked first, so a model that is on both FireWire and USB counts as FireWire.
// Whatever is on neither is taken for PCIe.
ZTK2BusType CDeviceBus::BusTypeForDevice (const IZTK2Device& device)
{
    const ZTK2DeviceType type = device.Type();
    return ZTK2Models::IsOn (type, ZTK2Model::firewire) ? kZTK2BusFirewire
           : ZTK2Models::IsOn (type, ZTK2Model::usb)    ? kZTK2BusUSB
                                                        : kZTK2BusPcie;
}

bool CDeviceBus::IsParentOfDevice (const IZTK2Device& device) const
{
    return BusTypeForDevice (device) == m_type && device.BusID() == m_busID;
}

// Joining doesn't share the bandwidth out again: the newcomer has no share until the transports
// are started or retuned.
ZTK2Status CDeviceBus::AddDevice (IZTK2Device* device)
{
    const CZTLock held (m_mutex);
    ZTLOG (3, m_type, m_devices.NumObjects());
    return m_devices.NumObjects() < kMaxDevices ? m_devices.Add (device) : kZTK2ErrTooManyDevices;
}

void CDeviceBus::RemoveDevice (IZTK2Device* device)
{
    const CZTLock held (m_mutex);
    m_devices.Remove (device);
    ZTLOG (3, m_type, m_devices.NumObjects());
}

uint32_t CDeviceBus::NumDevices() const
{
    const CZTLock held (m_mutex);
    return m_devices.NumObjects();
}

// With the mutex held.
bool CDeviceBus::contains (const IZTK2Device* device) const
{
    return std::find (m_devices.begin(), m_devices.end(), device) != m_devices.end();
}

ZTK2Status CDeviceBus::AllocatePluginBandwidth (IZTK2Device* device, uint32_t command, uint32_t response)
{
    const CZTLock held (m_mutex);
    if (device == nullptr || ! contains (device))
        return kZTK2ErrInvalidDevice;

    // In 64 bits, since the sum of two 32-bit rates may not fit in 32.
    const uint64_t wanted = uint64_t (command) + response;
    const uint64_t total =
        m_consumedBandwidth + wanted + uint64_t (kOverheadPerDevice) * m_devices.NumObjects();
    ZTK2BandwidthMetrics metrics;
    device->GetBandwidthMetrics (metrics);
    // Commands and responses count together against the unit's capacity. Both limits are checked
    // before either counter moves, so a refusal leaves nothing to undo.
    const uint64_t ofDevice =
        uint64_t (metrics.usedCommand) + metrics.usedResponse + wanted + kOverheadPerDevice;
    if (total > m_allocatedBandwidth || ofDevice > metrics.capacity)
    {
        ZTLOG (2, total, m_allocatedBandwidth, ofDevice, metrics.capacity);
        return kZTK2ErrNotEnoughBandwidth;
    }
    m_consumedBandwidth += uint32_t (wanted);
    device->AddPluginBandwidth (command, response);
    return kZTK2OK;
}

// Works for a unit that has already left as well: then only the total of the bus goes down.
void CDeviceBus::FreePluginBandwidth (IZTK2Device* device, uint32_t command, uint32_t response)
{
    const CZTLock held (m_mutex);
    if (device != nullptr && contains (device))
        device->RemovePluginBandwidth (command, response);
    // Stops at 0, so that giving back more than is on the books can't wrap round to a huge
    // consumption.
    m_consumedBandwidth -= uint32_t (std::min<uint64_t> (m_consumedBandwidth, uint64_t (command) + response));
}

/** With the mutex held. A unit's share grows with its number of DSPs. */
ZTK2Status CDeviceBus::distributeBandwidth (uint32_t percent,
                                            const std::function<void (IZTK2Device&, uint32_t share)>& give)
{
    if (m_devices.NumObjects() == 0)
        return kZTK2ErrInvalidDevice;
    ZTK2BandwidthMetrics metrics;
    // The first unit speaks for the whole bus.
    m_devices[0]->GetBandwidthMetrics (metrics);
    // Multiplied in 64 bits: 90 percent of 666,666,666 is 599,999,999, but the product before the
    // division needs more than 32 bits.
    uint32_t bandwidth = uint32_t (uint64_t (percent) * metrics.capacity / 100);
    if (m_maximumUsableBandwidth != 0)
        bandwidth = std::min (bandwidth, m_maximumUsableBandwidth);

    uint32_t weights[kMaxDevices] = {};
    uint32_t totalWeight = 0;
    for (uint32_t i = 0; i < m_devices.NumObjects(); ++i)
    {
        ZTK2DeviceInfo info{};
        // A unit that can't give its information weighs 0 and is handed a share of 0.
        if (ZTSUCCEEDED (m_devices[i]->GetDeviceInfo (&info, sizeof (info))))
            weights[i] = info.numDSPs;
        totalWeight += weights[i];
    }
    if (totalWeight == 0)
        return kZTK2ErrDeviceOffline;

    m_allocatedBandwidth = 0;
    for (uint32_t i = 0; i < m_devices.NumObjects(); ++i)
    {
        // Divided first and so rounded down: 1000 among units with 2 and 1 DSPs gives 666 and 333.
        // The shares never add up to more than the bandwidth.
        const uint32_t share = bandwidth / totalWeight * weights[i];
        give (*m_devices[i], share);
        m_allocatedBandwidth += share;
    }
    return kZTK2OK;
}

ZTK2Status CDeviceBus::StartTransports (uint32_t flags)
{
    const CZTLock held (m_mutex);
    // At 100 percent only m_maximumUsableBandwidth limits what is shared out.
    return distributeBandwidth (100, [flags] (IZTK2Device& device, uint32_t share)
                                { device.StartTransport (share, flags); });
}

void CDeviceBus::StopTransports (uint32_t reason)
{
    const CZTLock held (m_mutex);
    for (IZTK2Device* const device : m_devices)
        device->StopTransport (reason);
}

ZTK2Status CDeviceBus::SetMaximumUsableBusBandwidth (uint32_t percent, bool apply)
{
    const CZTLock held (m_mutex);
    // Without `apply` just m_allocatedBandwidth changes, against which new reservations are
    // checked; running transports keep their share.
    return distributeBandwidth (percent,
                                [apply] (IZTK2Device& device, uint32_t share)
                                {
                                    if (apply)
                                        device.ChangeTransportBandwidth (share);
                                });
}

void CDeviceBus::SetMaxBusSpeed (uint32_t speed)
{
    const CZTLock held (m_mutex);
    m_maximumSpeed = speed;
    for (IZTK2Device* const device : m_devices)
        device->SetMaxBusSpeed (speed);
}

ZTK2Status CDeviceBus::GetBusInfo (ZTK2BusInfo* info) const
{
    const CZTLock held (m_mutex);
    if (m_devices.NumObjects() == 0)
        return kZTK2ErrInvalidDevice;
    ZTK2BandwidthMetrics metrics;
    m_devices[0]->GetBandwidthMetrics (metrics);
    *info = { m_type,
              m_busID,
              m_flags,
              metrics.capacity,
              m_maximumUsableBandwidth,
              metrics.available,
              m_allocatedBandwidth,
              m_consumedBandwidth };
    return kZTK2OK;
}

void CDeviceBus::BroadcastRequest (uint32_t request, uint32_t argument)
{
    const CZTLock held (m_mutex);
    for (IZTK2Device* const device : m_devices)
    {
        // The status is ignored, so a unit that refuses doesn't keep the request from the others.
        uint32_t outputSize = 0;
        device->DeviceRequest (request, &argument, sizeof (argument), nullptr, outputSize);
    }
}

void CDeviceBus::DumpStateToLog() const
{
    const CZTLock held (m_mutex);
    ZTLOG (3, m_type, m_devices.NumObjects(), m_allocatedBandwidth, m_consumedBandwidth);
}
