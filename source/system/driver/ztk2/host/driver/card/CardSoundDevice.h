#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

/** One direction of the computer's own sound card, with two channels: what hears the card's monitors, or speaks into its
    first inputs.

    It has a clock of its own. A ring and a converter, whose ratio follows both clocks, lie between it and the card. A thread
    of its own waits for the device; a device that is missing, goes away or hangs costs the card nothing, and is tried again
    every second.
*/
class CardSoundDevice
{
public:
    enum Direction
    {
        kSpeakers,
        kMicrophone
    };

    CardSoundDevice (Direction direction, std::string alsaName);
    ~CardSoundDevice();

    // ---- for the thread that moves the card's samples ----

    void play (const float* left, const float* right, uint32_t numFrames, uint32_t sampleRate);

    /** Silence as long as there is no device. */
    void record (float* left, float* right, uint32_t numFrames, uint32_t sampleRate);

private:
    struct Link;

    const std::shared_ptr<Link> link; // the thread's, too: it may hang longer than this object lives
};
