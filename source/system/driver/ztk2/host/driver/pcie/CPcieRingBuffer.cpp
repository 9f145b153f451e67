/*
 * Runs one descriptor ring in DMA memory, with a linked list as the queue behind it.
 * QueueDescriptors() just appends to the list; Service() does the moving: it cuts off what the
 * card's consumer index has passed, then copies waiting descriptors into free slots and writes the
 * producer index. The list starts at m_head with what is on the ring, and from m_firstUnwritten on
 * it holds what still waits. Initialize() has to allocate the memory before ProgramRegisters() can
 * hand its addresses to the card, and without mapped registers Service() does nothing.
 */
#include "driver/pcie/CPcieRingBuffer.h"

#include "driver/common/CZTLogger.h"
#include "driver/pcie/PcieRegisters.h"
#include <cstring>

#define ZTLOG_FILE 0x11
#define ZTLOG_FACILITY kZTK2FacPcieDSP

namespace
{
// The entry count is a power of two, so this mask wraps the indices as well as the differences
// between them.
constexpr uint32_t kIndexMask = kNumRingEntries - 1;
constexpr uint32_t PCIE_PAGE_SIZE = kRingPageSize;
} // namespace

ZTK2Status CPcieRingBuffer::Initialize (CPcieIntrManager* interrupts, uint32_t vectorIndex,
                                        Direction direction, IOPCIDevice* device)
{
    m_interrupts = CZTRef<CPcieIntrManager> (interrupts);
    m_vectorIndex = vectorIndex;
    m_direction = direction;
    m_pRingBuffer =
        CZTOS::AllocDMABuffer (kNumRingEntries * kRingEntrySize, CZTOS::kDMABufferForDevice, nullptr, device);
    if (m_pRingBuffer != nullptr)
        return kZTK2OK;
    ZTLOG (1, direction);
    return kZTK2ErrNotEnoughMem;
}

/** An index above the last entry is what a card that is not there reads as. */
uint32_t CPcieRingBuffer::readConsumer (uint32_t fallback) const
{
    const uint32_t consumer = CZTOS::ReadReg (reg (kRingConsumer));
    return consumer <= kIndexMask ? consumer : fallback;
}

ZTK2Status CPcieRingBuffer::ProgramRegisters (volatile uint32_t* registerBase)
{
    m_pRingBufferRegisterBaseAddr = registerBase;
    if (! ZTASSERT (m_pRingBufferRegisterBaseAddr && m_pRingBuffer))
        return kZTK2ErrNullPointer;

    // Equal indices mean an empty ring, whatever entry the card stands at. An unusable reading
    // counts as 0.
    m_producer = m_lastConsumer = readConsumer (0);
    CZTOS::WriteReg (reg (kRingProducer), m_producer);
    CZTOS::WriteReg (reg (kRingInterruptThreshold), m_producer);

    // 1024 entries of 16 bytes fill four pages, whose address registers lie 8 bytes apart. Reading
    // each address back shows whether the card took it.
    for (uint32_t page = 0; page < kNumRingEntries * kRingEntrySize / kRingPageSize; ++page)
    {
        const uint64_t busAddr = m_pRingBuffer->BusAddr (page * kRingPageSize);
        ZTASSERT ((busAddr & (PCIE_PAGE_SIZE - 1)) == 0);
        volatile uint32_t* const target = reg (kRingPages + page * 8);
        CZTOS::WriteReg (target, uint32_t (busAddr));
        CZTOS::WriteReg (target + 1, uint32_t (busAddr >> 32));
        const uint64_t readBack = CZTOS::ReadReg64 (target);
        if (readBack != busAddr)
        {
            ZTLOG (1, m_direction, page, busAddr, readBack);
            return kZTK2ErrInitFailed;
        }
    }
    return kZTK2OK;
}

void CPcieRingBuffer::QueueDescriptors (CDMADescriptor* chain)
{
    if (chain == nullptr)
        return;
    CDMADescriptor* last = nullptr;
    for (CDMADescriptor* descriptor = chain; descriptor != nullptr; descriptor = descriptor->Next())
    {
        descriptor->AddRef();
        descriptor->SetHwNext (descriptor->Next());
        last = descriptor;
    }

    if (m_pDescriptorListTail == nullptr)
        m_head = chain;
    else if (ZTASSERT (m_pDescriptorListTail->HwNext() == nullptr))
        m_pDescriptorListTail->SetHwNext (chain);
    m_pDescriptorListTail = last;
    // Stays where it is while older descriptors wait, so that they reach the ring first.
    if (m_firstUnwritten == nullptr)
        m_firstUnwritten = chain;
}

CDMADescriptor* CPcieRingBuffer::takeFinished (uint32_t count)
{
    CDMADescriptor* const finished = count > 0 ? m_head : nullptr;
    CDMADescriptor* last = nullptr;
    // Stops at the first descriptor that is not on the ring, even when count asks for more. A null
    // m_firstUnwritten means that the whole list is on the ring.
    for (; count > 0 && m_head != m_firstUnwritten; --count)
    {
        last = m_head;
        m_head = m_head->HwNext();
    }
    if (count > 0)
        ZTLOG (1, m_direction, m_lastConsumer, count); // the card claims more than it was given
    if (last == nullptr)
        return nullptr;
    // Cuts the finished part off, or the caller would walk on into descriptors that are still
    // queued.
    last->SetHwNext (nullptr);
    if (m_head == nullptr)
        m_pDescriptorListTail = m_firstUnwritten = nullptr;
    return finished;
}

void CPcieRingBuffer::writeEntries (uint32_t consumer)
{
    if (m_firstUnwritten == nullptr || ((m_producer + 1) & kIndexMask) == consumer)
        return;
    // One slot stays free, because a full ring would otherwise look empty: with the consumer at 5,
    // filling ends with the producer at 4 and 1023 entries out.
    while (m_firstUnwritten != nullptr && ((m_producer + 1) & kIndexMask) != consumer)
    {
        std::memcpy (m_pRingBuffer->VirtualAddr (m_producer * kRingEntrySize),
                     m_firstUnwritten->HardwareWords(), kRingEntrySize);
        m_producer = (m_producer + 1) & kIndexMask;
        m_firstUnwritten = m_firstUnwritten->HwNext();
    }
    // Follows the copies, so that the card is not pointed at entries that are still being filled.
    CZTOS::WriteReg (reg (kRingProducer), m_producer);
}

CDMADescriptor* CPcieRingBuffer::Service()
{
    if (m_pRingBufferRegisterBaseAddr == nullptr)
        return nullptr;
    const uint32_t consumer = readConsumer (m_lastConsumer);
    // The mask carries the count across the wrap: from 1020 to 4 makes 8 entries.
    const uint32_t taken = (consumer - m_lastConsumer) & kIndexMask;

    // Only a reset of the engine moves the index past what is on the ring. What waited there was not carried out; it is
    // given back when the ring is set up again.
    if (taken > ((m_producer - m_lastConsumer) & kIndexMask))
        return nullptr;
    CDMADescriptor* const finished = takeFinished (taken);
    m_lastConsumer = consumer;

    writeEntries (consumer);
    if (m_producer != consumer)
    {
        CZTOS::WriteReg (reg (kRingInterruptThreshold), m_producer);
        m_interrupts->EnableVector (m_vectorIndex, false);
    }
    return finished;
}

CDMADescriptor* CPcieRingBuffer::TakeAll()
{
    m_pDescriptorListTail = m_firstUnwritten = nullptr;
    return std::exchange (m_head, nullptr);
}

void CPcieRingBuffer::release (CDMADescriptor* finished)
{
    while (finished != nullptr)
    {
        // Read before the reference goes, since that may destroy the descriptor.
        CDMADescriptor* const next = finished->HwNext();
        finished->RemoveRef();
        finished = next;
    }
}
