#pragma once

#include <cstdint>

/** The interface models, as kPropMixerTypeId and session files number them. */
enum eMixerTypeId : std::int32_t
{
    kMixerTypeNone = -1,
    kMixerTypeCorvane = 0,
    kMixerTypeC16 = 1,
    kMixerTypeBrevlin = 2,
    kMixerTypeVesk = 3,
    kMixerTypeCorvaneBlack = 4,
    kMixerTypeDastrel = 5,
    kMixerTypeC16Black = 6,
    kMixerTypeKelmoor = 7,
    kMixerTypeFennick = 8,
    kMixerTypeTalvik2 = 9,
    kMixerTypeTalvik4 = 10,
    kMixerTypeTalvik8 = 11,
    kMixerTypeTalvik16 = 12,
    kMixerTypeHalmir = 13,
    kMixerTypeOrsena = 14,
    kMixerTypeJorvex = 15,
    kMixerTypeCorvaneDovra = 16
};
