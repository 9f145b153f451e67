/*
 * Handles one output channel of a mixer: its meters, what the unit's topology lets it do, and the
 * monitor level with its tapered twin. Levels from the application or from the hardware end in
 * StoreMonitorLevel, which keeps them and passes them between the master and the remote units.
 * Property changes go through CallPropertyChangeCallbacks, which first brings matching outputs of
 * other units into line. Two file-wide flags, s_telling and s_monLevelChangeCameFromRemote, keep
 * these paths from answering each other endlessly, so they have to be set for the whole length of
 * a nested call.
 */
#include "engine/buses/CMxOutput.h"

#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"

namespace
{
/** Set while a remote unit's front panel changes the monitor level: the master then does not send it back. */
bool s_monLevelChangeCameFromRemote = false;

/** Set while units are told of a change: each of them would tell all others again. */
bool s_telling = false;
} // namespace

CMxOutput::CMxOutput() : CMxChannel (kOutput, "Output")
{
    // The meter is handed over to the child list, and the plain pointer kept in m_meters is
    // fetched back from its end. The forward makes the meter announce its values as properties of
    // this output, the second one under the names ending in 2.
    const auto addMeter = [this] (const char* meterName, const CMxMeter::Forward& forward)
    {
        AddChild (std::make_unique<CMxMeter> (meterName, forward));
        return static_cast<CMxMeter*> (ChildrenOfType (kMeter).getLast());
    };
    m_meters = { addMeter ("Main A", { this, kPropMeterLevel, kPropMeterPeakLevel, kPropMeterClip }),
                 addMeter ("Main B", { this, kPropMeterLevel2, kPropMeterPeakLevel2, kPropMeterClip2 }) };
}

DMixer::Status CMxOutput::RemoveAllChildren()
{
    // The meter pointers do not own anything, so they are dropped before the children they point
    // to go away.
    m_meters = {};
    m_surroundMeters = {};
    return CMxChannel::RemoveAllChildren();
}

CMxMeter* CMxOutput::GetSurroundMeter (int index) const
{
    return juce::isPositiveAndBelow (index, m_surroundMeters.size()) ? m_surroundMeters[(size_t) index]
                                                                     : nullptr;
}

//======================================================================================================================
CMxMixer* CMxOutput::GetMixer() { return static_cast<CMxMixer*> (ParentOfType (kMixer)); }

MixerTypeBase* CMxOutput::GetTopology()
{
    auto* mixer = GetMixer();
    return mixer != nullptr ? mixer->GetTopology() : nullptr;
}

// Without a root, or with fewer than two mixers, the output's mixer counts as the master;
// otherwise it is the one with order 0. An output outside a mixer is never master.
bool CMxOutput::IsMaster()
{
    auto* root = DMixer::GetRoot();
    auto* mixer = GetMixer();
    return mixer != nullptr
           && (root == nullptr || root->NumChildrenOfType (kMixer) < 2 || mixer->GetMultiUnitOrder() == 0);
}

// Needs at least two mixers: a single unit is its own master and has nobody to control remotely.
bool CMxOutput::IsRemoteMonitor()
{
    auto* root = DMixer::GetRoot();
    auto* mixer = GetMixer();
    return mixer != nullptr && root != nullptr && root->NumChildrenOfType (kMixer) >= 2
           && mixer->GetRemoteMonitorController();
}

CMxOutput* CMxOutput::GetStereoPartner (bool* isRightChannel)
{
    if (isRightChannel != nullptr)
        *isRightChannel = IsRightChannel();
    // Partners differ in the lowest bit of m_synchOut, so 4 finds 5 and 5 finds 4. A negative
    // number has no partner. The caller's isRightChannel is filled in even when nothing is found.
    if (auto* mixer = GetMixer(); mixer != nullptr && m_synchOut >= 0)
        for (auto* output : TypedChildren<CMxOutput> (*mixer, kOutput))
            if (output->m_ioType == m_ioType && output->m_synchOut == (m_synchOut ^ 1))
                return output;
    return nullptr;
}

void CMxOutput::GetIOTypeIndexAndCount (int& index, int& count)
{
    index = count = 0;
    if (auto* mixer = GetMixer())
        for (auto* output : TypedChildren<CMxOutput> (*mixer, kOutput))
        {
            // The index is taken before this output is counted itself, so it is zero-based: the
            // third output of its type gets index 2.
            if (output == this)
                index = count;
            if (output->m_ioType == m_ioType)
                ++count;
        }
}

// Zero-based number of the cue pair: 2 and 3 give 0, 4 and 5 give 1, 24 and 25 give 2, 26 and 27
// give 3. Other outputs give -1.
int CMxOutput::CueNumber() const
{
    if (m_synchOut >= 2 && m_synchOut <= 5)
        return (m_synchOut - 2) / 2;
    return m_synchOut >= 24 && m_synchOut <= 27 ? (m_synchOut - 24) / 2 + 2 : -1;
}

// Counts from one, unlike CueNumber: 28 and 29 give 1, 30 and 31 give 2, and other outputs give
// -1.
int CMxOutput::HeadphoneNumber() const
{
    return m_synchOut >= 28 && m_synchOut <= 31 ? (m_synchOut - 28) / 2 + 1 : -1;
}

//======================================================================================================================
bool CMxOutput::SupportsPad()
{
    auto* topology = GetTopology();
    return topology != nullptr && topology->OutputSupportsPad (this);
}

bool CMxOutput::SupportsHPMonitorLevel()
{
    auto* topology = GetTopology();
    return m_ioType == DMixer::kIOHeadphone && topology != nullptr && topology->SupportsHPMonitorLevel (this);
}

// The topology's answer is a number, not a yes or no; 0 means no support, and also stands for a
// missing topology or, when a master is required, for another unit.
int CMxOutput::SupportsAltMon (bool requireMaster)
{
    auto* topology = GetTopology();
    return topology != nullptr && (! requireMaster || IsMaster()) ? topology->SupportsAltMon (this) : 0;
}

int CMxOutput::SupportsAltMonEnabled()
{
    auto* topology = GetTopology();
    return topology != nullptr ? topology->SupportsAltMonEnabled (this) : 0;
}

bool CMxOutput::SupportsCRPGABypass()
{
    auto* topology = GetTopology();
    return topology != nullptr && topology->SupportsCRPGARelay();
}

bool CMxOutput::SupportsCueOutputDestination()
{
    auto* topology = GetTopology();
    return topology != nullptr && topology->SupportsCueOutputDestination();
}

bool CMxOutput::SupportsMixInSource()
{
    auto* topology = GetTopology();
    return topology != nullptr && topology->SupportsMixInSource();
}

bool CMxOutput::SupportsPhysicalHPMixInSource()
{
    auto* topology = GetTopology();
    return topology != nullptr && topology->SupportsPhysicalHPMixInSource();
}

bool CMxOutput::SupportsDim()
{
    auto* topology = GetTopology();
    return topology != nullptr && topology->SupportsDim();
}

bool CMxOutput::SupportsSelectedOnFrontPanel() const
{
    return m_ioType == DMixer::kIOCue || m_ioType == DMixer::kIOMonitor;
}

bool CMxOutput::SupportsSurroundOutput (bool requireMaster)
{
    auto* topology = GetTopology();
    return topology != nullptr && (! requireMaster || IsMaster()) && topology->SupportsSurroundMonitorMode (0)
           && topology->OutputSupportsSurround (this);
}

// Offered on the master alone, whereas SupportsSurroundMetering asks nothing about the unit's
// rank.
bool CMxOutput::SupportsSurroundFoldDown()
{
    auto* topology = GetTopology();
    return topology != nullptr && IsMaster() && topology->SupportsSurroundMonitorMode (0)
           && topology->OutputSupportsSurroundFoldDown (this);
}

bool CMxOutput::SupportsSurroundMetering()
{
    auto* topology = GetTopology();
    return topology != nullptr && topology->SupportsSurroundMonitorMode (0)
           && topology->OutputSupportsSurroundMetering (this);
}

bool CMxOutput::SupportsChannelOnHW()
{
    auto* root = DMixer::GetRoot();
    const bool isCue = m_ioType == DMixer::kIOCue;
    // The topology is consulted just for cues and headphones in Firewire mode; everything else
    // counts as present.
    if (root == nullptr || ! root->IsInFirewireMode() || ! (isCue || m_ioType == DMixer::kIOHeadphone))
        return true;
    auto* topology = GetTopology();
    const int number = isCue ? CueNumber() : m_synchOut - 28;
    return topology != nullptr && number < topology->ChannelCount (GetMixer(), kOutput, (unsigned) m_ioType);
}

//======================================================================================================================
void CMxOutput::SetCRMonitorLevelFromHardware (float dB)
{
    // While the lag from a recent store is on, the hardware's report is dropped, so that an older
    // level cannot undo the newer one.
    if (m_levelLag.IsOn())
        return;
    const juce::ScopedValueSetter<bool> fromRemote (s_monLevelChangeCameFromRemote, IsRemoteMonitor());
    SetFloat (kPropCRMonitorLevel, dB);
    // Storing a level begins the lag. This level came from the hardware itself, so the lag is
    // ended at once and the next report from a turning knob gets through.
    m_levelLag.End();
}

DMixer::Status CMxOutput::StoreMonitorLevel (float dB, unsigned flags)
{
    const bool isMonitor = m_ioType == DMixer::kIOMonitor;
    if (! isMonitor && ! SupportsHPMonitorLevel())
        return DMixer::kStatusUnknownProperty;
    // A unit that is neither master nor remote monitor has no say over the level. It is refused
    // silently, for headphones too.
    if (! IsMaster() && ! IsRemoteMonitor())
        return DMixer::kStatusSilentlyRefused;

    m_levelLag.Begin();
    const auto value = DMixer::PropValue::FromFloat (dB);
    if (! isMonitor)
    {
        // A headphone level belongs to this output and is kept here; the control room level is one
        // global setting, which the master writes.
        m_headphoneLevel = dB;
        m_headphoneLevelGiven = true;
    }
    else if (IsMaster())
    {
        DMixer::GetGlobalSettings()->SetControlRoomMonitorLevel (dB);
        if (! s_monLevelChangeCameFromRemote)
            TellRemoteMonitors (kPropCRMonitorLevel, value, flags);
    }
    else
    {
        // A remote unit does not write the global setting itself but passes the level to the
        // master.
        TellMaster (kPropCRMonitorLevel, value, flags);
    }

    // Keeps the tapered position in step with the level. When the change began in
    // StoreMonitorLevelTapered, m_converting makes the write that comes back there end without
    // converting again.
    SetCounterpart (kPropCRMonitorLevelTapered, dBToCRPGATaper (dB), DMixer::kSetUnchanged);
    return DMixer::kStatusOk;
}

DMixer::Status CMxOutput::StoreMonitorLevelTapered (float position)
{
    if (m_converting)
        return DMixer::kStatusOk;
    if (m_ioType != DMixer::kIOMonitor)
        return m_ioType == DMixer::kIOHeadphone ? DMixer::kStatusSilentlyRefused
                                                : DMixer::kStatusUnknownProperty;
    if (! IsMaster() && ! IsRemoteMonitor())
        return DMixer::kStatusSilentlyRefused;
    const juce::ScopedValueSetter<bool> converting (m_converting, true);
    // The level is the value that is really stored; the position is converted first, and a refusal
    // by the level is handed on to the caller.
    const auto status = SetFloat (kPropCRMonitorLevel, CRPGATaperTodB (position));
    return status == DMixer::kStatusOk ? DMixer::kStatusStoredDifferently : status; // the level has steps
}

float CMxOutput::CRPGATaperTodB (float position)
{
    const float* table = nullptr;
    auto* topology = GetTopology();
    const int steps = topology != nullptr ? topology->GetCRPGATaperTodBTable (&table) : 0;
    // The highest index used is steps itself, so the table must hold steps + 1 entries. The
    // position is rounded to the nearest step: with 100 steps, 0.504 gives index 50 and 0.506
    // gives 51. Positions below 0 take the first entry, those above 1 the last, and without a
    // table the answer is -96 dB.
    return table != nullptr
               ? table[juce::jmin (steps, (int) ((float) steps * juce::jmax (0.0f, position) + 0.5f))]
               : -96.0f;
}

float CMxOutput::dBToCRPGATaper (float dB)
{
    const float* table = nullptr;
    auto* topology = GetTopology();
    const int steps = topology != nullptr ? topology->GetCRPGATaperTodBTable (&table) : 0;
    if (table == nullptr || steps == 0)
        return 0.0f;
    // Finds the first entry that is not below dB, so the table must ascend, and a level between
    // two entries takes the upper one. With 100 steps, index 50 gives 0.5, which CRPGATaperTodB
    // turns back into the same entry. A level above all searched entries gives 1.0.
    const auto step = std::lower_bound (table, table + steps, dB) - table;
    return (float) step / (float) steps;
}

//======================================================================================================================
void CMxOutput::UpdateActiveState()
{
    auto* topology = GetTopology();
    if (topology == nullptr)
        return;
    int index, count;
    GetIOTypeIndexAndCount (index, count);
    // Active means that the topology has that many outputs of this type and that this is not the
    // right half of a stereo pair, which its left half stands for. With a count of 4, index 3 can
    // be active and index 4 cannot.
    SetBool (kPropActive, index < topology->ChannelCount (GetMixer(), kOutput, (unsigned) m_ioType)
                              && ! (m_stereo && IsRightChannel()));

    if (! IsMaster())
        return;
    if (HasFixedSource())
        SetInt (kPropMixInSource, 0, DMixer::kSetUnchanged | DMixer::kSetUntracked);
    if (m_ioType == DMixer::kIOMonitor)
        SetBool (kPropDigitalMirrorAvailable, topology->DigitalMirrorAvailable (GetMixer()),
                 DMixer::kSetUnchanged);
}

//======================================================================================================================
void CMxOutput::TellRemoteMonitors (DMixer::Property property, const DMixer::PropValue& value, unsigned flags,
                                    int altMonitor)
{
    // A call that arrives while another telling is under way comes from a unit being told, so it
    // ends here. TellMaster shares the flag, which stops an echo in either direction.
    if (s_telling)
        return;
    const juce::ScopedValueSetter<bool> telling (s_telling, true);
    if (auto* root = DMixer::GetRoot())
        root->NotifyRemoteMonitorMixers (property, value, flags, altMonitor, GetMixer());
}

void CMxOutput::TellMaster (DMixer::Property property, const DMixer::PropValue& value, unsigned flags)
{
    if (s_telling)
        return;
    const juce::ScopedValueSetter<bool> telling (s_telling, true);
    if (auto* root = DMixer::GetRoot())
        root->NotifyMasterMixer (property, value, flags, GetMixer());
}

void CMxOutput::CallPropertyChangeCallbacks (DMixer::Property property, const DMixer::PropValue& value)
{
    // The other units are brought into line before this output's own listeners hear of the change.
    FollowOnOtherUnits (property, value);
    CMxChannel::CallPropertyChangeCallbacks (property, value);
}

/** Monitors and cues have one state for all units. Without this a unit would only learn of a change when
    another one comes or goes, and its outputs would jump. */
void CMxOutput::FollowOnOtherUnits (DMixer::Property property, const DMixer::PropValue& value)
{
    constexpr DMixer::Property monitors[] = {
        kPropMixInSource, kPropCRMonitorLevel, kPropCRMonitorLevelTapered,
        kPropMixToMono,   kPropMute,           kPropCRToSPDIF,
        kPropDimOn,       kPropCRPGABypass
    };
    const bool isOfMonitor =
        m_ioType == DMixer::kIOMonitor
        && std::find (std::begin (monitors), std::end (monitors), property) != std::end (monitors);
    // Stays 0 for other properties, so a nonzero value also tells the code below that an alternate
    // monitor was switched.
    const int altMonitor = property == kPropAltMonEnabled ? SupportsAltMonEnabled() : 0;
    const bool isCueSource = m_ioType == DMixer::kIOCue && property == kPropMixInSource;
    auto* root = isOfMonitor || isCueSource || altMonitor != 0 ? DMixer::GetRoot() : nullptr;
    if (root == nullptr || s_telling) // whoever has begun it comes here too
        return;

    const auto isCounterpart = [&] (CMxOutput& output)
    {
        if (altMonitor != 0)
            return output.SupportsAltMonEnabled() == altMonitor;
        // Monitor outputs match whatever their number, so both sides of a pair follow; a cue has
        // to have the same m_synchOut, as each cue has a source of its own.
        return output.m_ioType == m_ioType && (isOfMonitor || output.m_synchOut == m_synchOut);
    };
    for (auto* mixer : root->MixersInStorageOrder())
    {
        if (mixer == GetMixer())
            continue;
        for (auto* output : TypedChildren<CMxOutput> (*mixer, kOutput))
            if (isCounterpart (*output))
            {
                output->SendToUnit (property);
                // Calls the base class directly. The override would enter FollowOnOtherUnits
                // again, and since s_telling is not set here, the units would call each other
                // without end.
                output->CMxChannel::CallPropertyChangeCallbacks (property, value);
            }
        if (property == kPropCRToSPDIF || property == kPropAltMonEnabled)
            mixer->UpdateIORoutePropertyStates(); // it takes outputs from the computer
    }
}

void CMxOutput::SetOtherCues (DMixer::Property property, const DMixer::PropValue& value, bool tellExpanders)
{
    auto* root = DMixer::GetRoot();
    if (root == nullptr)
        return;
    // Goes through the cues of this output's own mixer as well, and sets the property on them
    // instead of merely announcing it.
    for (auto* mixer : root->MixersInStorageOrder())
        for (auto* output : TypedChildren<CMxOutput> (*mixer, kOutput))
            if (output != this && output->m_ioType == DMixer::kIOCue)
            {
                output->Set (property, value);
                if (tellExpanders)
                    root->NotifyExpanderMixers (property, value, 0, m_synchOut);
            }
}

void CMxOutput::MapSendPostFader()
{
    // Starts from an empty map, so an output whose m_synchOut has changed does not keep its former
    // mixer property. Just the first output of each cue pair gets an entry: 24 is tied to
    // kPropHP3SendPostFader, while 25 stays without one.
    m_owner = {};
    for (const auto& [synchOut, mixerProperty] :
         { std::pair{ 2, kPropHP1SendPostFader }, std::pair{ 4, kPropHP2SendPostFader },
           std::pair{ 24, kPropHP3SendPostFader }, std::pair{ 26, kPropHP4SendPostFader } })
        if (auto* mixer = GetMixer(); mixer != nullptr && m_synchOut == synchOut)
            m_owner.AddOwnerMapEntry (mixer, kPropSendPostFader, mixerProperty);
}

// The way back for the map made by MapSendPostFader: a change of the mixer's property is announced
// under this output's own name for it. False means that the property is not mapped here and
// nothing was announced.
bool CMxOutput::AnnounceMixerChange (DMixer::Property mixerProperty, const DMixer::PropValue& value)
{
    if (! m_owner.IsTranslatedProperty (mixerProperty))
        return false;
    CallPropertyChangeCallbacks (m_owner.TranslateProperty (mixerProperty), value);
    return true;
}
