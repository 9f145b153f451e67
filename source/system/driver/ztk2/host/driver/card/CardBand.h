#pragma once

#include <cstdint>

/** A small band that plays a song over and over, a musician for each analog input: something to mix where nobody plays.
    Nothing of it is stored; it is soft, and hardly any of it lies above 5 kHz.

    For the thread that moves the card's samples.
*/
class CardBand
{
public:
    static constexpr uint32_t kNumMusicians = 8;

    /** Goes on where the last call ended. The number of frames is a multiple of 16. */
    void play (uint32_t musician, float* samples, uint32_t numFrames, uint32_t sampleRate);

private:
    static constexpr uint32_t kMaxNotes = 3;
    static constexpr uint32_t kBlock = 16; ///< frames with the same pitch

    struct Player
    {
        double time = 0;            ///< in sixteenths
        uint32_t step = 0xFFFFFFFF; ///< the one that sounds
        double hertz[kMaxNotes] = {};
        float sines[kMaxNotes] = {}, cosines[kMaxNotes] = { 1, 1, 1 };
        float struck = 0, loudness = 0; ///< what a note still has, and what is heard of it
        float noise[2] = {};
        uint32_t random = 1;
    };
    void playBlock (uint32_t musician, float* samples, uint32_t sampleRate);

    Player players[kNumMusicians];
};
