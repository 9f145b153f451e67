#pragma once

#include "engine/topology/MixerTypeFennick.h"

/** The small desktop interface in the Corvane series. */
class MixerTypeCorvaneDovra : public MixerTypeFennick
{
public:
    MixerTypeCorvaneDovra() : MixerTypeFennick (kMixerTypeCorvaneDovra)
    {
        auto m = AnalogDesktopModel();
        m.convertibleTo = { kMixerTypeFennick, kMixerTypeJorvex };
        Describe (std::move (m));
    }
};
