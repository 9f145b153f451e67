// The audio interfaces as the operating system sees them, their routings, and the clients of the driver's mixer.

#include "library/CZTK2Driver.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <utility>

namespace
{
constexpr uint32_t kRoutingsPerCall = 64;

/** The records of selectors 171 and 172, which have the same form. */
struct RoutingsRecord
{
    ZTK2SetIoRoutings header{};
    ZTK2DriverIoRouting routings[kRoutingsPerCall]{};

    static constexpr uint32_t SizeFor (uint32_t count)
    {
        return sizeof (ZTK2SetIoRoutings) + std::max (count, 1u) * sizeof (ZTK2DriverIoRouting);
    }
};
static_assert (sizeof (RoutingsRecord) == 16 + 64 * 48);

/** Selectors 158 to 160: replies have one size, whatever they hold. */
template <class Info, class Request>
ZTK2Status ReadAudioInfo (ZTK2Handle handle, uint32_t selector, const Request* request, uint32_t requestSize,
                          Info* info, uint32_t size)
{
    if (info == nullptr)
        return kZTK2ErrInvalidParameter;
    ZTK2AudioInfoReply<Info> reply{};
    uint32_t returned = 0;
    if (ZTK2Ioctl (handle, selector, request, requestSize, &reply, sizeof (reply), &returned) != kZTK2OK)
        return kZTK2ErrNoDriver;
    if (returned != sizeof (reply))
        return kZTK2ErrReplySize;
    std::memcpy (static_cast<void*> (info), &reply.info, std::min<uint32_t> (size, sizeof (Info)));
    return reply.status;
}
} // namespace

// ---- information and clocks ----

ZTK2Status CZTK2Driver::GetAudioDeviceInfo (ZTK2AudioDeviceInfo* info, uint32_t size)
{
    return ReadAudioInfo<ZTK2AudioDeviceInfo, void> (handle, kZTK2SelGetAudioDeviceInfo, nullptr, 0, info,
                                                     size);
}

ZTK2Status CZTK2Driver::GetAudioClockSourceInfo (uint32_t index, ZTK2ClockSourceInfo* info, uint32_t size)
{
    return ReadAudioInfo (handle, kZTK2SelGetAudioClockSourceInfo, &index, sizeof (index), info, size);
}

ZTK2Status CZTK2Driver::GetAudioChannelInfo (uint32_t direction, uint32_t index, ZTK2ChannelInfo* info,
                                             uint32_t size)
{
    const uint32_t request[] = { direction, index };
    return ReadAudioInfo (handle, kZTK2SelGetAudioChannelInfo, request, sizeof (request), info, size);
}

ZTK2Status CZTK2Driver::SetAudioSampleRate (ZTK2SampleRate rate)
{
    return Send (kZTK2SelSetAudioSampleRate, rate);
}

ZTK2Status CZTK2Driver::SetAudioClockMaster (uint64_t hardwareID)
{
    return Send (kZTK2SelSetAudioClockMaster, hardwareID);
}

ZTK2Status CZTK2Driver::SetAudioClock (ZTK2ClockSource source, ZTK2ClockMode mode)
{
    const uint32_t request[] = { source, mode };
    return Send (kZTK2SelSetAudioClock, request);
}

ZTK2Status CZTK2Driver::SetAudioAdditionalLatency (uint32_t input, uint32_t output)
{
    const uint32_t request[] = { input, output };
    return Send (kZTK2SelSetAudioAdditionalLatency, request);
}

// ---- routings ----

ZTK2Status CZTK2Driver::SetDriverIoRoutings (uint32_t direction, uint32_t first,
                                             const ZTK2DriverIoRouting* routings, uint32_t count)
{
    if (routings == nullptr && count > 0)
        return kZTK2ErrInvalidParameter;
    ZTK2Status status = kZTK2OK;
    for (uint32_t done = 0; done < count && ZTSUCCEEDED (status);)
    {
        const uint32_t now = std::min (kRoutingsPerCall, count - done);
        RoutingsRecord request;
        request.header = { 0, direction, first + done, now };
        std::copy_n (routings + done, now, request.routings);
        status = kZTK2ErrNoDriver;
        ZTK2Ioctl (handle, kZTK2SelSetDriverIoRoutings, &request, RoutingsRecord::SizeFor (now), &status,
                   sizeof (status), nullptr);
        done += now;
    }
    return status;
}

ZTK2Status CZTK2Driver::GetDriverIoRoutings (uint32_t direction, uint32_t first,
                                             ZTK2DriverIoRouting* routings, uint32_t* count)
{
    if (count == nullptr || (routings == nullptr && *count > 0))
        return kZTK2ErrInvalidParameter;
    const uint32_t wanted = std::exchange (*count, 0);
    for (bool more = wanted > 0; more && *count < wanted;)
    {
        const uint32_t now = std::min (kRoutingsPerCall, wanted - *count);
        RoutingsRecord request, reply;
        request.header = { direction, direction, first + *count, now }; // older drivers look at the first one
        const uint32_t size = RoutingsRecord::SizeFor (now);
        uint32_t returned = 0;
        const bool answered =
            ZTK2Ioctl (handle, kZTK2SelGetDriverIoRoutings, &request, size, &reply, size, &returned)
            == kZTK2OK;

        // The first word of the answer is its status.
        auto status = answered ? ZTK2Status (reply.header.reserved) : kZTK2ErrNoDriver;
        const uint32_t got = reply.header.count;
        if (ZTSUCCEEDED (status)
            && (returned < sizeof (reply.header) || got > now
                || returned < sizeof (reply.header) + got * sizeof (ZTK2DriverIoRouting)))
            status = kZTK2ErrIO;
        if (ZTFAILED (status))
        {
            *count = 0;
            return status;
        }
        std::copy_n (reply.routings, got, routings + *count);
        *count += got;
        more = got == now;
    }
    return kZTK2OK;
}

ZTK2Status CZTK2Driver::SetDriverIoRoutingCount (uint32_t direction, uint32_t count)
{
    const uint32_t request[] = { direction, count };
    return Send (kZTK2SelSetDriverIoRoutingCount, request);
}

// ---- the unit's own command line ----

ZTK2Status CZTK2Driver::EnableCLI (uint32_t device, uint32_t enabled)
{
    const uint32_t request[] = { device, enabled };
    return Send (kZTK2SelEnableCLI, request);
}

ZTK2Status CZTK2Driver::SendCLICommand (uint32_t device, const char* text)
{
    if (text == nullptr)
        return kZTK2ErrInvalidParameter;
    ZTK2CLIRecord request{ device, {} };
    std::memcpy (request.text, text, ::strnlen (text, sizeof (request.text) - 1));
    return Send (kZTK2SelSendCLICommand, request);
}

ZTK2Status CZTK2Driver::GetCLIResponse (uint32_t device, char* text)
{
    if (text == nullptr)
        return kZTK2ErrInvalidParameter;
    const ZTK2CLIRecord request{ device, {} };
    ZTK2CLIRecord reply{};
    const ZTK2Status status = ZTK2Ioctl (handle, kZTK2SelGetCLIResponse, &request, sizeof (request), &reply,
                                         sizeof (reply), nullptr);
    const size_t length = ::strnlen (reply.text, sizeof (reply.text) - 1);
    std::memcpy (text, reply.text, length);
    text[length] = 0;
    return status;
}

// ---- clients of the driver's audio mixer ----

namespace
{
/** Numbers of this library's entries in the driver log. */
enum LogCode : uint32_t
{
    kLogSetBlockSize = 0x50000001,
    kLogGetBlockSize,
    kLogAllocateBuffer,
    kLogAllocateBufferFailed,
    kLogDeallocateBuffer,
    kLogSetOffsets,
    kLogGetStatistics,
    kLogResetStatistics,
    kLogGetLatency,
    kLogBufferSwitchFailed
};
constexpr uint8_t kLogFacility = 20, kLogError = 2, kLogCall = 3;

/** What AddAudioMixerClient takes and fills in. */
constexpr uint32_t kClientInfoSize = 536;

struct BufferSwitchReply
{
    ZTK2Status status;
    uint32_t reserved;
    uint64_t values[2];
    uint32_t words[2];
};
static_assert (sizeof (BufferSwitchReply) == 32);
} // namespace

ZTK2Status CZTK2Driver::AddAudioMixerClient (void* info)
{
    if (info == nullptr)
        return kZTK2ErrInvalidParameter;
    ZTK2AudioClientRequest record{};
    std::memcpy (record.name, static_cast<const char*> (info) + sizeof (record.status), kClientInfoSize - 4);
    record.status = kZTK2ErrNoDriver;
    const ZTK2AudioClientRequest request = record;
    ZTK2Ioctl (handle, kZTK2SelAddAudioMixerClient, &request, sizeof (request), &record, sizeof (record),
               nullptr);
    std::memcpy (info, &record, kClientInfoSize);
    return record.status;
}

ZTK2Status CZTK2Driver::RemoveAudioMixerClient (uint32_t client)
{
    return Send (kZTK2SelRemoveAudioMixerClient, client);
}

ZTK2Status CZTK2Driver::SetAudioMixerBlockSize (uint32_t frames)
{
    WriteLog (kLogSetBlockSize, kLogFacility, kLogCall, frames, 0, 0, 0);
    return Send (kZTK2SelSetAudioMixerBlockSize, frames);
}

ZTK2Status CZTK2Driver::GetAudioMixerBlockSize (uint32_t* frames)
{
    if (frames == nullptr)
        return kZTK2OK;
    WriteLog (kLogGetBlockSize, kLogFacility, kLogCall, 0, 0, 0, 0);
    struct
    {
        ZTK2Status status;
        uint32_t frames;
    } reply{ kZTK2ErrNoDriver, 0 };
    ZTK2Ioctl (handle, kZTK2SelGetAudioMixerBlockSize, nullptr, 0, &reply, sizeof (reply), nullptr);
    *frames = ZTSUCCEEDED (reply.status) ? reply.frames : 0;
    return reply.status;
}

ZTK2Status CZTK2Driver::AllocateAudioMixerClientBuffer (uint32_t client, uint32_t direction, uint32_t channel,
                                                        uint32_t size, void** buffer)
{
    if (buffer == nullptr)
        return kZTK2ErrInvalidParameter;
    WriteLog (kLogAllocateBuffer, kLogFacility, kLogCall, client, direction, channel, size);
    const uint32_t request[] = { client, direction, channel, size };
    uint64_t address = 0;
    ZTK2Ioctl (handle, kZTK2SelAllocateAudioMixerClientBuffer, request, sizeof (request), &address,
               sizeof (address), nullptr);
    *buffer = reinterpret_cast<void*> (address);
    if (address != 0)
        return kZTK2OK;
    WriteLog (kLogAllocateBufferFailed, kLogFacility, kLogError, client, direction, channel, size);
    return kZTK2ErrNotAllocated;
}

ZTK2Status CZTK2Driver::DeallocateAudioMixerClientBuffer (uint32_t client, uint32_t direction,
                                                          uint32_t channel)
{
    WriteLog (kLogDeallocateBuffer, kLogFacility, kLogCall, client, direction, channel, 0);
    const uint32_t request[] = { client, direction, channel };
    return Send (kZTK2SelDeallocateAudioMixerClientBuffer, request);
}

ZTK2Status CZTK2Driver::GetAudioMixerStatistics (void* statistics)
{
    if (statistics == nullptr)
        return kZTK2OK;
    WriteLog (kLogGetStatistics, kLogFacility, kLogCall, 0, 0, 0, 0);
    const auto reply = std::make_unique<ZTK2AudioMixerStatsReply>();
    reply->status = kZTK2ErrNoDriver;
    uint32_t returned = 0;
    ZTK2Ioctl (handle, kZTK2SelGetAudioMixerStats, nullptr, 0, reply.get(), sizeof (*reply), &returned);
    if (ZTSUCCEEDED (reply->status) && returned == sizeof (*reply))
    {
        std::memcpy (statistics, reply.get(), sizeof (*reply));
        return reply->status;
    }
    constexpr ZTK2Status failure = kZTK2ErrInvalidArgument;
    std::memcpy (statistics, &failure, sizeof (failure));
    return ZTFAILED (reply->status) ? reply->status : kZTK2ErrIO;
}

ZTK2Status CZTK2Driver::ResetAudioMixerStatistics()
{
    WriteLog (kLogResetStatistics, kLogFacility, kLogCall, 0, 0, 0, 0);
    return Send (kZTK2SelResetAudioMixerStats);
}

ZTK2Status CZTK2Driver::SetAudioMixerBufferOffsets (uint32_t input, uint32_t output)
{
    WriteLog (kLogSetOffsets, kLogFacility, kLogCall, input, output, 0, 0);
    const uint32_t request[] = { input, output };
    return Send (kZTK2SelSetAudioMixerBufferOffsets, request);
}

ZTK2Status CZTK2Driver::WaitForBufferSwitch (void* info)
{
    if (info == nullptr)
        return kZTK2ErrInvalidParameter;
    uint64_t request[2] = {};
    std::memcpy (request, info, sizeof (request[0]));
    BufferSwitchReply reply{ kZTK2ErrNoDriver, 0, {}, {} };
    uint32_t returned = 0;
    ZTK2IoctlWithOverlapEvent (handle, kZTK2SelWaitForBufferSwitch, request, sizeof (request), &reply,
                               sizeof (reply), &returned, bufferSwitch->GetObjectHandle());
    if (returned != sizeof (reply))
    {
        WriteLog (kLogBufferSwitchFailed, kLogFacility, kLogCall, returned, 0, 0, 0);
        return kZTK2ErrIO;
    }
    std::memcpy (info, reply.values, sizeof (reply.values) + sizeof (reply.words));
    return reply.status;
}

ZTK2Status CZTK2Driver::GetAudioMixerLatency (uint32_t* input, uint32_t* output)
{
    if (input == nullptr || output == nullptr)
        return kZTK2OK;
    WriteLog (kLogGetLatency, kLogFacility, kLogCall, 0, 0, 0, 0);
    struct
    {
        ZTK2Status status;
        uint32_t input, output;
    } reply{ kZTK2ErrNoDriver, 0, 0 };
    ZTK2Ioctl (handle, kZTK2SelGetAudioMixerLatency, nullptr, 0, &reply, sizeof (reply), nullptr);
    *input = ZTSUCCEEDED (reply.status) ? reply.input : 0;
    *output = ZTSUCCEEDED (reply.status) ? reply.output : 0;
    return reply.status;
}

ZTK2Status CZTK2Driver::AudioMixerOutputReady (uint64_t hardwareID)
{
    return Send (kZTK2SelAudioMixerOutputReady, hardwareID);
}
