#pragma once

#include "support/RecordingDriver.h"

/** Units with loads, buses and sessions as a test sets them; it does what it is told. */
class StudioDriver : public RecordingDriver
{
public:
    /** One bus of FireWire at 800 with a tenth used by others. */
    static ZTK2BusInfo firewireBus (uint64_t id)
    {
        constexpr uint32_t maximum = 800 * 98240;
        return { kZTK2BusFirewire, id,          0, maximum, maximum / 100 * 65, maximum / 10 * 7,
                 maximum / 10 * 2, maximum / 10 };
    }

    /** A host with running plug-ins. */
    void openHost()
    {
        ZTK2SessionInfo session{};
        session.type = kZTK2SessionHost;
        session.sampleRate = 96000;
        session.blockSize = 1024;
        sessions.push_back (session);
        for (auto& dsp : dsps)
            dsp.numPlugins = dsp.numAsynchronous = 2;
    }

    std::vector<ZTK2BusInfo> buses;
    std::vector<ZTK2SessionInfo> sessions{ ownSession() };
    std::array<ZTK2DSPInfo, 8> dsps = busyDSPs(); ///< the same in all units
    uint32_t loadLimit = 10000, speed = 8, share = 65, latency = 1;
    bool obeys = true;

    ZTK2Status GetSystemInfo (ZTK2SystemInfo* info, uint32_t size) override
    {
        ZTK2SystemInfo record{};
        RecordingDriver::GetSystemInfo (&record, sizeof (record));
        record.loadLimit = loadLimit;
        record.numBuses = (uint32_t) buses.size();
        record.numSessions = (uint32_t) sessions.size();
        return give (record, info, size);
    }

    ZTK2Status GetSessionInfo (uint32_t index, ZTK2SessionInfo* info, uint32_t size) override
    {
        return index < sessions.size() ? give (sessions[index], info, size) : kZTK2ErrInvalidParameter;
    }

    ZTK2Status GetBusInfo (uint32_t index, ZTK2BusInfo* info, uint32_t size) override
    {
        return index < buses.size() ? give (buses[index], info, size) : kZTK2ErrInvalidParameter;
    }

    ZTK2Status GetDSPInfo (uint32_t unit, uint32_t dsp, ZTK2DSPInfo* info, uint32_t size) override
    {
        return unit < units.size() && dsp < units[unit].info.numDSPs ? give (dsps[dsp % 8], info, size)
                                                                     : kZTK2ErrInvalidDSP;
    }

    ZTK2Status SetLoadLimit (uint32_t limit, uint32_t realTime) override
    {
        if (obeys)
            loadLimit = limit;
        return RecordingDriver::SetLoadLimit (limit, realTime);
    }

    ZTK2Status SetAllocationEnabled (uint32_t unit, uint32_t on) override
    {
        if (obeys)
            units[unit].info.allocationEnabled = on;
        return RecordingDriver::SetAllocationEnabled (unit, on);
    }

    uint32_t FirewireDevicePresent() override { return buses.empty() ? 0 : 1; }
    uint32_t FirewireLatency() override { return latency; }
    ZTK2Status SetFirewireLatency (uint32_t value) override
    {
        return note ("SetFirewireLatency", latency, value);
    }
    ZTK2Status SetMaximumBusSpeed (uint32_t, uint32_t value) override
    {
        return note ("SetMaximumBusSpeed", speed, value);
    }
    ZTK2Status GetMaximumBusSpeed (uint32_t, uint32_t* value) override
    {
        *value = speed;
        return kZTK2OK;
    }
    uint32_t GetMaximumUsableBusBandwidth (uint32_t, uint64_t) override { return share; }
    ZTK2Status SetMaximumUsableBusBandwidth (uint32_t, uint64_t, uint32_t value) override
    {
        return note ("SetMaximumUsableBusBandwidth", share, value);
    }

private:
    static ZTK2SessionInfo ownSession()
    {
        ZTK2SessionInfo session{};
        session.type = kZTK2SessionMeter;
        return session;
    }

    static std::array<ZTK2DSPInfo, 8> busyDSPs()
    {
        std::array<ZTK2DSPInfo, 8> all{};
        uint32_t i = 1;
        for (auto& dsp : all)
        {
            dsp.codeSize = dsp.pm.size = dsp.dm.size = dsp.sdram.size = 1000;
            dsp.load = 9000 / i;
            dsp.measuredLoad = 8000 / i;
            dsp.codeUsed = 700 / i;
            dsp.sdram.used = 100 * i++;
        }
        return all;
    }

    template <class Record>
    static ZTK2Status give (const Record& record, Record* to, uint32_t size)
    {
        std::memcpy ((void*) to, &record, std::min<size_t> (size, sizeof (record)));
        return kZTK2OK;
    }

    ZTK2Status note (const char* operation, uint32_t& kept, uint32_t value)
    {
        if (obeys)
            kept = value;
        calls.push_back ({ operation, { value } });
        return kZTK2OK;
    }
};
