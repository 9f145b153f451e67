#pragma once

#include "engine/topology/MixerTypeBase.h"

/** The MADI interface: sixteen channels each way and no buses or outputs of its own. No mixer can take
    this type yet. */
class MixerTypeVesk : public MixerTypeBase
{
public:
    MixerTypeVesk();

    /** Processed and raw meters, no sends. */
    void InputAddedToParent (CMxInput*) const override;
    int DefaultDelayCompGroup() const override { return -1; }
    bool SupportsSingleUnitFlexSort() const override { return true; }
    bool AsioOrderAndMultiUnitOrderAreDecoupled() const override { return true; }
    bool SupportsOutputObjects() const override { return false; }
    bool SupportsMADIChannelBlockIndex() const override { return true; }
    bool SupportsUnprocessedInputMeters() const override { return true; }
    int AuxAvailable (unsigned rate, int* aux1, int* aux2) const override;
    virtual int ASIOChannelCount (CMxMixer*, unsigned* inputs, unsigned* outputs) const;
};
