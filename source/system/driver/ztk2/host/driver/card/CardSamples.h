#pragma once

#include <cstdint>
#ifdef __SSE2__
#include <xmmintrin.h>
#endif

/** Between the 32 bits of a card's buffers and its mixer, whose full scale is 1. */
namespace CardSample
{
constexpr float kFullScale = 2147483648.0f;

inline float toFloat (int32_t sample) { return float (sample) * (1 / kFullScale); }

/** Without branches, so that many can be converted at once. */
inline int32_t fromFloat (float sample)
{
    constexpr float largest = 1 - 1.0f / 16777216; // below full scale, which has no number of its own
    const float number = sample == sample ? sample : 0;
    const float bounded = number > -1 ? number : -1;
    const auto whole = int32_t ((bounded < largest ? bounded : largest) * kFullScale);
    return number >= 1 ? INT32_MAX : whole;
}

/** For the calling thread: what dies away in silence becomes 0, instead of numbers that take many times as long. */
inline void flushTinyNumbers()
{
#ifdef __SSE2__
    constexpr unsigned int flushToZero = 0x8000, denormalsAreZero = 0x0040;
    _mm_setcsr (_mm_getcsr() | flushToZero | denormalsAreZero);
#elif defined(__aarch64__)
    uint64_t control;
    asm volatile("mrs %0, fpcr" : "=r"(control));
    asm volatile("msr fpcr, %0" : : "r"(control | 1u << 24));
#endif
}
} // namespace CardSample
