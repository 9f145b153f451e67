#pragma once

#include "ProgramStream.h"
#include "RateConverter.h"

/** The samples of a ProgramStream at the rate that the program has chosen. It is the card's, unless the mixer has changed
    that meanwhile: then they are converted, and the program plays on as before.
*/
class ProgramSound
{
public:
    explicit ProgramSound (ProgramStream& programStream) : stream (programStream) {}

    /** False when the driver refuses. */
    bool allocate (uint32_t sampleRate, uint32_t channels, uint32_t periodFrames, uint32_t bufferFrames);

    /** Frame 0 is written after this. */
    void prepare();

    /** The card has passed this many frames of the program. */
    uint64_t position() const;

    /** Where a frame lies, and how many of the wanted ones lie behind it. */
    float* frames (uint64_t frame, uint32_t& count);

    /** Frames up to this one may be played; after the last one comes silence. */
    void setEnd (uint64_t frame, bool isLast);

    /** See ProgramStream. */
    void wakeAt (uint64_t frame);

private:
    bool allocateFor (uint32_t periodFrames, uint32_t numFrames);

    ProgramStream& stream;
    uint32_t programRate = 0, cardRate = 0, numChannels = 0;
    std::unique_ptr<RateConverter> converter; // null: the rates are the same
    std::vector<float> buffer;                // at the program's rate
    uint64_t bufferFrames = 0;                // a power of two
    uint64_t converted = 0;                   // card's frames that are written
};
