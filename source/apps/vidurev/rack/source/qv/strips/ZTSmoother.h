#pragma once

/** Follows a value by a part of the way that is left, at each step; time plays no part. */
template <typename T>
struct ZTSmoother
{
    T target, current, coefficient;

    T Smooth() { return current += (target - current) * coefficient; }
};
