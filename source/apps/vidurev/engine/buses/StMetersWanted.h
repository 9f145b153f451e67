#pragma once

/** While one exists, the mixers read their levels, also when no network client is awake. Message thread only. */
class StMetersWanted
{
public:
    StMetersWanted() { ++count; }
    ~StMetersWanted() { --count; }
    StMetersWanted (const StMetersWanted&) = delete;
    StMetersWanted& operator= (const StMetersWanted&) = delete;

    static bool isAny() { return count > 0; }

private:
    static inline int count = 0;
};
