/*
 * Fills the table of facts for a rack model and corrects the base answers for a FireWire
 * connection. The constructor hands the table to Describe once. The queries read the connection
 * and the number of online units at each call, so the same object can answer differently later.
 */
#include "engine/topology/MixerTypeCorvane.h"

#include "engine/channels/CMxInput.h"
#include "engine/mixer/CMxMixer.h"

using namespace DMixer;

MixerTypeCorvane::MixerTypeCorvane() : MixerTypeBase (kMixerTypeCorvane)
{
    auto rack = AnalogInputs();
    rack.diskChannels = 10;

    auto m = AdatRackModel (rack);
    m.inputs = { { kIOMic, 8 },
                 { kIOLine, 8 },
                 { kIODigital, 2 },
                 { kIOAdat, 8, { { 176000, 4 } } },
                 { kIOVirtual, 8, { { 176000, 0 } } } };
    m.outputs = { { kIOLine, 8 },
                  { kIODigital, 2 },
                  { kIOAdat, 8, { { 176000, 4 } } },
                  { kIOHeadphone, 2 },
                  { kIOCue, 4, { { 176000, 2 } }, ChannelRule::cueBuses },
                  { kIOVirtual, 8 } };
    m.preamps = 4;
    m.instrumentInputs = 2;
    m.instrumentImpedance = false;
    m.wideImpedanceRange = true;
    m.firstReferenceLevelInput = 4;
    m.referenceLevelInputs = 4;
    m.outputPads = MixerModel::linePads;
    m.attenuatesOutputs = false;
    m.convertibleTo = { kMixerTypeCorvaneBlack };
    // Ten ports, as many as rack.diskChannels above; change both together.
    m.diskPorts = { 80, 81, 82, 83, 84, 85, 86, 87, 30, 31 };
    m.session.integratedPreamps = true;
    m.session.auxDestinations = true;
    Describe (std::move (m));
}

int MixerTypeCorvane::ChannelCount (CMxMixer* mixer, unsigned objectType, unsigned ioType) const
{
    const int count = MixerTypeBase::ChannelCount (mixer, objectType, ioType);
    // A count of 0 must leave here, or the fixed 4 below would bring back virtual inputs that the
    // table removes at high rates.
    if (count == 0 || ! IsInFirewireMode())
        return count;

    switch (ioType)
    {
        case kIOHeadphone:
            return 0;
        case kIOVirtual:
            return 4;
        case kIOAdat:
        {
            // Units in a FireWire chain share the ADAT ports: inputs of the last one, outputs of the first.
            const int order = mixer->GetInt (kPropMultiUnitOrder);
            const int online = CountOnlineUnits();
            // With three units online, order 2 keeps the inputs, order 0 the outputs, and order 1
            // has neither. A single unit of order 0 keeps both.
            const bool hasPort = objectType == kInput ? order >= online - 1 : order == 0;
            return online == 0 || hasPort ? count : 0;
        }
        default:
            return count;
    }
}

bool MixerTypeCorvane::InputPadsArePaired (CMxInput* input) const
{
    // Without an input the answer is false.
    return input != nullptr && ! input->SupportsPreamp();
}

int MixerTypeCorvane::AuxAvailable (unsigned rate, int* aux1, int* aux2) const
{
    // Comes first because it sets both answers and would overwrite the 0 below. The caller must
    // pass a valid aux2.
    MixerTypeBase::AuxAvailable (rate, aux1, aux2);
    if (IsInFirewireMode() && CountOnlineUnits() >= 2)
        *aux2 = 0;
    return *aux2;
}

bool MixerTypeCorvane::SupportsSampleRate (unsigned rate) const
{
    return rate < 176000 || ! IsInFirewireMode() || CountOnlineUnits() < 2;
}

int MixerTypeCorvane::MaxCueBusCountAsMaster() const
{
    return IsInFirewireMode() ? 2 : MixerTypeBase::MaxCueBusCountAsMaster();
}
