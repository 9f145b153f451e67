#include "driver/kernel/IOBufferMemory.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

std::shared_ptr<IOBufferMemory> IOBufferMemory::create (uint64_t size)
{
    const auto pageSize = uint64_t (::sysconf (_SC_PAGESIZE));
    const uint64_t length = (size + pageSize - 1) / pageSize * pageSize;
    if (length == 0)
        return nullptr;

    const int file = ::memfd_create ("ztk2-buffer", MFD_CLOEXEC | MFD_ALLOW_SEALING);
    if (file < 0)
        return nullptr;
    // Sealed, or a program could shorten the file and every access in this process would end it.
    if (::ftruncate (file, off_t (length)) == 0
        && ::fcntl (file, F_ADD_SEALS, F_SEAL_SHRINK | F_SEAL_GROW | F_SEAL_SEAL) == 0)
    {
        void* const base = ::mmap (nullptr, length, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
        if (base != MAP_FAILED)
            return std::shared_ptr<IOBufferMemory> (
                new IOBufferMemory (file, static_cast<uint8_t*> (base), length));
    }
    ::close (file);
    return nullptr;
}

IOBufferMemory::~IOBufferMemory()
{
    ::munmap (base, length);
    ::close (file);
}

std::unique_ptr<IOMemoryMap> IOMemoryMap::create (const std::shared_ptr<IOBufferMemory>& memory,
                                                  const task_t& task)
{
    const uint64_t address = task->mapBuffer (memory->descriptor(), memory->size());
    if (address == 0)
        return nullptr;
    return std::unique_ptr<IOMemoryMap> (new IOMemoryMap (memory, task, address));
}
