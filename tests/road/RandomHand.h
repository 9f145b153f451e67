#pragma once

#include "support/ScreenHand.h"

#include <random>
#include <string>

/** A hand that does anything anywhere on the windows of the display: clicks, drags, keys and the wheel, with and without
    modifiers. The same seed has the same wishes; what lies under them may differ from run to run. */
class RandomHand
{
public:
    enum class Leaves
    {
        nothing,
        session ///< keys and settings that replace it, change its units, or end the program
    };
    explicit RandomHand (unsigned seed, Leaves leave = Leaves::nothing) : random (seed), leaves (leave) {}

    /** Does one thing, and says what it was. */
    std::string act();
    /** Lets go of everything, and closes what Escape closes. */
    void rest();

    bool seesWindows() const { return ! findWindows().empty(); }
    int roll (int sides) { return std::uniform_int_distribution (0, sides - 1) (random); }

private:
    /** Without that of the other program, where somebody types. */
    std::vector<ScreenHand::Place> findWindows() const;
    std::string useKeys();
    std::string useMouse (int x, int y);
    /** Once in so many times it takes back what it has just done, or is still at. */
    std::string mayThinkAgain (int oneIn);

    ScreenHand screen;
    std::mt19937 random;
    const Leaves leaves;
};
