/*
 * Holds the names of facilities and levels and turns what a person types into their numbers.
 * Setting levels by pattern parses the level once, then calls the virtual SetFacilityLevel for
 * each facility whose name matches, so a derived class only has to handle a single number. The two
 * parsing functions are static and keep no state.
 */
#include "messages/log/LogReader.h"

#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <strings.h>

// The place of a name is the facility's number, so names must not be reordered: "FW_Device" is 5.
const char* const LogReader::s_FacilityName[] = { "OS_Init",
                                                  "PCIE_Transport",
                                                  "PCIE_Device",
                                                  "PCIE_DSP",
                                                  "FW_Transport",
                                                  "FW_Device",
                                                  "FW_DSP",
                                                  "FW_OS",
                                                  "Sys_Messenger",
                                                  "Sys_DevMgmt",
                                                  "Sys_PluginAlloc",
                                                  "Sys_PluginProcess",
                                                  "Sys_DSPResMgmt",
                                                  "Sys_Session",
                                                  "Test",
                                                  "OS_Audio",
                                                  "PCIE_AudioExt",
                                                  "USB_Device",
                                                  "USB_DSP",
                                                  "USB_TransportClientLib",
                                                  "None" };

const char* const LogReader::s_LogLevel[] = { "None",   "Critical", "Warning", "Info",
                                              "Trace1", "Trace2",   "Trace3" };

bool LogReader::SetFacilityLevel (const char* pattern, const char* levelText)
{
    uint8_t level;
    // Parsed before anything is set, so a wrong level text changes no facility.
    if (! parseLevelString (levelText, level))
        return false;
    for (uint32_t facility = 0; facility < kNumFacilities; ++facility)
        if (facilityStringMatch (pattern, facility))
            SetFacilityLevel (uint8_t (facility), level);
    return true;
}

bool LogReader::parseLevelString (const char* text, uint8_t& level)
{
    level = 255;
    // Only as many characters as the text has are compared, and the first match wins: "w" gives 2,
    // and "trace" gives 4 for "Trace1".
    for (uint32_t i = 0; i < kNumLevels; ++i)
        if (::strncasecmp (text, s_LogLevel[i], std::strlen (text)) == 0)
        {
            level = uint8_t (i);
            return true;
        }

    char* end = nullptr;
    // Base 0 accepts the C notations, so "0x10" is 16 and "010" is 8. The text counts as a number
    // only if nothing is left after it.
    level = uint8_t (std::strtoul (text, &end, 0));
    if (*end == 0)
        return true;
    std::fprintf (stderr, "'%s' is not a valid log level.\n", text);
    return false;
}

bool LogReader::facilityStringMatch (const char* pattern, uint32_t facility)
{
    // The length check keeps the loop below from running past the end of the name.
    if (facility >= kNumFacilities || std::strlen (pattern) > std::strlen (s_FacilityName[facility]))
        return false;
    const char* name = s_FacilityName[facility];
    for (; *pattern != 0; ++pattern, ++name)
    {
        if (*pattern == '*')
            return true;
        if (std::tolower ((unsigned char) *pattern) != std::tolower ((unsigned char) *name))
            return false;
    }
    // Without a "*" the whole name has to match: "FW_D" selects nothing, while "fw_d*" selects
    // "FW_Device" and "FW_DSP".
    return *name == 0;
}
