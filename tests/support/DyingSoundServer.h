#pragma once

#include <atomic>

/** What a test does with the sound server behind ALSA's "dying" device, and what that hears. */
struct DyingSoundServer
{
    std::atomic<int> number{ 0 };    ///< another one has no use for devices that were opened before
    std::atomic<int> pieceTime{ 0 }; ///< takes and brings so many milliseconds at once; 0: evenly
    std::atomic<bool> isStandingStill{ false };

    std::atomic<long> framesHeard{ 0 };     ///< by the one that lives
    std::atomic<long> framesOfSilence{ 0 }; ///< after it has heard something
    std::atomic<int> framesWaiting{ 0 };    ///< of the loudspeakers' sound, just before it takes a piece
};
