#pragma once

#include <algorithm>
#include <array>
#include <optional>

/** How far a sound device has to be away from the card so that it never runs dry, in seconds.

    A sound card moves its sound evenly, and is as near as the reserve. Sound servers take and bring it in pieces: while one
    of them is on its way there is nothing else to play, so they are that much further away. A few odd pieces say nothing,
    since the server may have been late. What was needed once is kept for some minutes; then it is as near as before.
*/
class CardDistance
{
public:
    static constexpr double kReserve = 0.02, kLongest = 0.08;

    /** Another device, or the same one opened anew: its pieces aren't known yet. */
    void forgetPieces()
    {
        numPieces = 0;
        sinceLastPiece = 0;
        held.reset();
    }

    /** `moved` has changed hands within the `elapsed` seconds since the last look. A look that comes late sees several
        pieces, but no larger ones. */
    void look (double moved, double elapsed)
    {
        const bool wasKnown = isKnown();
        sinceLastPiece += elapsed;
        sinceDry += elapsed;
        longestPiece.age += elapsed;
        moreTime.age += elapsed;
        if (moved > 0)
        {
            pieces[numPieces++ % pieces.size()] = std::max (moved - elapsed, 0.0);
            sinceLastPiece = 0;
            piece = usualPiece();
        }
        if (! isKnown())
            return;
        longestPiece.need (piece);
        moreTime.need (0);
        const double pace = kPace * elapsed;
        current = wasKnown ? current + std::clamp (getWanted() - current, -pace, pace) : getWanted();
    }

    /** The first pieces are larger while a sound server fills buffers of its own. */
    bool isKnown() const { return numPieces >= pieces.size() + 4; }

    /** Twice within a minute means that the device, or the machine, needs more time. */
    void ranDry()
    {
        constexpr double soon = 60, longer = 0.01;
        if (sinceDry < soon)
            moreTime.need (std::min (moreTime.value + longer, kLongest));
        sinceDry = 0;
    }

    /** At a new start: what it has to be is reached at once. Else it goes there too slowly for anybody to hear. */
    void arrive() { current = getWanted(); }

    double get() const { return current; }
    double getWanted() const
    {
        constexpr double unpunctual = 1.25; // sound servers are
        return std::min (kReserve + unpunctual * longestPiece.value + moreTime.value, kLongest);
    }

    /** Where loudspeakers are to stay that are `now` away. A sound server takes smaller pieces while some other program wants
        it to, and then has less of ours in buffers that nobody sees. It wants that back at once when the other one ends. */
    double getPlace (double now)
    {
        constexpr double smaller = 0.003;
        if (piece + smaller > longestPiece.value)
            held.reset();
        else if (! held)
            held = now;
        return held.value_or (current);
    }

    /** What the device has of the last piece, and hasn't played yet. */
    double inDevice() const { return std::max (piece - sinceLastPiece, 0.0); }
    double getTimeSinceLastPiece() const { return sinceLastPiece; }

private:
    static constexpr double kPace = 0.0005;

    /** The most that was needed in the last minutes. */
    struct Need
    {
        double value = 0, age = 0, since = 0;

        void need (double now)
        {
            constexpr double memory = 300, nearly = 0.9;
            since = std::max (since, now);
            const bool isNeeded = now >= nearly * value;
            if (! isNeeded && age < memory)
                return;
            value = isNeeded ? std::max (value, now) : since;
            age = since = 0;
        }
    };

    double usualPiece() const
    {
        auto sorted = pieces;
        const auto middle = sorted.begin() + long (sorted.size() / 2);
        std::nth_element (sorted.begin(), middle, sorted.end());
        return *middle;
    }

    std::array<double, 11> pieces{};
    size_t numPieces = 0;
    Need longestPiece, moreTime;
    std::optional<double> held;
    double piece = 0, sinceLastPiece = 0, sinceDry = 1e9, current = kReserve;
};
