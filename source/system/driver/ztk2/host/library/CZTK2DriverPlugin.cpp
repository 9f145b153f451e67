#include "library/CZTK2DriverPlugin.h"

#include "library/DebugOutput.h"
#include "library/PlugInLog.h"
#include "library/ZTK2Settings.h"
#include <cstdio>
#include <cstring>

namespace
{
constexpr uint32_t kReadbackHeaderWords = 2;
constexpr uint32_t kLimitedRounds = 3;

constexpr uint32_t divideUp (uint32_t value, uint32_t by) { return value / by + (value % by != 0 ? 1 : 0); }

/** While plug-ins load, the programs that wait for that see it. */
class LoadingMark
{
public:
    explicit LoadingMark (CZTK2Driver& d) : driver (d) { driver.SetPluginIsLoading (true); }
    ~LoadingMark() { driver.SetPluginIsLoading (false); }

private:
    CZTK2Driver& driver;
};

/** The DSPs that the user lets plug-ins run on. */
uint64_t allowedDSPs()
{
    uint64_t mask = ~uint64_t (0);
    if (ZTK2Settings::Get ("ProcessDSPDisableKeys", 0) == 0)
        return mask;
    for (int dsp = 0; dsp < 64; ++dsp)
    {
        char name[24];
        std::snprintf (name, sizeof (name), "DisableDSP%02i", dsp);
        if (ZTK2Settings::Get (name, 0) != 0)
            mask &= ~(uint64_t (1) << dsp);
    }
    return mask;
}

/** Programs point to the headers of their resources; the driver knows them by identifier and architecture. */
void nameResources (ZTK2PluginAllocInfo& record)
{
    for (uint32_t i = 0; i < record.numResources; ++i)
    {
        uint32_t words[3];
        std::memcpy (words, reinterpret_cast<const void*> (record.resources[i]), sizeof (words));
        words[1] |= words[2] & 0xFF000000;
        record.resources[i] = words[1] | uint64_t (words[2]) << 32;
    }
}

uint64_t readbackWords (const ZTK2PluginAllocInfo& record)
{
    uint64_t words = 0;
    for (uint32_t r = 0; r < record.numReadbackRegions; ++r)
        words += uint64_t (record.readbackRegions[r].length) + kReadbackHeaderWords;
    return words;
}
} // namespace

CZTK2DriverPlugin::~CZTK2DriverPlugin()
{
    if (! isAllocated)
        return;
    const LoadingMark mark (driver);
    ZTK2PluginRequest record{};
    giveBack (kZTK2SelFreePlugin, record);
}

// ---- allocation ----

ZTK2Status CZTK2DriverPlugin::Allocate (Records records, uint32_t maxFrames)
{
    ZTK2DebugPrint ("CZTK2DriverPlugin::Allocate executed.\n");
    ZTK2PluginAllocInfo& first = records[0];
    PlugInLog (driver, kPlugInLogCall, kPlugInLogAllocate, first.pluginID, records.size(), maxFrames);

    first.dspMask = allowedDSPs();
    ZTK2Status status = checkRecords (records);
    if (ZTFAILED (status))
        return status;

    const LoadingMark mark (driver);
    numSubs = uint32_t (records.size());
    numRounds = (first.flags & ZTK2_AF_LIMIT_PARAM_RATE) != 0
                    ? kLimitedRounds
                    : divideUp (maxFrames, kTickSize) + divideUp (first.bufferDelay, kTickSize);
    for (ZTK2PluginAllocInfo& record : records)
    {
        Report& report = reports.emplace_back();
        report.regions.assign (record.readbackRegions, record.readbackRegions + record.numReadbackRegions);
        report.marker = uint32_t (readbackWords (record)) - 1;
        record.chainID = -1;
        nameResources (record);
    }
    if (numSubs > 1)
        status = makeChain (records);
    return ZTSUCCEEDED (status) ? allocateInstance (first) : status;
}

/** What the driver's answer has no room for, or would refuse only after it had made a chain. */
ZTK2Status CZTK2DriverPlugin::checkRecords (const Records& records) const
{
    const ZTK2PluginAllocInfo& first = records[0];
    if ((first.flags & ZTK2_AF_SYNCH_PLUGIN) != 0 && first.hardwareID == 0)
        return kZTK2ErrNoDSPs;
    if (uint64_t (first.numInputs) + first.numSideChainInputs > kZTK2MaxInputs
        || first.numOutputs > kZTK2MaxOutputs)
        return kZTK2ErrInvalidChannelCount;
    for (const ZTK2PluginAllocInfo& record : records)
        if (readbackWords (record) > kReadbackWords)
            return kZTK2ErrReadbackTooBig;
    return kZTK2OK;
}

ZTK2Status CZTK2DriverPlugin::makeChain (Records& records) const
{
    int32_t chain = -1;
    uint32_t returned = 0;
    ZTK2Status status =
        ZTK2Ioctl (handle, kZTK2SelAllocateChain, &chain, sizeof (chain), &chain, sizeof (chain), &returned);
    if (ZTFAILED (status) || returned != sizeof (chain))
        return ZTFAILED (status) ? status : kZTK2ErrIO;
    if (chain == -1)
        return kZTK2ErrNotEnoughMem;

    for (ZTK2PluginAllocInfo& record : records)
        record.chainID = chain;
    for (size_t sub = 1; sub < records.size(); ++sub)
    {
        ZTK2Status added = kZTK2ErrNoDriver;
        status = ZTK2Ioctl (handle, kZTK2SelAddSubPluginToChain, &records[sub], sizeof (records[sub]), &added,
                            sizeof (added), &returned);
        if (ZTSUCCEEDED (status))
            status = returned == sizeof (added) ? added : kZTK2ErrIO;
        if (ZTFAILED (status))
            return status;
    }
    return kZTK2OK;
}

ZTK2Status CZTK2DriverPlugin::allocateInstance (const ZTK2PluginAllocInfo& info)
{
    ZTK2AllocatePluginReply64 reply{};
    uint32_t returned = 0;
    const ZTK2Status status =
        ZTK2Ioctl (handle, kZTK2SelAllocatePlugin, &info, sizeof (info), &reply, sizeof (reply), &returned);
    if (ZTFAILED (status) || returned != sizeof (reply))
        return ZTFAILED (status) ? status : kZTK2ErrIO;
    if (reply.status != kZTK2OK)
        return reply.status;

    isAllocated = true;
    pluginID = reply.pluginID;
    resourceID = info.pluginID;
    inputs.length = reply.inputLength;
    outputs.length = reply.outputLength;
    const auto address = [] (uint64_t value) { return reinterpret_cast<uint32_t*> (value); };
    for (uint32_t i = 0; i < info.numInputs + info.numSideChainInputs; ++i)
        inputs.channels.push_back (address (reply.inputs[i]));
    for (uint32_t i = 0; i < info.numOutputs; ++i)
        outputs.channels.push_back (address (reply.outputs[i]));
    parameters = address (reply.parameters);
    readback = address (reply.readback);
    numAudioInputs = info.numInputs;
    bypassInputs.resize (info.numInputs);
    bypassOutputs.resize (info.numOutputs);
    return kZTK2OK;
}

void CZTK2DriverPlugin::AllocBypassDelayBuffer (uint32_t delay)
{
    bypass.allocate (numAudioInputs, delay, inputs.length / kTickWords);
}

// ---- requests ----

ZTK2Status CZTK2DriverPlugin::request (uint32_t selector, ZTK2PluginRequest& record, uint32_t* numTicks) const
{
    record.pluginID = pluginID;
    ZTK2PluginReply reply{};
    uint32_t returned = 0;
    const ZTK2Status status =
        ZTK2Ioctl (handle, selector, &record, sizeof (record), &reply, sizeof (reply), &returned);
    if (ZTFAILED (status) || returned != sizeof (reply))
        return ZTFAILED (status) ? status : kZTK2ErrIO;
    if (numTicks != nullptr)
        *numTicks = reply.numTicks;
    return reply.status;
}

void CZTK2DriverPlugin::giveBack (uint32_t selector, ZTK2PluginRequest& record) const
{
    record.pluginID = pluginID;
    ZTK2SystemDevice::GiveBack (handle, selector, &record, sizeof (record), sizeof (ZTK2PluginReply));
}

void CZTK2DriverPlugin::ReduceLoad (uint32_t load) const
{
    ZTK2PluginRequest record{};
    record.argument = load;
    giveBack (kZTK2SelAdjustPluginLoad, record);
}

ZTK2Status CZTK2DriverPlugin::AdjustLoad (uint32_t load) const
{
    ZTK2PluginRequest record{};
    record.argument = load;
    return request (kZTK2SelAdjustPluginLoad, record);
}

ZTK2Status CZTK2DriverPlugin::EnableSynchProcessing (bool enabled) const
{
    ZTK2PluginRequest record{};
    record.argument = enabled ? 1 : 0;
    return request (kZTK2SelPluginEnableSynchProcessing, record);
}

ZTK2Status CZTK2DriverPlugin::GetInfo (ZTK2PluginInfo* info, uint32_t size) const
{
    ZTK2PluginInfoReply reply{};
    uint32_t returned = 0;
    const ZTK2Status status = ZTK2Ioctl (handle, kZTK2SelGetPluginInfo, &pluginID, sizeof (pluginID), &reply,
                                         sizeof (reply), &returned);
    if (ZTFAILED (status) || returned != sizeof (reply))
        return ZTFAILED (status) ? status : kZTK2ErrIO;
    if (reply.status == kZTK2OK)
        std::memcpy (info, &reply.info, std::min<size_t> (size, sizeof (reply) - sizeof (reply.status)));
    return reply.status;
}

uint32_t CZTK2DriverPlugin::ReadMessages (ZTK2Message* messages, uint32_t maxCount) const
{
    ZTK2PluginRequest record{};
    record.pluginID = pluginID;
    constexpr uint32_t limit = 1024; // more than the driver ever keeps
    uint32_t returned = 0;
    ZTK2Ioctl (handle, kZTK2SelReadPluginMessage, &record, sizeof (record), messages,
               uint32_t (std::min (maxCount, limit) * sizeof (ZTK2Message)), &returned);
    return returned / uint32_t (sizeof (ZTK2Message));
}
