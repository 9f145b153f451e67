// Information, settings and mixer parameters: one call on the driver each.

#include "interface/ZTK2Models.h"
#include "interface/ZTK2PluginRecords.h"
#include "library/CZTK2Driver.h"
#include "library/ZTK2DeviceInterfaces.h"
#include "library/ZTK2InfoCall.h"
#include "library/ZTK2Latency.h"
#include "library/ZTK2PluginSupport.h"
#include "library/ZTK2Settings.h"
#include <algorithm>
#include <cstring>

namespace
{
std::atomic<bool> s_compatibilityModeOverride{ false };

constexpr uint32_t kMaxMixerLevels = std::size (ZTK2SetMixerBusParam{}.levels);
constexpr uint32_t kMinWeighting = 10, kMaxWeighting = 16777215;
constexpr uint32_t kMinLoadLimit = 7500, kMaxLoadLimit = 10000;

/** Units on FireWire cost more latency. */
bool IsFirewireType (ZTK2DeviceType type)
{
    constexpr ZTK2DeviceType types[] = { 2, 3, 6, 9, 10 };
    return std::find (std::begin (types), std::end (types), type) != std::end (types);
}
} // namespace

ZTK2Status CZTK2Driver::Send (uint32_t selector) const
{
    ZTK2Status status = kZTK2ErrNoDriver;
    ZTK2Ioctl (handle, selector, nullptr, 0, &status, sizeof (status), nullptr);
    return status;
}

// ---- session ----

ZTK2Status CZTK2Driver::SetSessionFormat (uint32_t newRate, uint32_t newBlockSize)
{
    ZTK2SetSessionFormat request{ newRate, newBlockSize, {} };
    std::copy (std::begin (name), std::end (name), request.name);
    const ZTK2Status status = Send (kZTK2SelSetSessionFormat, request);
    if (status == kZTK2OK && newRate != 0 && newBlockSize != 0)
    {
        sampleRate = newRate;
        blockSize = newBlockSize;
    }
    return status;
}

bool CZTK2Driver::IsSessionStillLoading()
{
    uint8_t loading = 0;
    return ZTK2Ioctl (handle, kZTK2SelIsSessionStillLoading, nullptr, 0, &loading, sizeof (loading), nullptr)
               == kZTK2OK
           && loading != 0;
}

bool CZTK2Driver::IsPluginLoading()
{
    return loadingCounter != nullptr && __atomic_load_n (loadingCounter, __ATOMIC_SEQ_CST) > 0;
}

void CZTK2Driver::SetPluginIsLoading (bool loading)
{
    if (loadingCounter == nullptr)
        return;
    if (loading)
        ZT::AtomicIncrement (loadingCounter);
    else
        ZT::AtomicDecrement (loadingCounter);
}

// ---- information ----

ZTK2Status CZTK2Driver::GetSystemInfo (ZTK2SystemInfo* info, uint32_t size)
{
    if (info == nullptr)
        return kZTK2ErrInvalidParameter;
    uint32_t returned = 0;
    const ZTK2Status status = ZTK2Ioctl (handle, kZTK2SelGetSystemInfo, nullptr, 0, info, size, &returned);
    constexpr uint32_t shortRecord = offsetof (ZTK2SystemInfo, buildNumber);
    return status == kZTK2OK && returned < shortRecord ? kZTK2ErrIO : status;
}

ZTK2Status CZTK2Driver::GetSessionInfo (uint32_t session, ZTK2SessionInfo* info, uint32_t size)
{
    return ZTK2ReadInfo<ZTK2SessionInfoReply> (handle, kZTK2SelGetSessionInfo, session, info, size);
}

ZTK2Status CZTK2Driver::GetDeviceInfo (uint32_t device, ZTK2DeviceInfo* info, uint32_t size)
{
    return ZTK2ReadInfo<ZTK2DeviceInfoReply> (handle, kZTK2SelGetDeviceInfo, device, info, size);
}

ZTK2Status CZTK2Driver::GetDeviceInfoForHwID (uint64_t hardwareID, ZTK2DeviceInfo* info, uint32_t size)
{
    return ZTK2ReadInfo<ZTK2DeviceInfoReply> (handle, kZTK2SelGetDeviceInfoForHwID, hardwareID, info, size);
}

ZTK2Status CZTK2Driver::GetDSPInfo (uint32_t device, uint32_t dsp, ZTK2DSPInfo* info, uint32_t size)
{
    constexpr uint32_t end = offsetof (ZTK2DSPInfo, measuredLoad) + sizeof (uint32_t);
    const bool measured = info != nullptr && size >= end && info->measuredLoad == 1;
    const ZTK2GetDSPInfo request{ device, dsp, measured ? 1u : 0u };
    return ZTK2ReadInfo<ZTK2DSPInfoReply> (handle, kZTK2SelGetDSPInfo, request, info, size);
}

ZTK2Status CZTK2Driver::GetBusInfo (uint32_t bus, ZTK2BusInfo* info, uint32_t size)
{
    return ZTK2ReadInfo<ZTK2BusInfoReply> (handle, kZTK2SelGetBusInfo, bus, info, size);
}

uint32_t CZTK2Driver::FirewireDevicePresent()
{
    ZTK2SystemInfo system{};
    GetSystemInfo (&system, offsetof (ZTK2SystemInfo, buildNumber));
    for (uint32_t device = 0; device < system.numDevices; ++device)
    {
        ZTK2DeviceInfo info{};
        if (GetDeviceInfo (device, &info, sizeof (info)) == kZTK2OK && IsFirewireType (info.type))
            return 1;
    }
    return 0;
}

ZTK2Status CZTK2Driver::GetDeviceInterfaceByIndex (uint32_t device, ZTK2Interface id, void** object)
{
    if (object == nullptr)
        return kZTK2ErrInvalidParameter;
    *object = nullptr;
    ZTK2DeviceInfo info{};
    const ZTK2Status status = GetDeviceInfo (device, &info, sizeof (info));
    if (ZTFAILED (status))
        return status;
    *object = CreateZTK2DeviceInterface (id, IsFirewireType (info.type), handle, device);
    return *object != nullptr ? kZTK2OK : kZTK2ErrInvalidInterface;
}

const char* CZTK2Driver::StatusString (ZTK2Status status) { return StaticStatusString (status); }

// ---- shared buffers, firmware and resources ----

void* CZTK2Driver::AllocateDMABuffer (uint32_t size)
{
    uint64_t address = 0;
    ZTK2Ioctl (handle, kZTK2SelAllocateSharedDMABuffer, &size, sizeof (size), &address, sizeof (address),
               nullptr);
    return reinterpret_cast<void*> (address);
}

ZTK2Status CZTK2Driver::FreeDMABuffer (void* buffer)
{
    const auto address = reinterpret_cast<uint64_t> (buffer);
    return ZTK2Ioctl (handle, kZTK2SelFreeSharedDMABuffer, &address, sizeof (address), nullptr, 0, nullptr);
}

ZTK2Status CZTK2Driver::LoadFirmware (uint32_t device, void* dmaBuffer, uint32_t size)
{
    const ZTK2DataBlock block{ device, size, reinterpret_cast<uint64_t> (dmaBuffer) };
    ZTK2Status status = kZTK2ErrNoDriver;
    uint32_t returned = 0;
    if (ZTK2Ioctl (handle, kZTK2SelLoadFirmware, &block, sizeof (block), &status, sizeof (status), &returned)
            == kZTK2OK
        && returned != sizeof (status))
        return kZTK2ErrIO;
    return status;
}

ZTK2Status CZTK2Driver::RegisterSharedResource (const PluginResourceHeader* header)
{
    if (header == nullptr || header->magic != kPluginResourceMagicHost)
        return kZTK2ErrInvalidSharedResource;
    const uint64_t size = uint64_t (header->length) + sizeof (*header);
    if (size > UINT32_MAX)
        return kZTK2ErrInvalidSharedResource;

    // The driver keeps the first image of each kind until it ends, except for those that may change.
    const uint32_t key = header->id | uint32_t (header->architecture) << 24;
    const std::lock_guard<std::mutex> guard (factsLock);
    if (header->type != kResourceDMOverwritable && registeredResources.count (key) != 0)
        return kZTK2OK;

    void* const buffer = AllocateDMABuffer (uint32_t (size));
    if (buffer == nullptr)
        return kZTK2ErrNotEnoughMem;
    std::memcpy (buffer, header, size);
    const ZTK2DataBlock block{ 0, uint32_t (size), reinterpret_cast<uint64_t> (buffer) };
    const ZTK2Status status = Send (kZTK2SelRegisterSharedResourceDMA, block);
    FreeDMABuffer (buffer);
    if (status == kZTK2OK)
        registeredResources.insert (key);
    return status;
}

void CZTK2Driver::UnregisterSharedResource (uint32_t id)
{
    ZTK2SystemDevice::GiveBack (handle, kZTK2SelUnregisterSharedResource, &id, sizeof (id),
                                sizeof (ZTK2Status));
}

// ---- allocation of plug-ins ----

ZTK2Status CZTK2Driver::SendLoadLimit (uint32_t limit, uint32_t realTime)
{
    const uint32_t request[] = { limit, realTime };
    return limit < kMinLoadLimit || limit > kMaxLoadLimit ? kZTK2ErrInvalidArgument
                                                          : Send (kZTK2SelSetLoadLimit, request);
}

ZTK2Status CZTK2Driver::SetLoadLimit (uint32_t limit, uint32_t realTime)
{
    const ZTK2Status status = SendLoadLimit (limit, realTime);
    if (status == kZTK2OK)
    {
        ZTK2Settings::kLoadLimit.Set (limit / 100);
        ZTK2Settings::kRealTime.Set (realTime);
    }
    return status;
}

ZTK2Status CZTK2Driver::SendAllocationWeighting (uint32_t load, uint32_t memory)
{
    const uint32_t request[] = { std::clamp (load, kMinWeighting, kMaxWeighting),
                                 std::clamp (memory, kMinWeighting, kMaxWeighting) };
    return Send (kZTK2SelSetAllocationWeighting, request);
}

ZTK2Status CZTK2Driver::SetAllocationWeighting (uint32_t load, uint32_t memory)
{
    const ZTK2Status status = SendAllocationWeighting (load, memory);
    if (status == kZTK2OK)
    {
        ZTK2Settings::kLoadWeighting.Set (load);
        ZTK2Settings::kMemoryWeighting.Set (memory);
    }
    return status;
}

ZTK2Status CZTK2Driver::AdjustAllocation (uint32_t kind)
{
    constexpr uint32_t begin = 1, end = 2;
    if (kind == begin || kind == end)
        adjustingAllocation = kind == begin;
    return Send (kZTK2SelAdjustAllocation, kind);
}

ZTK2Status CZTK2Driver::SetAllocationEnabled (uint32_t device, uint32_t enabled)
{
    const uint32_t request[] = { device, enabled };
    return Send (kZTK2SelSetAllocationEnabled, request);
}

ZTK2Status CZTK2Driver::SendSystemMessage (const ZTK2Message* message)
{
    return message != nullptr ? Send (kZTK2SelSendSystemMessage, *message) : kZTK2ErrInvalidParameter;
}

ZTK2Status CZTK2Driver::SetGlobalBypass (uint32_t bypassed)
{
    globalBypass = bypassed;
    const uint32_t on = bypassed != 0 ? 1 : 0;
    // Receivers look for the state in one or the other place.
    const ZTK2Message message{ kZTK2MessageToAll, kZTK2MessageBypass, { on, 0 }, { on, 0, 0, 0 } };
    return SendSystemMessage (&message);
}

void CZTK2Driver::SetLEDState (uint32_t device, uint32_t state)
{
    const uint32_t request[] = { device, state };
    Send (kZTK2SelFlashLED, request);
}

// ---- latency and block sizes ----

uint32_t CZTK2Driver::Latency (uint32_t frames, uint32_t forOutput, uint32_t rate)
{
    if (frames != 0 && FirewireDevicePresent() != 0)
        frames = std::max (frames * FirewireLatency(), std::max (rate / 44100, 1u) * 512);
    return ZTK2Latency::Of (frames, forOutput != 0, IsCompatibilityModeOn());
}

bool CZTK2Driver::IsCompatibilityModeOn() const
{
    return compatibilityMode != 0 && ! s_compatibilityModeOverride;
}

bool CZTK2Driver::CompatibleSampleFrames (uint32_t frames) const
{
    return IsCompatibilityModeOn() || ZTK2Latency::Offset (blockSize) >= ZTK2Latency::Offset (frames);
}

void CZTK2Driver::SetCompatibilityModeOverride (uint32_t overridden)
{
    s_compatibilityModeOverride = overridden != 0;
}

ZTK2Status CZTK2Driver::SetMaximumDelayComp (uint32_t samples)
{
    maximumDelayComp = samples;
    return kZTK2OK;
}

uint32_t CZTK2Driver::FirewireLatency() { return ZTK2Settings::kFirewireLatency.Get(); }

ZTK2Status CZTK2Driver::SetFirewireLatency (uint32_t factor)
{
    if (factor != FirewireLatency())
        ZTK2Settings::kFirewireLatency.Set (factor);
    return kZTK2OK;
}

// ---- the DSP mixer of one unit ----

ZTK2Status CZTK2Driver::SetMixerBusParams (uint64_t hardwareID, uint32_t input, const uint32_t* buses,
                                           uint32_t count, const uint32_t* sides, const float* levels)
{
    if (count > kMaxMixerLevels || (count > 0 && (buses == nullptr || sides == nullptr || levels == nullptr)))
        return kZTK2ErrInvalidParameter;
    ZTK2SetMixerBusParam request{ hardwareID, input, count, {} };
    for (uint32_t i = 0; i < count; ++i)
    {
        request.levels[i] = { buses[i], sides[i], 0 };
        std::memcpy (&request.levels[i].level, &levels[i], sizeof (float));
    }
    return Post (kZTK2SelSetMixerBusParam, request);
}

ZTK2Status CZTK2Driver::SetMixerBusParam (uint64_t hardwareID, uint32_t input, uint32_t bus, uint32_t side,
                                          float level)
{
    return SetMixerBusParams (hardwareID, input, &bus, 1, &side, &level);
}

ZTK2Status CZTK2Driver::SetMixerBusEnable (uint64_t hardwareID, uint32_t bus, uint32_t enabled)
{
    const ZTK2Status status =
        Post (kZTK2SelSetMixerParam, ZTK2SetMixerParam{ hardwareID, kZTK2MixerBusEnable, bus, enabled, 0 });
    const std::lock_guard<std::mutex> guard (factsLock);
    enabledBuses.erase (hardwareID);
    return status;
}

ZTK2Status CZTK2Driver::SetMixerInputParam (uint64_t hardwareID, uint32_t input, uint32_t parameter,
                                            int32_t value)
{
    return ZTK2SystemDevice::PostSetting (handle, { hardwareID, kZTK2MixerInput, input, parameter, value });
}

ZTK2Status CZTK2Driver::SetMixerOtherParam (uint64_t hardwareID, uint32_t parameter, int32_t value)
{
    return ZTK2SystemDevice::PostSetting (handle,
                                          { hardwareID, kZTK2MixerOther, parameter, uint32_t (value), 0 });
}

ZTK2Status CZTK2Driver::AckMixerSampleRateChange (uint64_t hardwareID, uint32_t newRate)
{
    return Post (kZTK2SelSetMixerParam,
                 ZTK2SetMixerParam{ hardwareID, kZTK2MixerAckSampleRate, newRate, 0, 0 });
}

ZTK2Status CZTK2Driver::GetMixerReadback (uint64_t hardwareID, uint32_t count, uint32_t first,
                                          uint32_t* words)
{
    if (count > kZTK2NumReadbackWords || words == nullptr)
        return kZTK2ErrInvalidParameter;

    const ZTK2GetMixerReadback request{ hardwareID, count, first };
    ZTK2MixerReadbackReply reply{ kZTK2ErrNoDriver, {} };
    uint32_t returned = 0;
    ZTK2Ioctl (handle, kZTK2SelGetMixerReadback, &request, sizeof (request), &reply, sizeof (reply),
               &returned);
    if (reply.status != kZTK2OK)
        return reply.status;
    if (returned < sizeof (reply.status) + count * sizeof (uint32_t))
        return kZTK2ErrIO;

    std::copy_n (reply.words, count, words);
    constexpr uint32_t sumWord = kZTK2NumReadbackWords - 2;
    const bool isChecked =
        first == 0 && count == kZTK2NumReadbackWords && reply.words[sumWord] == ~reply.words[sumWord + 1];
    uint32_t sum = 0;
    for (uint32_t i = 0; i < sumWord; ++i)
        sum ^= reply.words[i];
    return isChecked && sum != reply.words[sumWord] ? kZTK2ErrReadback : kZTK2OK;
}

ZTK2Status CZTK2Driver::AskMixer (uint64_t hardwareID, ZTK2MixerQuestion question, uint32_t mark,
                                  uint32_t& answer) const
{
    const ZTK2GetMixerParam request{ hardwareID, question, mark, 0 };
    ZTK2GetMixerParamReply reply{ kZTK2ErrNoDriver, 0 };
    ZTK2Ioctl (handle, kZTK2SelGetMixerParam, &request, sizeof (request), &reply, sizeof (reply), nullptr);
    answer = reply.value;
    return reply.status;
}

ZTK2Status CZTK2Driver::MixerHasTakenAll (uint64_t hardwareID, uint32_t mark, uint32_t* hasTaken)
{
    return AskMixer (hardwareID, kZTK2MixerHasTakenAll, mark, *hasTaken);
}

uint32_t CZTK2Driver::MixerBusCount (uint64_t hardwareID)
{
    // Also while it is asked, or the answer may be an old one.
    const std::lock_guard<std::mutex> guard (factsLock);
    auto known = enabledBuses.find (hardwareID);
    if (known == enabledBuses.end())
    {
        ZTK2DeviceInfo unit{};
        if (GetDeviceInfoForHwID (hardwareID, &unit, sizeof (unit)) != kZTK2OK
            || unit.type == kZTK2VeskFirewire || unit.type == kZTK2Vesk)
            return 0;

        uint32_t buses = 0;
        if (AskMixer (hardwareID, kZTK2MixerEnabledBuses, 0, buses) != kZTK2OK)
            return 0;
        known = enabledBuses.emplace (hardwareID, buses).first;
    }
    const uint32_t existing = sampleRate > 100000 ? 0x0F : 0x7F;
    return uint32_t (__builtin_popcount (known->second & existing));
}

// ---- buses between the computer and its units ----

ZTK2Status CZTK2Driver::SendBusBandwidth (uint32_t busType, uint64_t busID, uint32_t percent, bool apply)
{
    return Send (kZTK2SelSetMaximumUsableBusBandwidth,
                 ZTK2SetBusBandwidth{ busType, busID, percent, apply ? 1u : 0u, 0 });
}

ZTK2Status CZTK2Driver::SetMaximumUsableBusBandwidth (uint32_t busType, uint64_t busID, uint32_t percent)
{
    const ZTK2Status status = SendBusBandwidth (busType, busID, percent, true);
    if (status != kZTK2OK)
        return status;
    if (percent != ZTK2Settings::kFirewireBandwidth.Get())
        Send (kZTK2SelReinitializeTransport);
    if (busType == kZTK2BusFirewire)
        ZTK2Settings::kFirewireBandwidth.Set (percent);
    return status;
}

uint32_t CZTK2Driver::GetMaximumUsableBusBandwidth (uint32_t busType, uint64_t)
{
    return busType == kZTK2BusFirewire ? ZTK2Settings::kFirewireBandwidth.Get() : 0;
}

ZTK2Status CZTK2Driver::SendBusSpeed (uint32_t busType, uint32_t speed, bool apply)
{
    const uint32_t request[] = { busType, speed };
    const ZTK2Status status = Send (kZTK2SelSetMaxBusSpeed, request);
    if (status != kZTK2OK)
        return status;
    if (speed != ZTK2Settings::kFirewireSpeed.Get())
        Send (kZTK2SelReinitializeTransport);

    const uint32_t percent = ZTK2Settings::kFirewireBandwidth.Get();
    for (const ZTK2BusInfo& bus : FirewireBuses())
        SendBusBandwidth (bus.type, bus.busID, percent, apply);
    return status;
}

ZTK2Status CZTK2Driver::SetMaximumBusSpeed (uint32_t busType, uint32_t speed)
{
    const ZTK2Status status = SendBusSpeed (busType, speed, true);
    if (status == kZTK2OK && busType == kZTK2BusFirewire)
        ZTK2Settings::kFirewireSpeed.Set (speed);
    return status;
}

ZTK2Status CZTK2Driver::GetMaximumBusSpeed (uint32_t busType, uint32_t* speed)
{
    if (busType != kZTK2BusFirewire || speed == nullptr)
        return kZTK2ErrInvalidArgument;
    *speed = ZTK2Settings::kFirewireSpeed.Get();
    return kZTK2OK;
}

std::vector<ZTK2BusInfo> CZTK2Driver::FirewireBuses()
{
    ZTK2SystemInfo system{};
    GetSystemInfo (&system, offsetof (ZTK2SystemInfo, buildNumber));
    std::vector<ZTK2BusInfo> buses;
    for (uint32_t index = 0; index < system.numBuses; ++index)
    {
        ZTK2BusInfo bus{};
        if (GetBusInfo (index, &bus, sizeof (bus)) == kZTK2OK && bus.type == kZTK2BusFirewire)
            buses.push_back (bus);
    }
    return buses;
}

ZTK2Status CZTK2Driver::SetBandwidthPercentHeadroom (uint32_t busType, uint32_t percent)
{
    const uint32_t request[] = { busType, percent };
    return Send (kZTK2SelSetBandwidthPercentHeadroom, request);
}

// ---- parameters and log ----

ZTK2Status CZTK2Driver::SetDriverParameter (ZTK2DriverParameter parameter, uint64_t value)
{
    return Send (kZTK2SelSetDriverParameter, ZTK2SetDriverParameter{ parameter, 0, value });
}

ZTK2Status CZTK2Driver::GetDriverParameter (ZTK2DriverParameter parameter, uint64_t* value)
{
    constexpr uint32_t unknown = 0xFFFFFFFF;
    ZTK2GetDriverParameterReply reply{ unknown, 0, 0 };
    ZTK2Ioctl (handle, kZTK2SelGetDriverParameter, &parameter, sizeof (parameter), &reply, sizeof (reply),
               nullptr);
    if (reply.parameter == unknown || value == nullptr)
        return kZTK2ErrInvalidParameter;
    *value = reply.value;
    return kZTK2OK;
}

void CZTK2Driver::WriteLog (uint32_t code, uint8_t facility, uint8_t level, uint64_t v1, uint64_t v2,
                            uint64_t v3, uint64_t v4)
{
    const ZTLogEntry entry{ code, 0, facility, level, 0, { v1, v2, v3, v4 } };
    ZTK2Ioctl (handle, kZTK2SelLogWrite, &entry, sizeof (entry), nullptr, 0, nullptr);
}
