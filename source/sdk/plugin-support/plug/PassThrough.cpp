#include "plug/PassThrough.h"

PassThrough::PassThrough (uint32_t soundDelay, uint32_t longestBlock)
    : delay (soundDelay), blockFrames (int (longestBlock))
{
    size_t length = 1;
    while (length < size_t (delay) + longestBlock)
        length *= 2;
    mask = length - 1;
    for (auto& channel : ring)
        channel.resize (length);
}

void PassThrough::hear (const float* const* inputs, int numInputs, int first, int numFrames)
{
    for (int channel = 0; channel < numChannels; ++channel)
    {
        const float* const input = channel < numInputs ? inputs[channel] : nullptr;
        for (int frame = 0; frame < numFrames; ++frame)
            ring[channel][(position + size_t (frame)) & mask] =
                input != nullptr ? input[first + frame] : 0.0f;
    }
    position += size_t (numFrames);
    lastFrames = numFrames;
}
