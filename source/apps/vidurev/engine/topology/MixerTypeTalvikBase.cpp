/*
 * Carries surround formats on the monitor pair and the line outputs, with one set of channel lists
 * as the source for names, positions and route rows. SurroundModeChanged sets solo, mute, enabling
 * and trim on a mixer's outputs, then rewrites the first rows of the master output tables. The
 * queries read the mode from the global settings and keep no copy, so they match the tables only
 * once SurroundModeChanged has run with that same mode.
 */
#include "engine/topology/MixerTypeTalvikBase.h"

#include "engine/buses/CMxOutput.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"

#include <algorithm>

using namespace DMixer;

namespace
{

/** The channels of a surround format in its order, and the outputs they leave on. */
struct SurroundChannel
{
    const char* name;
    int syncOut;
};

const std::vector<SurroundChannel>& channelsOf (int mode)
{
    // The mode number is the index, so the lists must stay in the order of the modes, with the
    // empty one for stereo at 0. The order inside a list is the order the driver shows.
    static const std::vector<SurroundChannel> formats[kNumSurroundModes] = {
        {},
        { { "L", 0 }, { "R", 1 }, { "SUB", 9 } },
        { { "L", 0 }, { "R", 1 }, { "C", 8 } },
        { { "L", 0 }, { "R", 1 }, { "C", 8 }, { "S", 10 } },
        { { "L", 0 }, { "R", 1 }, { "Ls", 10 }, { "Rs", 11 } },
        { { "L", 0 }, { "R", 1 }, { "C", 8 }, { "LFE", 9 }, { "Ls", 10 }, { "Rs", 11 } },
        { { "L", 0 }, { "R", 1 }, { "C", 8 }, { "LFE", 9 }, { "Ls", 10 }, { "Rs", 11 }, { "Cs", 12 } },
        { { "L", 0 },
          { "R", 1 },
          { "C", 8 },
          { "LFE", 9 },
          { "Lsr", 10 },
          { "Rsr", 11 },
          { "Lss", 12 },
          { "Rss", 13 } }
    };

    // A mode out of range gets the empty list, so callers needn't check it.
    return formats[mode > 0 && mode < kNumSurroundModes ? mode : 0];
}

/** The place of an output in a format, -1 when it has none. */
int positionInFormat (int syncOut, int mode)
{
    const auto& channels = channelsOf (mode);
    const auto found = std::find_if (channels.begin(), channels.end(),
                                     [syncOut] (const SurroundChannel& c) { return c.syncOut == syncOut; });
    // The place depends on the format: output 9 is at 2 in the list with SUB, but at 3 in the
    // six-channel one.
    return found != channels.end() ? static_cast<int> (found - channels.begin()) : -1;
}

/** The row of a monitor or line output in the route tables, with the surround channel it carries, if any. */
MixerTypeBase::IORouteInfo routeTo (int syncOut, const char* surroundName)
{
    // Line outputs count from kSyncOutLine, so output 9 becomes line index 1. Both monitor
    // channels get the type kIOMonitor and differ by index.
    const bool isLine = syncOut >= kSyncOutLine;
    const int index = isLine ? syncOut - kSyncOutLine : syncOut;
    auto name = ChannelNameInRun (isLine ? "LINE 1" : "MON L", index);
    if (surroundName != nullptr)
        name << " (" << surroundName << ")";

    return { name, isLine ? kIOLine : kIOMonitor, index, true };
}

} // namespace

// Overwrites what the model already holds in these fields. A model that differs from the series
// sets its own values after this call.
void MixerTypeTalvikBase::AddSeriesFacts (MixerModel& m)
{
    m.xmlDeviceVersion = 3;
    m.bypassesPreampForLine = true;
    m.altMonitorSwitch = true;
    m.functionSwitchModes = 5;
    m.has24dBMode = true;
    m.spanLatency = 74;
    m.outputLatency = { 41, 13, 18, 18 };
    m.AddTalkback (10);
    m.AddTalkbackToSession (10);
}

int MixerTypeTalvikBase::GetSurroundMode() const
{
    // Mode 0 asks just whether surround is enabled, since a model's limit on larger formats
    // doesn't refuse it.
    return SupportsSurroundMonitorMode (0) ? GetGlobalSettings()->GetSurroundMonitorMode() : 0;
}

bool MixerTypeTalvikBase::SupportsSurroundMonitorMode (int) const
{
    return GetGlobalSettings()->GetEnableSurround();
}

bool MixerTypeTalvikBase::SupportsFuncSwitchMode (int mode) const
{
    // Surround takes the outputs of the alternate monitors.
    constexpr int altMonitor2 = 1;
    return MixerTypeBase::SupportsFuncSwitchMode (mode) && (mode != altMonitor2 || GetSurroundMode() == 0);
}

bool MixerTypeTalvikBase::OutputIsActiveInSurroundMode (int syncOut, int mode)
{
    return syncOut == 0 || syncOut == 1 || positionInFormat (syncOut, mode) >= 0;
}

// True makes GetIOIsActive skip its own checks. Only outputs of the first unit qualify. In the
// format L, R, C, S line index 2 is output 10 and in use, while index 1 is output 9 and left to
// the regular checks.
bool MixerTypeTalvikBase::IOIsInUseBySurround (CMxMixer* mixer, ZTK2AudioDirection direction, IOType type,
                                               unsigned index) const
{
    const int mode = GetSurroundMode();
    if (direction == kZTK2Input || mode == 0 || mixer == nullptr || mixer->GetInt (kPropMultiUnitOrder) != 0)
        return false;

    return type == kIOMonitor || type == kIOMonitorRight
           || (type == kIOLine
               && OutputIsActiveInSurroundMode (static_cast<int> (index) + kSyncOutLine, mode));
}

bool MixerTypeTalvikBase::GetCustomDefaultRouteName (CMxMixer* mixer, unsigned index,
                                                     ZTK2AudioDirection direction, juce::String& name) const
{
    // The driver index can serve as the place in the format because
    // UpdateRouteTablesForSurroundMode puts the format's channels first. In stereo the list is
    // empty, so the result is false and name stays as it was.
    const auto& channels = channelsOf (GetSurroundMode());
    if (direction == kZTK2Input || index >= channels.size() || mixer == nullptr
        || mixer->GetInt (kPropMultiUnitOrder) != 0)
        return false;

    name = channels[index].name;
    return true;
}

//======================================================================================================================
bool MixerTypeTalvikBase::OutputSupportsSurround (CMxOutput* output) const
{
    if (output == nullptr)
        return false;

    const int syncOut = output->GetInt (kPropSynchOut);
    switch (output->GetInt (kPropIOType))
    {
        case kIOMonitor:
            return syncOut == 0;
        case kIOMonitorRight:
            return syncOut == 1;
        case kIOLine:
            return syncOut >= kSyncOutLine && syncOut < kSyncOutLine + MaxSurroundOutputs() - 2;
        default:
            return false;
    }
}

// The left monitor output alone answers for the whole format.
bool MixerTypeTalvikBase::OutputSupportsSurroundMetering (CMxOutput* output) const
{
    return output != nullptr && output->GetInt (kPropIOType) == kIOMonitor
           && output->GetInt (kPropSynchOut) == 0;
}

bool MixerTypeTalvikBase::OutputSupportsSurroundFoldDown (CMxOutput* output) const
{
    return OutputSupportsSurroundMetering (output);
}

int MixerTypeTalvikBase::GetSurroundChannelIndex (CMxOutput* output) const
{
    // A null output is treated like the left monitor and gives 0.
    const int syncOut = output != nullptr ? output->GetInt (kPropSynchOut) : 0;
    const int position = positionInFormat (syncOut, GetSurroundMode());
    if (position >= 0)
        return position;

    // Outputs beside the format keep the number they have in the full one.
    if (syncOut >= kSyncOutLine && syncOut < kSyncOutAdat)
        return syncOut - kSyncOutLine + 2;
    return syncOut == 1 ? 1 : 0;
}

//======================================================================================================================
void MixerTypeTalvikBase::SurroundModeChanged (CMxMixer* mixer, int mode, bool apply)
{
    // A null mixer skips this step, but the tables are still rewritten. They belong to the model
    // and not to one mixer.
    UpdateSurroundOutputPropertiesForSurroundMode (mixer, mode, apply);
    UpdateRouteTablesForSurroundMode (mode);
}

void MixerTypeTalvikBase::UpdateSurroundOutputPropertiesForSurroundMode (CMxMixer* mixer, int mode,
                                                                         bool apply)
{
    if (mixer == nullptr)
        return;

    for (int i = 0; i < mixer->NumChildrenOfType (kOutput); ++i)
    {
        auto* output = dynamic_cast<CMxOutput*> (mixer->FindChild (kOutput, static_cast<unsigned> (i)));
        if (output == nullptr || ! output->SupportsSurroundOutput (false))
            continue;

        const int syncOut = output->GetInt (kPropSynchOut);
        // With apply false no output is active, so all surround outputs are switched off and lose
        // solo and mute.
        const bool active = apply && OutputIsActiveInSurroundMode (syncOut, mode);
        // The mode is applied again whenever a unit comes or goes: a loudspeaker stays muted then.
        if (! active || ! output->GetBool (kPropSurroundOutputEnabled))
        {
            output->SetBool (kPropSurroundSolo, false);
            output->SetBool (kPropSurroundMute, false);
        }
        // Must follow the test above, which needs the value from before this change.
        output->SetBool (kPropSurroundOutputEnabled, active, kSetUnchanged);

        if (active)
        {
            // Trim levels are stored by place in the format. Only the monitor pair can be active
            // without a place, and then its output number, 0 or 1, serves as the channel.
            const int position = positionInFormat (syncOut, mode);
            const auto channel = static_cast<unsigned> (position >= 0 ? position : syncOut);
            output->SetFloat (kPropSurroundTrimLevel, GetGlobalSettings()->GetSurroundTrimLevel (channel),
                              kSetUnchanged);
        }
    }
}

void MixerTypeTalvikBase::UpdateRouteTablesForSurroundMode (int mode)
{
    // A refused mode falls back to the empty list, which leaves the plain order 0, 1, 8 to 13.
    const auto& channels = channelsOf (SupportsSurroundMonitorMode (mode) ? mode : 0);

    RouteTable rows;
    for (const auto& channel : channels)
        rows.push_back (routeTo (channel.syncOut, channel.name));

    // Outputs the format leaves free follow in ascending order. The format L, R, SUB gives 0, 1, 9
    // and then 8, 10, 11, 12, 13. There are eight rows in any case, as the formats use no output
    // outside this list and none twice.
    for (const int syncOut : { 0, 1, 8, 9, 10, 11, 12, 13 })
        if (std::none_of (channels.begin(), channels.end(),
                          [syncOut] (const auto& c) { return c.syncOut == syncOut; }))
            rows.push_back (routeTo (syncOut, nullptr));

    // Overwrites the first eight rows and leaves the rest alone. The copy doesn't grow a table, so
    // both must already have at least eight rows, with these outputs at the front.
    for (const int table : { kOutputHiMaster, kOutputLoMidMaster })
        std::copy (rows.begin(), rows.end(), GetRouteTable (table).begin());
}
