/*
 * Holds back change notices while a cache lives and delivers them from its destructor, one
 * UpdateChangedValues() for each value, however often it was added.
 */
#include "client/ZTClnt_ChangedValueCache.h"

#include "client/ZTClnt_ValueOwner.h"

namespace
{
struct Caches
{
    std::vector<ZTClnt_ChangedValueCache*> collecting; ///< the newest is the last
    std::set<ZTClnt_ChangedValueCache*> all;           ///< those that are just telling, too
};

Caches& caches()
{
    static Caches instance;
    return instance;
}
} // namespace

ZTClnt_ChangedValueCache::ZTClnt_ChangedValueCache()
{
    caches().collecting.push_back (this);
    caches().all.insert (this);
}

ZTClnt_ChangedValueCache::~ZTClnt_ChangedValueCache()
{
    auto& collecting = caches().collecting;
    // Stops collecting before anybody is told, so that changes made meanwhile don't land in the
    // set that the loop is emptying.
    collecting.erase (std::remove (collecting.begin(), collecting.end(), this), collecting.end());

    // whoever is told may delete values that are still to come
    while (! changedValues.empty())
    {
        auto* value = *changedValues.begin();
        changedValues.erase (changedValues.begin());
        value->UpdateChangedValues();
    }

    // Stays listed until the loop is done, because Forget() must reach values that are deleted
    // while they wait here.
    caches().all.erase (this);
}

bool ZTClnt_ChangedValueCache::IsActive() { return ! caches().collecting.empty(); }

void ZTClnt_ChangedValueCache::Add (ZTClnt_ValueBase* value)
{
    if (IsActive())
        caches().collecting.back()->changedValues.insert (value);
}

void ZTClnt_ChangedValueCache::Forget (ZTClnt_ValueBase* value)
{
    for (auto* cache : caches().all)
        cache->changedValues.erase (value);
}
