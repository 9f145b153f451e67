#pragma once

#include "engine/settings/SurroundModes.h"
#include "engine/topology/MixerTypeBase.h"
#include "engine/topology/RackModel.h"

/**
    The r-series rack interfaces: talkback and surround monitoring.

    A surround format leaves on the monitor pair and the first line outputs of the master unit. The driver
    then lists its channels first and in the format's order, so the output tables change with the surround
    mode.
*/
class MixerTypeTalvikBase : public MixerTypeBase
{
public:
    bool SupportsFuncSwitchMode (int mode) const override;
    bool GetCustomDefaultRouteName (CMxMixer*, unsigned index, ZTK2AudioDirection,
                                    juce::String& name) const override;

    bool SupportsSurroundMonitorMode (int mode) const override;
    bool IOIsInUseBySurround (CMxMixer*, ZTK2AudioDirection, DMixer::IOType, unsigned index) const override;
    void SurroundModeChanged (CMxMixer*, int mode, bool apply) override;
    bool OutputSupportsSurround (CMxOutput*) const override;
    bool OutputSupportsSurroundMetering (CMxOutput*) const override;
    bool OutputSupportsSurroundFoldDown (CMxOutput*) const override;
    int GetSurroundChannelIndex (CMxOutput*) const override;

    /** Lists the outputs in the order of a surround format; 0 and a mode the model refuses restore the
        regular order. */
    virtual void UpdateRouteTablesForSurroundMode (int mode);
    /** The outputs that can carry surround channels, monitor pair included. */
    virtual int MaxSurroundOutputs() const { return 8; }

    /** Whether a format uses an output. The monitor pair is part of all of them, stereo included. */
    static bool OutputIsActiveInSurroundMode (int syncOut, int mode);
    /** Switches the surround channels of a mixer's outputs on or off for a mode. */
    void UpdateSurroundOutputPropertiesForSurroundMode (CMxMixer*, int mode, bool apply);

protected:
    using MixerTypeBase::MixerTypeBase;

    /** Adds what the series has in common to a model. */
    static void AddSeriesFacts (MixerModel&);

private:
    /** The mode in force, 0 while surround is switched off in the settings. */
    int GetSurroundMode() const;
};
