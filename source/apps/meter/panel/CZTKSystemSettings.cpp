#include "meter/panel/CZTKSystemSettings.h"

#include "meter/panel/CVormInfo.h"

namespace
{
struct ControlsWord
{
    ControlsWord() { CVormInfo::GetControlsMode (mode, usesHostSetting, usesAlternateKey); }

    uint32_t mode = 0, usesHostSetting = 0, usesAlternateKey = 0;
};
} // namespace

CZTKSystemSettings::ControlsMode_t CZTKSystemSettings::ControlsMode()
{
    const auto mode = ControlsWord().mode;
    return mode <= kLinear ? (ControlsMode_t) mode : kUnknownMode;
}

int CZTKSystemSettings::SetControlsMode (ControlsMode_t mode, int usesHostSetting, int usesAlternateKey)
{
    if (mode < kCircular || mode > kDefaultMode)
        return 0;

    const auto stored = mode == kDefaultMode ? kCircular : mode;
    return CVormInfo::SetControlsMode (stored, usesHostSetting != 0, usesAlternateKey != 0) == 0;
}

int CZTKSystemSettings::UseHostControlsModeSetting() { return (int) ControlsWord().usesHostSetting; }
int CZTKSystemSettings::UseAlternateResetKey() { return (int) ControlsWord().usesAlternateKey; }

int CZTKSystemSettings::ForceLogicLiveOnlyMode()
{
    uint32_t value = 0;
    CVormInfo::GetMacOSXLogicLiveMode (value);
    return value == 1;
}

int CZTKSystemSettings::SetForceLogicLiveOnlyMode (int on)
{
    return CVormInfo::SetMacOSXLogicLiveMode (on != 0) == 0;
}

int CZTKSystemSettings::ReleaseDSPOnAUBypass()
{
    uint32_t keepsDSP = 0;
    CVormInfo::GetLightweightAUBypass (keepsDSP);
    return keepsDSP == 0;
}

int CZTKSystemSettings::SetReleaseDSPOnAUBypass (int on)
{
    return CVormInfo::SetLightweightAUBypass (on == 0) == 0;
}
