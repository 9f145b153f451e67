#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

/** Something that a work loop runs when it has work: a timer that fired, an interrupt that was claimed. */
class IOEventSource
{
public:
    using Clock = std::chrono::steady_clock;

    virtual ~IOEventSource() = default;

protected:
    /** Takes the work that is due, if any. Called with the loop's state locked. */
    virtual bool takeWork (Clock::time_point now) = 0;
    virtual std::optional<Clock::time_point> nextDeadline() const { return {}; }

    /** Does the work, on the loop's thread with its gate closed. */
    virtual void run() = 0;

    /** Runs `change` with the loop's state locked, then wakes the loop. */
    void update (const std::function<void()>& change);

private:
    friend class IOWorkLoop;
    struct LoopState;
    std::weak_ptr<LoopState> loop; // set once, when the source is added
};

/** One thread and one gate. Whatever runs behind the gate runs alone: the loop's event sources and the
    actions that other threads bring. The gate may be entered again by the thread that holds it. */
class IOWorkLoop
{
public:
    IOWorkLoop();
    ~IOWorkLoop();

    void addEventSource (const std::shared_ptr<IOEventSource>& source);

    /** Afterwards the source is not running and never runs again (when called by the source itself:
        again). */
    void removeEventSource (const std::shared_ptr<IOEventSource>& source);

    /** Runs the action on the calling thread, behind the gate. */
    void runAction (const std::function<void()>& action);

private:
    std::shared_ptr<IOEventSource::LoopState> state; // shared with the thread, which may outlive the loop
    std::thread thread;
};

/** Fires once, the given time after it was set. */
class IOTimerEventSource : public IOEventSource
{
public:
    explicit IOTimerEventSource (std::function<void()> timerAction) : action (std::move (timerAction)) {}

    void setTimeoutMS (uint32_t milliseconds);
    void cancelTimeout();

private:
    bool takeWork (Clock::time_point now) override;
    std::optional<Clock::time_point> nextDeadline() const override { return deadline; }
    void run() override { action(); }

    const std::function<void()> action;
    std::optional<Clock::time_point> deadline;
};

/** The deferred half of an interrupt: the filter has claimed it, the action runs on the loop. */
class IOInterruptEventSource : public IOEventSource
{
public:
    explicit IOInterruptEventSource (std::function<void()> interruptAction)
        : action (std::move (interruptAction))
    {
    }

    void interruptOccurred();

private:
    bool takeWork (Clock::time_point) override { return std::exchange (pending, false); }
    void run() override { action(); }

    const std::function<void()> action;
    bool pending = false;
};
