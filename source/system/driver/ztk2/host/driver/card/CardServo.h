#pragma once

#include <algorithm>

/** Keeps the distance between two clocks that nobody else holds together: by how much one of them has to go faster.

    It reacts within half a minute, much slower than the distance jitters, and never changes the pitch by more than anybody
    could hear.
*/
class CardServo
{
public:
    static constexpr double kMaxChange = 0.001;

    /** `tooFar` is the distance beyond the wanted one, in seconds, at the end of the `elapsed` seconds since the last
        call. Above 1 is faster. */
    double follow (double tooFar, double elapsed)
    {
        constexpr double smoothing = 1, reaction = 8;
        smooth += (tooFar - smooth) * std::min (elapsed / smoothing, 1.0);
        drift = std::clamp (drift + smooth * elapsed / (4 * reaction * reaction), -kMaxChange, kMaxChange);
        return 1 + std::clamp (smooth / reaction + drift, -kMaxChange, kMaxChange);
    }

    /** The last second's, in seconds. */
    double getTooFar() const { return smooth; }

    /** The distance has been set anew; the clocks are what they were. */
    void restart() { smooth = 0; }

private:
    double smooth = 0, drift = 0;
};
