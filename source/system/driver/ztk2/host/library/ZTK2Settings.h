#pragma once

#include "library/ZTPrimitives.h"
#include "library/ZTSettingsStore.h"

#include <string>

/** The settings of the driver, its plug-ins and its chains, which all programs share. */
namespace ZTK2Settings
{
constexpr const char* kPath = "Software\\Zentara Audio\\Brannic Plugins\\ZTK-2 Settings";

inline uint32_t Get (const char* name, uint32_t defaultValue)
{
    unsigned int value = 0;
    return ZT::OsDataGetVal (kPath, name, &value) == 0 ? value : defaultValue;
}

inline void Set (const char* name, uint32_t value) { ZT::OsDataSetVal (kPath, name, value); }

/** An address or the path of a file; empty while nobody has stored one. */
inline std::string GetText (const char* name)
{
    char text[1024] = {};
    unsigned int size = sizeof (text) - 1;
    return OsDataGetBuf (kPath, name, kXRegString, text, &size, 0) == 0 ? text : std::string();
}

/** Texts that say where the maker's services are, and who vouches for them. A file of settings from somebody else never changes
    them: his downloads would pass for the maker's. */
constexpr const char* kServices[] = { "CertificateFile",        "WebDomain",
                                      "VersionService",         "VersionInfoHost",
                                      "VersionInfoStagingHost", "IssueReportHost" };

/** A setting with the value that holds while nobody has chosen one. */
struct Setting
{
    const char* name;
    uint32_t defaultValue;

    uint32_t Get() const { return ZTK2Settings::Get (name, defaultValue); }
    void Set (uint32_t value) const { ZTK2Settings::Set (name, value); }
};

constexpr Setting kLoadLimit{ "MaxCPULoad", 100 }; // percent
constexpr Setting kRealTime{ "RealTime", 1 };
constexpr Setting kStrictBlockSize{ "StrictVSTBlockSize", 1 };
constexpr Setting kLoadWeighting{ "AllocationLoadWeighting", 100 };
constexpr Setting kMemoryWeighting{ "AllocationMemoryWeighting", 20 };
constexpr Setting kLowLatencySynchronous{ "LowLatencySynchronous", 1 };
constexpr Setting kSendAllParams{ "SendAllParamsOnFirstProcessCall", 1 };
constexpr Setting kCountInputHeaders{ "IncludeInputHeadersInPluginCount", 0 };
constexpr Setting kFirewireBandwidth{ "MaximumUsableFirewireBWPercent", 55 };
constexpr Setting kFirewireSpeed{ "MaximumFirewireBusSpeed", 8 };
constexpr Setting kFirewireHeadroom{ "BandwidthPercentHeadroom", 526 };
constexpr Setting kFirewireLatency{ "MinimumFirewireBufferLatencyFactor", 1 };
} // namespace ZTK2Settings
