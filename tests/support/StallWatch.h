#pragma once

#include <atomic>
#include <chrono>
#include <pthread.h>
#include <thread>
#include <vector>

/** Notices when the machine itself gives nobody a processor, as a busy host does with its guests: a thread for each
    processor sleeps for a moment again and again, with the rights that the driver's have. */
class StallWatch
{
public:
    StallWatch()
    {
        for (unsigned i = 0; i < std::thread::hardware_concurrency(); ++i)
            threads.emplace_back ([this, i] { watch (i); });
    }
    ~StallWatch()
    {
        isOver = true;
        for (auto& thread : threads)
            thread.join();
    }
    StallWatch (const StallWatch&) = delete;

    /** The longest stall since the last call. */
    std::chrono::milliseconds takeLongest() { return std::chrono::milliseconds (longest.exchange (0)); }

private:
    void watch (unsigned processor)
    {
        cpu_set_t own;
        CPU_ZERO (&own);
        CPU_SET (processor, &own);
        ::pthread_setaffinity_np (::pthread_self(), sizeof (own), &own);
        sched_param parameters{};
        parameters.sched_priority = 20;
        ::pthread_setschedparam (::pthread_self(), SCHED_FIFO, &parameters); // where the user may have it

        using Clock = std::chrono::steady_clock;
        for (auto before = Clock::now(); ! isOver;)
        {
            constexpr std::chrono::milliseconds moment{ 10 };
            std::this_thread::sleep_for (moment);
            const auto now = Clock::now();
            const auto stall =
                std::chrono::duration_cast<std::chrono::milliseconds> (now - before - moment).count();
            for (auto known = longest.load();
                 stall > known && ! longest.compare_exchange_weak (known, stall);)
            {
            }
            before = now;
        }
    }

    std::atomic<bool> isOver{ false };
    std::atomic<std::chrono::milliseconds::rep> longest{ 0 };
    std::vector<std::thread> threads;
};
