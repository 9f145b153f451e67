/*
 * Hands events to a callback on a separate thread through a small ring. Post fills a slot and
 * wakes the thread, which delivers outside the lock; the destructor posts a stop entry behind the
 * waiting events and waits for a limited time.
 */
#include "driver/system/macosx/CNotificationQueue.h"

#include "driver/common/CZTLogger.h"
#include "driver/common/macosx/CZTMacOS.h"
#include <thread>

#define ZTLOG_FILE 0x20
#define ZTLOG_FACILITY kZTK2FacNotifications

namespace
{
constexpr uint32_t kNumSlots = 8; // the last one is kept for the stop entry
constexpr uint32_t kEndTimeoutMs = 100;
} // namespace

// Owned by the queue and its thread together, so a callback that outlasts the queue still returns
// to valid memory.
struct CNotificationQueue::State
{
    struct Entry
    {
        bool quit;
        uint32_t event;
        uint64_t argument;
    };

    const Callback callback;
    CMacEvent ended; // "CNotificationQueue event"

    std::mutex lock;
    std::condition_variable posted;
    // Both run on without being reset. Their difference stays right when they wrap, and so does
    // the slot, because 8 divides 2^32.
    uint32_t writeCount = 0, readCount = 0; // the entry that is being delivered still counts
    bool abandoned = false;
    Entry entries[kNumSlots] = {};

    explicit State (Callback entryCallback) : callback (std::move (entryCallback)) {}

    bool post (const Entry& entry)
    {
        {
            const std::lock_guard<std::mutex> held (lock);
            const uint32_t waiting = writeCount - readCount;
            // An event is refused once 7 entries wait, a stop entry only at 8, so a full queue can
            // still be ended.
            if (waiting >= kNumSlots - (entry.quit ? 0 : 1))
                return false;
            entries[writeCount++ % kNumSlots] = entry;
        }
        posted.notify_one();
        return true;
    }

    void run()
    {
        std::unique_lock<std::mutex> held (lock);
        for (;;)
        {
            posted.wait (held, [this] { return writeCount != readCount; });
            const Entry entry = entries[readCount % kNumSlots];
            if (entry.quit || abandoned)
                break;
            // The callback may post events itself; with the lock held that would deadlock.
            held.unlock();
            callback (entry.event, entry.argument);
            held.lock();
            // Counted only now, so the slot is not free for a new entry during the delivery.
            ++readCount;
        }
        held.unlock();
        ended.Signal();
    }
};

bool CNotificationQueue::Initialize (Callback callback)
{
    if (! ZTASSERT (m_state == nullptr))
        return false;
    m_state = std::make_shared<State> (std::move (callback));
    std::thread ([state = m_state] { state->run(); }).detach();
    return true;
}

bool CNotificationQueue::Post (uint32_t event, uint64_t argument)
{
    ZTLOG (4, event, argument);
    if (m_state == nullptr)
        return false;
    const bool posted = m_state->post ({ false, event, argument });
    if (! posted)
        ZTLOG (2, event, argument);
    return posted;
}

CNotificationQueue::~CNotificationQueue()
{
    if (m_state == nullptr)
        return;
    m_state->post ({ true, 0xFFFFFFFF, 0 });
    if (m_state->ended.Wait (kEndTimeoutMs) == 0)
        return;
    ZTLOG (2, kEndTimeoutMs);
    const std::lock_guard<std::mutex> held (m_state->lock);
    // Makes the thread leave after the current callback instead of delivering what still waits.
    m_state->abandoned = true;
}
