#pragma once

#include "engine/topology/MixerTypeBase.h"

/** The desktop interface with four preamps and an optical port for each direction. */
class MixerTypeOrsena : public MixerTypeBase
{
public:
    MixerTypeOrsena();

    /** Only where the settings unlock them. */
    int SupportsDirectOutput() const override;
};
