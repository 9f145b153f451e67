#pragma once

#include "engine/topology/DesktopModel.h"
#include "engine/topology/MixerTypeBase.h"

/** The first edition of the desktop interface with an optical port, without talkback. */
class MixerTypeBrevlin : public MixerTypeBase
{
public:
    MixerTypeBrevlin() : MixerTypeBase (kMixerTypeBrevlin)
    {
        auto m = OpticalDesktopModel (2);
        m.convertibleTo = { kMixerTypeKelmoor, kMixerTypeHalmir };
        m.wideImpedanceRange = true;
        m.outputLatency = { 20, 16, 16, 16 };
        Describe (std::move (m));
    }
};
