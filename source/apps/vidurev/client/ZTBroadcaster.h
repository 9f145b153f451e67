#pragma once

#include "client/ZTListener.h"

#include <memory>
#include <type_traits>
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
    template <typename Target, typename Function>
    void notify (Function&& function)
    {
        notifyAmong<Target> (listeners, function);
    }

protected:
    /** Calls the function for everybody in a set of this broadcaster's who is still in it when its turn comes.
        Who joins meanwhile isn't called. A function may delete any listener, and this object. */
    template <typename Target, typename Listener, typename Function>
    void notifyAmong (const std::set<Listener*>& set, Function&& function)
    {
        const std::vector<Listener*> present (set.begin(), set.end());
        const std::weak_ptr<const bool> alive = life;
        const auto atStart = numDepartures;

        for (auto* listener : present)
        {
            if (numDepartures != atStart && set.count (listener) == 0)
                continue;

            if constexpr (std::is_same_v<Target, Listener>)
                function (*listener);
            else if (auto* target = dynamic_cast<Target*> (listener))
                function (*target);

            if (alive.expired())
                return;
        }
    }

    /** Those who have joined and are still to be asked what they want to hear. */
    std::set<ZTListener*> pendingListeners;
    /** Counts up whenever somebody leaves one of the sets. */
    int numDepartures = 0;

private:
    std::set<ZTListener*> listeners;
    const std::shared_ptr<const bool> life = std::make_shared<bool> (true);

    ZTBroadcaster (const ZTBroadcaster&) = delete;
    ZTBroadcaster& operator= (const ZTBroadcaster&) = delete;
};
