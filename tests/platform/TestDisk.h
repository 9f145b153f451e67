#pragma once

#include <string>
#include <vector>

/** What the system's calls do to the disk in these tests. */
namespace TestDisk
{
extern std::vector<std::string> synced; ///< what had reached the disk, in order
extern bool isBroken, hasLinks;
extern int mostMicroseconds; ///< that it takes its time for

/** Cuts the power: what has not reached the disk is shorter, or ends in zeros. No program may be writing. */
void cutPower (const std::string& folder);
} // namespace TestDisk
