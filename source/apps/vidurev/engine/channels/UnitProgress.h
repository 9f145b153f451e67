#pragma once

#include "ZTToolkit.h"

#include <cstdint>
#include <map>
#include <vector>

/** How far the units have come with what they were sent. What leaves after a mark doesn't delay the news that the unit has
    reached it: others may move their faders all the time.

    A unit that takes nothing is waited for once, and then no more until it goes on.
*/
class UnitProgress
{
public:
    /** A moment; later ones are larger. */
    using Mark = std::int64_t;

    /** To be called when something has left for the unit that others wait for. */
    Mark mark (std::uint64_t unit);
    Mark newestMark() const { return newest; }

    /** Asks all that are behind, and answers which late ones have gone on. To be called again until none is behind. */
    std::vector<std::uint64_t> ask();
    bool isAnyBehind() const { return ! units.empty(); }

    /** Whether the unit plays what it was sent before the mark. */
    bool hasReached (std::uint64_t unit, Mark) const;
    /** False when it does, or has been waited for long enough. */
    bool isAwaited (std::uint64_t unit, Mark) const;
    bool isAnyAwaited (Mark) const;
    /** It has been waited for, and says that it still has something to take. */
    bool isLate (std::uint64_t unit) const;

    void forget (std::uint64_t unit) { units.erase (unit); }

private:
    /** One that is behind. */
    struct Unit
    {
        Mark reached, asked, last;
        double since; ///< when it has reached that
        bool saysSo = false;

        bool hasTime() const;
    };

    std::map<std::uint64_t, Unit> units;
    Mark newest = juce::Time::currentTimeMillis(); ///< so that a mixer that is started anew has other ones
};
