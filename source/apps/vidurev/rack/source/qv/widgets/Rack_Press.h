#pragma once

/** One press of the mouse on a control, whose release does something.

    It is over before that when the mixer's tree is read anew, since the control may stand for another unit's channel by then,
    and when its user takes it back. Until the next press, drag and release do nothing more. Letting go of the control by its
    looks alone would not last.
*/
class Rack_Press
{
public:
    ~Rack_Press() { wasReleased(); }

    void begin() { number = current; }
    bool isOver() const { return number != current; }

    /** Of all presses that are under way. */
    static void endAll()
    {
        ++current;
        waiting = nullptr;
    }

    /** Nothing has happened yet: the release will do it. */
    void waitForRelease() { waiting = this; }
    void wasReleased()
    {
        if (waiting == this)
            waiting = nullptr;
    }

    /** For whoever undoes: what the hand is at goes before anything older. False when no press waits for its release. */
    static bool takeBack()
    {
        const bool isWaiting = waiting != nullptr;
        if (isWaiting)
            endAll();
        return isWaiting;
    }

private:
    inline static int current = 0;
    inline static const Rack_Press* waiting = nullptr;
    int number = current - 1;
};
