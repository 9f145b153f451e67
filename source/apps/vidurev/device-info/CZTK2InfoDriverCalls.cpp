// What CZTK2Info hands straight to the driver.

#include "device-info/CZTK2Info.h"

/** Without a driver every call fails alike. */
template <typename... Parameters, typename... Arguments>
ZTK2Status CZTK2Info::Call (ZTK2Status (IZTK2Driver::*operation) (Parameters...), Arguments... arguments)
{
    if (driver == nullptr)
        return kZTK2ErrNoDriver;
    const auto status = (driver->*operation) (arguments...);
    hasLostDriver = hasLostDriver || status == kZTK2ErrNoDriver;
    return status;
}

ZTK2Status CZTK2Info::GetSystemInfo (ZTK2SystemInfo* info, uint32_t size)
{
    return Call (&IZTK2Driver::GetSystemInfo, info, size);
}

ZTK2Status CZTK2Info::GetSessionInfo (int session, ZTK2SessionInfo* info, uint32_t size)
{
    return Call (&IZTK2Driver::GetSessionInfo, (uint32_t) session, info, size);
}

ZTK2Status CZTK2Info::GetBusInfo (int bus, ZTK2BusInfo* info, uint32_t size)
{
    return Call (&IZTK2Driver::GetBusInfo, (uint32_t) bus, info, size);
}

ZTK2Status CZTK2Info::SetMaximumUsableBusBandwidth (uint32_t busType, uint64_t busID, uint32_t percent)
{
    return Call (&IZTK2Driver::SetMaximumUsableBusBandwidth, busType, busID, percent);
}

ZTK2Status CZTK2Info::SetMaximumBusSpeed (uint32_t busType, uint32_t speed)
{
    return Call (&IZTK2Driver::SetMaximumBusSpeed, busType, speed);
}

ZTK2Status CZTK2Info::GetMaximumBusSpeed (uint32_t busType, uint32_t* speed)
{
    return Call (&IZTK2Driver::GetMaximumBusSpeed, busType, speed);
}

uint32_t CZTK2Info::GetMaximumUsableBusBandwidth (uint32_t busType, uint64_t busID)
{
    return driver != nullptr ? driver->GetMaximumUsableBusBandwidth (busType, busID) : 65;
}

bool CZTK2Info::FirewireDevicePresent() { return driver != nullptr && driver->FirewireDevicePresent() != 0; }

ZTK2Status CZTK2Info::SetFirewireLatency (uint32_t factor)
{
    return Call (&IZTK2Driver::SetFirewireLatency, factor);
}

uint32_t CZTK2Info::FirewireLatency() { return driver != nullptr ? driver->FirewireLatency() : 2000; }

ZTK2Status CZTK2Info::GetMixerReadback (uint64_t hardwareID, uint32_t count, uint32_t first, uint32_t* words)
{
    return Call (&IZTK2Driver::GetMixerReadback, hardwareID, count, first, words);
}

ZTK2Status CZTK2Info::SetSessionFormat (uint32_t sampleRate, uint32_t blockSize)
{
    return Call (&IZTK2Driver::SetSessionFormat, sampleRate, blockSize);
}

ZTK2Status CZTK2Info::SetDriverParameter (ZTK2DriverParameter parameter, uint64_t value)
{
    return Call (&IZTK2Driver::SetDriverParameter, parameter, value);
}

ZTK2Status CZTK2Info::GetDriverParameter (ZTK2DriverParameter parameter, uint64_t* value)
{
    return Call (&IZTK2Driver::GetDriverParameter, parameter, value);
}

ZTK2Status CZTK2Info::SetAllocationWeighting (uint32_t load, uint32_t memory)
{
    return Call (&IZTK2Driver::SetAllocationWeighting, load, memory);
}

ZTK2Status CZTK2Info::SetMixerBusEnable (uint64_t hardwareID, uint32_t bus, int enabled)
{
    return Call (&IZTK2Driver::SetMixerBusEnable, hardwareID, bus, (uint32_t) enabled);
}

ZTK2Status CZTK2Info::SetMixerBusParam (uint64_t hardwareID, uint32_t input, uint32_t bus, uint32_t side,
                                        float level)
{
    return Call (&IZTK2Driver::SetMixerBusParam, hardwareID, input, bus, side, level);
}

ZTK2Status CZTK2Info::SetMixerBusParams (uint64_t hardwareID, uint32_t input, const uint32_t* buses,
                                         uint32_t count, const uint32_t* sides, const float* levels)
{
    return Call (&IZTK2Driver::SetMixerBusParams, hardwareID, input, buses, count, sides, levels);
}

ZTK2Status CZTK2Info::SetMixerInputParam (uint64_t hardwareID, uint32_t input, uint32_t parameter,
                                          int32_t value)
{
    return Call (&IZTK2Driver::SetMixerInputParam, hardwareID, input, parameter, value);
}

ZTK2Status CZTK2Info::SetMixerOtherParam (uint64_t hardwareID, uint32_t parameter, int32_t value)
{
    return Call (&IZTK2Driver::SetMixerOtherParam, hardwareID, parameter, value);
}

ZTK2Status CZTK2Info::MixerHasTakenAll (uint64_t hardwareID, uint32_t mark, bool& hasTaken)
{
    if (driver == nullptr)
        return kZTK2ErrNoDriver;
    void* object = nullptr;
    if (const auto status = driver->QueryInterface (kIZTK2MixerProgress, &object); status != kZTK2OK)
        return status;

    auto* const mixers = static_cast<IZTK2MixerProgress*> (object);
    uint32_t answer = 0;
    const auto status = mixers->MixerHasTakenAll (hardwareID, mark, &answer);
    mixers->Release();
    hasTaken = answer != 0;
    return status;
}

ZTK2Status CZTK2Info::SetMaximumDelayComp (uint32_t samples)
{
    return Call (&IZTK2Driver::SetMaximumDelayComp, samples);
}

ZTK2Status CZTK2Info::AckMixerSampleRateChange (uint64_t hardwareID, uint32_t sampleRate)
{
    return Call (&IZTK2Driver::AckMixerSampleRateChange, hardwareID, sampleRate);
}

ZTK2Status CZTK2Info::GetDriverIoRoutings (ZTK2AudioDirection direction, uint32_t first,
                                           ZTK2DriverIoRouting* routings, uint32_t* count)
{
    return Call (&IZTK2Driver::GetDriverIoRoutings, (uint32_t) direction, first, routings, count);
}

ZTK2Status CZTK2Info::SetDriverIoRoutings (ZTK2AudioDirection direction, uint32_t first,
                                           const ZTK2DriverIoRouting* routings, uint32_t count)
{
    return Call (&IZTK2Driver::SetDriverIoRoutings, (uint32_t) direction, first, routings, count);
}

ZTK2Status CZTK2Info::SetDriverIoRoutingCount (ZTK2AudioDirection direction, uint32_t count)
{
    return Call (&IZTK2Driver::SetDriverIoRoutingCount, (uint32_t) direction, count);
}

uint32_t CZTK2Info::GetDriverLatency (uint32_t blockSize, uint32_t forOutput, uint32_t sampleRate)
{
    return driver != nullptr ? driver->Latency (blockSize, forOutput, sampleRate) : 0;
}
