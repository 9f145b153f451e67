#pragma once

#include <functional>
#include <mutex>
#include <vector>

/** Work for the thread on which the host calls an effect. What is clicked in the bar comes from the toolkit's.

    While an editor is open the host comes by some times a second. One that never did gets the work done where it is
    asked for.
*/
class ZTKHostThread
{
public:
    /** Any thread. */
    void call (std::function<void()> work)
    {
        {
            const std::lock_guard lock (mutex);
            if (comesBy)
                return waiting.push_back (std::move (work));
        }
        work();
    }

    /** For the host's thread, with effEditIdle (true) and effEditClose (false). */
    void hostComesBy (bool again)
    {
        std::vector<std::function<void()>> now;
        {
            const std::lock_guard lock (mutex);
            comesBy = again;
            now.swap (waiting);
        }
        for (const auto& work : now)
            work();
    }

private:
    std::mutex mutex;
    bool comesBy = false;
    std::vector<std::function<void()>> waiting;
};
