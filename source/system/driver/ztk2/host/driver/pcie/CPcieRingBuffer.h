#pragma once

#include "driver/common/CDMADescriptor.h"
#include "driver/pcie/CPcieIntrManager.h"

/** One of the two descriptor rings of a DSP: commands that the card reads, or buffers that it fills.

    Descriptors wait in a list until there is room on the ring, and stay in it until the card has passed them.
    The owner calls under its own lock and completes what Service() and TakeAll() hand back.
*/
class CPcieRingBuffer
{
public:
    enum Direction : uint32_t
    {
        kCommand = 0,
        kResponse = 1
    };

    ZTK2Status Initialize (CPcieIntrManager* interrupts, uint32_t vectorIndex, Direction direction,
                           IOPCIDevice* device);
    ~CPcieRingBuffer() { release (m_head); }

    /** Tells the card where the ring lies and starts at the entry at which the card stands. Nothing may be
        pending. -2 when the card does not take the addresses. */
    ZTK2Status ProgramRegisters (volatile uint32_t* registerBase);

    /** Takes a reference to each descriptor of the chain. */
    void QueueDescriptors (CDMADescriptor* chain);

    /** Moves waiting descriptors to the ring and returns those that the card has passed, linked by HwNext(),
        with the ring's references. */
    CDMADescriptor* Service();

    /** Gives up everything that is pending, in the same form. */
    CDMADescriptor* TakeAll();

    bool HasPending() const { return m_head != nullptr; }
    void UnmapHardware() { m_pRingBufferRegisterBaseAddr = nullptr; }
    CMacDMABuffer* Memory() const { return m_pRingBuffer.get(); }

private:
    static void release (CDMADescriptor* finished);
    uint32_t readConsumer (uint32_t fallback) const;
    volatile uint32_t* reg (uint32_t offset) const { return m_pRingBufferRegisterBaseAddr + offset / 4; }
    CDMADescriptor* takeFinished (uint32_t count);
    void writeEntries (uint32_t consumer);

    CZTRef<CPcieIntrManager> m_interrupts;
    CZTRef<CMacDMABuffer> m_pRingBuffer;
    volatile uint32_t* m_pRingBufferRegisterBaseAddr = nullptr;
    uint32_t m_vectorIndex = 0;
    Direction m_direction = kCommand;

    CDMADescriptor* m_head = nullptr;
    CDMADescriptor* m_pDescriptorListTail = nullptr;
    CDMADescriptor* m_firstUnwritten = nullptr;
    uint32_t m_lastConsumer = 0;
    uint32_t m_producer = 0;
};
