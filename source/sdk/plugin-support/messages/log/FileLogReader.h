#pragma once

#include "messages/log/LogReader.h"

#include <fstream>

/** The number that a text of base-16 digits stands for, with or without "0x"; 0 when anything else is in it. */
uint64_t strtohex64 (const char* text);

/** The raw entries in a text file, as a MessageCatalog without a file of its own writes them. Lines that begin with
    "#" are for people. */
class FileLogReader : public LogReader
{
public:
    /** Throws a std::runtime_error when the file can't be opened. */
    explicit FileLogReader (const char* path);

    /** Ends at the first line that is no entry. */
    uint32_t Read (ZTLogEntry* entries, uint32_t maxEntries) override;

    void Clear() override {}

    using LogReader::SetFacilityLevel;
    ZTK2Status SetFacilityLevel (uint8_t facility, uint8_t level) override;

private:
    bool readEntry (ZTLogEntry&);

    std::ifstream file;
    uint8_t levels[32] = {};
};
