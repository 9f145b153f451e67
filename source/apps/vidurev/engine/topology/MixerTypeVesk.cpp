/*
 * Registers names for sixteen line outputs, then describes a model whose channels are all MADI and
 * which has cue buses, aux buses and DSP spans set to zero. The remaining methods follow from
 * that: inputs get meters and no sends, and the channel count comes straight from the route
 * tables.
 */
#include "engine/topology/MixerTypeVesk.h"

#include "engine/channels/CMxInput.h"
#include "engine/topology/CMxStrings.h"

using namespace DMixer;

MixerTypeVesk::MixerTypeVesk() : MixerTypeBase (kMixerTypeVesk)
{
    for (int line = 1; line <= 16; ++line)
    {
        const juce::String number (line);
        CMxStrings::addSynchOutName (kMixerTypeVesk, false, kSyncOutLine + line - 1,
                                     ("Line " + number).toRawUTF8(), ("L" + number).toRawUTF8());
    }

    MixerModel m;
    m.inputs = m.outputs = { { kIOMadi, 16 } };
    m.inputRoutes = m.outputRoutes = { { "MADI 1", 16, kIOMadi, 0, "0000" } };
    m.session.inputs = { { "MADI 1", 8, kIOMadi, 0 },
                         { "MADI 9", 4, kIOMadi, 12 },
                         { "MADI 13", 4, kIOMadi, 20 } };
    m.session.treeVersion = 2;
    m.session.auxBuses = 0;
    m.session.insertsPerInput = 8;
    m.session.converterMode = true;
    m.session.virtualSoundCheck = true;

    m.outputPads = MixerModel::noPads;
    m.attenuatesOutputs = false;
    m.directOutputs = false;
    m.altMonitors = MixerModel::noAltMonitors;
    m.defaultCueBuses = 0;
    m.maxCueBuses = 0;
    m.cueDestinations = false;
    m.dspSpans = 0;
    Describe (std::move (m));
}

void MixerTypeVesk::InputAddedToParent (CMxInput* input) const
{
    input->AddChildMeter (static_cast<EMxInputMeter> (0), "Processed Input Meter");
    input->AddChildMeter (static_cast<EMxInputMeter> (1), "Processed Input Meter2");
    input->AddChildMeter (static_cast<EMxInputMeter> (2), "Raw Input Meter");
    input->AddChildMeter (static_cast<EMxInputMeter> (3), "Raw Input Meter2");
}

// Writes through both pointers without a check, so neither may be null.
int MixerTypeVesk::AuxAvailable (unsigned, int* aux1, int* aux2) const { return *aux1 = *aux2 = 0; }

int MixerTypeVesk::ASIOChannelCount (CMxMixer*, unsigned* inputs, unsigned* outputs) const
{
    // The mixer isn't needed, as this model sets no optical port whose mode could take channels
    // away.
    ASIOChannelCountMaster (inputs, outputs);
    return static_cast<int> (*outputs);
}
