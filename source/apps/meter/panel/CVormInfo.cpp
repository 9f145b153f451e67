#include "meter/panel/CVormInfo.h"

#include "library/ZTK2PluginSupport.h"

namespace
{
constexpr auto key = "Software\\Zentara Audio\\Brannic Plugins\\ZTK QuilletTopo";
constexpr int scope = 1;

constexpr uint32_t flagBits = 0xF000, hostBit = 0x1000, alternateKeyBit = 0x2000;
constexpr uint32_t circular = 0, linear = 2;

void load (const char* name, uint32_t& value, uint32_t whenMissing)
{
    value = whenMissing;
    OsDataLoadVal (key, name, &value, whenMissing, scope);
}

int store (const char* name, uint32_t value) { return OsDataSetVal (key, name, value, scope); }
} // namespace

void CVormInfo::GetControlsMode (uint32_t& mode, uint32_t& usesHostSetting, uint32_t& usesAlternateKey)
{
    uint32_t word = 0;
    load ("EditMode", word, linear);
    mode = word & ~flagBits;
    usesHostSetting = (word & hostBit) != 0;
    usesAlternateKey = (word & alternateKeyBit) != 0;
}

int CVormInfo::SetControlsMode (uint32_t mode, uint32_t usesHostSetting, uint32_t usesAlternateKey)
{
    const auto known = (mode & ~flagBits) <= linear ? mode & ~flagBits : circular;
    const auto unused = mode & flagBits & ~(hostBit | alternateKeyBit);
    return store ("EditMode", known | unused | (usesHostSetting != 0 ? hostBit : 0)
                                  | (usesAlternateKey != 0 ? alternateKeyBit : 0));
}

void CVormInfo::GetDeallocOnSuspend (uint32_t& value) { load ("DeallocOnSuspend", value, 1); }
int CVormInfo::SetDeallocOnSuspend (uint32_t value) { return store ("DeallocOnSuspend", value != 0); }

void CVormInfo::GetLightweightAUBypass (uint32_t& value) { load ("LightweightAUBypass", value, 1); }
int CVormInfo::SetLightweightAUBypass (uint32_t value) { return store ("LightweightAUBypass", value != 0); }

void CVormInfo::GetMacOSXLogicLiveMode (uint32_t& value) { load ("MacOSXLogicLiveMode", value, 0); }
int CVormInfo::SetMacOSXLogicLiveMode (uint32_t value) { return store ("MacOSXLogicLiveMode", value != 0); }
