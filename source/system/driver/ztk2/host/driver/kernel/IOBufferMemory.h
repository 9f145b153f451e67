#pragma once

#include <cstdint>
#include <memory>

struct ZTUserClientNotification;

/** The program at the other end of a connection, as the driver sees it: an address range into which buffers
    can be mapped, and a port for its notifications. Stays valid when the program is gone; nothing can be
    mapped then. */
class IOTask
{
public:
    virtual ~IOTask() = default;

    /** The address at which the program sees the buffer, 0 when it cannot be mapped. */
    virtual uint64_t mapBuffer (int descriptor, uint64_t size) = 0;
    virtual void unmapBuffer (uint64_t address, uint64_t size) = 0;

    /** Gives the program a copy of a descriptor, which it finds under this name once the call is answered. */
    virtual bool giveDescriptor (uint64_t name, int descriptor) { return false; }

    /** False when the program is gone or does not read its notifications. */
    virtual bool notify (const ZTUserClientNotification& notification) = 0;
};
using task_t = std::shared_ptr<IOTask>;

/** Zero-filled, page-aligned memory that other programs and devices can be given. */
class IOBufferMemory
{
public:
    /** Null when there is not enough memory. */
    static std::shared_ptr<IOBufferMemory> create (uint64_t size);
    ~IOBufferMemory();

    uint8_t* address() const { return base; }
    uint64_t size() const { return length; } // rounded up to whole pages
    int descriptor() const { return file; }

private:
    IOBufferMemory (int descriptor, uint8_t* address, uint64_t size)
        : file (descriptor), base (address), length (size)
    {
    }

    const int file;
    uint8_t* const base;
    const uint64_t length;
};

/** A buffer as one program sees it, until destruction. */
class IOMemoryMap
{
public:
    /** Null when the program cannot be given the buffer. */
    static std::unique_ptr<IOMemoryMap> create (const std::shared_ptr<IOBufferMemory>& memory,
                                                const task_t& task);
    ~IOMemoryMap() { task->unmapBuffer (address, memory->size()); }

    uint64_t virtualAddress() const { return address; }

private:
    IOMemoryMap (std::shared_ptr<IOBufferMemory> mappedMemory, task_t owner, uint64_t userAddress)
        : memory (std::move (mappedMemory)), task (std::move (owner)), address (userAddress)
    {
    }

    const std::shared_ptr<IOBufferMemory> memory;
    const task_t task;
    const uint64_t address;
};
