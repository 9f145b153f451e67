/*
 * Describes a rack model in two steps. First an AdatRack with the analog layout goes through
 * AdatRackModel, then the channel lists and switches are set on the model that comes back. No
 * query is overridden, so the base class answers all of them from this table.
 */
#pragma once

#include "engine/topology/MixerTypeBase.h"
#include "engine/topology/RackModel.h"

/** The rack interface with eight preamps and an optical port for each direction. */
class MixerTypeDastrel : public MixerTypeBase
{
public:
    MixerTypeDastrel() : MixerTypeBase (kMixerTypeDastrel)
    {
        using namespace DMixer;

        AdatRack rack;
        /* Must agree with the six line outputs in m.outputs below. */
        rack.lineOutputs = 6;
        /* The runs start at channels 0, 2 and 4 and hold 2, 2 and 4 channels, so they cover inputs
           0 to 7 without a gap. */
        rack.analogRoutes = { { "MIC/LINE/HIZ 1", 2, kIOMicLineHiZ, 0, "1111" },
                              { "MIC/LINE 3", 2, kIOMic, 2, "1111" },
                              { "MIC/LINE 5", 4, kIOLine, 4, "1111" } };
        rack.analogInputs = { { "ANALOG 1", 5, kIOMic, 0 },
                              { "ANALOG 5", 1, kIOMic, 5 },
                              { "ANALOG 7", 2, kIOMic, 6 } };
        rack.digitalInputTables = "0111";

        auto m = AdatRackModel (rack);
        m.inputs = { { kIOMic, 8 },
                     { kIOLine, 8 },
                     { kIODigital, 2, { { 176400, 0 } }, ChannelRule::opticalSPDIF },
                     { kIOAdat, 8, { { 176400, 4 } }, ChannelRule::opticalADAT },
                     { kIOVirtual, 8, { { 176000, 0 } } } };
        /* S/PDIF has no rate step here, while the S/PDIF inputs above fall to 0 from 176400 Hz. */
        m.outputs = { { kIOLine, 6 },
                      { kIODigital, 2, {}, ChannelRule::opticalSPDIF },
                      { kIOAdat, 8, { { 176000, 4 } }, ChannelRule::opticalADAT },
                      { kIOCue, 4, { { 176000, 2 } }, ChannelRule::cueBuses },
                      { kIOVirtual, 8, { { 176000, 0 } } } };
        m.preamps = 8;
        m.instrumentInputs = 2;
        m.wideImpedanceRange = true;
        m.bypassesPreampForLine = true;
        m.opticalPort = MixerModel::opticalModePerDirection;
        m.defaultOpticalInput = kOpticalADAT;
        m.attenuatesOutputs = false;
        m.monitorRelay = true;
        m.functionSwitchModes = 4;
        m.altMonitorSwitch = true;
        m.outputLatency = { 12, 12, 13, 13 };
        /* Describe takes the model over, so every fact must be set before this line. */
        Describe (std::move (m));
    }
};
