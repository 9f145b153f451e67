// One exchange of audio and parameters.

#include "library/CZTK2PlugIn.h"
#include <utility>

namespace
{
using Lock = ZT::StLock<ZT::CStaticMutex>;
constexpr int kMaxTries = 4; // of a request that finds the instance on another DSP each time
} // namespace

ZTK2Status CZTK2PlugIn::Process (const float* const* inputs, float* const* outputs, uint32_t frames,
                                 uint32_t sum, int32_t* subPlug)
{
    // Set ahead of every check, so that the caller finds -1 even when the call fails early.
    if (subPlug != nullptr)
        *subPlug = -1;
    const Lock lock (m_mutex);
    if (m_link == nullptr)
        return kZTK2ErrNotAllocated;
    // An insert in this mode exchanges no audio with the caller. With no frames, the request
    // carries parameters and readback only, and the size check below cannot fail.
    if (m_synchronousMode)
        frames = 0;
    if (frames > m_maxFrames)
        return kZTK2ErrInvalidFrameCount;
    const ZTK2Status status = exchange (inputs, outputs, frames, sum, subPlug);
    // mayGoOn() has to see each result in this mode, successes included, because those stop its
    // clock.
    return m_synchronousMode && mayGoOn (status) ? kZTK2OK : status;
}

ZTK2Status CZTK2PlugIn::exchange (const float* const* inputs, float* const* outputs, uint32_t frames,
                                  uint32_t sum, int32_t* subPlug)
{
    ZTK2Status status = kZTK2OK;
    // The flag is set by the first call whether or not the driver asks for everything up front, so
    // this happens at most once.
    if (! std::exchange (m_hasProcessed, true) && m_driver->SendAllParametersOnFirstProcess())
        status = sendPending();
    if (m_clearOldSamples.exchange (false))
        m_link->ClearOldSamples();
    if (ZTSUCCEEDED (status))
        status = m_link->WriteInputFrames (inputChannels (inputs), frames);
    if (ZTFAILED (status))
        return status;

    // Counts whole ticks only; frames that do not fill one are left out of this request.
    const uint32_t ticks = m_link->BufferedFrames() / CZTK2DriverPlugin::kTickSize;
    const bool reachesDSP = (ticks > 0 || m_synchronousMode) && ! m_link->BypassEnabled();
    m_framesSincePacking += frames;
    // With a limited rate, parameters wait until a full block's worth of frames has passed. If
    // m_maxFrames is 512 and calls bring 128 each, every fourth call is due.
    const bool isDue = ! m_limitsParameterRate || m_synchronousMode || m_framesSincePacking >= m_maxFrames;
    bool withParameters = false;
    if (reachesDSP && isDue)
    {
        withParameters = m_parameters.pack();
        m_framesSincePacking = 0;
    }
    else
    {
        m_parameters.packNothing();
    }
    m_parameters.packTimed (ticks, reachesDSP);

    status = runLink (ticks, withParameters, reachesDSP && isDue, frames);
    if (m_synchronousMode && status == kZTK2ErrBusReset)
        status = kZTK2OK;
    if (ZTFAILED (status))
    {
        m_link->DropInput (ticks);
        return status;
    }
    // Does nothing once the DSP knows. After a rebalance runLink() has cleared m_synchProcessing,
    // so the mode is switched on again here.
    if (m_synchronousMode)
        EnableSynchProcessing (1);
    const ZTK2Status output = m_link->ReadOutputFrames (outputs, frames, sum != 0, subPlug);
    return output != kZTK2OK ? output : reportOnce (status);
}

/** A DSP that stands still may only be slow. An insert keeps its place for a while, and sends its settings when the DSP goes
    on. */
bool CZTK2PlugIn::mayGoOn (ZTK2Status status)
{
    constexpr std::chrono::milliseconds longest{ 1400 }; // the driver has waited for 0.6 s
    const auto now = std::chrono::steady_clock::now();
    // Only timeouts in a row count, and the clock starts at the first. If they come 0.6 s apart,
    // those at 0, 0.6 and 1.2 s are forgiven and the one at 1.8 s is passed on.
    if (status != kZTK2ErrRequestTimedOut)
        m_stoodStillAt.reset();
    else if (! m_stoodStillAt)
        m_stoodStillAt = now;
    // Also taken for every status other than a timeout, which Process() then returns unchanged.
    if (! m_stoodStillAt || now - *m_stoodStillAt >= longest)
        return false;
    // Makes the next runLink() begin with resendAll(), as the DSP may have missed what was sent.
    m_parametersLost = true;
    return true;
}

/** A note on the format of other programs is worth telling once. */
ZTK2Status CZTK2PlugIn::reportOnce (ZTK2Status status)
{
    if (status != kZTK2BlockSizeMismatch && status != kZTK2SampleRateMismatch)
        return status;
    // The two codes must be neighbours, block size first, because their difference is the index
    // into m_hasReported. Each is returned once and reads as success from then on.
    return std::exchange (m_hasReported[status - kZTK2BlockSizeMismatch], true) ? kZTK2OK : status;
}

ZTK2Status CZTK2PlugIn::runLink (uint32_t ticks, bool withParameters, bool withReadback,
                                 uint32_t framesWanted)
{
    // Starting with this status lets the loop run a first time. If the instance is moved on every
    // attempt, the caller gets it back after kMaxTries.
    ZTK2Status status = kZTK2ErrRebalanced;
    for (int attempt = 0; attempt < kMaxTries && status == kZTK2ErrRebalanced; ++attempt)
    {
        status = m_parametersLost ? m_parameters.resendAll (withParameters) : kZTK2OK;
        if (ZTSUCCEEDED (status))
            status = m_link->Process (ticks, withParameters, withReadback, framesWanted);
        if (status == kZTK2ErrRebalanced)
        {
            m_parametersLost = true; // the driver says so only once
            m_synchProcessing = false;
        }
        else if (ZTSUCCEEDED (status))
            m_parametersLost = false;
    }
    return status;
}

ZTK2Status CZTK2PlugIn::sendPending()
{
    ZTK2Status status = kZTK2OK;
    // One request may not hold everything, so this goes on until pack() has nothing left. The
    // second condition forces a request when nothing is new but the DSP has lost its settings; a
    // success clears it, which ends the loop.
    while (ZTSUCCEEDED (status) && (m_parameters.pack() || m_parametersLost))
        status = runLink (0, true, false, 0);
    return status;
}

ZTK2Status CZTK2PlugIn::SendAllParameters()
{
    const Lock lock (m_mutex);
    return m_link != nullptr ? sendPending() : kZTK2ErrNotAllocated;
}

// ---- channels ----

const float* const* CZTK2PlugIn::inputChannels (const float* const* inputs)
{
    // Audio inputs come first in m_channels and side chains follow. With two inputs and one side
    // chain, entries 0 and 1 are the caller's and entry 2 is ours.
    const size_t numAudioInputs = m_channels.size() - m_sideChains.size();
    for (size_t i = 0; i < numAudioInputs; ++i)
        m_channels[i] = inputs != nullptr ? inputs[i] : nullptr;
    for (size_t i = 0; i < m_sideChains.size(); ++i)
    {
        // Side-chain data counts for one exchange. Without a new SetSideChainData() the next one
        // passes null, not the old samples again.
        m_channels[numAudioInputs + i] = m_hasSideChain[i] ? m_sideChains[i].data() : nullptr;
        m_hasSideChain[i] = false;
    }
    return m_channels.data();
}

ZTK2Status CZTK2PlugIn::SetSideChainData (uint32_t sub, uint32_t channel, uint32_t frames,
                                          const float* samples)
{
    const Lock lock (m_mutex);
    if (m_link == nullptr)
        return kZTK2ErrNotAllocated;
    if (sub >= subs().size() || channel >= subs()[sub].info.numSideChainInputs)
        return kZTK2ErrInvalidChannelCount;
    if (frames > m_maxFrames)
        return kZTK2ErrInvalidFrameCount;
    const uint32_t index = subs()[sub].firstSideChain + channel;
    std::vector<float>& target = m_sideChains[index];
    // The rest of the buffer is filled with silence, so a short call leaves nothing of a longer
    // one behind.
    std::fill (std::copy_n (samples, frames, target.begin()), target.end(), 0.0f);
    m_hasSideChain[index] = true;
    return kZTK2OK;
}

ZTK2Status CZTK2PlugIn::ResetBuffering()
{
    const Lock lock (m_mutex);
    if (m_link == nullptr)
        return kZTK2ErrNotAllocated;
    m_parameters.restartLink (m_latency);
    // Counts as a full block, so parameters are due at the next exchange even with a limited rate.
    m_framesSincePacking = m_maxFrames;
    return kZTK2OK;
}

ZTK2Status CZTK2PlugIn::ClearOldSamples()
{
    // Takes no lock: the flag is atomic and the next exchange() consumes it, so the caller never
    // waits for a running Process().
    m_clearOldSamples = true;
    return kZTK2OK;
}
