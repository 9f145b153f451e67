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

/** The words as a unit has them, and which of their bits somebody has set. */
struct Words
{
    uint32_t values[CZTK2DeviceMixer::kNumSettings] = {};
    uint32_t known[CZTK2DeviceMixer::kNumSettings] = {};
};

/** The other way round, for whoever has the words: the value that was packed, 1 for any that a switch takes as on, and
    `unset` as long as there is none. */
uint32_t readInputParam (int32_t mixerType, int32_t lastPreampInput, uint32_t input, uint32_t kind,
                         const Words& words, uint32_t unset);
uint32_t readOtherParam (int32_t mixerType, uint32_t id, const Words& words, uint32_t unset);
} // namespace DeviceMixerSettings
