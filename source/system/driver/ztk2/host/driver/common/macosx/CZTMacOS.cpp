/*
 * Implements the driver's locks, events, timers, tagged memory and clocks with standard C++ and
 * POSIX calls. Work that must not run where it arises moves to another thread: a doorbell keeps
 * one thread waiting on a semaphore, while ScheduleRequest starts a detached thread for each
 * callback. A timer's expiry goes through timerAction to ScheduleRequest, and a record shared with
 * those threads lets the timer's destructor wait for them.
 */
#include "driver/common/macosx/CZTMacOS.h"

#include "driver/common/macosx/CMacDMABuffer.h"
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <thread>

void CMacSpinLock::Acquire()
{
    ZTASSERT_MESSAGE (m_interruptSafe || ! IOPCIDevice::inInterruptContext(),
                      "Sleeping lock taken in an interrupt.");
    m_lock.lock();
}

void CMacMutex::Acquire()
{
    ZTASSERT_MESSAGE (! IOPCIDevice::inInterruptContext(), "Sleeping lock taken in an interrupt.");
    m_lock.lock();
}

void CMacEvent::Signal()
{
    const std::lock_guard<std::mutex> held (m_lock);
    m_signalled = true;
    ++m_numSignals;
    m_changed.notify_all();
}

void CMacEvent::Reset()
{
    const std::lock_guard<std::mutex> held (m_lock);
    m_signalled = false;
}

bool CMacEvent::IsSignalled() const
{
    const std::lock_guard<std::mutex> held (m_lock);
    return m_signalled;
}

int32_t CMacEvent::Wait (uint32_t timeoutMs)
{
    ZTASSERT_MESSAGE (! IOPCIDevice::inInterruptContext(), "Wait in an interrupt.");
    std::unique_lock<std::mutex> held (m_lock);
    // The count reveals a signal whose flag is already cleared: it goes from 7 to 8, Reset
    // follows, and the waiter still sees 8 differ from 7 and returns 0.
    const uint64_t signalsBefore = m_numSignals;
    const auto signalled = [&] { return m_signalled || m_numSignals != signalsBefore; };
    if (signalled())
        return 0;
    // A timeout of 0 only polls and never sleeps.
    if (timeoutMs == 0)
        return 1;
    if (timeoutMs == kForever)
    {
        m_changed.wait (held, signalled);
        return 0;
    }
    return m_changed.wait_for (held, std::chrono::milliseconds (timeoutMs), signalled) ? 0 : 1;
}

CMacDoorbell::CMacDoorbell (std::function<void()> answer) : m_answer (std::move (answer))
{
    ::sem_init (&m_rings, 0, 0);
    // Started after the semaphore is set up, because the thread waits on it at once.
    m_thread = std::thread (
        [this]
        {
            for (;;)
            {
                // sem_wait can fail when a signal handler interrupts it, so it is repeated.
                while (::sem_wait (&m_rings) != 0)
                {
                }
                // Takes the rings that have piled up, so three of them get one answer. A ring that
                // comes after this loop stays in the semaphore and brings another answer.
                while (::sem_trywait (&m_rings) == 0)
                {
                }
                if (m_ending)
                    return;
                m_answer();
            }
        });
}

CMacDoorbell::~CMacDoorbell()
{
    // Set before the ring, so that the woken thread finds it and leaves without answering. The
    // answer must not destroy its own doorbell, as a thread cannot join itself.
    m_ending = true;
    Ring();
    m_thread.join();
    ::sem_destroy (&m_rings);
}

// Owned jointly by the timer and its scheduled threads, so it remains valid for a thread that
// finishes after the timer is gone.
struct CMacTimer::Running
{
    std::mutex lock;
    std::condition_variable ended;
    int count = 0;
    bool stopped = false;
    std::thread::id thread;
};

CMacTimer::CMacTimer (std::shared_ptr<IOWorkLoop> workLoop, bool periodic, uint32_t intervalMs,
                      Callback callback)
    : m_workLoop (std::move (workLoop)), m_periodic (periodic), m_intervalMs (intervalMs),
      m_callback (std::move (callback)), m_running (std::make_shared<Running>()),
      m_eventSource (std::make_shared<IOTimerEventSource> ([this] { timerAction(); }))
{
    m_workLoop->addEventSource (m_eventSource);
}

CMacTimer::~CMacTimer()
{
    m_workLoop->removeEventSource (m_eventSource);
    std::unique_lock<std::mutex> held (m_running->lock);
    // Callbacks that are scheduled but have not begun are skipped, though their threads still
    // count down.
    m_running->stopped = true;
    // A callback that destroys its own timer is itself in the count, so waiting here would never
    // end.
    if (m_running->thread != std::this_thread::get_id())
        m_running->ended.wait (held, [this] { return m_running->count == 0; });
}

void CMacTimer::Start() { m_eventSource->setTimeoutMS (m_intervalMs); }
void CMacTimer::Stop() { m_eventSource->cancelTimeout(); }

void CMacTimer::timerAction()
{
    {
        // Counted before the thread exists, so the destructor also waits for a callback that has
        // yet to begin.
        const std::lock_guard<std::mutex> held (m_running->lock);
        ++m_running->count;
    }
    CZTOS::ScheduleRequest (
        [running = m_running, callback = m_callback]
        {
            bool stopped;
            {
                const std::lock_guard<std::mutex> held (running->lock);
                stopped = running->stopped;
                running->thread = std::this_thread::get_id();
            }
            if (! stopped)
                callback();
            const std::lock_guard<std::mutex> held (running->lock);
            running->thread = {};
            --running->count;
            running->ended.notify_all();
        });
    // The next interval starts once the callback is handed over, not when it has ended.
    if (m_periodic)
        Start();
}

namespace
{
struct MemoryTag
{
    uint32_t tag;
    uint32_t length; // with this tag
};
constexpr uint32_t kMemoryTag = 0x5A544B32; // 'ZTK2'

void* allocTagged (uint32_t size, const char* failure)
{
    // Added in 64 bits: a size of 0xFFFFFFFC plus the 8 bytes of the tag would wrap to 4 in 32
    // bits, but here it is refused.
    const uint64_t length = uint64_t (size) + sizeof (MemoryTag);
    auto* const block = length <= 0xFFFFFFFF ? static_cast<MemoryTag*> (std::malloc (length)) : nullptr;
    if (! ZTASSERT_MESSAGE (block != nullptr, failure))
        return nullptr;
    *block = { kMemoryTag, uint32_t (length) };
    // The caller gets the address behind the tag; freeTagged steps back by the same 8 bytes, so
    // such memory must not go to free() directly.
    return block + 1;
}

void freeTagged (void* address)
{
    if (! ZTASSERT (address))
        return;
    MemoryTag* const pMemory = static_cast<MemoryTag*> (address) - 1;
    if (pMemory->tag != kMemoryTag)
    {
        IOLog ("ZTASSERT(%s) FAILED IN %s AT LINE %d\n", "*pMemory == 'ZTK2'",
               "source/system/driver/ztk2/host/driver/common/macosx/CZTMacOS.cpp", __LINE__);
        return;
    }
    pMemory->tag = 0;
    std::free (pMemory);
}

struct ScheduledRequests
{
    std::mutex lock;
    std::condition_variable ended;
    int count = 0;
};

ScheduledRequests& scheduledRequests()
{
    static auto* requests = new ScheduledRequests; // threads may end after the static objects
    return *requests;
}

uint64_t nanoseconds (clockid_t clock)
{
    timespec now{};
    ::clock_gettime (clock, &now);
    return uint64_t (now.tv_sec) * 1000000000u + uint64_t (now.tv_nsec);
}
} // namespace

void* CZTOS::AllocLockedMem (uint32_t size)
{
    return allocTagged (size, "Could not allocate locked memory.");
}
void* CZTOS::AllocPageableMem (uint32_t size)
{
    return allocTagged (size, "Could not allocate pageable memory.");
}
void CZTOS::FreeLockedMem (void* address) { freeTagged (address); }
void CZTOS::FreePageableMem (void* address) { freeTagged (address); }

CZTRef<CMacDMABuffer> CZTOS::AllocDMABuffer (uint32_t size, uint32_t flags, const task_t& task,
                                             IOPCIDevice* device)
{
    auto buffer = CZTRef<CMacDMABuffer>::adopt (new CMacDMABuffer);
    return ZTSUCCEEDED (buffer->Initialize (size, flags, task, device)) ? buffer : nullptr;
}

void CZTOS::ScheduleRequest (std::function<void()> callback)
{
    ScheduledRequests& requests = scheduledRequests();
    {
        // Counted before the thread starts, so a WaitForScheduledRequests right after this call
        // does not miss it.
        const std::lock_guard<std::mutex> held (requests.lock);
        ++requests.count;
    }
    std::thread (
        [callback = std::move (callback), &requests]() mutable
        {
            callback();
            // Destroys what the callback captured before the count falls, so whoever waits finds
            // those objects released too.
            callback = nullptr;
            const std::lock_guard<std::mutex> held (requests.lock);
            --requests.count;
            requests.ended.notify_all();
        })
        .detach();
}

void CZTOS::WaitForScheduledRequests()
{
    ScheduledRequests& requests = scheduledRequests();
    std::unique_lock<std::mutex> held (requests.lock);
    // The count covers the requests of all callers. A scheduled callback must not call this, since
    // it would wait for its own end.
    requests.ended.wait (held, [&requests] { return requests.count == 0; });
}

std::unique_ptr<CMacTimer> CZTOS::CreateTimer (IOService* owner, bool periodic, uint32_t intervalMs,
                                               CMacTimer::Callback callback)
{
    if (owner == nullptr)
    {
        ZTASSERT (0);
        return nullptr;
    }
    return std::make_unique<CMacTimer> (owner->getWorkLoop(), periodic, intervalMs, std::move (callback));
}

uint32_t CZTOS::GetCurrentDate()
{
    constexpr std::time_t epoch = 1167609600; // 2007-01-01 00:00:00 UTC
    // 32 bits of seconds from this epoch last until the year 2143.
    return uint32_t (std::time (nullptr) - epoch);
}

uint64_t CZTOS::Uptime() { return nanoseconds (CLOCK_MONOTONIC); }
// The raw clock is not adjusted by time synchronisation, so it can drift from Uptime and the two
// should not be subtracted from each other.
uint64_t CZTOS::AudioTime() { return nanoseconds (CLOCK_MONOTONIC_RAW); }
void CZTOS::Sleep (uint32_t milliseconds)
{
    std::this_thread::sleep_for (std::chrono::milliseconds (milliseconds));
}
