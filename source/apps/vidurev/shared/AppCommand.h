#pragma once

#include <cstdint>

/** What programs of this system send one another through the root's kPropAppCommand: who sends, to whom,
    and the number of an application command. */
namespace AppCommand
{
enum Program : std::uint8_t
{
    kMixerEngine = 2,
    kSessionRecall = 3,
    kConsoleShell = 4,
    kCoreAudioPanel = 5
};

constexpr std::uint64_t Make (Program sender, Program target, std::uint32_t command)
{
    return (std::uint64_t) sender << 56 | (std::uint64_t) target << 48 | command;
}

/** Whether the engine is meant; the byte below the target must be 0. */
constexpr bool IsForMixerEngine (std::uint64_t value)
{
    return (value & 0x00FFFF0000000000) == (std::uint64_t) kMixerEngine << 48;
}

constexpr Program SenderOf (std::uint64_t value) { return (Program) (value >> 56); }
constexpr std::uint32_t CommandOf (std::uint64_t value) { return (std::uint32_t) value; }
} // namespace AppCommand
