#include "driver/system/CDeviceManager.h"
#include <algorithm>
#include <optional>

// ---- transport ----

ZTK2Status CDeviceManager::StartAudio (uint64_t* timeStamp)
{
    const Extensions extensions = AudioExtensions();
    if (extensions.empty())
        return kZTK2ErrNoAudioDevice;
    for (auto& position : m_lastPositions)
        position = 0;
    ZTK2Status status = kZTK2OK;
    for (size_t i = 0; i < extensions.size() && ZTSUCCEEDED (status); ++i)
        status = extensions[i]->PrepareTransport();
    findStreamedChannels();
    ZTK2AudioTransportInfo info;
    if (ZTSUCCEEDED (GetAudioTransportInfo (&info)))
        clearAudioData (kZTK2Input, 0, info.bufferFrameSize);              // the end of the last take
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

bool CDeviceManager::JoinAudio()
{
    const Extensions extensions = AudioExtensions();
    if (std::none_of (extensions.begin(), extensions.end(), [] (auto& unit) { return unit->IsStreaming(); }))
        return false;
    for (const auto& extension : extensions) // the others don't wait for one that can't
        if (! extension->IsStreaming() && ZTSUCCEEDED (extension->PrepareTransport()))
            extension->StartTransport (nullptr);
    findStreamedChannels();

    constexpr int longestStandMs = 50;
    const uint32_t position = GetAudioSampleFrame();
    for (int ms = 0; ms < longestStandMs && GetAudioSampleFrame() == position; ++ms)
        CZTOS::Sleep (1);
    return GetAudioSampleFrame() != position;
}

/** Units that were asleep had no channels for a while, and frames may have another length now. */
void CDeviceManager::findStreamedChannels()
{
    const CZTLock held (m_mutex);
    for (uint32_t direction = 0; direction < kZTK2NumDirections; ++direction)
        for (uint32_t i = 0; i < m_routings[direction].count; ++i)
            resolveRouting (direction, i);
    publishStreamPlan();
}

/** Units that stream together are all at the same frame. So one that has just been pulled out isn't missed. Each is asked every
    time: it answers with what it said last while somebody else has its registers. */
uint32_t CDeviceManager::GetAudioSampleFrame() const
{
    const auto plan = m_streamPlan.read();
    std::optional<uint32_t> frame;
    for (const auto& extension : plan->extensions)
        if (const uint32_t position = extension->TransportPosition(); ! frame && extension->IsStreaming())
            frame = position;
    return frame.value_or (0);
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

/** With the mutex held, after each change of the units or the routings. */
void CDeviceManager::publishStreamPlan()
{
    auto plan = std::make_unique<StreamPlan>();
    plan->extensions = m_extensions;
    for (uint32_t direction = 0; direction < kZTK2NumDirections; ++direction)
    {
        auto& [buffers, runs] = plan->directions[direction];
        std::vector<uint32_t> bufferOfUnit;
        for (const auto& extension : m_extensions)
        {
            ZTK2AudioTransportInfo info;
            const bool input = direction == kZTK2Input;
            const bool present = ZTSUCCEEDED (extension->GetTransportInfo (&info)) && info.bufferFrameSize > 0
                                 && (input ? info.inputBuffer : info.outputBuffer) != nullptr;
            bufferOfUnit.push_back (present ? uint32_t (buffers.size()) : RoutingInfo::kNone);
            if (present)
                buffers.push_back ({ input ? info.inputBuffer : info.outputBuffer,
                                     (input ? info.inputBytesPerFrame : info.outputBytesPerFrame) / 4,
                                     info.bufferFrameSize });
        }

        const RoutingInfo& table = m_routings[direction];
        for (uint32_t entry = 0; entry < table.count; ++entry)
        {
            const uint32_t buffer = table.devices[entry] < bufferOfUnit.size()
                                        ? bufferOfUnit[table.devices[entry]]
                                        : uint32_t (RoutingInfo::kNone);
            const uint32_t channel = table.channels[entry];
            if (buffer == RoutingInfo::kNone || channel >= buffers[buffer].wordsPerFrame)
                continue;
            if (! runs.empty() && runs.back().buffer == buffer
                && runs.back().entry + runs.back().numChannels == entry
                && runs.back().channel + runs.back().numChannels == channel)
                ++runs.back().numChannels;
            else
                runs.push_back ({ buffer, channel, entry, 1 });
        }
    }
    m_streamPlan.publish (std::move (plan));
}

namespace
{
constexpr float kFullScale = 2147483648.0f; // 2^31

/** Written so that the compiler works on several at once. */
int32_t toInteger (float sample)
{
    constexpr float largestBelow = 2147483520.0f;
    const float scaled = sample == sample ? sample * kFullScale : 0.0f;
    const float bounded = std::max (std::min (scaled, largestBelow), -kFullScale);
    return scaled >= kFullScale ? 0x7FFFFFFF : int32_t (bounded);
}
} // namespace

void CDeviceManager::WriteAudioOutputData (uint32_t frame, const float* samples, uint32_t numFrames,
                                           uint32_t numChannels)
{
    if (m_ioCountChanging)
        return;
    {
        const auto plan = m_streamPlan.read();
        const auto& [buffers, runs] = plan->directions[kZTK2Output];
        for (const auto& run : runs)
        {
            const uint32_t count =
                run.entry < numChannels ? std::min (run.numChannels, numChannels - run.entry) : 0;
            for (uint32_t i = 0; i < numFrames; ++i)
            {
                const float* const source = samples + size_t (i) * numChannels + run.entry;
                int32_t* const target = buffers[run.buffer].frame (frame + i) + run.channel;
                for (uint32_t channel = 0; channel < count; ++channel)
                    target[channel] = toInteger (source[channel]);
            }
        }
    }
    reportPassedPositions (frame, numFrames);
}

/** A unit that is inside what was just written has played old samples: the latency is too small. */
void CDeviceManager::reportPassedPositions (uint32_t frame, uint32_t numFrames)
{
    constexpr uint32_t nearby = 31;
    const auto plan = m_streamPlan.read();
    for (size_t i = 0; i < std::min<size_t> (plan->extensions.size(), kMaxDevices); ++i)
    {
        const uint32_t position = plan->extensions[i]->TransportPosition();
        if (position >= frame && position - frame < numFrames
            && position - m_lastPositions[i].exchange (position) <= nearby)
            m_latencyTooSmall->Ring();
    }
}

void CDeviceManager::ReadAudioInputData (uint32_t frame, float* samples, uint32_t numFrames,
                                         uint32_t numChannels)
{
    std::fill_n (samples, size_t (numFrames) * numChannels, 0.0f);
    if (m_ioCountChanging)
        return;
    const auto plan = m_streamPlan.read();
    const auto& [buffers, runs] = plan->directions[kZTK2Input];
    for (const auto& run : runs)
    {
        const uint32_t count =
            run.entry < numChannels ? std::min (run.numChannels, numChannels - run.entry) : 0;
        for (uint32_t i = 0; i < numFrames; ++i)
        {
            const int32_t* const source = buffers[run.buffer].frame (frame + i) + run.channel;
            float* const target = samples + size_t (i) * numChannels + run.entry;
            for (uint32_t channel = 0; channel < count; ++channel)
                target[channel] = float (source[channel]) / kFullScale;
        }
    }
    clearAudioData (kZTK2Input, frame, numFrames); // silence is what a unit leaves behind that is pulled out
}

void CDeviceManager::ClearAudioOutputData (uint32_t frame, uint32_t numFrames)
{
    if (! m_ioCountChanging)
        clearAudioData (kZTK2Output, frame, numFrames);
}

void CDeviceManager::clearAudioData (uint32_t direction, uint32_t frame, uint32_t numFrames) const
{
    const auto plan = m_streamPlan.read();
    for (const auto& buffer : plan->directions[direction].buffers)
        for (uint32_t i = 0; i < numFrames; ++i)
            std::fill_n (buffer.frame (frame + i), buffer.wordsPerFrame, 0);
}
