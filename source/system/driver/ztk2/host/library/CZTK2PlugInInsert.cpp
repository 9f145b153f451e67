// What only inserts in the mixer of a unit have: delay compensation, early sends, spans over two DSPs.

#include "interface/ZTK2PluginWords.h"
#include "library/CZTK2PlugIn.h"

namespace
{
using Lock = ZT::StLock<ZT::CStaticMutex>;
}

// Adds up the latencies of the sub-plug-ins from the first to lastSub, that one included, so
// lastSub has to be a valid index. With latencies of 0, 64 and 32, latencyUpTo (1) is 64 and
// latencyUpTo (2) is 96.
uint32_t CZTK2PlugIn::latencyUpTo (uint32_t lastSub) const
{
    uint32_t latency = 0;
    for (uint32_t sub = 0; sub <= lastSub; ++sub)
        latency += subs()[sub].info.latency;
    return latency;
}

/** The strip in front of the insert delays shorter ones, so that all of them sound together. */
void CZTK2PlugIn::initInputStripHeaderLatency()
{
    m_maxDelayComp = m_driver->MaximumDelayComp();
    const bool isActive = m_maxDelayComp > 0;
    m_delayCompOverloaded = isActive && m_maxDelayComp < latencyUpTo (uint32_t (subs().size() - 1));

    // Doubles from 128 until the length less one ramp step covers the longest delay. With a ramp
    // step of 64 and a maximum of 200, 128 and 256 leave only 64 and 192, so the length becomes
    // 512.
    uint64_t length = 128;
    while (length - m_rampStep < m_maxDelayComp)
        length *= 2;
    setWord (1, kWordDelayCompLength, isActive ? uint32_t (length) : 0);
    if (! isActive)
        return;
    // Adding 0.9999 before the cut rounds up. At 44100 Hz the integer division gives 1378, 0.02 of
    // it is 27.56, and numTicks becomes 28.
    const auto numTicks = uint32_t (0.9999 + 0.02 * (2 * m_sampleRate / 64));
    setWord (1, kWordSmoothing, FloatBits (2.0f / float (64 * numTicks)));
}

int32_t CZTK2PlugIn::ReadMessages (ZTK2Message* messages, uint32_t maxCount)
{
    const Lock lock (m_mutex);
    if (m_link == nullptr)
        return 0;
    const uint32_t count = m_link->ReadMessages (messages, maxCount);
    // Besides choosing what to remove, this acts on each delay message once. The messages left for
    // the caller move to the front of the array, and only they are counted in the result.
    const auto isOurs = [this] (const ZTK2Message& message)
    {
        if (message.type != kZTK2MessageDelayComp)
            return false;
        const uint32_t latency = latencyUpTo (uint32_t (subs().size() - 1));
        // A report beyond the maximum is cut to it. With a report of 500, a maximum of 400 and an
        // own latency of 150, the strip delays by 250; a chain slower than the report gets 0, not
        // a wrapped difference.
        const uint32_t slowest = std::min (message.values[0], m_maxDelayComp);
        if (hasInputStrip())
            setWord (1, kWordDelayComp, slowest > latency ? slowest - latency : 0);
        return true;
    };
    return int32_t (std::remove_if (messages, messages + count, isOurs) - messages);
}

// exchange() calls this with m_mutex already held, so the mutex must let its owner in again.
ZTK2Status CZTK2PlugIn::EnableSynchProcessing (uint32_t enabled)
{
    const Lock lock (m_mutex);
    const bool on = enabled != 0;
    if (on == m_synchProcessing)
        return kZTK2OK;
    if (! isSynchronous())
        return kZTK2ErrSynchNotSupported;
    if (m_link == nullptr)
        return kZTK2ErrNotAllocated;
    const ZTK2Status status = m_link->EnableSynchProcessing (on);
    // A refusal also ends synchronous mode, so the next Process() takes the caller's frames again.
    if (ZTSUCCEEDED (status))
        m_synchProcessing = on;
    else
        m_synchronousMode = false;
    return status;
}

ZTK2Status CZTK2PlugIn::ChainSetASIOSend (uint32_t sub, uint32_t enabled)
{
    const Lock lock (m_mutex);
    if (! hasInputStrip())
        return kZTK2OK;
    // Sub-plug-in 0 cannot hold the send, because 0 in m_asioSendSub means that there is none.
    if (sub == 0 || sub >= subs().size())
        return kZTK2ErrInvalidArgument;

    uint32_t flags = 0;
    ZTK2Status status = m_parameters.get (sub, kWordFlags, &flags, 1, 1);
    if (ZTSUCCEEDED (status))
        status = setWord (sub, kWordFlags, enabled != 0 ? flags | kFlagASIOSend : flags & ~kFlagASIOSend);
    if (ZTFAILED (status))
        return status;
    if (enabled == 0)
    {
        // Clears the entry only if this sub-plug-in still holds it. Switching off 2 after 3 has
        // taken the send leaves 3 in place.
        uint32_t holder = sub;
        m_asioSendSub.compare_exchange_strong (holder, 0);
        return kZTK2OK;
    }
    m_asioSendSub = sub;
    const uint32_t latency = latencyUpTo (sub);
    return m_maxDelayComp > 0
               ? setWord (1, kWordSendDelay, m_maxDelayComp > latency ? m_maxDelayComp - latency : 0)
               : kZTK2OK;
}

ZTK2Status CZTK2PlugIn::ConfigureSpan (uint32_t position, uint32_t noASIOSend, uint32_t latency)
{
    constexpr uint32_t spanParameter = 22, withoutSend = 0x40;
    const Lock lock (m_mutex);
    if (m_driver == nullptr)
        return kZTK2ErrNotAllocated;
    const bool ends = position == kZTK2NoSynchInput;
    m_spanOverloaded = ! ends && m_maxDelayComp > 0 && m_maxDelayComp < latency;
    if (ends && m_driver->IsAdjustingAllocation())
        return kZTK2OK;

    const ZTK2PluginAllocInfo& first = info();
    const uint32_t numInputs = first.synchInput2 != kZTK2NoSynchInput ? 2 : 1;
    for (uint32_t i = 0; i < numInputs; ++i)
    {
        // A pair goes to two neighbouring inputs: position 4 without a send gives 0x44 and 0x45.
        // When the span ends, both get the same end mark, since adding i would spoil it.
        const uint32_t value = (ends ? position : position + i) | (noASIOSend != 0 ? withoutSend : 0);
        const ZTK2Status status = m_driver->SetMixerInputParam (first.hardwareID, first.synchInput1 + i,
                                                                spanParameter, int32_t (value));
        if (ZTFAILED (status))
            return status;
    }
    return kZTK2OK;
}
