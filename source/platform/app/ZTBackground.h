#pragma once

#include "ZTToolkit.h"

/** For work that would keep the message thread waiting, such as for a disk. */
namespace ZTBackground
{
/** Carries out the work on another thread, then calls `finished` on the message thread. Whatever has begun is carried
    out before the program ends. */
void run (std::function<void()> work, std::function<void()> finished = {});
} // namespace ZTBackground
