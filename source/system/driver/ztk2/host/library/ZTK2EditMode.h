#pragma once

#include <cstdint>

/** The word in the settings store that says how knobs and modifier keys work in all programs of the maker. */
namespace ZTK2EditMode
{
constexpr const char* kPath = "Software\\Zentara Audio\\Brannic Plugins\\ZTK QuilletTopo";
constexpr const char* kName = "EditMode";

enum KnobMode : uint32_t
{
    kCircular = 0,
    kRelativeCircular = 1,
    kLinear = 2
};

constexpr uint32_t kKnobModeBits = 0x0FFF, kFlagBits = 0xF000;
constexpr uint32_t kHostDecides = 0x1000; ///< whoever hosts a plug-in chooses, where he can
constexpr uint32_t kOptionKey = 0x2000;   ///< Option, and not Command, sets a control to its default
} // namespace ZTK2EditMode
