/*
 * Describes the rack's analog channels, derives a model from them and then sets channel counts,
 * preamps and reference level inputs before the base class takes it over. Surround is left to the
 * series class, whose default of eight outputs covers the monitor pair and six of the eight lines
 * here.
 */
#pragma once

#include "engine/topology/MixerTypeTalvikBase.h"

/** The r-series rack interface with four preamps. */
class MixerTypeTalvik4 : public MixerTypeTalvikBase
{
public:
    MixerTypeTalvik4() : MixerTypeTalvikBase (kMixerTypeTalvik4)
    {
        using namespace DMixer;

        AdatRack rack;
        rack.lineOutputs = 8;
        rack.analogRoutes = { { "MIC/LINE/HIZ 1", 2, kIOMicLineHiZ, 0, "1111" },
                              { "MIC/LINE 3", 2, kIOMic, 2, "1111" },
                              { "LINE 5", 4, kIOLine, 4, "1111" } };
        rack.analogInputs = { { "ANALOG 1", 4, kIOMic, 0 },
                              { "ANALOG 5", 1, kIOLine, 4 },
                              { "ANALOG 5", 1, kIOLine, 5 },
                              { "ANALOG 7", 2, kIOLine, 6 } };

        auto m = AdatRackModel (rack);
        m.inputs = { { kIOMic, 8 },
                     { kIOLine, 8 },
                     { kIODigital, 2 },
                     { kIOAdat, 8, { { 176400, 4 } } },
                     { kIOVirtual, 8, { { 176000, 0 } } } };
        m.outputs = { { kIOLine, 8 },
                      { kIODigital, 2 },
                      { kIOAdat, 8, { { 176000, 4 } } },
                      { kIOCue, 4, { { 176000, 2 } }, ChannelRule::cueBuses },
                      { kIOVirtual, 8, { { 176000, 0 } } } };
        /* The eight mic channels above are not the preamp count, so both have to be stated. */
        m.preamps = 4;
        m.instrumentInputs = 2;
        /* Index 4 and a count of four match the line inputs of the rack, ANALOG 5 to 8. */
        m.firstReferenceLevelInput = 4;
        m.referenceLevelInputs = 4;
        AddSeriesFacts (m);
        Describe (std::move (m));
    }
};
