#pragma once

#include <cstdint>
#include <vector>

class CMxMixer;

/** The units' mixers, as they stand now; none before the engine has started. */
namespace Mixers
{
std::vector<CMxMixer*> all();        ///< in storage order
std::vector<CMxMixer*> byPosition(); ///< the master's first
CMxMixer* at (unsigned position);    ///< null where there is a gap

/** By its identifier as the mixer has it, offline mark included; null without one. */
CMxMixer* find (std::uint64_t id);

int countOnline();

/** Whether the units are those on FireWire. */
bool useFirewire();
} // namespace Mixers
