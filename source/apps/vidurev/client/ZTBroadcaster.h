#pragma once

#include "client/ZTListener.h"

#include <memory>
#include <vector>

/** Keeps the listeners of one object, and walks through them safely while they come and go. */
class ZTBroadcaster
{
public:
    ZTBroadcaster() = default;
    virtual ~ZTBroadcaster();

    void AddListener (ZTListener* listener);
    void RemoveListener (ZTListener* listener);

    const std::set<ZTListener*>& getListeners() const { return listeners; }

    /** Puts a listener back among those who are still to be asked what they want to hear. */
    void stayPending (ZTListener* listener) { pendingListeners.insert (listener); }

    /** Calls the function for every listener of that kind. */
    template <typename ListenerType, typename Function>
    void notify (Function&& function)
    {
        notifyAmong<ListenerType> (listeners, function);
    }

protected:
    /** Calls the function for everybody in a set of this broadcaster's who is still in it when its turn comes.
        Who joins meanwhile isn't called. A function may delete any listener, and this object. */
    template <typename ListenerType, typename Function>
    void notifyAmong (const std::set<ZTListener*>& set, Function&& function)
    {
        const std::vector<ZTListener*> present (set.begin(), set.end());
        const std::weak_ptr<const bool> alive = life;

        for (auto* listener : present)
        {
            if (set.count (listener) != 0)
                if (auto* target = dynamic_cast<ListenerType*> (listener))
                    function (*target);

            if (alive.expired())
                return;
        }
    }

    /** Those who have joined and are still to be asked what they want to hear. */
    std::set<ZTListener*> pendingListeners;

private:
    std::set<ZTListener*> listeners;
    const std::shared_ptr<const bool> life = std::make_shared<bool> (true);

    ZTBroadcaster (const ZTBroadcaster&) = delete;
    ZTBroadcaster& operator= (const ZTBroadcaster&) = delete;
};
