#pragma once

#include "engine/topology/MixerTypeBase.h"
#include "engine/topology/RackModel.h"

/** The second edition of the rack interface with sixteen line channels. */
class MixerTypeC16Black : public MixerTypeBase
{
public:
    MixerTypeC16Black() : MixerTypeBase (kMixerTypeC16Black)
    {
        auto m = LineRackModel();
        m.monitorRelay = true;
        m.convertibleTo = { kMixerTypeC16 };
        m.outputLatency = { 43, 15, 15, 15 };
        Describe (std::move (m));
    }
};
