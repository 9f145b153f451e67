#pragma once

#include "driver/kernel/IOBufferMemory.h"
#include "driver/kernel/IOService.h"
#include <atomic>
#include <condition_variable>
#include <functional>
#include <shared_mutex>
#include <thread>
#include <unordered_map>

/** What a card sees of the computer: its memory, by bus addresses, and its own interrupt line. */
class IPciHost
{
public:
    virtual ~IPciHost() = default;

    /** False, and a logged DMA fault, when any byte is not mapped for this card. */
    virtual bool readMemory (uint64_t busAddress, void* data, size_t size) = 0;
    virtual bool writeMemory (uint64_t busAddress, const void* data, size_t size) = 0;

    /** Where the page at this address lies, for as long as `memory` is held; null, and a logged DMA fault, when it is not
        mapped. For what the card streams without asking each time.
    */
    virtual uint8_t* pinPage (uint64_t busAddress, std::shared_ptr<const void>& memory) = 0;

    /** To be called after every change of the line, without any lock of the card. */
    virtual void interruptLineChanged() = 0;
};

/** A card in a slot, as the computer sees it. All calls may come from any thread. */
class IPciCard
{
public:
    virtual ~IPciCard() = default;

    /** Connects the card to the computer, or takes it out (null). Afterwards it uses the old host no more. */
    virtual void attach (IPciHost* host) = 0;

    virtual uint32_t readConfig (uint32_t offset) = 0; // the aligned 32-bit word
    virtual uint32_t registerSpaceSize() const = 0;
    virtual uint32_t readRegister (uint32_t offset) = 0;
    virtual void writeRegister (uint32_t offset, uint32_t value) = 0;
    virtual bool interruptLine() = 0;
};

/** The slot: gives a driver the card's configuration, registers, interrupts and access to memory. */
class IOPCIDevice final : public IOService, private IPciHost
{
public:
    /** Filters run in interrupt context: no sleeping lock, no waiting. True: the interrupt is this card's. */
    using InterruptFilter = std::function<bool()>;

    enum InterruptSource
    {
        kMessageSignalled = 0,
        kLevel = 1,
        kNumInterruptSources = 2
    };

    explicit IOPCIDevice (std::shared_ptr<IPciCard> pciCard);
    ~IOPCIDevice() override;

    const char* className() const override { return "IOPCIDevice"; }

    uint16_t configRead16 (uint32_t offset) const;
    uint32_t configRead32 (uint32_t offset) const;
    void setMemoryAndBusMasterEnable (bool enabled) { busMaster = enabled; }

    /** The registers of BAR 0, as an address range that only IORegisters can access. */
    volatile uint32_t* mapRegisters();
    uint32_t registerSpaceSize() const { return card->registerSpaceSize(); }

    /** One filter at a time. Null takes it off; afterwards it is not running. */
    void setInterruptFilter (InterruptSource source, InterruptFilter filter);
    InterruptSource interruptSource() const { return filteredSource; }
    void enableInterrupt (bool enabled);

    /** Gives the card access to the memory; one bus address for each 4 KiB page. The pages lie scattered. */
    std::vector<uint64_t> mapMemory (const std::shared_ptr<IOBufferMemory>& memory);
    void unmapMemory (const std::vector<uint64_t>& pages);

    /** True while the calling thread runs an interrupt filter. */
    static bool inInterruptContext();

    /** How often a card touched memory that was not mapped for it, since the program started. */
    static uint32_t dmaFaultCount();

private:
    struct Page
    {
        std::shared_ptr<IOBufferMemory> memory;
        uint64_t offset;
    };

    bool readMemory (uint64_t busAddress, void* data, size_t size) override;
    bool writeMemory (uint64_t busAddress, const void* data, size_t size) override;
    uint8_t* pinPage (uint64_t busAddress, std::shared_ptr<const void>& memory) override;
    void interruptLineChanged() override;

    template <class Copy>
    bool forEachPiece (uint64_t busAddress, size_t size, const char* direction, Copy copy);
    void serviceInterrupts();

    const std::shared_ptr<IPciCard> card;
    std::atomic<bool> busMaster{ false };
    void* registers = nullptr;

    std::shared_mutex pageLock;
    std::unordered_map<uint64_t, Page> pages;

    std::mutex interruptLock;
    std::condition_variable interruptChanged;
    InterruptFilter interruptFilter;
    std::atomic<InterruptSource> filteredSource{ kMessageSignalled };
    bool interruptEnabled = false, lineChanged = false, filterRunning = false, stopping = false;
    std::thread interruptThread;
};

/** Access to device registers by their mapped addresses. An address outside every mapping reads as all
    ones. */
namespace IORegisters
{
uint32_t read (const volatile uint32_t* address);
uint64_t read64 (const volatile uint32_t* address);
void write (volatile uint32_t* address, uint32_t value);
} // namespace IORegisters
