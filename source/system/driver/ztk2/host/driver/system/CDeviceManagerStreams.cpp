#include "driver/system/CDeviceManager.h"
#include "interface/ZTK2Selectors.h"
#include <algorithm>
#include <cmath>

// ---- transport ----

ZTK2Status CDeviceManager::StartAudio (uint64_t* timeStamp)
{
    const Extensions extensions = AudioExtensions();
    if (extensions.empty())
        return kZTK2ErrNoAudioDevice;
    {
        const CZTLock held (m_mutex);
        std::fill (std::begin (m_lastPositions), std::end (m_lastPositions), 0);
    }
    ZTK2Status status = kZTK2OK;
    for (size_t i = 0; i < extensions.size() && ZTSUCCEEDED (status); ++i)
        status = extensions[i]->PrepareTransport();
    for (size_t i = extensions.size(); i > 0 && ZTSUCCEEDED (status); --i) // the master last
        status = extensions[i - 1]->StartTransport (timeStamp);
    if (ZTFAILED (status))
    {
        StopAudio(); // nobody else would stop those that run already
        return status;
    }
    NewIOCountReady();
    return kZTK2OK;
}

ZTK2Status CDeviceManager::StopAudio()
{
    const Extensions extensions = AudioExtensions();
    ZTK2Status status = extensions.empty() ? kZTK2ErrNoAudioDevice : kZTK2OK;
    for (size_t i = 0; i < extensions.size() && ZTSUCCEEDED (status); ++i)
        status = extensions[i]->StopTransport (nullptr);
    return status;
}

uint32_t CDeviceManager::GetAudioSampleFrame() const
{
    const Extensions extensions = AudioExtensions();
    return ! extensions.empty() ? extensions[0]->TransportPosition() : 0;
}

ZTK2Status CDeviceManager::GetAudioTransportInfo (ZTK2AudioTransportInfo* info) const
{
    const Extensions extensions = AudioExtensions();
    return ! extensions.empty() ? extensions[0]->GetTransportInfo (info) : kZTK2ErrNoAudioDevice;
}

void CDeviceManager::SetPeriodicAudioTimerInterval (uint32_t interval, bool immediate)
{
    const Extensions extensions = AudioExtensions();
    if (! extensions.empty())
        extensions[0]->SetPeriodicTimerInterval (interval, immediate);
}

// ---- samples ----

namespace
{
constexpr float kFullScale = 2147483648.0f; // 2^31

int32_t toInteger (float sample)
{
    const float scaled = sample * kFullScale;
    if (std::isnan (scaled))
        return 0;
    if (scaled >= kFullScale)
        return 0x7FFFFFFF;
    return scaled < -kFullScale ? INT32_MIN : int32_t (scaled);
}

/** One direction of a unit's stream buffer. */
struct StreamBuffer
{
    CZTRef<CMacDMABuffer> memory;
    uint32_t wordsPerFrame = 0;
    uint32_t numFrames = 0;

    StreamBuffer (IZTK2AudioExtension& extension, uint32_t direction)
    {
        ZTK2AudioTransportInfo info;
        if (ZTFAILED (extension.GetTransportInfo (&info)))
            return;
        const bool input = direction == kZTK2Input;
        memory = input ? info.inputBuffer : info.outputBuffer;
        wordsPerFrame = (input ? info.inputBytesPerFrame : info.outputBytesPerFrame) / 4;
        numFrames = info.bufferFrameSize;
    }

    /** Null for a channel that the unit does not have now. */
    int32_t* sample (uint32_t frame, uint32_t channel) const
    {
        if (memory == nullptr || numFrames == 0 || channel >= wordsPerFrame)
            return nullptr;
        return reinterpret_cast<int32_t*> (memory->Words (frame % numFrames * wordsPerFrame + channel));
    }
};

std::vector<StreamBuffer> streamBuffers (const std::vector<CZTRef<IZTK2AudioExtension>>& extensions,
                                         uint32_t direction)
{
    std::vector<StreamBuffer> buffers;
    for (const auto& extension : extensions)
        buffers.emplace_back (*extension, direction);
    return buffers;
}
} // namespace

void CDeviceManager::WriteAudioOutputData (uint32_t frame, const float* samples, uint32_t numFrames,
                                           uint32_t numChannels)
{
    if (m_ioCountChanging)
        return;
    {
        const CZTLock held (m_mutex);
        const RoutingInfo& table = m_routings[kZTK2Output];
        const auto buffers = streamBuffers (m_extensions, kZTK2Output);
        for (uint32_t entry = 0; entry < std::min (table.count, numChannels); ++entry)
        {
            if (table.devices[entry] >= buffers.size() || table.channels[entry] == RoutingInfo::kNone)
                continue;
            const StreamBuffer& buffer = buffers[table.devices[entry]];
            for (uint32_t i = 0; i < numFrames; ++i)
                if (int32_t* const target = buffer.sample (frame + i, table.channels[entry]))
                    *target = toInteger (samples[i * numChannels + entry]);
        }
    }
    reportPassedPositions (frame, numFrames);
}

/** A unit that is inside what was just written has played old samples: the latency is too small.

    The notified may be waiting for the end of the very stream that is being written here, so they are called
    from elsewhere.
*/
void CDeviceManager::reportPassedPositions (uint32_t frame, uint32_t numFrames)
{
    constexpr uint32_t nearby = 31;
    const Extensions extensions = AudioExtensions();
    for (size_t i = 0; i < std::min<size_t> (extensions.size(), kMaxDevices); ++i)
    {
        const uint32_t position = extensions[i]->TransportPosition();
        if (position < frame || position - frame >= numFrames)
            continue;
        uint32_t last;
        {
            const CZTLock held (m_mutex);
            last = std::exchange (m_lastPositions[i], position);
        }
        if (position - last <= nearby)
            CZTOS::ScheduleRequest ([manager = CZTRef<CDeviceManager> (this)]
                                    { manager->_notifyClients (kZTK2EventLatency, 0); });
    }
}

void CDeviceManager::ReadAudioInputData (uint32_t frame, float* samples, uint32_t numFrames,
                                         uint32_t numChannels)
{
    if (m_ioCountChanging)
        return;
    const CZTLock held (m_mutex);
    const RoutingInfo& table = m_routings[kZTK2Input];
    const auto buffers = streamBuffers (m_extensions, kZTK2Input);
    for (uint32_t entry = 0; entry < std::min (table.count, numChannels); ++entry)
    {
        const bool present =
            table.devices[entry] < buffers.size() && table.channels[entry] != RoutingInfo::kNone;
        for (uint32_t i = 0; i < numFrames; ++i)
        {
            const int32_t* const source =
                present ? buffers[table.devices[entry]].sample (frame + i, table.channels[entry]) : nullptr;
            samples[i * numChannels + entry] = source != nullptr ? float (*source) / kFullScale : 0.0f;
        }
    }
}

void CDeviceManager::ClearAudioOutputData (uint32_t frame, uint32_t numFrames)
{
    if (m_ioCountChanging)
        return;
    const CZTLock held (m_mutex);
    for (const StreamBuffer& buffer : streamBuffers (m_extensions, kZTK2Output))
        for (uint32_t i = 0; i < numFrames; ++i)
            if (int32_t* const first = buffer.sample (frame + i, 0))
                std::fill_n (first, buffer.wordsPerFrame, 0);
}
