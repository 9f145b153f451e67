#pragma once

#include "interface/ZTK2Status.h"

#include <array>

/** What a program and the driver find in the memory that they share for a plug-in on a DSP. */
namespace ZTK2PluginRings
{
constexpr uint32_t kTickSize = 64;         // samples
constexpr uint32_t kTickWords = 128;       // of the rings, for the samples and what goes with them
constexpr uint32_t kParameterWords = 1024; // of one sub-plug-in and request
constexpr uint32_t kReadbackWords = 512;   // the same

// An output tick: a header, the samples. Both ends show whether the DSP has written it.
constexpr uint32_t kOutputHeader = 0x80020044;
constexpr uint32_t kOutputHeaderWords = 4;
constexpr uint32_t kNotWritten = 0xCCCCCCCC;
constexpr uint32_t kNotFinished = 0xFFFFDEAD;

/** The header's last word when the DSP has stopped: this, and by which fault. */
constexpr uint32_t kOutputError = 0xF0060000;

/** What the faults of a DSP mean, by number. */
constexpr std::array<ZTK2Status, 10> kFaults{ kZTK2OK,
                                              kZTK2ErrUnplugged,
                                              kZTK2ErrStreamCorrupt,
                                              kZTK2ErrCommandOverflow,
                                              kZTK2ErrBusReset,
                                              kZTK2ErrCommandSequence,
                                              kZTK2ErrCorruptFrame,
                                              kZTK2ErrStreamCorrupt,
                                              kZTK2ErrDSPStopped,
                                              kZTK2ErrInterruptTimeout };

/** In front of each region that a plug-in reports, with the number of words. */
constexpr uint32_t kReadbackHeader = 0x80010000;
} // namespace ZTK2PluginRings
