#pragma once

#include <atomic>

/** What a test does with the sound server behind ALSA's "dying" device, and what that hears. */
struct DyingSoundServer
{
    std::atomic<int> number{ 0 };       ///< another one has no use for devices that were opened before
    std::atomic<long> framesHeard{ 0 }; ///< by the one that lives
};
