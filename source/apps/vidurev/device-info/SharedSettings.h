#pragma once

#include <cstdint>

/** Settings that all programs of the system share, in the store of the access library. */
namespace SharedSettings
{
/** The stored value, or `fallback` when there is none. */
std::uint32_t Get (const char* name, std::uint32_t fallback);

/** True when the value was stored. */
bool Set (const char* name, std::uint32_t value);
} // namespace SharedSettings
