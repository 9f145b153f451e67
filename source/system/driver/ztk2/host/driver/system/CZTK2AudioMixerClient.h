#pragma once

#include "driver/common/CZTK2Object.h"
#include "driver/common/macosx/CMacDMABuffer.h"
#include "driver/system/CSession.h"
#include <functional>

/** What a program says about itself when it wants to stream audio. */
struct ZTK2AudioClientDescription
{
    char name[512] = {};
    uint32_t numPlaybackChannels = 0; // filled in by the mixer
    uint32_t numRecordChannels = 0;
    uint32_t bufferSizeInFrames = 0;
    uint32_t flags = 0; // ZTK2AudioClientFlags
};

enum ZTK2AudioClientFlags : uint32_t
{
    kAudioClientLowLatency = 2, // follows the client block size, with two halves
    kAudioClientStartsAtOnce = 4
};

/** One program that streams audio beside the operating system. Its buffers, one for each channel, are mapped
    into the program. The mixer calls everything below "for the mixer" with its mutex held. */
class CZTK2AudioMixerClient final : public CZTK2Object
{
public:
    enum SwitchState : uint32_t
    {
        kStopped,
        kStarting,
        kSynchronising,
        kRunning
    };
    enum SwitchFlags : uint32_t
    {
        kSampleRateChanged = 1,
        kClockSourceChanged = 2,
        kLatencyChanged = 4,
        kResetRequested = 8
    };
    struct SwitchInfo
    {
        uint32_t flags;
        uint64_t frameCounter;
    };

    CZTK2AudioMixerClient (uint32_t clientID, CSession* session,
                           const ZTK2AudioClientDescription& description);

    uint32_t Id() const { return m_id; }
    const CSession* Session() const { return m_session.get(); }
    bool IsLowLatency() const { return (m_description.flags & kAudioClientLowLatency) != 0; }

    void Start();

    /** Leaves silence in the record buffers. */
    void Stop();

    uint32_t BufferFrameSize() const { return m_description.bufferSizeInFrames; }
    uint64_t FrameCounter() const { return m_frameCounter; }

    /** The program's address of a new buffer for `numChannels` interleaved channels from this one on; 0 when
        it cannot be had or a channel has one already. */
    uint64_t AllocateAudioBuffer (uint32_t direction, uint32_t channel, uint32_t numChannels);
    ZTK2Status DeallocateAudioBuffer (uint32_t direction, uint32_t channel);
    void DeallocateAllAudioBuffers();
    void ClearRecordAudioBuffer (uint32_t channel);

    SwitchInfo GetBufferSwitchInfo() const { return { m_switchFlags, m_frameCounter }; }
    void CompleteBufferSwitch();
    void SetBufferSwitchFlag (uint32_t flag) { m_switchFlags |= flag; }

    AudioMixerClientStats GetStats() const;
    void ResetStats();

    // ---- for the mixer ----

    /** Never more than the program's buffer holds. */
    void SetBlockSize (uint32_t frames);
    uint32_t BlockSize() const { return m_blockSize; }

    /** A channel's samples for the block that the mixer is at, and the distance between them; null when the
        program has no such buffer or is not running. */
    int32_t* BlockSamples (uint32_t direction, uint32_t channel, uint32_t half, uint32_t& stride) const;

    /** The program gets the next block. */
    void BufferSwitch();

    std::atomic<bool> OutputReady{ false }; // the coming block was taken already

private:
    struct Buffer
    {
        CZTRef<CMacDMABuffer> memory;
        uint32_t offset = 0; // of the channel within a frame
        uint32_t stride = 1;
    };

    const uint32_t m_id;
    const CZTRef<CSession> m_session;
    const ZTK2AudioClientDescription m_description;

    mutable CMacMutex m_bufferLock;
    std::vector<Buffer> m_buffers[kZTK2NumDirections];

    std::atomic<uint32_t> m_blockSize{ 0 };
    std::atomic<SwitchState> m_switchState{ kStopped };
    std::atomic<uint32_t> m_switchFlags{ 0 }, m_switchCount{ 0 };
    std::atomic<uint64_t> m_frameCounter{ 0 }, m_startTime{ 0 }, m_numSwitches{ 0 }, m_numCompleted{ 0 };
};
