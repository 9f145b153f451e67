#pragma once

#include "window/Rack_RefObject.h"

class Rack_Popover;

enum EPopoverSelDir : int
{
    kPopoverSelectLeft = 0,
    kPopoverSelectRight = 1,
    kPopoverSelectUp = 2,
    kPopoverSelectDown = 3
};

/** Who launched a popover. It may go before the popover does. */
class Rack_PopoverListener : public Rack_RefObject
{
public:
    /** Its last moment: keep no pointer to it. */
    virtual void PopoverClosed (Rack_Popover*) = 0;

    /** Whether there is a neighbour that the popover could show next, and the order to show it. */
    virtual bool CanMovePopoverSelection (Rack_Popover*, EPopoverSelDir) { return false; }
    virtual void MovePopoverSelection (Rack_Popover*, EPopoverSelDir) {}
};
