#pragma once

#include "engine/topology/MixerTypeBase.h"
#include "engine/topology/RackModel.h"

/** The first rack interface with four preamps. It is the one that loses channels and rates on a FireWire
    connection. */
class MixerTypeCorvane : public MixerTypeBase
{
public:
    MixerTypeCorvane();

    /** The analog inputs that both editions have. */
    static AdatRack AnalogInputs()
    {
        using namespace DMixer;
        return { 8,
                 { { "MIC/LINE/HIZ 1", 2, kIOMicLineHiZ, 0, "1111" },
                   { "MIC/LINE 3", 2, kIOMic, 2, "1111" },
                   { "LINE 5", 4, kIOLine, 4, "1111" } },
                 { { "ANALOG 1", 4, kIOMic, 0 }, { "ANALOG 5", 4, kIOLine, 4 } } };
    }

    int ChannelCount (CMxMixer*, unsigned objectType, unsigned ioType) const override;
    bool InputPadsArePaired (CMxInput*) const override;
    bool ReportsLinkBoardMod() const override { return true; }
    bool SupportsAuxDirectOutput() const override { return IsInFirewireMode(); }
    bool SupportsPhysicalHPMixInSource() const override { return ! IsInFirewireMode(); }
    int AuxAvailable (unsigned rate, int* aux1, int* aux2) const override;
    bool SupportsSampleRate (unsigned rate) const override;
    int MaxCueBusCountAsMaster() const override;
    int SupportsDSPSpanning() const override { return IsInFirewireMode() ? 0 : 1; }
};
