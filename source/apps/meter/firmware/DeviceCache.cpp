#include "meter/firmware/DeviceCache.h"

#include "meter/ZTKMeter.h"

namespace
{
/** 0 when the unit doesn't answer. */
uint64_t hardwareIDOf (CZTK2Info& info, int unit)
{
    ZTK2DeviceInfo device{};
    return info.GetDeviceInfo (unit, &device, sizeof (device)) == kZTK2OK ? device.hardwareID : 0;
}

bool isSameImage (const FWFirmwareUpdatePlainHeader& a, const FWFirmwareUpdatePlainHeader& b)
{
    return a.magic == b.magic && a.reserved1[1] == b.reserved1[1] && a.fpgaVersion == b.fpgaVersion
           && a.firmwareVersion == b.firmwareVersion && a.bootLoaderVersion == b.bootLoaderVersion
           && a.armVersion == b.armVersion;
}
} // namespace

DeviceCache::Slot* DeviceCache::Find (uint64_t hardwareID)
{
    for (auto& slot : slots)
        if (slot.hardwareID == hardwareID)
            return &slot;
    return nullptr;
}

bool DeviceCache::UpdateCache()
{
    const ZTK2InfoRef info;
    bool changed = false;
    for (auto& slot : slots)
    {
        ZTK2DeviceInfo device{};
        if (slot.hardwareID == 0)
            continue;

        const auto status = info->GetDeviceInfoForHwID (slot.hardwareID, &device, sizeof (device));
        if (status == kZTK2OK || status == kZTK2ErrDeviceOffline)
            continue;
        slot = {};
        changed = true;
    }

    for (int unit = 0, end = info->NumUnits(); unit < end; ++unit)
    {
        const auto hardwareID = hardwareIDOf (*info.get(), unit);
        if (hardwareID == 0 || Find (hardwareID) != nullptr)
            continue;

        auto* const slot = Find (0);
        if (slot == nullptr)
            return false;
        slot->hardwareID = hardwareID;
        changed = true;
    }
    return changed;
}

bool DeviceCache::Add (int unit, const FWFirmwareUpdatePlainHeader& header)
{
    const ZTK2InfoRef info;
    const auto hardwareID = hardwareIDOf (*info.get(), unit);
    auto* slot = hardwareID != 0 ? Find (hardwareID) : nullptr;
    if (slot == nullptr && hardwareID != 0)
        slot = Find (0);
    if (slot == nullptr)
        return false;

    *slot = { hardwareID, header, true };
    return true;
}

bool DeviceCache::AlreadyDidThisUpdate (int unit, const FWFirmwareUpdatePlainHeader& header) const
{
    const ZTK2InfoRef info;
    const auto hardwareID = hardwareIDOf (*info.get(), unit);
    for (const auto& slot : slots)
        if (hardwareID != 0 && slot.hardwareID == hardwareID)
            return slot.recorded && isSameImage (slot.header, header);
    return false;
}
