/*
 * Links listeners and broadcasters in both directions, so that whichever is destroyed first takes
 * itself out of the other's set and leaves no dangling pointer behind.
 */
#include "client/ZTBroadcaster.h"

ZTListener::~ZTListener()
{
    while (! broadcasters.empty())
        RemoveBroadcaster (*broadcasters.begin());
}

void ZTListener::AddBroadcaster (ZTBroadcaster* broadcaster)
{
    if (broadcaster != nullptr)
        broadcaster->AddListener (this);
}

void ZTListener::RemoveBroadcaster (ZTBroadcaster* broadcaster)
{
    if (broadcaster != nullptr && broadcasters.erase (broadcaster) != 0)
        broadcaster->RemoveListener (this);
}

ZTBroadcaster::~ZTBroadcaster()
{
    while (! listeners.empty())
        RemoveListener (*listeners.begin());
}

void ZTBroadcaster::AddListener (ZTListener* listener)
{
    if (listener == nullptr || ! listeners.insert (listener).second)
        return;

    pendingListeners.insert (listener);
    listener->broadcasters.insert (this);
}

void ZTBroadcaster::RemoveListener (ZTListener* listener)
{
    pendingListeners.erase (listener);
    // Counted for a stranger too, which does no harm: a running notifyAmong() then merely looks
    // each listener up before calling it.
    ++numDepartures;

    if (listeners.erase (listener) != 0)
        listener->broadcasters.erase (this);
}
