#pragma once

#include "driver/common/IZTK2Device.h"
#include "driver/pcie/CPcieRingBuffer.h"

class CPcieDevice;

/** One DSP of a PCIe card: its rings, its messages, its properties. The card (its device) outlives it in use:
    whoever holds a DSP drops it when the device manager removes the unit. */
class CPcieDSP final : public IZTK2DSP
{
public:
    static constexpr uint32_t DSP_MSG_BUFFER_SIZE = 128;

    explicit CPcieDSP (bool diagnosticMode) : m_diagMode (diagnosticMode) {}

    /** `neighbour`: another DSP of the unit, or null. */
    ZTK2Status Initialize (uint32_t index, CPcieIntrManager* interrupts, CPcieDevice* device,
                           const CPcieDSP* neighbour);

    /** On every bring-up. What was still pending completes with -92. */
    ZTK2Status ProgramRegisters (volatile uint32_t* bar);

    /** The card is going: what is pending completes with -91, and nothing more can be queued. */
    void UnmapHardware();

    uint32_t Index() const override { return m_index; }
    ZTK2Status QueueDescriptors (CDMADescriptor* commands, CDMADescriptor* responses) override;
    void ServiceQueues() override;
    uint32_t NumPendingMessages() override;
    uint32_t ReadMessages (DSPMessage* messages, uint32_t maxCount) override;
    ZTK2Status GetProperty (ZTK2DSPProperty property, void* buffer, uint32_t size) override;
    uint32_t PropertySize (ZTK2DSPProperty property) const override;

    /** Resets the DMA engine and sets the rings up again; what was pending completes with -92. */
    void ResetDSP() override;
    IZTK2Device* Device() const override;

    /** The DSP's own status word. */
    uint32_t ReadStatus() const;

private:
    struct HardwareMessage
    {
        uint32_t words[5];
    };

    ~CPcieDSP() override;
    static void ringCallback (void* context, uint32_t index);
    static void messageCallback (void* context, uint32_t index);
    static void errorCallback (void* context, uint32_t index);

    ZTK2Status _waitFor469ToStart();
    void _serviceMessageFIFO();
    ZTK2Status programRings();
    void abandonPending (ZTK2Status status);
    void serviceRings();
    static void complete (CDMADescriptor* finished, ZTK2Status status);
    void appendMessage (const HardwareMessage& message);
    uint32_t readBlock (uint32_t offset) const;

    const bool m_diagMode;
    uint32_t m_index = 0;
    CPcieDevice* m_device = nullptr;
    CZTRef<CPcieIntrManager> m_interrupts;
    volatile uint32_t* m_rings = nullptr;
    std::atomic<volatile uint32_t*> m_block{ nullptr };
    std::atomic<uint32_t> m_state{ 0 };

    CMacMutex m_queueLock;
    CPcieRingBuffer m_commandRing, m_responseRing;

    CMacMutex m_messageLock;
    uint32_t m_fifoIndex = 0;
    HardwareMessage m_messages[DSP_MSG_BUFFER_SIZE] = {};
    uint32_t m_messageWritePosition = 0;
    uint32_t m_numMessages = 0;
};
