#pragma once

#include "ZTToolkit.h"

#include <cstdint>
#include <set>

/** Device hardware identifiers as numbers and as text. A mixer whose unit is away reports the unit's
    identifier with the top bit set; settings are kept under the identifier without it. */
namespace HardwareIds
{
using Set = std::set<std::uint64_t>;

inline constexpr std::uint64_t offlineBit = std::uint64_t (1) << 63;

/** Mixers that stand in for units have identifiers from 1 to this one. */
inline constexpr std::uint64_t lastSoftwareId = 32766;

/** The identifier of a mixer that was made without a unit, and of any other until it has its own. */
inline constexpr std::uint64_t noUnitYet = lastSoftwareId;

constexpr std::uint64_t withoutOfflineBit (std::uint64_t id) { return id & ~offlineBit; }

/** Whether the identifier stands in for one of a unit. */
constexpr bool isMakeshift (std::uint64_t id)
{
    return withoutOfflineBit (id) != 0 && withoutOfflineBit (id) <= lastSoftwareId;
}

/** 0 for a text that doesn't begin with digits. */
std::uint64_t fromDecimal (const juce::String&);
std::uint64_t fromHex (const juce::String&);

juce::String toDecimal (std::uint64_t);

/** Lower-case digits without a prefix. */
juce::String toHex (std::uint64_t);
} // namespace HardwareIds
