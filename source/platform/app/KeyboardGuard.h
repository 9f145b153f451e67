#pragma once

#include <utility>

/** Whoever has turned to another program keeps the keyboard there. The toolkit has a window made active with each click that it
    handles, also with one that has waited in line since he left, and with each modal window that it brings back to the front.
    Message thread only. */
class KeyboardGuard
{
public:
    /** From now on the toolkit takes the keyboard from our own windows alone. It does nothing without a display. */
    static void install();

    /** While one lives, it may take it from anybody: the user himself has asked for one of our windows. */
    class StLifted
    {
    public:
        explicit StLifted (bool isWanted = true) : before (std::exchange (isLifted, isLifted || isWanted)) {}
        ~StLifted() { isLifted = before; }
        StLifted (const StLifted&) = delete;
        StLifted& operator= (const StLifted&) = delete;

    private:
        const bool before;
    };

    /** Whether a window of ours would take it from another program now, and must not. */
    static bool forbids();

private:
    static inline bool isLifted = false;
};
