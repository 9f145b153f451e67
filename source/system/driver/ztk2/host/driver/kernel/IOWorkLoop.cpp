/*
 * Runs event sources one at a time on a thread of their own, behind a gate that other threads can
 * enter too. A timer or an interrupt changes its source under the state's lock and wakes the
 * thread, which picks a source with due work, closes the gate and runs it. While a source runs
 * only the gate is held, so it can set timers and remove sources itself.
 */
#include "driver/kernel/IOWorkLoop.h"

#include <algorithm>
#include <vector>

struct IOEventSource::LoopState
{
    std::recursive_mutex gate;

    std::mutex lock; // guards the rest; taken inside the gate, never around it
    std::condition_variable changed;
    std::vector<std::shared_ptr<IOEventSource>> sources;
    bool stopping = false;

    void runThread()
    {
        while (waitForWork())
        {
            // The state's lock is free while the thread waits here for the gate, so a long action
            // holds up no timer or interrupt update.
            const std::lock_guard<std::recursive_mutex> gateLock (gate);
            while (const std::shared_ptr<IOEventSource> source = nextSource())
                source->run();
        }
    }

private:
    bool waitForWork()
    {
        std::unique_lock<std::mutex> held (lock);
        while (! stopping)
        {
            const auto now = IOEventSource::Clock::now();
            ready = nullptr;
            std::optional<IOEventSource::Clock::time_point> earliest;
            for (const auto& source : sources)
            {
                if (source->takeWork (now))
                {
                    ready = source;
                    std::rotate (sources.begin(), sources.begin() + 1, sources.end()); // nobody starves
                    return true;
                }
                if (const auto deadline = source->nextDeadline();
                    deadline && (! earliest || *deadline < *earliest))
                    earliest = deadline;
            }
            // Sleeps no longer than the nearest deadline: of timers due in 50 and 20 ms, the wait
            // ends after 20 and all sources are asked again.
            if (earliest)
                changed.wait_until (held, *earliest);
            else
                changed.wait (held);
        }
        return false;
    }

    /** The gate is closed now: a source removed in the meantime must not run any more. */
    std::shared_ptr<IOEventSource> nextSource()
    {
        const std::lock_guard<std::mutex> held (lock);
        // Leaves `ready` empty, and an empty pointer matches no source, so the caller's loop ends
        // after one run.
        const std::shared_ptr<IOEventSource> source = std::exchange (ready, nullptr);
        return std::find (sources.begin(), sources.end(), source) != sources.end() ? source : nullptr;
    }

    std::shared_ptr<IOEventSource> ready;
};

IOWorkLoop::IOWorkLoop() : state (std::make_shared<IOEventSource::LoopState>())
{
    thread = std::thread ([state = state] { state->runThread(); });
}

IOWorkLoop::~IOWorkLoop()
{
    {
        const std::lock_guard<std::mutex> held (state->lock);
        state->stopping = true;
        state->changed.notify_all();
    }
    // The last owner can let go inside a source's action, on the loop's own thread, and a thread
    // cannot join itself.
    if (thread.get_id() == std::this_thread::get_id())
        thread.detach();
    else
        thread.join();
}

void IOWorkLoop::addEventSource (const std::shared_ptr<IOEventSource>& source)
{
    const std::lock_guard<std::mutex> held (state->lock);
    source->loop = state;
    state->sources.push_back (source);
    state->changed.notify_all();
}

void IOWorkLoop::removeEventSource (const std::shared_ptr<IOEventSource>& source)
{
    // Closing the gate waits out a run on the loop's thread; after the erase `nextSource` no
    // longer finds the source.
    const std::lock_guard<std::recursive_mutex> gateLock (state->gate);
    const std::lock_guard<std::mutex> held (state->lock);
    auto& sources = state->sources;
    sources.erase (std::remove (sources.begin(), sources.end(), source), sources.end());
}

void IOWorkLoop::runAction (const std::function<void()>& action)
{
    const std::lock_guard<std::recursive_mutex> gateLock (state->gate);
    action();
}

void IOEventSource::update (const std::function<void()>& change)
{
    const std::shared_ptr<LoopState> state = loop.lock();
    // The change is dropped when the source was not added yet: a timeout set before
    // `addEventSource` is lost.
    if (state == nullptr)
        return;
    const std::lock_guard<std::mutex> held (state->lock);
    change();
    state->changed.notify_all();
}

void IOTimerEventSource::setTimeoutMS (uint32_t milliseconds)
{
    update ([&] { deadline = Clock::now() + std::chrono::milliseconds (milliseconds); });
}

void IOTimerEventSource::cancelTimeout()
{
    update ([&] { deadline.reset(); });
}

bool IOTimerEventSource::takeWork (Clock::time_point now)
{
    if (! deadline || *deadline > now)
        return false;
    deadline.reset();
    return true;
}

void IOInterruptEventSource::interruptOccurred()
{
    // Several interrupts before the loop looks leave one flag, and so one run of the action.
    update ([&] { pending = true; });
}
