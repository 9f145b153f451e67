#include "ProgramSound.h"

#include <algorithm>

bool ProgramSound::allocate (uint32_t sampleRate, uint32_t channels, uint32_t periodFrames,
                             uint32_t numFrames)
{
    programRate = sampleRate;
    numChannels = channels;
    do // the rate may change at this very moment
    {
        cardRate = stream.format().sampleRate;
        if (cardRate == 0 || ! allocateFor (periodFrames, numFrames))
            return false;
    } while (stream.sampleRate() != cardRate);
    return true;
}

bool ProgramSound::allocateFor (uint32_t periodFrames, uint32_t numFrames)
{
    converter = nullptr;
    if (cardRate == programRate)
        return stream.allocate (numChannels, periodFrames, numFrames);

    converter = stream.direction == ProgramStream::kPlay
                    ? std::make_unique<RateConverter> (programRate, cardRate)
                    : std::make_unique<RateConverter> (cardRate, programRate);
    for (bufferFrames = 1; bufferFrames < numFrames + 2 * converter->reach();)
        bufferFrames *= 2;
    buffer.assign (size_t (bufferFrames) * numChannels, 0.0f);
    const auto atCardRate = [this] (uint32_t frames)
    { return uint32_t (uint64_t (frames) * cardRate / programRate) + 1; };
    return stream.allocate (numChannels, atCardRate (periodFrames),
                            atCardRate (numFrames) + 2 * converter->reach());
}

void ProgramSound::prepare()
{
    stream.prepare();
    std::fill (buffer.begin(), buffer.end(), 0.0f);
    converted = 0;
}

uint64_t ProgramSound::position() const
{
    const uint64_t passed = stream.position();
    if (converter == nullptr)
        return passed;
    return stream.direction == ProgramStream::kPlay ? passed * programRate / cardRate
                                                    : converter->numOutputs (passed);
}

float* ProgramSound::frames (uint64_t frame, uint32_t& count)
{
    if (converter == nullptr)
        return stream.frames (frame, count);
    const uint64_t slot = frame & (bufferFrames - 1);
    count = uint32_t (std::min<uint64_t> (count, bufferFrames - slot));
    float* const samples = &buffer[size_t (slot) * numChannels];
    if (stream.direction == ProgramStream::kRecord)
        for (uint32_t i = 0; i < count; ++i)
            converter->convert (stream.ring(), frame + i, samples + size_t (i) * numChannels);
    return samples;
}

void ProgramSound::setEnd (uint64_t frame, bool isLast)
{
    if (converter == nullptr)
    {
        stream.setEnd (frame);
        return;
    }
    if (isLast)
        for (uint64_t i = 0; i < 2 * converter->reach(); ++i, ++frame)
            std::fill_n (&buffer[size_t (frame & (bufferFrames - 1)) * numChannels], numChannels, 0.0f);
    for (const uint64_t end = converter->numOutputs (frame); converted < end; ++converted)
    {
        uint32_t count = 1;
        converter->convert ({ buffer.data(), 0, bufferFrames - 1, numChannels }, converted,
                            stream.frames (converted, count));
    }
    stream.setEnd (converted);
}

void ProgramSound::wakeAt (uint64_t frame)
{
    stream.wakeAt (converter == nullptr ? frame : frame * cardRate / programRate + 1 + converter->reach());
}
