#pragma once

#include "messages/log/LogReader.h"

#include "library/ZTK2SystemDevice.h"

#include <optional>

/** The driver's own log, as it is written: the first read begins with the oldest entries that are safe from being
    overwritten, later ones go on from there. One thread at a time. */
class DriverLogReader : public LogReader
{
public:
    /** Throws a std::runtime_error when there is no driver. */
    DriverLogReader();
    ~DriverLogReader() override;

    uint32_t Read (ZTLogEntry* entries, uint32_t maxEntries) override;

    /** Adds entries to the log. The driver leaves out those that their facility's level doesn't admit. */
    ZTK2Status Write (const ZTLogEntry* entries, uint32_t count);

    /** Empties the log for all who read it. */
    void Clear() override;

    using LogReader::SetFacilityLevel;
    ZTK2Status SetFacilityLevel (uint8_t facility, uint8_t level) override;

    /** The same for what the driver prints on its own output. */
    ZTK2Status SetFacilityDPFLevel (uint8_t facility, uint8_t level);
    bool SetFacilityDPFLevel (const char* pattern, const char* levelText);

    /** One level for all facilities: 1 for "Info", 2 for "Trace1", 3 for "Trace2". */
    ZTK2Status SetLoggingLevel (int level);
    int CurrentLoggingLevel() const { return currentLevel; }
    static constexpr int NumLoggingLevels() { return 3; }

private:
    static constexpr uint32_t maxFacilities = 32;

    std::optional<uint32_t> writeIndex() const;
    uint32_t startBefore (uint32_t writeIndex) const;
    ZTK2Status sendLevels (uint32_t selector, const uint8_t* levels) const;

    const ZTK2Handle device;
    uint8_t levels[maxFacilities] = {}, printLevels[maxFacilities] = {};
    int currentLevel = 1;
    std::optional<uint32_t> nextIndex;
};
