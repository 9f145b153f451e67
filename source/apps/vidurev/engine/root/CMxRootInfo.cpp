// The information records that clients fill their menus from.

#include "engine/root/CMxRoot.h"

#include "engine/channels/ValueEntry.h"
#include "engine/commands/CMxSaveIOMapPreset.h"
#include "engine/commands/CMxUndoManager.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/root/DMixer.h"
#include "engine/session/SessionFileManager.h"
#include "engine/topology/MixerTypeBase.h"
#include "platform/ZTVolumes.h"
#include "shared/ZTMIDIManager.h"
#include "shared/ZTSessionFolder.h"
#include "shared/ZTSnapshotUtils.h"

using DMixer::Property, DMixer::PropValue, DMixer::Status;

namespace
{
struct Choice
{
    int value;
    const char* text;
};

template <size_t n>
juce::var FixedChoices (const Choice (&choices)[n])
{
    juce::Array<juce::var> values;
    for (const auto& choice : choices)
        values.add (makeValueEntry (choice.text, choice.value));
    return makeChoices ("int", values);
}

// A peak hold for ever exists, but is not offered.
constexpr Choice kPeakHolds[] = {
    { 0, "NONE" }, { 1, "1 SEC" }, { 2, "3 SEC" }, { 3, "5 SEC" }, { 4, "10 SEC" }
};
constexpr Choice kClipHolds[] = { { 0, "NONE" },  { 1, "1 SEC" },  { 2, "3 SEC" },
                                  { 3, "5 SEC" }, { 4, "10 SEC" }, { 5, "INFINITE" } };
constexpr Choice kDelayComps[] = {
    { 0, "Off" }, { 1, "Short" }, { 2, "Medium" }, { 4, "Medium-Long" }, { 3, "Long" }
};
constexpr Choice kControlsModes[] = { { 0, "Circular" }, { 1, "Relative Circular" }, { 2, "Linear" } };

/** The mounted volumes and the folders of exported snapshots on them. */
juce::Array<juce::var> ListVolumes()
{
    juce::Array<juce::var> entries;
    for (const auto& volume : ZTVolumes::list())
    {
        const juce::String name (volume.name);
        const juce::File exported (ZTSnapshotUtils::getExportPath (name));
        const auto makeEntry = [&]
        {
            return makeRecord ({ { "volume", name },
                                 { "user", ZTSnapshotUtils::isUserVolume (volume.path) },
                                 { "removable", volume.removable },
                                 { "locked", ZTSnapshotUtils::isPathLocked (exported.getFullPathName()) } });
        };

        entries.add (makeEntry());
        for (const auto& snapshots : exported.findChildFiles (juce::File::findDirectories, false))
        {
            const auto entry = makeEntry();
            entry.getDynamicObject()->setProperty ("folder", snapshots.getFileName());
            entries.add (entry);
        }
    }

    return entries;
}

juce::var ListModifiedSessions()
{
    auto* manager = getSessionFileManager();
    if (manager == nullptr)
        return {};

    std::vector<juce::File> files;
    manager->GetModifiedSessions (files);
    juce::Array<juce::var> values;
    for (const auto& file : files)
        values.add (makeRecord (
            { { "value", file.getFileNameWithoutExtension() },
              { "time", manager->GetModifiedSessionTime (file).formatted ("%b %d, %Y %I:%M:%S %p") } }));
    return values;
}

juce::var ListMidiInputs()
{
    juce::Array<juce::var> values;
    for (const auto& device : ZTMIDIManager::GetDevices())
        values.add (makeRecord ({ { "value", device.name } }));
    return values;
}
} // namespace

//======================================================================================================================
Status CMxRoot::GetPropertyInfo (Property property, PropValue& value)
{
    switch (property)
    {
        case kPropSampleRate:
            return writeVarToValue (GetSampleRateInfo(), value);
        case kPropClockSource:
            return writeVarToValue (GetClockSourceInfo(), value);
        case kPropCueBusCount:
            return writeVarToValue (GetCueBusCountInfo(), value);
        case kPropClipHold:
            return writeVarToValue (FixedChoices (kClipHolds), value);
        case kPropPeakHold:
            return writeVarToValue (FixedChoices (kPeakHolds), value);
        case kPropMaxDelayComp:
            return writeVarToValue (FixedChoices (kDelayComps), value);
        case kPropControlsMode:
            return writeVarToValue (FixedChoices (kControlsModes), value);

        case kPropDeviceConnectionMode:
        {
            juce::Array<juce::var> values;
            for (const auto& name : connectionModes.getAllKeys())
                values.add (makeValueEntry (name, connectionModes[name].getIntValue()));
            return writeVarToValue (makeChoices ("int", values), value);
        }

        case kPropSessionFile:
        {
            juce::var files{ juce::Array<juce::var>() };
            GetDirectoryInfo (GetSessionsFolder().getFullPathName(), SessionFileManager::extension, files, 1);
            return writeVarToValue (makeChoices ("string", files), value);
        }

        case kPropSnapshot:
        {
            juce::var files{ juce::Array<juce::var>() };
            GetDirectoryInfo (ZTSnapshotUtils::getSnapshotsFolder (false).getFullPathName(),
                              SessionFileManager::extension, files, -1);
            return writeVarToValue (
                makeRecord ({ { "type", "string" }, { "values", files }, { "volumes", ListVolumes() } }),
                value);
        }

        case kPropModifiedSessions:
            return writeVarToValue (makeChoices ("string", ListModifiedSessions()), value);
        case kPropMidiInputDevice:
            return writeVarToValue (makeChoices ("string", ListMidiInputs()), value);
        case kPropCommands:
            return getCommandInfo (value);
        case kPropIOMapPreset:
            return CMxSaveIOMapPreset::GetIOMapPresetInfo (value);

        case kPropUndoRedo:
        case kPropUndoRecording:
            if (auto* undo = DMixer::GetUndoManager())
                return undo->GetInfo (property, value);
            break;

        default:
            break;
    }

    return CMxBase::GetPropertyInfo (property, value);
}

juce::var CMxRoot::GetSampleRateInfo()
{
    auto* master = MixerAt (0);
    if (master == nullptr || master->GetTopology() == nullptr)
        return makeChoices ("int", {});

    juce::Array<juce::var> values;
    for (const auto& name : sampleRates.getAllKeys())
    {
        const int rate = ClockTables::rateFromName (name);
        const bool enabled = master->GetTopology()->SupportsSampleRate ((unsigned) rate);
        values.add (makeRecord ({ { "value", rate }, { "string", name }, { "enabled", enabled } }));
    }

    return makeChoices ("int", values);
}

juce::var CMxRoot::GetClockSourceInfo()
{
    auto* master = MixerAt (0);
    std::map<int, juce::String> offered;
    for (const auto& name : clockSources.getAllKeys())
    {
        const int source = clockSources[name].getIntValue();
        if (master == nullptr || master->GetTopology() == nullptr
            || master->GetTopology()->SupportsClockSource (source, master))
            offered[source] = name;
    }

    juce::Array<juce::var> values;
    for (const auto& [source, name] : offered)
        values.add (makeValueEntry (name, source));
    return makeChoices ("int", values);
}

juce::var CMxRoot::GetCueBusCountInfo()
{
    constexpr int kFirst4XRate = 176400;

    auto* master = MixerAt (0);
    if (master == nullptr || master->GetTopology() == nullptr)
        return makeChoices ("int", {});

    const int maximum = (int) master->GetTopology()->MaxCueBusCountAsMaster();
    const int highest = sampleRate < kFirst4XRate ? 4 : 2;
    juce::Array<juce::var> values;
    for (int count = 0; count <= maximum; ++count)
    {
        const bool enabled =
            master->GetTopology()->SupportsSettableCueBusCount() ? count <= highest : count == maximum;
        values.add (makeRecord ({ { "value", count }, { "enabled", enabled } }));
    }

    return makeChoices ("int", values);
}
