#include "driver/card/CardAudio.h"

#include "driver/card/VirtualCard.h"
#include "driver/pcie/PcieAudioRegisters.h"
#include "driver/pcie/PcieRegisters.h"
#include "interface/ZTK2Records.h"
#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace
{
constexpr uint32_t kVectorNotification = 32;
constexpr uint32_t kVectorPeriodic = 62;
constexpr uint32_t kVectorEndOfBuffer = 63;
constexpr uint32_t kClockLocked = 1;
constexpr uint32_t kInternalClock = 12;
constexpr uint32_t kClockSources = 0x10A10078; // S/PDIF, ADAT, word clock, internal
constexpr char kClockNames[] = "S/PDIF\\-\\-\\-\\-\\ADAT\\-\\Word Clock\\-\\-\\-\\-\\Internal\\\\";
constexpr uint32_t kOutputLatency = 46;
constexpr uint32_t kInputLatency = 42;

constexpr uint32_t info (uint32_t word) { return kAudioInfo + 4 * word; }
} // namespace

void CardAudio::doorbell (uint32_t request)
{
    const std::lock_guard<std::mutex> held (lock);
    requests.push_back (request);
}

void CardAudio::setSilent (bool shouldBeSilent)
{
    const std::lock_guard<std::mutex> held (lock);
    silent = shouldBeSilent;
}

bool CardAudio::isRunning() const
{
    const std::lock_guard<std::mutex> held (lock);
    return running;
}

int32_t CardAudio::lastOutputSample (uint32_t channel) const
{
    const std::lock_guard<std::mutex> held (lock);
    return channel < outputSamples.size() ? outputSamples[channel] : 0;
}

void CardAudio::run (Clock::time_point now)
{
    const std::lock_guard<std::mutex> held (lock);
    while (! requests.empty())
    {
        const uint32_t request = requests.front();
        requests.pop_front();
        if (! silent)
            answer (request);
    }
    postWaitingFlags();
    takeCLICommand();
    if (! running)
        return;

    const uint64_t frame = frameAt (now);
    const uint32_t frames = framesPerBuffer();
    if (frame / frames != framesMoved / frames)
        card.raise (kVectorEndOfBuffer);
    moveSamples (frame, now);
    if (const uint32_t interval = card.get (kAudioPeriodicInterval); interval != 0)
        if (std::exchange (lastPeriod, frame / (uint64_t (interval) + 1)) != lastPeriod)
            card.raise (kVectorPeriodic);
}

// ---- the firmware's answers ----

void CardAudio::answer (uint32_t request)
{
    switch (request)
    {
        case kDoorbellConnect:
            if (card.get (info (kInfoConnectRequest)) == kAudioConnectionMagic)
                connect();
            break;
        case kDoorbellClock:
            changeClock();
            break;
        case kDoorbellPhase:
            post (kAudioFlagPhaseTaken);
            break;
        default:
            break;
    }
}

void CardAudio::connect()
{
    if (card.get (info (kInfoClock)) == 0)
        card.set (info (kInfoClock), kInternalClock | 1 << 8);
    card.set (info (kInfoClockStatus), kClockLocked);
    card.set (info (kInfoSampleRate), sampleRate());
    card.set (info (kInfoClockSources), kClockSources);
    card.set (info (kInfoOutputLatency), kOutputLatency);
    card.set (info (kInfoInputLatency), kInputLatency);

    char names[kNumClockNameWords * 4] = {};
    std::memcpy (names, kClockNames, sizeof (kClockNames));
    for (uint32_t i = 0; i < kNumClockNameWords; ++i)
    {
        uint32_t word;
        std::memcpy (&word, names + 4 * i, sizeof (word));
        card.set (info (kInfoClockNames + i), word);
    }

    const auto writeChannels =
        [this] (uint32_t block, uint32_t countWord, const std::vector<uint16_t>& channels)
    {
        card.set (block + 4 * countWord, uint32_t (channels.size()));
        for (uint32_t i = 0; i < channels.size(); i += 2)
            card.set (block + 4 * (kChannelsIDs + i / 2),
                      channels[i] | (i + 1 < channels.size() ? uint32_t (channels[i + 1]) << 16 : 0));
    };
    writeChannels (kAudioInputs, kChannelsInputCount, card.model().inputChannels);
    writeChannels (kAudioOutputs, kChannelsOutputCount, card.model().outputChannels);
    post (kAudioFlagConnected);
}

void CardAudio::changeClock()
{
    card.set (info (kInfoSampleRate), sampleRate());
    card.set (info (kInfoClockStatus), kClockLocked);
    post (kAudioFlagSampleRate | kAudioFlagClockChanged);
}

uint32_t CardAudio::sampleRate() const
{
    const uint32_t rate = ZTK2SampleRateToHz (ZTK2SampleRate (card.get (info (kInfoClock)) >> 8 & 0xFF));
    return rate != 0 ? rate : 44100;
}

void CardAudio::post (uint32_t flags)
{
    waitingFlags |= flags;
    postWaitingFlags();
}

/** The driver takes one set of flags before it gets the next. */
void CardAudio::postWaitingFlags()
{
    if (waitingFlags == 0 || card.get (info (kInfoFlags)) != 0)
        return;
    card.set (info (kInfoFlags), std::exchange (waitingFlags, 0));
    card.raise (kVectorNotification);
}

void CardAudio::takeCLICommand()
{
    constexpr uint32_t maxLength = 127;
    const uint32_t length = std::min (card.get (kAudioCLICommandLength), maxLength);
    if (length == 0 || card.get (kAudioCLIEnable) == 0)
        return;
    for (uint32_t i = 0; i <= length / 4; ++i)
        card.set (kAudioCLIResponse + 4 * i, card.get (kAudioCLICommand + 4 * i));
    card.set (kAudioCLIResponseLength, length);
    card.set (kAudioCLICommandLength, 0);
}

// ---- the streams ----

void CardAudio::controlWritten (uint32_t value, Clock::time_point now)
{
    const std::lock_guard<std::mutex> held (lock);
    const bool run = value == kAudioRun || value == kAudioRunFromSource10;
    if (run && ! running)
    {
        startedAt = now;
        framesMoved = lastPeriod = 0;
    }
    running = run;
}

uint32_t CardAudio::framesPerBuffer() const
{
    return std::min (card.get (kAudioBufferFrames), kAudioBufferSize) + 1;
}

uint64_t CardAudio::frameAt (Clock::time_point now) const
{
    return uint64_t (std::chrono::duration<double> (now - startedAt).count() * sampleRate());
}

uint32_t CardAudio::position (Clock::time_point now) const
{
    const std::lock_guard<std::mutex> held (lock);
    return running ? uint32_t (frameAt (now) % framesPerBuffer()) : 0;
}

/** A range of one of the stream buffers, page by page. */
bool CardAudio::transfer (uint32_t pageTable, uint64_t offset, void* data, size_t size, bool toHost)
{
    auto* bytes = static_cast<uint8_t*> (data);
    while (size > 0)
    {
        const uint64_t page = offset / kRingPageSize;
        const size_t piece = std::min<size_t> (size, kRingPageSize - offset % kRingPageSize);
        const uint64_t address = (card.get (pageTable + uint32_t (8 * page))
                                  | uint64_t (card.get (pageTable + uint32_t (8 * page + 4))) << 32)
                                 + offset % kRingPageSize;
        if (! (toHost ? card.writeMemory (address, bytes, piece) : card.readMemory (address, bytes, piece)))
            return false;
        bytes += piece;
        offset += piece;
        size -= piece;
    }
    return true;
}

void CardAudio::moveSamples (uint64_t toFrame, Clock::time_point now)
{
    const uint32_t numInputs = std::min (card.get (kAudioNumInputs), kMaxAudioChannels);
    const uint32_t numOutputs = std::min (card.get (kAudioNumOutputs), kMaxAudioChannels);
    const uint32_t frames = framesPerBuffer();
    if (toFrame - framesMoved > frames) // the card's thread was away for longer than the buffer
        framesMoved = toFrame - frames;

    std::vector<int32_t> samples;
    while (framesMoved < toFrame)
    {
        const uint64_t first = framesMoved % frames;
        const uint64_t count = std::min (toFrame - framesMoved, frames - first);
        samples.assign (count * numOutputs, 0);
        if (numOutputs > 0
            && transfer (kAudioOutputPages, first * numOutputs * 4, samples.data(), samples.size() * 4,
                         false))
            outputSamples.assign (samples.end() - numOutputs, samples.end());

        samples.resize (count * numInputs);
        for (uint32_t channel = 0; channel < numInputs; ++channel)
        {
            const double level = mixer.inputLevel (channel % CardMixer::kNumInputs, now) * 0x7FFFFFFF;
            for (uint64_t i = 0; i < count; ++i)
                samples[i * numInputs + channel] =
                    int32_t (level * std::sin (double (framesMoved + i) * 0.0627 * (1 + channel % 8)));
        }
        if (numInputs > 0)
            transfer (kAudioInputPages, first * numInputs * 4, samples.data(), samples.size() * 4, true);
        framesMoved += count;
    }
}
