#include "usage/BackgroundWork.h"

bool BackgroundWork::start (std::function<void()> work)
{
    if (running || stopping) // so the work itself may ask, also while somebody waits for it
        return false;
    const std::lock_guard<std::mutex> guard (lock);
    if (running || stopping)
        return false;
    if (thread.joinable())
        thread.join();

    running = true;
    thread = std::thread (
        [this, work = std::move (work)]
        {
            work();
            running = false;
        });
    return true;
}

void BackgroundWork::stop()
{
    askToStop();
    const std::lock_guard<std::mutex> guard (lock);
    if (thread.joinable())
        thread.join();
}
