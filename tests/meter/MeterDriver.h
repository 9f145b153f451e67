/*
 * Answers the meter program's queries about sessions, buses and DSP loads from plain lists that a
 * test fills in. The tests may change these fields while the program runs, and each query here
 * answers from them as they stand at that moment. An index past the end of a list gives
 * kZTK2ErrInvalidParameter and leaves the caller's struct as it was.
 */
#pragma once

#include "support/RecordingDriver.h"

/** Units as the meter program sees them: also with sessions, buses and loads. */
struct MeterDriver : RecordingDriver
{
    std::vector<ZTK2SessionType> sessions;
    std::vector<ZTK2BusInfo> buses;
    std::vector<ZTK2DSPInfo> loads; ///< by unit; its DSPs all have the same
    uint32_t usableBandwidth = 65;

    ZTK2Status GetSystemInfo (ZTK2SystemInfo* info, uint32_t size) override
    {
        const auto status = RecordingDriver::GetSystemInfo (info, size);
        // The base has to go first, as it could overwrite the two counts.
        info->numSessions = (uint32_t) sessions.size();
        info->numBuses = (uint32_t) buses.size();
        return status;
    }

    ZTK2Status GetSessionInfo (uint32_t index, ZTK2SessionInfo* info, uint32_t) override
    {
        if (index >= sessions.size())
            return kZTK2ErrInvalidParameter;
        info->type = sessions[index];
        return kZTK2OK;
    }

    ZTK2Status GetBusInfo (uint32_t index, ZTK2BusInfo* info, uint32_t) override
    {
        if (index >= buses.size())
            return kZTK2ErrInvalidParameter;
        *info = buses[index];
        return kZTK2OK;
    }

    ZTK2Status GetDSPInfo (uint32_t unit, uint32_t, ZTK2DSPInfo* info, uint32_t) override
    {
        // Whatever DSP is asked for, the unit's one entry answers, so loads needs an entry for
        // each unit that is to report a load.
        if (unit >= loads.size())
            return kZTK2ErrInvalidParameter;
        *info = loads[unit];
        return kZTK2OK;
    }

    uint32_t GetMaximumUsableBusBandwidth (uint32_t, uint64_t) override { return usableBandwidth; }
    uint32_t FirewireDevicePresent() override { return buses.empty() ? 0 : 1; }
};
