/*
 * Fills the table of facts for a rack model that borrows its analog inputs from MixerTypeCorvane.
 * It derives straight from the base class, so none of that class's FireWire overrides apply here.
 */
#pragma once

#include "engine/topology/MixerTypeCorvane.h"

/** The second edition of the rack interface with four preamps. */
class MixerTypeCorvaneBlack : public MixerTypeBase
{
public:
    MixerTypeCorvaneBlack() : MixerTypeBase (kMixerTypeCorvaneBlack)
    {
        using namespace DMixer;

        auto rack = MixerTypeCorvane::AnalogInputs();
        /* Changes to the rack belong before AdatRackModel, which builds the model from it. */
        rack.virtual7 = FactorySession::enabled;

        auto m = AdatRackModel (rack);
        /* Assigned after AdatRackModel, so this list replaces the one it returned. */
        m.inputs = { { kIOMic, 8 },
                     { kIOLine, 8 },
                     { kIODigital, 2 },
                     { kIOAdat, 8, { { 176000, 4 } } },
                     { kIOVirtual, 8, { { 176000, 0 } } } };
        /* There is no headphone row, and the virtual outputs end at high rates like the virtual
           inputs. */
        m.outputs = { { kIOLine, 8 },
                      { kIODigital, 2 },
                      { kIOAdat, 8, { { 176000, 4 } } },
                      { kIOCue, 4, { { 176000, 2 } }, ChannelRule::cueBuses },
                      { kIOVirtual, 8, { { 176000, 0 } } } };
        m.preamps = 4;
        m.instrumentInputs = 2;
        m.wideImpedanceRange = true;
        m.firstReferenceLevelInput = 4;
        m.referenceLevelInputs = 4;
        m.bypassesPreampForLine = true;
        m.attenuatesOutputs = false;
        m.monitorRelay = true;
        m.functionSwitchModes = 4;
        m.altMonitorSwitch = true;
        m.convertibleTo = { kMixerTypeCorvane };
        m.outputLatency = { 12, 12, 13, 13 };
        Describe (std::move (m));
    }
};
