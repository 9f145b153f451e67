#include "device-info/SharedSettings.h"

#include "library/ZTK2PluginSupport.h"

namespace
{
constexpr auto key = "Software\\Zentara Audio\\Brannic Plugins\\ZTK-2 Settings";
}

std::uint32_t SharedSettings::Get (const char* name, std::uint32_t fallback)
{
    unsigned int value = 0;
    return OsDataGetVal (key, name, &value, 0) == 0 ? value : fallback;
}

bool SharedSettings::Set (const char* name, std::uint32_t value)
{
    return OsDataSetVal (key, name, value, 0) == 0;
}
