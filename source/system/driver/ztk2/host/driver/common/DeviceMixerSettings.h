#pragma once

#include "driver/common/CZTK2DeviceMixer.h"

/** Where the values of front panel and preamps lie in an interface's setting words. */
namespace DeviceMixerSettings
{
struct PackedSetting
{
    ZTK2Status status; // when this is not 0 there is nothing to write
    bool write;
    uint32_t word;
    CZTK2DeviceMixer::Setting setting;
};

/** A setting of one mixer input. */
PackedSetting packInputParam (int32_t mixerType, int32_t lastPreampInput, uint32_t input, uint32_t kind,
                              uint32_t value);

/** A setting of the whole unit. */
PackedSetting packOtherParam (int32_t mixerType, uint32_t id, uint32_t value);
} // namespace DeviceMixerSettings
