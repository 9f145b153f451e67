#pragma once

#include "library/CZTK2Driver.h"

/** Entries of plug-in instances in the driver log. */
enum PlugInLogCode : uint32_t
{
    kPlugInLogAllocate = 0x50000101, // program, sub-plug-ins, frames
    kPlugInLogDSPError,              // the DSP's code
    kPlugInLogInvalidTick,           // its first four words
    kPlugInLogTickWords
};

enum PlugInLogLevel : uint8_t
{
    kPlugInLogError = 1,
    kPlugInLogCall = 3
};

inline void PlugInLog (CZTK2Driver& driver, PlugInLogLevel level, PlugInLogCode code, uint64_t v1 = 0,
                       uint64_t v2 = 0, uint64_t v3 = 0, uint64_t v4 = 0)
{
    constexpr uint8_t facility = 20;
    driver.WriteLog (code, facility, level, v1, v2, v3, v4);
}
