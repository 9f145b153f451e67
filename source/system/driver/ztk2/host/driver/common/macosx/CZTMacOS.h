#pragma once

#include "driver/common/CZTK2Object.h"
#include "driver/kernel/IOPCIDevice.h"
#include "driver/kernel/IOWorkLoop.h"
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <semaphore.h>
#include <thread>

class CMacDMABuffer;

/** A lock for short sections. The interrupt-safe kind may be taken by an interrupt filter, the other one
    sleeps and may not: that is reported as a failed assertion. */
class CMacSpinLock
{
public:
    explicit CMacSpinLock (bool interruptSafe) : m_interruptSafe (interruptSafe) {}

    void Acquire();
    void Release() { m_lock.unlock(); }

    void lock() { Acquire(); }
    bool try_lock() { return m_lock.try_lock(); }
    void unlock() { Release(); }

private:
    std::mutex m_lock;
    const bool m_interruptSafe;
};

/** A sleeping lock. Not recursive. */
class CMacMutex
{
public:
    void Acquire();
    bool TryToAcquire() { return m_lock.try_lock(); }
    void Release() { m_lock.unlock(); }

    void lock() { Acquire(); }
    bool try_lock() { return TryToAcquire(); }
    void unlock() { Release(); }

private:
    std::mutex m_lock;
};

using CZTLock = std::unique_lock<CMacMutex>;
using CZTSpinLock = std::unique_lock<CMacSpinLock>;

/** Signalled until Reset(), however many wait for it. A Signal() wakes whoever waits even when a Reset()
    follows at once. */
class CMacEvent
{
public:
    static constexpr uint32_t kForever = 0xFFFFFFFF;

    explicit CMacEvent (bool signalled = false) : m_signalled (signalled) {}

    void Signal();
    void Reset();
    bool IsSignalled() const;

    /** 0 when the event is or becomes signalled in time, else 1. */
    int32_t Wait (uint32_t timeoutMs);

private:
    mutable std::mutex m_lock;
    std::condition_variable m_changed;
    uint64_t m_numSignals = 0;
    bool m_signalled;
};

/** Lets a thread that must not wait have something done by another one. */
class CMacDoorbell
{
public:
    explicit CMacDoorbell (std::function<void()> answer);
    ~CMacDoorbell();

    /** Several rings may have one answer. */
    void Ring() { ::sem_post (&m_rings); }

private:
    const std::function<void()> m_answer;
    sem_t m_rings;
    std::atomic<bool> m_ending{ false };
    std::thread m_thread;
};

/** Calls back after the interval, on a thread of its own each time. Destruction waits for a callback that is
    running, unless that callback does the destroying. */
class CMacTimer
{
public:
    using Callback = std::function<void()>;

    CMacTimer (std::shared_ptr<IOWorkLoop> workLoop, bool periodic, uint32_t intervalMs, Callback callback);
    ~CMacTimer();

    /** Starts the interval again. */
    void Start();
    void Stop();

private:
    struct Running;

    void timerAction();

    const std::shared_ptr<IOWorkLoop> m_workLoop;
    const bool m_periodic;
    const uint32_t m_intervalMs;
    const Callback m_callback;
    const std::shared_ptr<Running> m_running;
    std::shared_ptr<IOTimerEventSource> m_eventSource;
};

/** The operating system, as the portable classes of the driver see it. */
namespace CZTOS
{
inline uint32_t ReadReg (const volatile uint32_t* address) { return IORegisters::read (address); }
inline uint64_t ReadReg64 (const volatile uint32_t* address) { return IORegisters::read64 (address); }
inline void WriteReg (volatile uint32_t* address, uint32_t value) { IORegisters::write (address, value); }

inline int32_t AtomicIncrement (int32_t* p) { return __atomic_add_fetch (p, 1, __ATOMIC_SEQ_CST); }
inline int32_t AtomicDecrement (int32_t* p) { return __atomic_sub_fetch (p, 1, __ATOMIC_SEQ_CST); }
inline int32_t AtomicAdd (int32_t* p, int32_t n) { return __atomic_add_fetch (p, n, __ATOMIC_SEQ_CST); }

/** Memory with a tag in front, so that a wrong or damaged block is noticed and left alone when it is
    freed. */
void* AllocLockedMem (uint32_t size);
void* AllocPageableMem (uint32_t size);
void FreeLockedMem (void* address);
void FreePageableMem (void* address);

enum DMABufferFlags : uint32_t
{
    kDMABufferMapNow = 0x1, // into the task, at once
    kDMABufferForDevice = 0x2,
    kDMABufferShareable = 0x4
};

/** Zero-filled memory for transfers; null when it cannot be had. A device given here has access at once. */
CZTRef<CMacDMABuffer> AllocDMABuffer (uint32_t size, uint32_t flags, const task_t& task, IOPCIDevice* device);

/** Runs the callback on a new thread. */
void ScheduleRequest (std::function<void()> callback);

/** Waits until every thread that ScheduleRequest() started has ended. */
void WaitForScheduledRequests();

/** Null, with a failed assertion, without an owner. The timer lives on the owner's work loop. */
std::unique_ptr<CMacTimer> CreateTimer (IOService* owner, bool periodic, uint32_t intervalMs,
                                        CMacTimer::Callback callback);

/** Seconds since 2007-01-01 00:00:00 UTC, the epoch of the DSPs. */
uint32_t GetCurrentDate();
uint64_t Uptime();    // nanoseconds
uint64_t AudioTime(); // raw counter, for time stamps
void Sleep (uint32_t milliseconds);
} // namespace CZTOS
