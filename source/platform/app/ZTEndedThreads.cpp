#include "platform/app/ZTEndedThreads.h"

ZTEndedThreads& ZTEndedThreads::get()
{
    static auto* const threads = new ZTEndedThreads;
    return *threads;
}

void ZTEndedThreads::add()
{
    const std::lock_guard<std::mutex> guard (lock);
    ended.insert (std::this_thread::get_id());
}

void ZTEndedThreads::take (std::thread thread)
{
    {
        const std::lock_guard<std::mutex> guard (lock);
        if (ended.erase (thread.get_id()) != 0)
        {
            waiting.push_back (std::move (thread));
            if (! std::exchange (hasThread, true))
                std::thread ([this] { join(); }).detach();
            alarm.notify_one();
            return;
        }
    }
    const auto id = thread.get_id();
    thread.join();
    const std::lock_guard<std::mutex> guard (lock);
    ended.erase (id);
}

void ZTEndedThreads::join()
{
    std::unique_lock<std::mutex> guard (lock);
    for (;;)
    {
        alarm.wait (guard, [this] { return ! waiting.empty(); });
        auto next = std::move (waiting.back());
        waiting.pop_back();
        guard.unlock();
        next.join();
        guard.lock();
    }
}
