/*
 * Takes a plug-in or a chain from its records to a reserved DSP, changes its load and settings,
 * and gives everything back. Init() has to supply the records first. Allocate() then opens the
 * driver, registers the shared resources and builds the CZTK2DriverPlugin; release() undoes these
 * steps in reverse. A non-null m_link means "allocated", and it is examined and changed under
 * m_mutex. Zero latency and bypass may be set without a link and are applied by the next
 * allocation.
 */
#include "library/CZTK2PlugIn.h"

#include "interface/ZTK2PluginWords.h"
#include "library/DebugOutput.h"
#include "library/PlugInLoad.h"
#include "library/ZTK2PluginSupport.h"
#include "library/ZTK2Settings.h"
#include <cmath>
#include <utility>

namespace
{
using Lock = ZT::StLock<ZT::CStaticMutex>;

/** The format of the program's session must not change between its setting and the allocation it is meant
    for.
*/
ZT::CStaticMutex s_formatMutex;

/** Tells instances apart in debug output. */
uint32_t shortName (const void* object) { return uint32_t (reinterpret_cast<uintptr_t> (object)); }
} // namespace

// ---- life ----

ZTK2Status CZTK2PlugIn::Init (const ZTK2PluginAllocInfo* record)
{
    // A repeated call succeeds and keeps the records of the first one.
    if (! subs().empty())
        return kZTK2OK;
    const ZTK2Status status = m_parameters.init (record);
    if (ZTFAILED (status))
        return status;
    constexpr uint32_t unlimited = 0xFFFFFFFF;
    // The limit is on by default; only a setting of 0xFFFFFFFF turns it off.
    m_limitsParameterRate = ZTK2Settings::Get ("LimitParamRate", 0) != unlimited;
    m_synchronousMode = IsConsoleInsert (info());
    return kZTK2OK;
}

CZTK2PlugIn::~CZTK2PlugIn() { release(); }

uint32_t CZTK2PlugIn::Release()
{
    // Taken before the count drops, because the object may no longer exist afterwards.
    const uint32_t name = shortName (this);
    const uint32_t count = PlugInMember::Release();
    ZTK2DebugPrint ("CZTK2PlugIn::Release %x refCount=%d\n", name, int (count));
    return count;
}

// ---- allocation ----

ZTK2Status CZTK2PlugIn::Allocate (const uint32_t* loads, const char* clientName, uint32_t sampleRate,
                                  uint32_t maxFrames, uint32_t numInputs, uint32_t numOutputs)
{
    ZTK2DebugPrint ("CZTK2PlugIn::Allocate() %x\n", shortName (this));
    const Lock lock (m_mutex);
    if (m_link != nullptr)
        return kZTK2ErrAlreadyAllocated;
    if (maxFrames == 0 || sampleRate == 0)
        return maxFrames == 0 ? kZTK2ErrInvalidBlockSize : kZTK2ErrInvalidSampleRate;
    m_sampleRate = sampleRate;
    m_maxFrames = maxFrames;

    // Taken after m_mutex and held until the function returns, so it covers both the setting of
    // the format and the allocation. Code that needs both locks must keep this order.
    const Lock format (s_formatMutex);
    ZTK2Status status = openDriver (clientName);
    if (ZTSUCCEEDED (status))
        status = registerResources();
    if (ZTSUCCEEDED (status))
        status = allocateLink (loads, numInputs, numOutputs);
    if (ZTFAILED (status))
    {
        // Works from any step that failed, since release() gives back only what has been obtained.
        // Deallocate() wouldn't do here: it takes m_mutex itself and refuses an instance without a
        // link.
        release();
        ZTK2DebugPrint ("CZTK2Plugin::Allocate failed, status = %d\n", status);
    }
    return status;
}

ZTK2Status CZTK2PlugIn::openDriver (const char* clientName)
{
    ZTK2Status status = kZTK2OK;
    constexpr uint32_t version = 1, checkVersion = 1;
    m_driver = static_cast<CZTK2Driver*> (
        static_cast<IZTK2Driver*> (OpenZTK2Driver2 (clientName, version, &status, checkVersion)));
    // Without a driver the status of the opening call is returned; otherwise that of setting the
    // format.
    return m_driver != nullptr ? m_driver->SetSessionFormat (m_sampleRate, m_maxFrames) : status;
}

ZTK2Status CZTK2PlugIn::registerResources()
{
    for (const SubPlugIn& sub : subs())
        for (uint32_t i = 0; i < sub.info.numResources; ++i)
        {
            const auto* const header = reinterpret_cast<const PluginResourceHeader*> (sub.info.resources[i]);
            if (const ZTK2Status status = m_driver->RegisterSharedResource (header); ZTFAILED (status))
                return status;
            // Noted only after the registration has succeeded, so after a failure halfway
            // release() unregisters exactly the resources that were registered.
            m_resources.push_back (header->id);
        }
    return kZTK2OK;
}

ZTK2Status CZTK2PlugIn::allocateLink (const uint32_t* loads, uint32_t numInputs, uint32_t numOutputs)
{
    m_assumeMaxLoad = ZTK2Settings::Get ("AssumeMaxLoad", 0) == 1;
    m_loads.clear();
    // The caller's loads start with the second record: loads[0] belongs to sub 1. The first record
    // keeps its own load, and so do all the others when no loads are given or the maximum is
    // assumed.
    for (size_t sub = 0; sub < subs().size(); ++sub)
        m_loads.push_back (sub > 0 && loads != nullptr && ! m_assumeMaxLoad ? loads[sub - 1]
                                                                            : subs()[sub].info.load);

    constexpr uint32_t highRate = 100000;
    // A ramp step is 32 frames only if the instance is synchronous, the rate is below 100000 and
    // the driver works with low latency. At 192000 it is 64 in any case.
    const bool shortSteps = isSynchronous() && m_sampleRate < highRate && m_driver->LowLatencySynchronous();
    m_rampStep = shortSteps ? 32 : 64;
    m_maxDelayComp = 0;
    m_delayCompOverloaded = m_spanOverloaded = false;
    if (hasInputStrip())
        initInputStripHeaderLatency();
    m_latency = m_driver->Latency (m_maxFrames, m_zeroLatency, m_sampleRate);

    // m_loads, m_maxDelayComp and m_latency must be settled by now, because the records and the
    // load adjustment are made from them.
    const Records records = makeRecords (numInputs, numOutputs);
    // Held locally until it is complete. If the allocation fails, it is destroyed on return and
    // m_link stays null.
    auto link = std::make_unique<CZTK2DriverPlugin> (*m_driver);
    const ZTK2Status status = link->Allocate (records, m_maxFrames);
    if (ZTFAILED (status))
        return status;
    // The bypass delay is sized for the latency of the chain up to its last member.
    link->AllocBypassDelayBuffer (latencyUpTo (uint32_t (subs().size() - 1)));
    link->SetBypass (m_bypassed);
    link->InitializeDataBuffers (m_latency);
    link->SetZeroLatency (m_zeroLatency);

    const ZTK2PluginAllocInfo& first = records[0];
    m_channels.assign (first.numInputs + first.numSideChainInputs, nullptr);
    m_sideChains.assign (first.numSideChainInputs, std::vector<float> (m_maxFrames));
    m_hasSideChain.assign (first.numSideChainInputs, false);
    m_hasProcessed = m_synchProcessing = m_parametersLost = false;
    m_framesSincePacking = m_maxFrames;

    writeStandardWords (records);
    m_parameters.connect (*link, m_maxFrames, first.numInputs > 0 && ! m_synchronousMode);
    // From here on the instance counts as allocated.
    m_link = std::move (link);
    return kZTK2OK;
}

/** The records as the driver gets them: the first one speaks for all. */
CZTK2PlugIn::Records CZTK2PlugIn::makeRecords (uint32_t numInputs, uint32_t numOutputs) const
{
    Records records;
    for (size_t sub = 0; sub < subs().size(); ++sub)
    {
        // These are copies; the changes below don't reach the stored records.
        records.push_back (subs()[sub].info);
        records.back().load = m_loads[sub];
    }

    ZTK2PluginAllocInfo& first = records[0];
    // The caller can lower the number of channels but not raise it: a record with 2 inputs stays
    // at 2 when 8 are asked for, and goes down to 1 when 1 is.
    first.numInputs = std::min (first.numInputs, numInputs);
    first.numOutputs = std::min (first.numOutputs, numOutputs);
    first.numSideChainInputs = m_parameters.layout().numSideChains;
    first.bufferDelay = m_latency;
    if (IsConsoleInsert (first))
        first.latency = hasInputStrip() ? latencyUpTo (uint32_t (records.size() - 1)) : 0;
    if (m_limitsParameterRate)
        first.flags |= ZTK2_AF_LIMIT_PARAM_RATE;
    if (IsConsoleInsert (first) && m_driver->CountInputHeaders())
        first.flags &= ~ZTK2_AF_NOT_COUNTED;

    // The driver adds the loads up, so this one may stand for less than nothing.
    first.load += uint32_t (std::max<int64_t> (loadAdjustment(), -sumOfLoads()));
    return records;
}

void CZTK2PlugIn::writeStandardWords (const Records& records)
{
    const bool isChain = records.size() > 1;
    for (uint32_t sub = 0; sub < records.size(); ++sub)
    {
        setWord (sub, kWordStart, kPlugInStart);
        setWord (sub, kWordInputs, records[sub].numInputs);
        setWord (sub, kWordOutputs, records[sub].numOutputs);
        if (isChain && sub == 0)
        {
            // In a chain the first record stands for the chain itself. It gets the number of
            // members and their IDs in every second word, sub 1 at kWordFirstMember and sub 2 two
            // words further on. It has no flags of its own to complete, hence the `continue`.
            setWord (0, kWordNumMembers, uint32_t (records.size() - 1));
            continue;
        }
        if (isChain)
            setWord (0, kWordFirstMember + 2 * (sub - 1), records[sub].pluginID);
        int32_t flags = 0;
        // The flags already stored are kept and the number of side chains is added above them. If
        // they can't be read, the word is left as it is.
        if (m_parameters.get (sub, kWordFlags, &flags, 1, 1) == kZTK2OK)
            setWord (sub, kWordFlags, uint32_t (flags) | records[sub].numSideChainInputs << kSideChainShift);
    }
}

ZTK2Status CZTK2PlugIn::Deallocate()
{
    ZTK2DebugPrint ("CZTK2PlugIn::Deallocate() %x\n", shortName (this));
    const Lock lock (m_mutex);
    if (m_link == nullptr)
    {
        ZTK2DebugPrint ("Already deallocated.\n");
        return kZTK2ErrNotAllocated;
    }
    release();
    return kZTK2OK;
}

// The order matters: m_parameters is connected to the link, and the link refers to the driver, so
// each goes before what it depends on. The caller holds m_mutex, except in the destructor.
void CZTK2PlugIn::release()
{
    m_parameters.disconnect();
    m_link = nullptr;
    for (const uint32_t resource : m_resources)
        m_driver->UnregisterSharedResource (resource);
    // Emptied so that a second release() doesn't unregister them again. The list has entries only
    // while a driver is open, which is why the loop above needs no null check.
    m_resources.clear();
    if (m_driver != nullptr)
        m_driver->Release();
    m_driver = nullptr;
}

// ---- load ----

int64_t CZTK2PlugIn::sumOfLoads() const
{
    // Signed and 64 bits wide, as it is negated and combined with adjustments below 0. With loads
    // of 300 and 200 and an adjustment of -700, makeRecords() adds -500. The first load wraps
    // around, but the 32-bit total comes to 0.
    int64_t sum = 0;
    for (const uint32_t load : m_loads)
        sum += load;
    return sum;
}

int32_t CZTK2PlugIn::loadAdjustment() const
{
    const ZTK2PluginAllocInfo& first = info();
    const auto numSubs = uint32_t (subs().size());
    // A single plug-in counts as one; in a chain the first record isn't counted, so 4 records
    // count as 3.
    if (! IsConsoleInsert (first))
        return PlugInLoad::ofTransport (numSubs > 1 ? numSubs - 1 : 1, first.numInputs + first.numOutputs,
                                        m_sampleRate);
    constexpr uint32_t spanner = ZTK2_AF_INTEGRATED_PREAMP | ZTK2_AF_SPANNER;
    // Both flags must be set. This reads the second record, so a console insert has to be a chain
    // with at least one member.
    const bool isSpanner = (subs()[1].info.flags & spanner) == spanner;
    return PlugInLoad::ofConsoleInsert ({ m_sampleRate, m_driver->MixerBusCount (first.hardwareID),
                                          IsAuxInsert (first), first.synchInput2 != kZTK2NoSynchInput,
                                          isSpanner, m_maxDelayComp > 0 });
}

ZTK2Status CZTK2PlugIn::ChainAdjustLoad (uint32_t sub, uint32_t load)
{
    const Lock lock (m_mutex);
    if (m_link == nullptr)
        return kZTK2ErrNotAllocated;
    if (sub >= m_loads.size())
        return kZTK2ErrInvalidArgument;
    // When the maximum is assumed, any load but 0 becomes the full load of the record; 0 still
    // means that the member needs nothing.
    const uint32_t wanted = load != 0 && m_assumeMaxLoad ? subs()[sub].info.load : load;
    // The new load is stored first because sumOfLoads() has to include it. The old one is put back
    // if the driver refuses the increase.
    const uint32_t previous = std::exchange (m_loads[sub], wanted);
    // In bypass the DSP gets no audio, so nothing is reserved unless the instance is synchronous.
    // The member's load is still noted for later totals.
    const bool needsNone = m_bypassed && ! m_synchronousMode;
    const int64_t total = needsNone ? 0 : std::max<int64_t> (sumOfLoads() + loadAdjustment(), 0);
    // Giving up a load must not fail, so it takes the path that has no status.
    if (load == 0)
    {
        m_link->ReduceLoad (uint32_t (total));
        return kZTK2OK;
    }
    const ZTK2Status status = m_link->AdjustLoad (uint32_t (total));
    if (ZTFAILED (status))
        m_loads[sub] = previous;
    return status;
}

// ---- settings ----

ZTK2Status CZTK2PlugIn::SetZeroLatency (uint32_t enabled)
{
    const Lock lock (m_mutex);
    m_zeroLatency = enabled != 0;
    if (m_link != nullptr)
        m_link->SetZeroLatency (m_zeroLatency);
    return kZTK2OK;
}

ZTK2Status CZTK2PlugIn::SetGlobalBypass (uint32_t bypassed)
{
    const Lock lock (m_mutex);
    m_bypassed = bypassed != 0;
    if (m_link == nullptr)
        return kZTK2OK;
    m_link->SetBypass (m_bypassed);
    // Requests in bypass accept any format, so the session's may have changed meanwhile. It is set
    // again when bypass ends.
    return m_bypassed ? kZTK2OK : m_driver->SetSessionFormat (m_sampleRate, m_maxFrames);
}

uint32_t CZTK2PlugIn::IsSessionStillLoading()
{
    const Lock lock (m_mutex);
    // Asks for the driver rather than the link, as this question concerns the session and not the
    // instance.
    return m_driver != nullptr && m_driver->IsSessionStillLoading();
}

ZTK2Status CZTK2PlugIn::GetInfo (ZTK2PluginInfo* pluginInfo, uint32_t size)
{
    const Lock lock (m_mutex);
    return m_link != nullptr ? m_link->GetInfo (pluginInfo, size) : kZTK2ErrNotAllocated;
}

ZTK2Status CZTK2PlugIn::GetLatency (uint32_t* samples)
{
    const Lock lock (m_mutex);
    // On failure *samples isn't written. The value is the one worked out at the allocation;
    // SetZeroLatency() doesn't renew it.
    if (m_link == nullptr)
        return kZTK2ErrNoDriver;
    *samples = m_latency;
    return kZTK2OK;
}

ZTK2Status CZTK2PlugIn::setWord (uint32_t sub, uint32_t offset, uint32_t value)
{
    return m_parameters.set (sub, ZTK2MakeMemSpec (0, offset), &value, 1, 1, false);
}

ZTK2Status CZTK2PlugIn::ChainSetRamp (uint32_t sub, ZTK2MemSpec spec, uint32_t target, double rate,
                                      double seconds)
{
    const Lock lock (m_mutex);
    if (m_link == nullptr)
        return kZTK2ErrNoDriver;
    const double stepOfRate = m_rampStep / rate;
    // The length is rounded to whole steps, at least one, so a time of 0 still makes a ramp. At
    // 48000 with steps of 64 frames, 0.1 seconds are 750 * 0.1 = 75 steps.
    const double numSteps = std::max (std::round (double (m_sampleRate) / m_rampStep * seconds), 1.0);
    // A rate of 0 makes stepOfRate infinite and is refused. The negated comparison also catches a
    // numSteps that isn't a number, and the upper limit keeps its conversion to an integer valid.
    if (! std::isfinite (stepOfRate) || ! (numSteps <= INT32_MAX))
        return kZTK2ErrInvalidParameter;

    constexpr uint32_t unset = 0xFFFFFFFF;
    // The fourth word is the inverse of the distance covered by all steps. With a rate of 48000
    // and the 75 steps from above, stepOfRate is 64 / 48000, the product is 0.1 and the word holds
    // 10.
    const uint32_t words[] = { target, uint32_t (numSteps), FloatBits (float (stepOfRate)),
                               FloatBits (float (1 / (stepOfRate * numSteps))), unset };
    const ZTK2Status status = m_parameters.set (sub, spec, words, uint32_t (std::size (words)), 1, false);
    // Written only if the first five words were accepted. The word at spec + 5 lies between the
    // two writes and isn't touched.
    return ZTSUCCEEDED (status) ? m_parameters.set (sub, spec + 6, &unset, 1, 1, true) : status;
}
