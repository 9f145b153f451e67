/*
 * Holds one program's sample buffers and tracks which block of them is in use. Allocation fills
 * per-channel entries under m_bufferLock, while the switch state and the counters are atomics
 * outside that lock. Start picks the first state, BufferSwitch moves it on to kRunning and then
 * counts blocks, and BlockSamples turns state and count into the address for the current block.
 * SetBlockSize has to come first, since BlockSamples returns null while the block size is 0.
 */
#include "driver/system/CZTK2AudioMixerClient.h"

#include <algorithm>
#include <cstring>

CZTK2AudioMixerClient::CZTK2AudioMixerClient (uint32_t clientID, CSession* session,
                                              const ZTK2AudioClientDescription& description)
    : m_id (clientID), m_session (session), m_description (description)
{
    // The number of entries is fixed here; allocating and freeing only change their contents, so
    // the size is the bound that channel numbers are checked against.
    m_buffers[kZTK2Output].resize (description.numPlaybackChannels);
    m_buffers[kZTK2Input].resize (description.numRecordChannels);
}

void CZTK2AudioMixerClient::Start()
{
    m_frameCounter = 0;
    m_switchCount = 0;
    m_startTime = CZTOS::Uptime();
    // A low-latency program runs from its first block. Another one needs one BufferSwitch from
    // kSynchronising to get there, or two from kStarting.
    m_switchState = IsLowLatency()                                          ? kRunning
                    : (m_description.flags & kAudioClientStartsAtOnce) != 0 ? kStarting
                                                                            : kSynchronising;
}

void CZTK2AudioMixerClient::Stop()
{
    // The state changes first, so that BlockSamples hands out no new pointers into the buffers
    // that are being silenced.
    m_switchState = kStopped;
    for (uint32_t channel = 0; channel < m_buffers[kZTK2Input].size(); ++channel)
        ClearRecordAudioBuffer (channel);
}

// ---- buffers: two halves of samples for each channel ----

uint64_t CZTK2AudioMixerClient::AllocateAudioBuffer (uint32_t direction, uint32_t channel,
                                                     uint32_t numChannels)
{
    numChannels = std::max (numChannels, 1u);
    const CZTLock held (m_bufferLock);
    // The sum is taken in 64 bits, so a huge channel number cannot wrap round and pass the check.
    if (direction >= kZTK2NumDirections || uint64_t (channel) + numChannels > m_buffers[direction].size())
        return 0;
    const auto first = m_buffers[direction].begin() + channel;
    if (std::any_of (first, first + numChannels,
                     [] (const Buffer& buffer) { return buffer.memory != nullptr; }))
        return 0;

    // Two channels of 512 frames need 2 * 512 * 2 * 4 = 8192 bytes. The limit is checked in 64
    // bits, before the size is narrowed for the allocation.
    const uint64_t size = uint64_t (numChannels) * m_description.bufferSizeInFrames * 2 * sizeof (int32_t);
    if (size > kZTK2MaxSharedBufferSize)
        return 0;
    constexpr uint32_t flags = CZTOS::kDMABufferMapNow | CZTOS::kDMABufferShareable;
    const auto memory = CZTOS::AllocDMABuffer (uint32_t (size), flags, m_session->Client(), nullptr);
    if (memory == nullptr)
        return 0;
    // The channels share one memory. In a group of two, the second has offset 1 and stride 2, so
    // its frame 10 is word 21.
    for (uint32_t i = 0; i < numChannels; ++i)
        first[i] = { memory, i, numChannels };
    return memory->UserModeVirtualAddr();
}

ZTK2Status CZTK2AudioMixerClient::DeallocateAudioBuffer (uint32_t direction, uint32_t channel)
{
    const CZTLock held (m_bufferLock);
    if (direction >= kZTK2NumDirections || channel >= m_buffers[direction].size()
        || m_buffers[direction][channel].memory == nullptr)
        return kZTK2ErrInvalidArgument;
    // A reference of its own, because the loop resets the very entry that it was taken from. Every
    // channel of the interleaved group loses its buffer, not just the one named.
    const CZTRef<CMacDMABuffer> freed = m_buffers[direction][channel].memory;
    for (Buffer& buffer : m_buffers[direction])
        if (buffer.memory == freed)
            buffer = Buffer();
    return kZTK2OK;
}

void CZTK2AudioMixerClient::DeallocateAllAudioBuffers()
{
    const CZTLock held (m_bufferLock);
    for (auto& buffers : m_buffers)
        std::fill (buffers.begin(), buffers.end(), Buffer());
}

void CZTK2AudioMixerClient::ClearRecordAudioBuffer (uint32_t channel)
{
    const CZTLock held (m_bufferLock);
    if (channel >= m_buffers[kZTK2Input].size())
        return;
    const Buffer& buffer = m_buffers[kZTK2Input][channel];
    for (uint32_t frame = 0; buffer.memory != nullptr && frame < 2 * m_description.bufferSizeInFrames;
         ++frame)
        *buffer.memory->Words (frame * buffer.stride + buffer.offset) = 0;
}

/** A low-latency program uses two halves. Any other one has a ring of blocks: the mixer records behind the
    block that the program has, and plays the one in front of it. */
int32_t* CZTK2AudioMixerClient::BlockSamples (uint32_t direction, uint32_t channel, uint32_t half,
                                              uint32_t& stride) const
{
    // Read once, so that the whole call decides on the same state even if it changes meanwhile.
    const SwitchState state = m_switchState;
    // The ring plays from its first block on, before the program has anything to record.
    const bool served =
        state == kRunning || (! IsLowLatency() && direction == kZTK2Output && state != kStopped);
    const CZTLock held (m_bufferLock,
                        std::try_to_lock); // the program may be allocating: then this block is skipped
    if (! served || ! held.owns_lock() || channel >= m_buffers[direction].size() || m_blockSize == 0)
        return nullptr;
    const Buffer& buffer = m_buffers[direction][channel];
    if (buffer.memory == nullptr)
        return nullptr;

    uint32_t frame = half * m_description.bufferSizeInFrames;
    if (! IsLowLatency())
    {
        // With a buffer of 512 frames and blocks of 128 the ring has 8 blocks. At switch count 1
        // the program has block 1: recording goes to (1 + 7) % 8 = 0 and playback comes from block
        // 2, at frame 256. Before that, kStarting plays block 0 and kSynchronising, with count 0,
        // block 1.
        const uint32_t numBlocks = std::max (2 * (m_description.bufferSizeInFrames / m_blockSize), 1u);
        const uint32_t block =
            state == kStarting ? 0 : m_switchCount + (direction == kZTK2Input ? numBlocks - 1 : 1);
        frame = block % numBlocks * m_blockSize;
    }
    stride = buffer.stride;
    return reinterpret_cast<int32_t*> (buffer.memory->Words (frame * buffer.stride + buffer.offset));
}

// ---- switching ----

void CZTK2AudioMixerClient::SetBlockSize (uint32_t frames)
{
    m_blockSize = std::min (frames, m_description.bufferSizeInFrames);
}

void CZTK2AudioMixerClient::BufferSwitch()
{
    // The mark belongs to the block that is now over; the next one has to be reported anew.
    OutputReady = false;
    switch (m_switchState)
    {
        case kStopped:
            return;
        case kStarting:
            m_switchState = kSynchronising;
            return;
        case kSynchronising:
            m_startTime = CZTOS::Uptime();
            // Playback has already used the block after count 0, so the count goes on from 1 and
            // the ring continues without a gap. The frame counter stays at 0 for this first
            // running block.
            m_switchCount = 1;
            m_switchState = kRunning;
            return;
        case kRunning:
            break;
    }
    ++m_switchCount;
    m_frameCounter += m_blockSize;
    ++m_numSwitches;
}

void CZTK2AudioMixerClient::CompleteBufferSwitch()
{
    // Flags gather until the program completes a switch, so GetBufferSwitchInfo can report them
    // more than once.
    m_switchFlags = 0;
    ++m_numCompleted;
}

AudioMixerClientStats CZTK2AudioMixerClient::GetStats() const
{
    AudioMixerClientStats stats{};
    // The last byte keeps its zero from the initialisation, so the name is terminated whatever its
    // length.
    std::memcpy (stats.name, m_description.name, sizeof (stats.name) - 1);
    stats.blockSize = m_blockSize;
    stats.counters[0] = m_numSwitches;
    stats.counters[1] = m_numCompleted;
    stats.counters[2] = m_frameCounter;
    stats.counters[3] = m_startTime;
    return stats;
}

void CZTK2AudioMixerClient::ResetStats()
{
    // The frame counter and the start time stay, as they belong to the running stream; Start
    // resets those.
    m_numSwitches = 0;
    m_numCompleted = 0;
}
