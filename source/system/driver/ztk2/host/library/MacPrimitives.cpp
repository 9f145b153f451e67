// Mutex, event, shared memory and counters, on POSIX.

#include "library/ZTPrimitives.h"

#include "platform/ZTFolders.h"

#include <condition_variable>
#include <fcntl.h>
#include <mutex>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
// A recursive mutex: the thread that holds it may acquire it again, and others get it only after
// as many Release() calls as Acquire() calls. With a default mutex a nested Acquire() could block
// its own thread forever.
class CMacMutex final : public ZT::CMutex
{
public:
    CMacMutex()
    {
        pthread_mutexattr_t attributes;
        pthread_mutexattr_init (&attributes);
        pthread_mutexattr_settype (&attributes, PTHREAD_MUTEX_RECURSIVE);
        pthread_mutex_init (&mutex, &attributes);
        pthread_mutexattr_destroy (&attributes);
    }
    ~CMacMutex() override { pthread_mutex_destroy (&mutex); }

    int Acquire() override { return pthread_mutex_lock (&mutex); }
    int Release() override { return pthread_mutex_unlock (&mutex); }

private:
    pthread_mutex_t mutex;
};

// Stays signalled until Reset(): one Signal() lets through the threads that wait now and those
// that come later.
class CMacEvent final : public ZT::CEvent
{
public:
    void Signal() override
    {
        const std::lock_guard<std::mutex> guard (mutex);
        signalled = true;
        condition.notify_all();
    }

    void Wait() override
    {
        std::unique_lock<std::mutex> guard (mutex);
        // The flag is tested before sleeping and after each wake-up, so an earlier Signal() is not
        // missed and a spurious wake-up does not end the wait. If Reset() gets the mutex before a
        // woken thread does, that thread goes on waiting.
        condition.wait (guard, [this] { return signalled; });
    }

    void Reset() override
    {
        const std::lock_guard<std::mutex> guard (mutex);
        signalled = false;
    }

    // The handle is the address of this object, so it holds only as long as the event lives.
    void* GetObjectHandle() override { return this; }

private:
    std::mutex mutex;
    std::condition_variable condition;
    // Without a Reset() first, Wait() returns at once.
    bool signalled = true;
};

class CMacSharedMemory final : public ZT::CSharedMemory
{
public:
    ~CMacSharedMemory() override { Unmap(); }

    void* Map (const char* name, uint32_t size) override
    {
        // One mapping for each object: a second Map() before Unmap() returns null and leaves the
        // first mapping as it is.
        if (address != nullptr || name == nullptr || size == 0)
            return nullptr;
        const int descriptor = Open (name);
        if (descriptor < 0)
            return nullptr;
        // The file must be long enough before it is used: touching a mapped page behind its end
        // raises SIGBUS.
        if (HasRoomFor (descriptor, size))
        {
            void* const pages = ::mmap (nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, descriptor, 0);
            if (pages != MAP_FAILED)
            {
                // The pages stay mapped after the descriptor is closed below, until munmap.
                address = pages;
                mappedSize = size;
            }
        }
        ::close (descriptor);
        return address;
    }

    void Unmap() override
    {
        if (address != nullptr)
            ::munmap (address, mappedSize);
        address = nullptr;
        mappedSize = 0;
    }

private:
    /** In the user's own folder: nobody else can make it first, or take its pages away. */
    static int Open (const char* name)
    {
        const auto folder = ZTFolders::runtime();
        return folder.empty() ? -1
                              : ::open ((folder + "/" + name).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    }

    /** Whoever comes first makes the room, which is zero then; it never shrinks. */
    static bool HasRoomFor (int descriptor, uint32_t size)
    {
        // posix_fallocate returns the error number itself instead of setting errno, hence the
        // comparison with 0.
        return ::posix_fallocate (descriptor, 0, size) == 0;
    }
};
} // namespace

// The caller owns what these three functions return.
ZT::CMutex* ZT::CreateZTMutex() { return new CMacMutex; }
ZT::CEvent* ZT::CreateZTEvent() { return new CMacEvent; }
ZT::CSharedMemory* ZT::CreateZTSharedMemory() { return new CMacSharedMemory; }

// Both return the value after the change, so a decrement from 1 gives 0.
int ZT::AtomicIncrement (int* value) { return __atomic_add_fetch (value, 1, __ATOMIC_SEQ_CST); }
int ZT::AtomicDecrement (int* value) { return __atomic_sub_fetch (value, 1, __ATOMIC_SEQ_CST); }
