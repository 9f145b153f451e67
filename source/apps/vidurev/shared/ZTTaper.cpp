/*
 * Passes each call on to the taper while holding the lock. Two calls are not one step: after
 * size(), another thread may clear the points before getEntryAt(), so its result must be checked.
 */
#include "shared/ZTTaper.h"

using Lock = const juce::ScopedLock;

void ZTTaper::add (float x, float y)
{
    Lock l (lock);
    taper.Add (x, y);
}

float ZTTaper::get (float x) const
{
    Lock l (lock);
    return taper.Get (x);
}

float ZTTaper::reverse (float y) const
{
    Lock l (lock);
    return taper.GetInverse (y);
}

bool ZTTaper::getEntryAt (int index, float& x, float& y) const
{
    Lock l (lock);
    return taper.GetEntryAt (index, x, y);
}

void ZTTaper::clear()
{
    Lock l (lock);
    taper.Clear();
}

int ZTTaper::size() const
{
    Lock l (lock);
    return taper.Size();
}
