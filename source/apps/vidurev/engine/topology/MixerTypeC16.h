/*
 * Describes a model from the line rack table and replaces three base answers that a FireWire
 * connection changes.
 */
#pragma once

#include "engine/topology/MixerTypeBase.h"
#include "engine/topology/RackModel.h"

/** The first rack interface with sixteen line channels. A FireWire connection costs it channels and rates. */
class MixerTypeC16 : public MixerTypeBase
{
public:
    MixerTypeC16() : MixerTypeBase (kMixerTypeC16)
    {
        auto m = LineRackModel();
        m.convertibleTo = { kMixerTypeC16Black };
        m.session.auxDestinations = true;
        Describe (std::move (m));
    }

    int ChannelCount (CMxMixer* mixer, unsigned objectType, unsigned ioType) const override
    {
        const bool isLineInput = objectType == kInput && ioType == DMixer::kIOLine;
        /* Only line inputs shrink: at 192000 Hz over FireWire they count 12, at 96000 Hz the base
           answer stands. */
        if (isLineInput && IsInFirewireMode() && GetSampleRate (mixer) >= 176000)
            return 12;
        return MixerTypeBase::ChannelCount (mixer, objectType, ioType);
    }

    bool SupportsSampleRate (unsigned rate) const override
    {
        /* Two online units on FireWire rule out 176400 and 192000 Hz; one unit alone keeps them. */
        return rate < 176000 || ! IsInFirewireMode() || CountOnlineUnits() < 2;
    }

    int SupportsDSPSpanning() const override { return IsInFirewireMode() ? 0 : 1; }
};
