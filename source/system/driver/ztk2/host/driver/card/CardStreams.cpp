#include "driver/card/CardStreams.h"

#include "driver/card/CardMixer.h"
#include "driver/card/CardSamples.h"
#include <algorithm>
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

CardStreams::CardStreams (const CardModel& cardModel, CardMixer& cardMixer)
    : model (cardModel), mixer (cardMixer), sockets (cardModel)
{
    ::sem_init (&started, 0, 0);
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
    ending = true;
    ::sem_post (&started);
    thread.join();
    ::sem_destroy (&started);
}

void CardStreams::start (Format newFormat)
{
    stop();
    running = newFormat.streams();
    format.publish (std::make_unique<Format> (std::move (newFormat)));
    ::sem_post (&started);
}

/** Afterwards the card reaches for the computer's memory no more. */
void CardStreams::stop()
{
    running = false;
    format.publish (std::make_unique<Format>());
    numMoved = 0;
}

// ---- the thread ----

void CardStreams::run()
{
    constexpr uint32_t maxLateSteps = 2;
    constexpr std::chrono::nanoseconds maxLateWithDevice{ int64_t (1e9 * CardSoundDevice::kDistance) };
    CardSample::flushTinyNumbers();
    Clock::time_point next = Clock::now();
    while (! ending)
    {
        const uint32_t rate = sampleRate;
        const auto duration = std::chrono::nanoseconds (uint64_t (move()) * 1000000000 / rate);
        const auto maxLate = sockets.hasDevice() ? maxLateWithDevice : maxLateSteps * duration;
        next = std::max (next + duration, Clock::now() - maxLate);
        const auto time = next.time_since_epoch();
        const auto seconds = std::chrono::duration_cast<std::chrono::seconds> (time);
        const timespec until{ seconds.count(), std::chrono::nanoseconds (time - seconds).count() };
        if (::sem_clockwait (&started, CLOCK_MONOTONIC, &until) == 0)
            next = Clock::now(); // the first program doesn't wait for the end of a long step
    }
}

/** Short steps while a program listens, long ones to save power. */
uint32_t CardStreams::move()
{
    constexpr uint32_t shortStep = 16, longStep = 128;
    CardDesk& desk = mixer.desk();
    const auto current = format.read();
    const uint32_t rate = sampleRate;
    const uint32_t numFrames =
        (current->streams() ? shortStep : longStep) * std::clamp (rate / 44100, 1u, 4u);
    desk.clearInputs (numFrames);
    sockets.fillInputs (desk, numFrames, rate);
    if (current->streams())
        takePlayed (*current, numFrames);
    desk.process (*mixer.factors().read(), *mixer.strips().read(), numFrames, rate);
    sockets.takeOutputs (desk, numFrames, rate);
    if (! current->streams())
        return numFrames;
    giveRecorded (*current, numFrames);
    numMoved += numFrames;
    return numFrames;
}

void CardStreams::copy (const CardStreamBuffer& buffer, uint32_t bufferFrames, uint32_t numFrames,
                        bool toComputer)
{
    const uint64_t first = numMoved % bufferFrames;
    const auto beforeEnd = uint32_t (std::min<uint64_t> (numFrames, bufferFrames - first));
    buffer.copy (first, beforeEnd, samples.data(), toComputer);
    buffer.copy (0, numFrames - beforeEnd, samples.data() + size_t (beforeEnd) * buffer.numChannels,
                 toComputer);
}

void CardStreams::takePlayed (const Format& current, uint32_t numFrames)
{
    const uint32_t numChannels = current.outputs.numChannels;
    copy (current.outputs, current.numFrames, numFrames, false);
    for (uint32_t channel = 0; channel < numChannels; ++channel)
        lastOutputs[channel] = samples[size_t (numFrames - 1) * numChannels + channel];
    for (uint32_t channel = 0; channel < std::min<size_t> (numChannels, model.outputChannels.size());
         ++channel)
        if (const CardSignal signal = model.outputChannels[channel].signal; signal.exists())
        {
            float* const to = mixer.desk().played (signal);
            for (uint32_t i = 0; i < numFrames; ++i)
                to[i] = CardSample::toFloat (samples[size_t (i) * numChannels + channel]);
        }
}

void CardStreams::giveRecorded (const Format& current, uint32_t numFrames)
{
    const uint32_t numChannels = current.inputs.numChannels;
    for (uint32_t channel = 0; channel < numChannels; ++channel)
    {
        const float* const from = channel < model.inputChannels.size()
                                      ? mixer.desk().recorded (model.inputChannels[channel].signal)
                                      : nullptr;
        for (uint32_t i = 0; i < numFrames; ++i)
            samples[size_t (i) * numChannels + channel] =
                from != nullptr ? CardSample::fromFloat (from[i]) : 0;
    }
    copy (current.inputs, current.numFrames, numFrames, true);
}
