#pragma once

#include "interface/ZTK2Records.h"

/** Whatever log entries come from: the driver's ring, or a file that was written from it. */
class LogReader
{
public:
    /** Facilities that a pattern can name. */
    static constexpr uint32_t kNumFacilities = 21;
    static constexpr uint32_t kNumLevels = 7;

    static const char* const s_FacilityName[kNumFacilities];
    static const char* const s_LogLevel[kNumLevels];

    LogReader() = default;
    virtual ~LogReader() = default;
    LogReader (const LogReader&) = delete;
    LogReader& operator= (const LogReader&) = delete;

    /** Delivers entries that have not been delivered yet, the oldest first, and answers how many. */
    virtual uint32_t Read (ZTLogEntry* entries, uint32_t maxEntries) = 0;

    virtual void Clear() = 0;

    /** From which level on a facility's entries are dropped. A facility that can't be answers -28. */
    virtual ZTK2Status SetFacilityLevel (uint8_t facility, uint8_t level) = 0;

    /** The same for all facilities that the pattern selects; false when the text names no level. */
    bool SetFacilityLevel (const char* pattern, const char* levelText);

    /** Takes the beginning of a level's name, or a number. */
    static bool parseLevelString (const char* text, uint8_t& level);

    /** Compares without regard to case; a "*" stands for the rest of the name. */
    static bool facilityStringMatch (const char* pattern, uint32_t facility);

protected:
    /** The facilities of a level table, and the entries that the log holds at a time. */
    uint32_t numFacilities = 0, logSize = 0;
};
