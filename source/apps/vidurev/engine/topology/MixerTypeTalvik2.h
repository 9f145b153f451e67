/*
 * Fills an ADAT rack description, turns it into a model, sets the channel counts and input facts
 * on it and hands it to the base class. The rack must be complete before AdatRackModel reads it,
 * and Describe comes last because the model is moved away. Two overrides hold surround to six
 * channels.
 */
#pragma once

#include "engine/topology/MixerTypeTalvikBase.h"

/** The r-series rack interface with two preamps and six line outputs, enough for 5.1. */
class MixerTypeTalvik2 : public MixerTypeTalvikBase
{
public:
    MixerTypeTalvik2() : MixerTypeTalvikBase (kMixerTypeTalvik2)
    {
        using namespace DMixer;

        AdatRack rack;
        rack.lineOutputs = 6;
        rack.analogRoutes = { { "MIC/LINE/HIZ 1", 2, kIOMicLineHiZ, 0, "1111" },
                              { "LINE 3", 2, kIOMic, 2, "1111" },
                              { "LINE 5", 2, kIOLine, 4, "1111" } };
        rack.analogInputs = { { "ANALOG 1", 2, kIOMic, 0 }, { "ANALOG 3", 4, kIOLine, 2 } };

        auto m = AdatRackModel (rack);
        m.inputs = { { kIOMic, 6 },
                     { kIOLine, 6 },
                     { kIODigital, 2 },
                     { kIOAdat, 8, { { 176400, 4 } } },
                     { kIOVirtual, 8, { { 176000, 0 } } } };
        m.outputs = { { kIOLine, 6 },
                      { kIODigital, 2 },
                      { kIOAdat, 8, { { 176000, 4 } } },
                      { kIOCue, 4, { { 176000, 2 } }, ChannelRule::cueBuses },
                      { kIOVirtual, 8, { { 176000, 0 } } } };
        m.preamps = 2;
        m.instrumentInputs = 2;
        /* Four inputs from index 2 on are the line inputs of the rack, ANALOG 3 to 6. */
        m.firstReferenceLevelInput = 2;
        m.referenceLevelInputs = 4;
        AddSeriesFacts (m);
        Describe (std::move (m));
    }

    /* OutputSupportsSurround takes the monitor pair off this number, which leaves the first four
       line outputs. */
    int MaxSurroundOutputs() const override { return 6; }

    bool SupportsSurroundMonitorMode (int mode) const override
    {
        /* Larger formats are refused even with surround enabled, and the route tables then keep
           their regular order. */
        return mode <= kSurround51 && MixerTypeTalvikBase::SupportsSurroundMonitorMode (mode);
    }
};
