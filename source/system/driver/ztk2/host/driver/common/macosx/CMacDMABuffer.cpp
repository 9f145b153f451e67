/*
 * Holds one block of memory and its views: the driver's pointer, a mapping into one task and a
 * table of bus pages for one device. Initialize comes first, since it creates the block that the
 * other methods work on. A new device, or the end of the buffer, hands the bus pages back to the
 * device that mapped them.
 */
#include "driver/common/macosx/CMacDMABuffer.h"

#include "driver/common/macosx/CZTMacOS.h"

namespace
{
constexpr uint32_t pageSize = 4096;
}

CMacDMABuffer::~CMacDMABuffer() { unmapFromDevice(); }

ZTK2Status CMacDMABuffer::Initialize (uint32_t size, uint32_t flags, const task_t& task, IOPCIDevice* device)
{
    m_memory = IOBufferMemory::create (size);
    if (m_memory == nullptr)
        return kZTK2ErrNotEnoughMem;
    m_sizeInBytes = size;

    ZTK2Status status = kZTK2OK;
    if ((flags & CZTOS::kDMABufferMapNow) != 0)
        status = ZTASSERT (task) ? MapToUser (task) : kZTK2ErrNoTask;
    if (ZTSUCCEEDED (status) && device != nullptr)
        status = MapForDevice (device);
    return status;
}

uint8_t* CMacDMABuffer::VirtualAddr (uint32_t offset) const
{
    // An offset outside the block yields the start of the block, not null.
    return m_memory->address() + (ZTASSERT (offset < m_sizeInBytes) ? offset : 0);
}

uint64_t CMacDMABuffer::UserModeVirtualAddr (uint32_t offset) const
{
    if (! ZTASSERT_MESSAGE (m_userMap, "Cannot get user mode address until mapped"))
        return 0;
    return ZTASSERT (offset < m_sizeInBytes) ? m_userMap->virtualAddress() + offset : 0;
}

uint64_t CMacDMABuffer::BusAddr (uint32_t offset) const
{
    if (! ZTASSERT_MESSAGE (! m_pPhysicalPages.empty(), "Cannot get bus address until mapped"))
        return 0;
    // Pages may be scattered on the bus, so each is looked up: offset 5000 is byte 904 of page 1.
    return ZTASSERT (offset < m_sizeInBytes) ? m_pPhysicalPages[offset / pageSize] + offset % pageSize : 0;
}

ZTK2Status CMacDMABuffer::MapForDevice (IOPCIDevice* device)
{
    if (device == nullptr)
        return kZTK2ErrNoDMAContext;
    if (m_device.lock().get() == device)
        return kZTK2OK; // transfers under way keep their addresses
    unmapFromDevice();
    m_device = device->shared_from_this();
    m_pPhysicalPages = device->mapMemory (m_memory);
    return kZTK2OK;
}

ZTK2Status CMacDMABuffer::MapToUser (const task_t& task)
{
    if (task == nullptr)
        return kZTK2ErrNoTask;
    // The old mapping goes first, so after a failure there is none and UserModeVirtualAddr answers
    // 0.
    m_userMap = nullptr;
    m_userMap = IOMemoryMap::create (m_memory, task);
    return m_userMap != nullptr ? kZTK2OK : kZTK2ErrMappingFailed;
}

void CMacDMABuffer::unmapFromDevice()
{
    // When the device no longer exists, only the page list is dropped.
    if (const auto device = m_device.lock())
        static_cast<IOPCIDevice&> (*device).unmapMemory (m_pPhysicalPages);
    m_pPhysicalPages.clear();
    m_device.reset();
}
