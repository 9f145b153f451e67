#pragma once

#include <cstdint>

/** Settings of the DSP plug-ins, in the store that all programs share. A getter stores the default when there is no
    value yet; a setter answers 0 for success. */
namespace CVormInfo
{
/** The three are kept in one word, so they are always set together. */
void GetControlsMode (uint32_t& mode, uint32_t& usesHostSetting, uint32_t& usesAlternateKey);
int SetControlsMode (uint32_t mode, uint32_t usesHostSetting, uint32_t usesAlternateKey);

void GetDeallocOnSuspend (uint32_t& value);
int SetDeallocOnSuspend (uint32_t value);

/** 1: a plug-in keeps its DSP while an Audio Unit host bypasses it. */
void GetLightweightAUBypass (uint32_t& value);
int SetLightweightAUBypass (uint32_t value);

void GetMacOSXLogicLiveMode (uint32_t& value);
int SetMacOSXLogicLiveMode (uint32_t value);
} // namespace CVormInfo
