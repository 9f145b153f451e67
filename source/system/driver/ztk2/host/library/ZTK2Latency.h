#pragma once

#include <cstdint>

/** What processing on the units costs, in samples, for a host that hands over `frames` at a time. DSP
    plug-ins work in blocks of 64.
*/
namespace ZTK2Latency
{
/** How far calls of that many frames run out of step with the blocks. */
uint32_t Offset (uint32_t frames);

/** `strict`: the host may change its block size from call to call. */
uint32_t Of (uint32_t frames, bool forOutput, bool strict);
} // namespace ZTK2Latency
