#pragma once

#include "engine/topology/MixerTypeKelmoor.h"

/** The third edition of the desktop interface with an optical port. */
class MixerTypeHalmir : public MixerTypeKelmoor
{
public:
    MixerTypeHalmir() : MixerTypeKelmoor (kMixerTypeHalmir)
    {
        auto m = TalkbackDesktopModel (10);
        m.convertibleTo = { kMixerTypeBrevlin, kMixerTypeKelmoor };
        m.inputLatency = { 109, 81, 147, 147 };
        Describe (std::move (m));
    }
};
