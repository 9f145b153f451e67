#include "driver/card/CardAudio.h"

#include "driver/card/VirtualCard.h"
#include "driver/pcie/PcieAudioRegisters.h"
#include "driver/pcie/PcieRegisters.h"
#include "interface/ZTK2Records.h"
#include <algorithm>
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

CardAudio::CardAudio (VirtualCard& ownerCard, CardMixer& cardMixer, CardClock& clock)
    : card (ownerCard), streams (ownerCard.model(), cardMixer, clock)
{
}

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
    if (std::exchange (startWanted, false))
        startStreams();
    if (streams.isRunning())
        raiseStreamInterrupts();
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
        [this] (uint32_t block, uint32_t countWord, const std::vector<CardModel::Channel>& channels)
    {
        card.set (block + 4 * countWord, uint32_t (channels.size()));
        for (uint32_t i = 0; i < channels.size(); i += 2)
            card.set (block + 4 * (kChannelsIDs + i / 2),
                      channels[i].id | (i + 1 < channels.size() ? uint32_t (channels[i + 1].id) << 16 : 0));
    };
    writeChannels (kAudioInputs, kChannelsInputCount, card.model().inputChannels);
    writeChannels (kAudioOutputs, kChannelsOutputCount, card.model().outputChannels);
    post (kAudioFlagConnected);
}

void CardAudio::changeClock()
{
    streams.setSampleRate (sampleRate());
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

void CardAudio::controlWritten (uint32_t value)
{
    const std::lock_guard<std::mutex> held (lock);
    startWanted = value == kAudioRun || value == kAudioRunFromSource10;
    streams.expectStart (startWanted);
    if (! startWanted)
        streams.stop();
}

CardStreamBuffer CardAudio::pinBuffer (uint32_t pageTable, uint32_t numChannels)
{
    CardStreamBuffer buffer;
    buffer.numChannels = std::min (numChannels, kMaxAudioChannels);
    const uint64_t size = uint64_t (numFrames) * buffer.numChannels * 4;
    for (uint32_t page = 0; page * uint64_t (kRingPageSize) < std::min<uint64_t> (size, kAudioBufferSize);
         ++page)
    {
        const uint64_t address =
            card.get (pageTable + 8 * page) | uint64_t (card.get (pageTable + 8 * page + 4)) << 32;
        CardStreamBuffer::Page pinned{};
        pinned.address = card.pinPage (address, pinned.memory);
        buffer.pages.push_back (std::move (pinned));
    }
    return buffer;
}

void CardAudio::startStreams()
{
    numFrames = std::min (card.get (kAudioBufferFrames), kAudioBufferSize) + 1;
    CardStreams::Format format;
    format.numFrames = numFrames;
    format.outputs = pinBuffer (kAudioOutputPages, card.get (kAudioNumOutputs));
    format.inputs = pinBuffer (kAudioInputPages, card.get (kAudioNumInputs));
    lastRound = lastPeriod = 0;
    streams.start (std::move (format));
    streams.expectStart (false);
}

void CardAudio::raiseStreamInterrupts()
{
    const uint64_t frame = streams.framesMoved();
    const auto raiseWhenChanged = [this] (uint64_t& last, uint64_t current, uint32_t vector)
    {
        if (std::exchange (last, current) != current)
            card.raise (vector);
    };
    raiseWhenChanged (lastRound, frame / numFrames, kVectorEndOfBuffer);
    if (const uint32_t interval = card.get (kAudioPeriodicInterval); interval != 0)
        raiseWhenChanged (lastPeriod, frame / (uint64_t (interval) + 1), kVectorPeriodic);

    // A driver that takes its buffers away while the card streams has made a mistake, which shows as a DMA fault.
    uint32_t word;
    for (const uint32_t pageTable : { uint32_t (kAudioOutputPages), uint32_t (kAudioInputPages) })
        card.readMemory (card.get (pageTable) | uint64_t (card.get (pageTable + 4)) << 32, &word,
                         sizeof (word));
}
