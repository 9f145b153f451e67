#pragma once

#include "ZTToolkit.h"

/** For work that would keep the message thread waiting. */
namespace ZTBackground
{
/** Carries out work that takes the processor its time, then calls `finished` on the message thread. Whatever has begun is
    carried out before the program ends. The message thread comes first; then all may call. */
void run (std::function<void()> work, std::function<void()> finished = {});

/** The same for work that waits, as for a disk. It keeps nobody's calculations from being done, and may wait for those. */
void wait (std::function<void()> work, std::function<void()> finished = {});
} // namespace ZTBackground
