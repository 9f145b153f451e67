/*
 * Builds the model in the same steps as a plain ADAT rack, but ties the S/PDIF and ADAT channels
 * to the optical mode, so that one kind gives way to the other. The rules on the channel counts
 * and the port setting belong together and have to be changed together.
 */
#pragma once

#include "engine/topology/MixerTypeTalvikBase.h"

/** The r-series rack interface with eight preamps and an optical port for each direction. */
class MixerTypeTalvik8 : public MixerTypeTalvikBase
{
public:
    MixerTypeTalvik8() : MixerTypeTalvikBase (kMixerTypeTalvik8)
    {
        using namespace DMixer;

        AdatRack rack;
        rack.lineOutputs = 8;
        rack.analogRoutes = { { "MIC/LINE/HIZ 1", 2, kIOMicLineHiZ, 0, "1111" },
                              { "MIC/LINE 3", 2, kIOMic, 2, "1111" },
                              { "MIC/LINE 5", 4, kIOLine, 4, "1111" } };
        rack.analogInputs = { { "ANALOG 1", 8, kIOMic, 0 } };
        rack.digitalInputTables = "0111";

        auto m = AdatRackModel (rack);
        m.inputs = { { kIOMic, 8 },
                     { kIOLine, 8 },
                     { kIODigital, 2, { { 176400, 0 } }, ChannelRule::opticalSPDIF },
                     { kIOAdat, 8, { { 176400, 4 } }, ChannelRule::opticalADAT },
                     { kIOVirtual, 8, { { 176000, 0 } } } };
        m.outputs = { { kIOLine, 8 },
                      { kIODigital, 2, {}, ChannelRule::opticalSPDIF },
                      { kIOAdat, 8, { { 176000, 4 } }, ChannelRule::opticalADAT },
                      { kIOCue, 4, { { 176000, 2 } }, ChannelRule::cueBuses },
                      { kIOVirtual, 8, { { 176000, 0 } } } };
        m.preamps = 8;
        m.instrumentInputs = 2;
        /* With a mode for each direction, SubtractDroppedChannels lowers the input and the output
           count independently. */
        m.opticalPort = MixerModel::opticalModePerDirection;
        /* In this mode the S/PDIF input pair is the one dropped, which takes 2 off the input
           count. */
        m.defaultOpticalInput = kOpticalADAT;
        AddSeriesFacts (m);
        Describe (std::move (m));
    }
};
