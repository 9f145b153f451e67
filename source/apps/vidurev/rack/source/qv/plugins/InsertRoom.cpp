/*
 * Finds the free slot nearest in search order, then maps old slots to new ones.
 */
#include "plugins/InsertRoom.h"

#include <algorithm>

namespace
{
constexpr int kBankSize = 4;
}

InsertRoom InsertRoom::find (int target, int numSlots, const std::function<bool (int slot)>& isFree)
{
    // Target 6 gives bank 4 to 7, searched as 6, 5, 4, 7.
    const int first = target / kBankSize * kBankSize;
    const int end = std::min (numSlots, first + kBankSize);

    for (int slot = target; slot >= first; --slot)
        if (isFree (slot))
            return { target, slot };

    for (int slot = target + 1; slot < end; ++slot)
        if (isFree (slot))
            return { target, slot };

    return { target, target };
}

int InsertRoom::movedTo (int slot) const
{
    // Target 2, free 0: slots 1 and 2 become 0 and 1.
    if (slot > free && slot <= target)
        return slot - 1;
    if (slot >= target && slot < free)
        return slot + 1;
    return slot;
}
