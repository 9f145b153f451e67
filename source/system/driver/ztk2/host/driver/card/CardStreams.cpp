#include "driver/card/CardStreams.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <pthread.h>

void CardStreamBuffer::copy (uint64_t firstFrame, uint32_t numFrames, int32_t* samples, bool toComputer) const
{
    auto* bytes = reinterpret_cast<uint8_t*> (samples);
    uint64_t offset = firstFrame * numChannels * sizeof (int32_t);
    size_t left = size_t (numFrames) * numChannels * sizeof (int32_t);
    while (left > 0)
    {
        const size_t piece = std::min<size_t> (left, kPageSize - offset % kPageSize);
        const Page& page = pages[offset / kPageSize % pages.size()];
        uint8_t* const memory = page.address != nullptr ? page.address + offset % kPageSize : nullptr;
        if (memory == nullptr)
            std::memset (bytes, 0, toComputer ? 0 : piece);
        else
            std::memcpy (toComputer ? memory : bytes, toComputer ? bytes : memory, piece);
        bytes += piece;
        offset += piece;
        left -= piece;
    }
}

CardStreams::CardStreams()
{
    thread = std::thread (
        [this]
        {
            sched_param parameters{};
            parameters.sched_priority = 40;
            ::pthread_setschedparam (::pthread_self(), SCHED_FIFO, &parameters); // where the user may have it
            ::pthread_setname_np (::pthread_self(), "card-streams");
            run();
        });
}

CardStreams::~CardStreams()
{
    stop();
    {
        const std::lock_guard<std::mutex> held (lock);
        ending = true;
    }
    changed.notify_all();
    thread.join();
}

void CardStreams::start (Format newFormat)
{
    stop();
    const std::lock_guard<std::mutex> held (lock);
    format = std::move (newFormat);
    sampleRate = format.sampleRate;
    numMoved = 0;
    running = ! format.outputs.pages.empty() && ! format.inputs.pages.empty();
    changed.notify_all();
}

void CardStreams::stop()
{
    running = false;
    while (moving)
        std::this_thread::sleep_for (std::chrono::microseconds (20));
    numMoved = 0;
}

void CardStreams::feed (std::shared_ptr<const CardSound> sound)
{
    const std::lock_guard<std::mutex> held (socketLock);
    auto changedSockets = std::make_unique<Sockets> (*sockets.read());
    changedSockets->sound = std::move (sound);
    changedSockets->soundStart = numHeard;
    sockets.publish (std::move (changedSockets));
}

std::shared_ptr<CardRecorder> CardStreams::record (std::shared_ptr<CardRecorder> recorder)
{
    const std::lock_guard<std::mutex> held (socketLock);
    auto changedSockets = std::make_unique<Sockets> (*sockets.read());
    std::swap (changedSockets->recorder, recorder);
    sockets.publish (std::move (changedSockets));
    return recorder;
}

// ---- the thread ----

void CardStreams::run()
{
    constexpr uint32_t maxLateSteps = 2;
    std::unique_lock<std::mutex> held (lock);
    while (! ending)
    {
        if (! running)
        {
            changed.wait (held, [this] { return ending || running; });
            continue;
        }
        held.unlock();
        Clock::time_point next = Clock::now();
        while (running)
        {
            moving = true;
            const uint32_t step = stepFrames();
            const auto duration = std::chrono::nanoseconds (uint64_t (step) * 1000000000 / sampleRate);
            if (running)
            {
                move (numMoved, step);
                numMoved += step;
                numHeard += step;
            }
            moving = false;
            next = std::max (next + duration, Clock::now() - maxLateSteps * duration);
            std::this_thread::sleep_until (next);
        }
        held.lock();
    }
}

void CardStreams::move (uint64_t firstFrame, uint32_t numFrames)
{
    const uint64_t first = firstFrame % format.numFrames;
    const auto beforeEnd = uint32_t (std::min<uint64_t> (numFrames, format.numFrames - first));
    const auto forBoth = [&] (const CardStreamBuffer& buffer, int32_t* samples, bool toComputer)
    {
        buffer.copy (first, beforeEnd, samples, toComputer);
        buffer.copy (0, numFrames - beforeEnd, samples + size_t (beforeEnd) * buffer.numChannels, toComputer);
    };
    forBoth (format.outputs, outputs.data(), false);
    const int32_t* const last = outputs.data() + size_t (numFrames - 1) * format.outputs.numChannels;
    for (uint32_t channel = 0; channel < format.outputs.numChannels; ++channel)
        lastOutputs[channel] = last[channel];

    const auto current = sockets.read();
    if (current->recorder != nullptr)
        current->recorder->write (outputs.data(), numFrames, format.outputs.numChannels);
    fillInputs (*current, firstFrame, numFrames);
    forBoth (format.inputs, inputs.data(), true);
}

void CardStreams::fillInputs (const Sockets& current, uint64_t firstFrame, uint32_t numFrames)
{
    constexpr uint32_t numTones = 8;
    constexpr double toneStep = 0.0627;
    const CardSound* const sound = current.sound.get();
    const uint64_t soundFrame = numHeard - current.soundStart;
    const uint32_t numInputs = format.inputs.numChannels;
    for (uint32_t i = 0; i < numFrames; ++i)
    {
        double tones[numTones];
        for (uint32_t tone = 0; tone < numTones; ++tone)
            tones[tone] = std::sin (double (firstFrame + i) * toneStep * (1 + tone)) * 0x7FFFFFFF;
        for (uint32_t channel = 0; channel < numInputs; ++channel)
        {
            int32_t& sample = inputs[size_t (i) * numInputs + channel];
            const uint32_t source = channel < format.returns.size() ? format.returns[channel] : kNoChannel;
            if (sound != nullptr && channel < sound->numChannels)
                sample = sound->sample (soundFrame + i, channel);
            else if (source < format.outputs.numChannels)
                sample = outputs[size_t (i) * format.outputs.numChannels + source];
            else
                sample = int32_t (toneLevels[channel % kNumTones] * tones[channel % numTones]);
        }
    }
}
