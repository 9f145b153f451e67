#pragma once

#include <cstdint>
#include <cstring>

/** The first words of a sub-plug-in's first block, as every DSP program has them. */
enum PlugInWord : uint32_t
{
    kWordStart = 0,
    kWordInputs = 1,
    kWordOutputs = 2,
    kWordProgram = 3, // the sample programs' own number, by which a card knows those that stand alone
    kWordFlags = 4,   // PlugInFlags, and from bit 3 on the number of side-chain inputs

    // Of a chain's head.
    kWordNumMembers = 5,
    kWordFirstMember = 7, // its program, behind the address of its first block; then every other word

    // Of the input strip in a unit's mixer.
    kWordDelayCompLength = 5,
    kWordDelayComp = 8,
    kWordSendDelay = 16,
    kWordSmoothing = 22,

    // Of the sample programs, one of which can be such a strip.
    kWordSampleRate = 23, // a float: the rate of their host, which needn't be the card's
    kWordFirstParameter = 24
};

enum PlugInFlags : uint32_t
{
    kFlagBypass = 1,
    kFlagASIOSend = 4
};
constexpr uint32_t kSideChainShift = 3;
constexpr uint32_t kPlugInStart = 0x40000000;

inline uint32_t FloatBits (float value)
{
    uint32_t bits;
    std::memcpy (&bits, &value, sizeof (bits));
    return bits;
}
