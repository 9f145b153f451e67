#pragma once

#include <set>

class ZTClnt_ValueBase;

/** As long as one lives, changed values are collected. When it ends, their owners hear once of each.

    Changes go into the newest of several; they may end in any order.
*/
class ZTClnt_ChangedValueCache
{
public:
    ZTClnt_ChangedValueCache();
    virtual ~ZTClnt_ChangedValueCache();

    static bool IsActive();
    /** Nothing happens when none is active. */
    static void Add (ZTClnt_ValueBase*);
    /** A value that is going leaves all of them. */
    static void Forget (ZTClnt_ValueBase*);

private:
    std::set<ZTClnt_ValueBase*> changedValues;

    ZTClnt_ChangedValueCache (const ZTClnt_ChangedValueCache&) = delete;
    ZTClnt_ChangedValueCache& operator= (const ZTClnt_ChangedValueCache&) = delete;
};
