#pragma once

#include <cstdint>

/** The mixer window of an interface: offsets from kRegMixerWindow. */
enum PcieMixerRegister : uint32_t
{
    kMixerHostSequence = 0x08,     // the host has written settings
    kMixerConsumedSequence = 0x0C, // the unit has taken them over
    kMixerReadbackReady = 0x10,    // the unit sets it to 1, the host back to 0
    kMixerReadback = 0x14          // 40 words
};

constexpr uint32_t kNumMixerSettings = 35;

/** Each setting has two registers: the lower halves of mask and value, then the upper ones. */
constexpr uint32_t PcieMixerSetting (uint32_t word)
{
    return (word < 16 ? 0xB4 : word < 32 ? 0xBC : 0xC0) + 8 * word;
}
