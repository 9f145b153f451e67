/*
 * Starts from the line rack's model, adds the series facts and passes the result to the base
 * class.
 */
#pragma once

#include "engine/topology/MixerTypeTalvikBase.h"

/** The r-series rack interface with sixteen line channels. */
class MixerTypeTalvik16 : public MixerTypeTalvikBase
{
public:
    MixerTypeTalvik16() : MixerTypeTalvikBase (kMixerTypeTalvik16)
    {
        auto m = LineRackModel();
        m.convertibleTo = { kMixerTypeC16 };
        m.delaysAltMonitorReadback = true;
        AddSeriesFacts (m);
        /* Replaces the latencies that AddSeriesFacts has just set, so it has to come after that
           call. */
        m.outputLatency = { 11, 10, 15, 15 };
        Describe (std::move (m));
    }
};
