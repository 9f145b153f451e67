#include "driver/card/CardStreams.h"

#include "driver/card/CardClock.h"
#include "driver/card/CardDistance.h"
#include "driver/card/CardMixer.h"
#include "driver/card/CardSamples.h"
#include <algorithm>
#include <cstring>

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

CardStreams::CardStreams (const CardModel& cardModel, CardMixer& cardMixer, CardClock& cardClock)
    : model (cardModel), mixer (cardMixer), sockets (cardModel), clock (cardClock)
{
}

void CardStreams::start (Format newFormat)
{
    stop();
    newFormat.started = Clock::now();
    running = newFormat.streams();
    format.publish (std::make_unique<Format> (std::move (newFormat)));
    isUrgent = true;
    clock.hurry();
}

/** Afterwards the card reaches for the computer's memory no more. */
void CardStreams::stop()
{
    running = false;
    format.publish (std::make_unique<Format>());
    numMoved = 0;
}

// ---- the clock's thread ----

CardDesk& CardStreams::desk() { return mixer.desk(); }

bool CardStreams::isDue()
{
    const auto now = Clock::now();
    if (isUrgent.exchange (false))
        next = std::min (next, now);
    return next <= now;
}

CardStreams::Step CardStreams::beginStep (bool isListenedTo, bool areOthersReady)
{
    // The longest, too, is shorter than the 8 ms between two reports of the levels: each of them has something to tell.
    constexpr uint32_t shortStep = 16, stepWithDevice = 128, longStep = 256, maxLateSteps = 2;
    constexpr std::chrono::nanoseconds maxLateWithDevice{ int64_t (1e9 * CardDistance::kReserve) };
    const uint32_t rate = sampleRate;
    const bool hasDevice = sockets.hasDevice();
    const uint32_t numFrames = (isListenedTo ? shortStep
                                : hasDevice  ? stepWithDevice
                                             : longStep)
                               * std::clamp (rate / 44100, 1u, 4u);
    const auto duration = std::chrono::nanoseconds (uint64_t (numFrames) * 1000000000 / rate);
    const auto maxLate = hasDevice ? maxLateWithDevice : maxLateSteps * duration;
    next = std::max (next, Clock::now() - maxLate) + duration;
    const auto current = format.read();
    const bool streams = current->streams() && (areOthersReady || numMoved > 0);
    return { numFrames, rate, streams, numMoved, next };
}

/** Linked cards are started one after the other. Whoever is early waits, and whoever is late begins where the leader is. */
void CardStreams::takeInputs (const Step& step, bool follows)
{
    constexpr auto longestWait = std::chrono::milliseconds (200);
    const auto current = format.read();
    isMoving = current->streams() && (step.streams || Clock::now() - current->started > longestWait);
    if (isMoving && follows && step.streams)
        numMoved = step.position;
    if (follows)
        next = step.next; // to keep the pace when the leader goes
    desk().clearInputs (step.numFrames);
    sockets.fillInputs (desk(), step.numFrames, step.sampleRate);
    if (isMoving)
        takePlayed (*current, step.numFrames);
    desk().mixInputs (*mixer.factors().read(), *mixer.strips().read(), step.numFrames, step.sampleRate);
}

void CardStreams::finishMixes() { desk().finishMixes (*mixer.factors().read(), *mixer.strips().read()); }

void CardStreams::giveOutputs (const Step& step)
{
    const auto current = format.read();
    desk().finishOutputs (*mixer.factors().read());
    sockets.takeOutputs (desk(), step.numFrames, step.sampleRate);
    if (! isMoving || ! current->streams())
        return;
    giveRecorded (*current, step.numFrames);
    numMoved += step.numFrames;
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
    int32_t converted[CardDesk::kMaxFrames];
    for (uint32_t channel = 0; channel < numChannels; ++channel)
    {
        if (channel < model.inputChannels.size())
        {
            const float* const from = mixer.desk().recorded (model.inputChannels[channel].signal);
            for (uint32_t i = 0; i < numFrames; ++i)
                converted[i] = CardSample::fromFloat (from[i]);
        }
        else
        {
            std::fill_n (converted, numFrames, 0);
        }
        for (uint32_t i = 0; i < numFrames; ++i)
            samples[size_t (i) * numChannels + channel] = converted[i];
    }
    copy (current.inputs, current.numFrames, numFrames, true);
}
