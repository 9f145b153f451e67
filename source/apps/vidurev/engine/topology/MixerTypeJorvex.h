/*
 * Describes a member of the Fennick family: it takes the shared table and replaces both latency
 * lists before Describe takes the model over.
 */
#pragma once

#include "engine/topology/MixerTypeFennick.h"

/** The small desktop interface with a USB port. */
class MixerTypeJorvex : public MixerTypeFennick
{
public:
    MixerTypeJorvex() : MixerTypeFennick (kMixerTypeJorvex)
    {
        auto m = AnalogDesktopModel();
        m.convertibleTo = { kMixerTypeFennick, kMixerTypeCorvaneDovra };
        m.inputLatency = { 109, 81, 147, 147 };
        m.outputLatency = { 17, 17, 17, 17 };
        Describe (std::move (m));
    }
};
