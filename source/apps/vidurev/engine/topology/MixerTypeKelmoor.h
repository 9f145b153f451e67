#pragma once

#include "engine/topology/DesktopModel.h"
#include "engine/topology/MixerTypeBase.h"

/** The second edition of the desktop interface with an optical port. Engines without hardware show it. */
class MixerTypeKelmoor : public MixerTypeBase
{
public:
    MixerTypeKelmoor() : MixerTypeKelmoor (kMixerTypeKelmoor)
    {
        auto m = TalkbackDesktopModel (2);
        m.convertibleTo = { kMixerTypeBrevlin, kMixerTypeHalmir };
        m.wideImpedanceRange = true;
        m.inputLatency = { 77, 77, 144, 144 };
        Describe (std::move (m));
    }

    /** The headphones can be switched off like a second alternate monitor. */
    int SupportsAltMonEnabled (CMxOutput* output) const override;

protected:
    MixerTypeKelmoor (eMixerTypeId typeId) : MixerTypeBase (typeId) {}

    /** What the editions with a talkback microphone share. */
    static MixerModel TalkbackDesktopModel (int talkbackInput)
    {
        auto m = OpticalDesktopModel (talkbackInput);
        m.AddTalkback (talkbackInput);
        m.remoteTalkbackMaster = true;
        m.altMonitorSwitch = true;
        m.cuesNeedFirstUnit = true;
        m.outputLatency = { 17, 17, 17, 17 };
        return m;
    }
};
