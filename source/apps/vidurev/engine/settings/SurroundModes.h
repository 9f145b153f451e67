#pragma once

#include <array>

/** The layouts of the surround monitor mode. */
enum ESurroundModes : int
{
    kSurroundStereo = 0,
    kSurround21 = 1, ///< L, R, SUB
    kSurroundLCR = 2,
    kSurroundLCRS = 3,
    kSurroundQuad = 4, ///< L, R, Ls, Rs
    kSurround51 = 5,   ///< L, R, C, LFE, Ls, Rs
    kSurround61 = 6,   ///< L, R, C, LFE, Ls, Rs, Cs
    kSurround71 = 7,   ///< L, R, C, LFE, Lsr, Rsr, Lss, Rss
    kNumSurroundModes
};

inline constexpr unsigned kMaxSurroundChannels = 8;

/** 0 for a number that is no mode. */
constexpr unsigned SurroundChannelCount (int mode)
{
    constexpr std::array<unsigned, kNumSurroundModes> counts{ 2, 3, 3, 4, 4, 6, 7, 8 };
    return mode >= 0 && mode < kNumSurroundModes ? counts[(size_t) mode] : 0;
}
