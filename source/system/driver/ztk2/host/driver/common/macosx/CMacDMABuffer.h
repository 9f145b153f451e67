#pragma once

#include "driver/common/CZTK2Object.h"
#include "driver/kernel/IOPCIDevice.h"

/** Memory for transfers: seen by the driver, by one device through scattered bus pages, and by one
    program. */
class CMacDMABuffer final : public CZTK2Object
{
public:
    CMacDMABuffer() = default;

    /** See CZTOS::AllocDMABuffer. */
    ZTK2Status Initialize (uint32_t size, uint32_t flags, const task_t& task, IOPCIDevice* device);

    uint8_t* VirtualAddr (uint32_t offset = 0) const;
    uint32_t* Words (uint32_t wordOffset = 0) const
    {
        return reinterpret_cast<uint32_t*> (VirtualAddr (wordOffset * 4));
    }
    uint64_t UserModeVirtualAddr (uint32_t offset = 0) const;
    uint64_t BusAddr (uint32_t offset = 0) const;
    uint32_t Size() const { return m_sizeInBytes; }

    /** Each replaces an earlier mapping of its kind. */
    ZTK2Status MapForDevice (IOPCIDevice* device);
    ZTK2Status MapToUser (const task_t& task);

private:
    ~CMacDMABuffer() override;
    void unmapFromDevice();

    std::shared_ptr<IOBufferMemory> m_memory;
    std::unique_ptr<IOMemoryMap> m_userMap;
    std::weak_ptr<IOService> m_device; // an IOPCIDevice; programs may keep the memory longer than the card
    std::vector<uint64_t> m_pPhysicalPages;
    uint32_t m_sizeInBytes = 0;
};
