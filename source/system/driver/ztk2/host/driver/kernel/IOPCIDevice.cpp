#include "driver/kernel/IOPCIDevice.h"

#include "driver/common/CZTPublished.h"
#include "driver/kernel/IOLog.h"
#include <algorithm>
#include <cstring>
#include <sys/mman.h>

namespace
{
constexpr uint64_t pageSize = 4096;
constexpr uint32_t baseAddressRegister = 0x10;

thread_local bool interruptContext = false;
std::atomic<uint32_t> dmaFaults{ 0 };

/** No two pages of a buffer get neighbouring addresses, and no address fits in 32 bits: a driver that mixes
    up pages, pointers and bus addresses fails at once. */
uint64_t nextBusPage()
{
    static std::atomic<uint64_t> counter{ 0 };
    const uint64_t n = ++counter;
    return (uint64_t (1) << 32) + ((n * 0x9E3779B1u) & 0xFFFFFFFFu) * pageSize;
}

/** Which card answers at which address. */
struct RegisterWindow
{
    uint64_t base;
    uint64_t size;
    std::shared_ptr<IPciCard> card;
};

using Windows = std::vector<RegisterWindow>;
std::mutex windowLock; // one change at a time
CZTPublished<Windows> windows;

template <class Change>
void changeWindows (Change change)
{
    const std::lock_guard<std::mutex> held (windowLock);
    auto changed = std::make_unique<Windows> (*windows.read());
    change (*changed);
    windows.publish (std::move (changed));
}

std::shared_ptr<IPciCard> findCard (const volatile uint32_t* address, uint32_t& offset)
{
    const auto wanted = reinterpret_cast<uint64_t> (address);
    const auto current = windows.read();
    for (const RegisterWindow& window : *current)
        if (wanted >= window.base && wanted - window.base < window.size)
        {
            offset = uint32_t (wanted - window.base);
            return window.card;
        }
    return nullptr;
}
} // namespace

uint32_t IORegisters::read (const volatile uint32_t* address)
{
    uint32_t offset = 0;
    const std::shared_ptr<IPciCard> card = findCard (address, offset);
    return card != nullptr ? card->readRegister (offset) : 0xFFFFFFFF;
}

uint64_t IORegisters::read64 (const volatile uint32_t* address)
{
    const uint64_t low = read (address);
    return low | uint64_t (read (address + 1)) << 32;
}

void IORegisters::write (volatile uint32_t* address, uint32_t value)
{
    uint32_t offset = 0;
    if (const std::shared_ptr<IPciCard> card = findCard (address, offset))
        card->writeRegister (offset, value);
}

IOPCIDevice::IOPCIDevice (std::shared_ptr<IPciCard> pciCard) : card (std::move (pciCard))
{
    interruptThread = std::thread ([this] { serviceInterrupts(); });
    card->attach (this);
}

IOPCIDevice::~IOPCIDevice()
{
    card->attach (nullptr);
    {
        const std::lock_guard<std::mutex> held (interruptLock);
        stopping = true;
    }
    interruptChanged.notify_all();
    interruptThread.join();

    if (registers != nullptr)
    {
        {
            changeWindows (
                [this] (Windows& changed)
                {
                    changed.erase (
                        std::remove_if (changed.begin(), changed.end(),
                                        [this] (const RegisterWindow& window)
                                        { return window.base == reinterpret_cast<uint64_t> (registers); }),
                        changed.end());
                });
        }
        ::munmap (registers, registerSpaceSize());
    }
}

uint16_t IOPCIDevice::configRead16 (uint32_t offset) const
{
    return uint16_t (card->readConfig (offset & ~3u) >> (8 * (offset & 2)));
}

uint32_t IOPCIDevice::configRead32 (uint32_t offset) const { return card->readConfig (offset & ~3u); }

volatile uint32_t* IOPCIDevice::mapRegisters()
{
    if (registers == nullptr && configRead32 (baseAddressRegister) != 0)
    {
        // Nothing may be read through the pointer itself: a stray access ends the program where it happens.
        void* const range =
            ::mmap (nullptr, registerSpaceSize(), PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        if (range == MAP_FAILED)
            return nullptr;
        registers = range;
        changeWindows (
            [&] (Windows& changed) {
                changed.push_back ({ reinterpret_cast<uint64_t> (range), registerSpaceSize(), card });
            });
    }
    return static_cast<volatile uint32_t*> (registers);
}

void IOPCIDevice::setInterruptFilter (InterruptSource source, InterruptFilter filter)
{
    std::unique_lock<std::mutex> held (interruptLock);
    filteredSource = source;
    interruptFilter = std::move (filter);
    interruptChanged.wait (held, [this] { return ! filterRunning; });
}

void IOPCIDevice::enableInterrupt (bool enabled)
{
    {
        const std::lock_guard<std::mutex> held (interruptLock);
        interruptEnabled = enabled;
        lineChanged = true;
    }
    interruptChanged.notify_all();
}

void IOPCIDevice::interruptLineChanged()
{
    {
        const std::lock_guard<std::mutex> held (interruptLock);
        lineChanged = true;
    }
    interruptChanged.notify_all();
}

void IOPCIDevice::serviceInterrupts()
{
    interruptContext = true;
    std::unique_lock<std::mutex> held (interruptLock);
    for (;;)
    {
        interruptChanged.wait (held, [this] { return stopping || (lineChanged && interruptEnabled); });
        if (stopping)
            return;
        lineChanged = false;
        while (! stopping && interruptEnabled && interruptFilter)
        {
            filterRunning = true;
            const InterruptFilter filter = interruptFilter;
            held.unlock();
            const bool claimed = card->interruptLine() && filter();
            held.lock();
            filterRunning = false;
            interruptChanged.notify_all();
            if (! claimed)
                break;
        }
    }
}

bool IOPCIDevice::inInterruptContext() { return interruptContext; }
uint32_t IOPCIDevice::dmaFaultCount() { return dmaFaults; }

std::vector<uint64_t> IOPCIDevice::mapMemory (const std::shared_ptr<IOBufferMemory>& memory)
{
    std::vector<uint64_t> addresses;
    const std::lock_guard<std::shared_mutex> held (pageLock);
    for (uint64_t offset = 0; offset < memory->size(); offset += pageSize)
    {
        addresses.push_back (nextBusPage());
        pages.emplace (addresses.back(), Page{ memory, offset });
    }
    return addresses;
}

void IOPCIDevice::unmapMemory (const std::vector<uint64_t>& addresses)
{
    const std::lock_guard<std::shared_mutex> held (pageLock);
    for (const uint64_t address : addresses)
        pages.erase (address);
}

template <class Copy>
bool IOPCIDevice::forEachPiece (uint64_t busAddress, size_t size, const char* direction, Copy copy)
{
    const std::shared_lock<std::shared_mutex> held (pageLock);
    while (size > 0)
    {
        const uint64_t offset = busAddress % pageSize;
        const auto page = pages.find (busAddress - offset);
        if (page == pages.end() || ! busMaster)
        {
            ++dmaFaults;
            IOLog ("DMA fault: %s of %zu bytes at bus address 0x%llx\n", direction, size,
                   static_cast<unsigned long long> (busAddress));
            return false;
        }
        const size_t piece = std::min<size_t> (size, pageSize - offset);
        copy (page->second.memory->address() + page->second.offset + offset, piece);
        busAddress += piece;
        size -= piece;
    }
    return true;
}

bool IOPCIDevice::readMemory (uint64_t busAddress, void* data, size_t size)
{
    auto* target = static_cast<uint8_t*> (data);
    return forEachPiece (busAddress, size, "read",
                         [&target] (const uint8_t* memory, size_t piece)
                         {
                             std::memcpy (target, memory, piece);
                             target += piece;
                         });
}

bool IOPCIDevice::writeMemory (uint64_t busAddress, const void* data, size_t size)
{
    auto* source = static_cast<const uint8_t*> (data);
    return forEachPiece (busAddress, size, "write",
                         [&source] (uint8_t* memory, size_t piece)
                         {
                             std::memcpy (memory, source, piece);
                             source += piece;
                         });
}

uint8_t* IOPCIDevice::pinPage (uint64_t busAddress, std::shared_ptr<const void>& memory)
{
    uint8_t* address = nullptr;
    forEachPiece (busAddress, 1, "streaming", [&address] (uint8_t* byte, size_t) { address = byte; });
    const std::shared_lock<std::shared_mutex> held (pageLock);
    const auto page = pages.find (busAddress);
    if (address == nullptr || page == pages.end())
        return nullptr;
    memory = page->second.memory;
    return address;
}
