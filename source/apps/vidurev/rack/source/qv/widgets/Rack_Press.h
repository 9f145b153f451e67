#pragma once

/** One press of the mouse on a control, whose release does something.

    It is over before that when the mixer's tree is read anew: by then the control may stand for another unit's channel.
    Until the next press, drag and release do nothing more. Letting go of the control by its looks alone would not last.
*/
class Rack_Press
{
public:
    void begin() { number = current; }
    bool isOver() const { return number != current; }

    /** Of all presses that are under way. */
    static void endAll() { ++current; }

private:
    inline static int current = 0;
    int number = current - 1;
};
