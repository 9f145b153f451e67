#pragma once

#include <functional>

/** Which plug-ins give way to one that is put on their channel, as the engine has it: they move towards the nearest free
    slot, first upwards, and stay within their bank of four. Without a free slot the target's own plug-in is replaced.
*/
struct InsertRoom
{
    /** The rule for a slot of a channel that has that many. */
    static InsertRoom find (int target, int numSlots, const std::function<bool (int slot)>& isFree);

    bool isNeeded() const { return free != target; }

    /** Where the plug-in of that slot goes. */
    int movedTo (int slot) const;

    int target = 0, free = 0;
};
