#include "meter/panel/CVormInfo.h"

#include "library/ZTK2EditMode.h"
#include "plug/PlugSettings.h"

using namespace ZTK2EditMode;

namespace
{
int store (const PlugSettings::Setting& setting, uint32_t value)
{
    constexpr int scope = 1;
    return OsDataSetVal (setting.path, setting.name, value, scope);
}
} // namespace

void CVormInfo::GetControlsMode (uint32_t& mode, uint32_t& usesHostSetting, uint32_t& usesAlternateKey)
{
    const auto word = PlugSettings::kEditMode.load();
    mode = word & ~kFlagBits;
    usesHostSetting = (word & kHostDecides) != 0;
    usesAlternateKey = (word & kOptionKey) != 0;
}

int CVormInfo::SetControlsMode (uint32_t mode, uint32_t usesHostSetting, uint32_t usesAlternateKey)
{
    const auto known = (mode & ~kFlagBits) <= kLinear ? mode & ~kFlagBits : kCircular;
    const auto unused = mode & kFlagBits & ~(kHostDecides | kOptionKey);
    return store (PlugSettings::kEditMode, known | unused | (usesHostSetting != 0 ? kHostDecides : 0)
                                               | (usesAlternateKey != 0 ? kOptionKey : 0));
}

void CVormInfo::GetDeallocOnSuspend (uint32_t& value) { value = PlugSettings::kDeallocOnSuspend.load(); }
int CVormInfo::SetDeallocOnSuspend (uint32_t value)
{
    return store (PlugSettings::kDeallocOnSuspend, value != 0);
}

void CVormInfo::GetLightweightAUBypass (uint32_t& value) { value = PlugSettings::kLightweightBypass.load(); }
int CVormInfo::SetLightweightAUBypass (uint32_t value)
{
    return store (PlugSettings::kLightweightBypass, value != 0);
}

void CVormInfo::GetMacOSXLogicLiveMode (uint32_t& value) { value = PlugSettings::kLiveMode.load(); }
int CVormInfo::SetMacOSXLogicLiveMode (uint32_t value) { return store (PlugSettings::kLiveMode, value != 0); }
