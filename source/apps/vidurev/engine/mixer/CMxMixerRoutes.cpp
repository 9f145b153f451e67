// The choice of physical outputs that channels can be sent to directly.

#include "engine/buses/CMxAuxBus.h"
#include "engine/buses/CMxIORoutes.h"
#include "engine/buses/CMxOutput.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/TypedChildren.h"
#include "engine/channels/ValueEntry.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/root/DMixer.h"
#include "engine/root/SessionTree.h"
#include "engine/topology/CMxStrings.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
constexpr int kNone = -1;
constexpr int kDigitalLeft = 6;
constexpr int kDigitalRight = 7;
constexpr int kFirstAdat = 16;
constexpr int kLastOutput = 23;
constexpr int kMaxDirectOutputs = 8;

constexpr int sPossibleOutputs[] = { -1, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 6, 7 };
} // namespace

bool CMxMixer::SupportsOutputDestination()
{
    return m_topology != nullptr && m_topology->SupportsDirectOutput() == 1;
}

Status CMxMixer::getOutputDestinationPropertyInfo (PropValue& info, int current, bool stereo,
                                                   ObjectType asking)
{
    const auto isFree = [&] (int output)
    { return IsSyncOutEnabled (output, current, stereo, asking == kInput, nullptr); };

    juce::Array<juce::var> values;
    for (int output : sPossibleOutputs)
    {
        auto text = CMxStrings::synchOut (static_cast<eMixerTypeId> (m_mixerTypeId), stereo, output, false);
        if (text.isEmpty() || ! IsSyncOutSupported (output, stereo))
            continue;
        if (output == kNone && asking == kOutput)
            text = "None";
        const bool needsNext = stereo && output != kNone && output != current;
        auto entry = makeValueEntry (text, output);
        entry.getDynamicObject()->setProperty ("enabled",
                                               isFree (output) && (! needsNext || isFree (output + 1)));
        values.add (entry);
    }
    return writeVarToValue (makeChoices ("int", values), info);
}

bool CMxMixer::IsSyncOutSupported (int output, bool stereo)
{
    auto* root = CMxMixerTree::get().GetRoot();
    if (output >= kFirstAdat && m_topology != nullptr && root != nullptr)
    {
        const int adats =
            m_topology->ADATCountForSampleRate (static_cast<unsigned> (root->GetInt (kPropSampleRate)));
        if (adats != 0 && adats <= output - kFirstAdat)
            return false;
    }
    if (output == kNone)
        return true;
    return output >= kDigitalLeft && output <= kLastOutput && (! stereo || output % 2 == 0);
}

bool CMxMixer::IsSyncOutEnabled (int output, int current, bool stereo, bool fromInput, const CMxBase* asking)
{
    if (output == kNone || output == current)
        return true;

    const int partner = output ^ 1;
    const auto isTaken = [output, partner] (int by) { return by == output || by == partner; };

    int inputsWithDestination = 0;
    for (auto* input : TypedChildren<CMxInput> (*this, kInput))
    {
        const int destination = input->GetInt (kPropOutputDestination);
        if (input == asking || destination == kNone)
            continue;
        if (destination == output)
            return false;
        ++inputsWithDestination;
    }
    if (fromInput && current == kNone && stereo + inputsWithDestination > kMaxDirectOutputs)
        return false;

    if (m_topology != nullptr && m_topology->SupportsAuxDirectOutput())
        for (auto* aux : TypedChildren<CMxAuxBus> (*this, kAuxBus))
            if (aux != asking && isTaken (aux->GetInt (kPropOutputDestination)))
                return false;

    for (auto* physical : TypedChildren<CMxOutput> (*this, kOutput))
        if (physical != asking && OccupiesSyncOut (*physical, output, stereo))
            return false;
    return true;
}

bool CMxMixer::OccupiesSyncOut (CMxOutput& physical, int output, bool stereo)
{
    const int partner = output ^ 1;
    const int synchOut = physical.GetSynchOut();

    if (physical.GetIOType() == kIOCue)
    {
        const int destination = physical.GetInt (kPropOutputDestination);
        if (m_topology != nullptr && m_topology->SupportsCueOutputDestination() && destination != kNone
            && (destination == output || destination == partner))
            return true;
    }
    else if (physical.GetIOType() == kIOMonitor)
    {
        if (physical.GetBool (kPropCRToSPDIF) && (output == kDigitalLeft || output == kDigitalRight))
            return true;
    }
    else if (synchOut == output && ! physical.GetBool (kPropActive))
    {
        return true;
    }

    const bool feedsAltMon = physical.SupportsAltMon (false) != 0 && physical.GetBool (kPropAltMonEnabled);
    if (feedsAltMon && (synchOut == output || synchOut == partner))
        return true;
    return physical.GetBool (kPropSurroundOutputEnabled)
           && (synchOut == output || (stereo && synchOut == partner));
}

void CMxMixer::ValidateFlexRoutes()
{
    // How many inputs have a destination doesn't count here: those that have one already keep it.
    const auto isFree = [this] (CMxBase& channel, int destination)
    { return IsSyncOutEnabled (destination, kNone, channel.GetBool (kPropStereo), false, &channel); };

    // A unit that stands in for the first one has its cues, which may take the outputs of channels meanwhile.
    const bool isOneAway = Mixers::countOnline() < static_cast<int> (Mixers::all().size());
    for (const auto& displaced : std::exchange (m_displacedRoutes, {}))
    {
        auto* channel = displaced.channel.get();
        if (channel == nullptr || displaced.session != GetSessionNumber()
            || channel->GetInt (kPropOutputDestination) != kNone)
            continue;
        if (isFree (*channel, displaced.destination))
            channel->SetInt (kPropOutputDestination, displaced.destination);
        else
            m_displacedRoutes.push_back (displaced);
    }

    const auto validate = [&] (CMxBase& channel)
    {
        const int destination = channel.GetInt (kPropOutputDestination);
        if (destination == kNone || isFree (channel, destination))
            return;
        channel.SetInt (kPropOutputDestination, kNone);
        if (isOneAway)
            m_displacedRoutes.push_back ({ &channel, destination, GetSessionNumber() });
    };
    for (auto* input : TypedChildren<CMxInput> (*this, kInput))
        validate (*input);
    if (m_topology != nullptr && m_topology->SupportsAuxDirectOutput())
        for (auto* aux : TypedChildren<CMxAuxBus> (*this, kAuxBus))
            validate (*aux);
    if (m_topology != nullptr && m_topology->SupportsCueOutputDestination())
        for (auto* output : TypedChildren<CMxOutput> (*this, kOutput))
            if (output->GetIOType() == kIOCue)
                validate (*output);
}

void CMxMixer::UpdateIORoutePropertyStates()
{
    auto* root = CMxMixerTree::get().GetRoot();
    if (! IsOnline() || root == nullptr)
        return;
    const auto id = GetDeviceHwID();
    const CMxIORoutes::StReadTogether together;
    for (auto* route : TypedChildren<CMxIORoutes> (*root, kOutputRoute))
        if (route->GetInt64 (kPropDeviceHwID) == id)
            route->UpdatePropertyStates();
}
