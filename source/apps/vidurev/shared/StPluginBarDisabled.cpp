#include "shared/StPluginBarDisabled.h"

#include "library/ZTK2PluginSupport.h"

namespace
{
constexpr const char* settingsPath = "Software\\Zentara Audio\\Brannic Plugins\\ZTK-2 Settings";
constexpr const char* settingName = "PluginBarDisabled";
} // namespace

bool getPluginBarDisabled()
{
    unsigned disabled = 0;
    return OsDataGetVal (settingsPath, settingName, &disabled, 0) == 0 && disabled != 0;
}

void setPluginBarDisabled (bool disabled)
{
    if (disabled != getPluginBarDisabled())
        OsDataSetVal (settingsPath, settingName, disabled ? 1 : 0, 0);
}

StPluginBarDisabled::StPluginBarDisabled() : m_before (getPluginBarDisabled())
{
    setPluginBarDisabled (s_default);
}
StPluginBarDisabled::~StPluginBarDisabled() { setPluginBarDisabled (m_before); }
