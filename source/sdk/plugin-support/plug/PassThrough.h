#pragma once

#include <cstdint>
#include <vector>

/** The sound past a DSP, as late as it would come back from one: the host goes on making up for that delay.

    It hears the sound that a DSP processes, too, so that a track stays in step when its DSP goes. Processing allocates
    nothing; a new delay is a new object.
*/
class PassThrough
{
public:
    static constexpr int numChannels = 2;

    /** In frames. */
    PassThrough (uint32_t soundDelay, uint32_t longestBlock);

    int longestBlock() const { return blockFrames; }

    /** Takes the next block, from `first` on. To be called before anybody writes to the outputs, which may be the same
        memory. A channel without an input is silent.
    */
    void hear (const float* const* inputs, int numInputs, int first, int numFrames);

    /** The frame of the last block that was heard, as late as it has to be. */
    float at (int channel, int frame) const
    {
        return ring[size_t (channel)][(position - size_t (lastFrames) - delay + size_t (frame)) & mask];
    }

private:
    const uint32_t delay;
    const int blockFrames;
    size_t mask = 0, position = 0;
    int lastFrames = 0;
    std::vector<float> ring[numChannels];
};
