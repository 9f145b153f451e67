#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <thread>

/** A thread that comes when there is work and goes when it is done. The work looks at mustStop() now and then. */
class BackgroundWork
{
public:
    BackgroundWork() = default;
    ~BackgroundWork() { stop(); }
    BackgroundWork (const BackgroundWork&) = delete;
    BackgroundWork& operator= (const BackgroundWork&) = delete;

    /** False while earlier work is under way, and for ever after stop(). */
    bool start (std::function<void()> work);

    bool isRunning() const { return running; }
    bool mustStop() const { return stopping; }

    void askToStop() { stopping = true; }

    /** Asks the work to end and waits until it has. */
    void stop();

private:
    std::mutex lock;
    std::thread thread;
    std::atomic<bool> running{ false }, stopping{ false };
};
