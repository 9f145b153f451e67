#pragma once

#include <cstdint>
#include <functional>
#include <memory>

/** Carries events out of the context that raises them: a thread of its own hands them to the callback, in the
    order in which they were posted. At most seven wait; further ones are dropped.

    Destruction lets the waiting events out, but gives up on a callback that does not return for 100 ms: it
    may still be running then, and is the last one. So the callback has to own what it uses.
*/
class CNotificationQueue
{
public:
    using Callback = std::function<void (uint32_t event, uint64_t argument)>;

    CNotificationQueue() = default;
    ~CNotificationQueue();

    bool Initialize (Callback callback);

    /** False when the event was dropped. */
    bool Post (uint32_t event, uint64_t argument);

private:
    struct State;
    std::shared_ptr<State> m_state;
};
