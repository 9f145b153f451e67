#include "engine/root/ComputerRoutes.h"

#include "device-info/CZTK2Info.h"
#include "engine/buses/CMxASIORoutes.h"
#include "engine/buses/CMxIORoutes.h"
#include "engine/channels/IOTypes.h"
#include "engine/channels/TypedChildren.h"
#include "engine/commands/CMxSaveIOMapPreset.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/StDisableUndo.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"
#include "server/tree/ZTSrv_Server.h"
#include "vocabulary/HardwareIds.h"

#include <array>

using DMixer::PropValue, DMixer::Status;

namespace
{
constexpr int kMaxRoutes = (int) CMxIORoutes::kMaxRoutes;

/** The driver's two routing tables, and the objects that stand for their routes and for the channels behind
    them. */
struct Direction
{
    ZTK2AudioDirection number;
    DMixer::ObjectType routeType;
    DMixer::ObjectType channelType;
    std::unique_ptr<CMxBase> (*makeRoute)();
    int (*setCount) (unsigned count, bool send);
};

constexpr Direction kInputs{ (ZTK2AudioDirection) 1, kInputRoute, kIORoutesInputs,
                             []() -> std::unique_ptr<CMxBase>
                             { return std::make_unique<CMxIORoutesDriverInputs>(); },
                             CMxIORoutes::SetInputRoutesCount };
constexpr Direction kOutputs{ (ZTK2AudioDirection) 0, kOutputRoute, kIORoutesOutputs,
                              []() -> std::unique_ptr<CMxBase>
                              { return std::make_unique<CMxIORoutesDriverOutputs>(); },
                              CMxIORoutes::SetOutputRoutesCount };

bool IsDisk (CMxBase& channel) { return channel.GetInt (kPropIOType) == DMixer::kIODisk; }

CMxIORoutes* FindRoute (CMxRoot& root, const Direction& direction, int index)
{
    return static_cast<CMxIORoutes*> (root.FindChild (direction.routeType, (unsigned) index));
}

/** The channels that a unit offers the computer now. Expanders have fewer than they have objects. */
std::vector<CMxASIORoutes*> ShownChannels (CMxRoot& root, CMxMixer& mixer, const Direction& direction)
{
    unsigned counts[2]{};
    mixer.ExpanderASIOChannelCount (&counts[1], &counts[0]);
    const int offered = mixer.NumChildrenOfType (direction.channelType);
    const int count =
        &mixer == root.MixerAt (0) ? offered : juce::jmin (offered, (int) counts[direction.number]);

    std::vector<CMxASIORoutes*> channels;
    for (int i = 0; i < count; ++i)
        if (auto* channel =
                static_cast<CMxASIORoutes*> (mixer.FindChild (direction.channelType, (unsigned) i));
            channel != nullptr && channel->ShowInCurrentMode (&mixer))
            channels.push_back (channel);

    return channels;
}

struct OfferedChannel
{
    CMxMixer* mixer;
    CMxASIORoutes* channel;
};

/** The channels of all units that are there, the master's first: those of the disk, or all the others. */
std::vector<OfferedChannel> OfferedChannels (CMxRoot& root, const Direction& direction, bool disk)
{
    std::vector<OfferedChannel> offered;
    for (auto* mixer : root.MixersByPosition())
        if (mixer->IsOnline() && mixer->GetTopology() != nullptr)
            for (auto* channel : ShownChannels (root, *mixer, direction))
                if (direction.number == kInputs.number || IsDisk (*channel) == disk)
                    offered.push_back ({ mixer, channel });

    return offered;
}

juce::String DefaultRouteName (const OfferedChannel& offered, const Direction& direction)
{
    juce::String name;
    const auto number = (unsigned) offered.channel->GetInt (kPropParentRelativeIndex);
    return offered.mixer->GetTopology()->GetCustomDefaultRouteName (offered.mixer, number, direction.number,
                                                                    name)
               ? name
               : offered.channel->GetString (kPropName);
}

void PointRoute (CMxIORoutes* route, CMxASIORoutes& channel, const juce::String& name)
{
    if (route != nullptr)
    {
        // Told even when it is as before: a client may have asked while there was no driver to answer.
        route->SetInt64 (kPropDeviceHwID, channel.GetInt64 (kPropDeviceHwID), DMixer::kSetUnchanged);
        route->SetString (kPropName, name);
        route->SetInt (kPropIOType, channel.GetInt (kPropIOType), DMixer::kSetUnchanged);
        route->SetInt (kPropDriverRouteChanIndex, channel.GetInt (kPropDriverRouteChanIndex),
                       DMixer::kSetUnchanged);
        route->UpdatePropertyStates();
    }

    channel.UpdatePropertyStates();
}

/** Puts the saved I/O map back that route changes have written over meanwhile. */
class StKeepSavedIOMap
{
public:
    StKeepSavedIOMap()
    {
        for (int direction : { 0, 1 })
            while (const auto* entry = settings.GetIOMapEntry ((unsigned) saved[direction].size(), direction))
                saved[direction].push_back (*entry);
    }

    ~StKeepSavedIOMap()
    {
        for (int direction : { 0, 1 })
        {
            settings.SetIOMapSize (direction, (unsigned) saved[direction].size());
            for (size_t i = 0; i < saved[direction].size(); ++i)
                settings.SetIOMapEntry ((unsigned) i, direction, saved[direction][i]);
        }
    }

private:
    GlobalSettings& settings = *DMixer::GetGlobalSettings();
    std::vector<SIOMapEntry> saved[2];
};

/** A driver that has started anew has names of its own. Long ones are cut. */
bool DriverHasSavedRoutes (CMxRoot& root)
{
    const CMxIORoutes::StReadTogether together;
    auto& settings = *DMixer::GetGlobalSettings();
    for (const auto* direction : { &kInputs, &kOutputs })
        for (int i = 0; auto* entry = settings.GetIOMapEntry ((unsigned) i, direction->number); ++i)
            if (auto* route = FindRoute (root, *direction, i);
                route != nullptr && ! entry->name.startsWith (route->GetString (kPropName)))
                return false;
    return true;
}

void ClearRoute (CMxIORoutes& route)
{
    route.SetInt64 (kPropDeviceHwID, 0);
    route.SetString (kPropName, "Unassigned");
    route.SetInt (kPropIOType, DMixer::kIOUnassigned);
    route.SetInt (kPropDriverRouteChanIndex, 0);
    route.UpdatePropertyStates();
}
} // namespace

//======================================================================================================================
int ComputerRoutes::GetNumAvailableIORoutes (bool input)
{
    int count = 0;
    for (auto* mixer : root.MixersByPosition())
    {
        if (! mixer->IsOnline())
            continue;

        unsigned inputs = 0, outputs = 0;
        mixer->CurrentASIOChannelCount (&inputs, &outputs);
        if (input)
            count += (int) inputs;
        else
            count += (int) outputs - (root.IsOverridden() ? 0 : mixer->MaxNumLLMOutputs());
    }

    return count;
}

int ComputerRoutes::GetNumAvailableLLMOutputs()
{
    int count = 0;
    for (auto* mixer : root.MixersByPosition())
        if (mixer->IsOnline())
            count += mixer->MaxNumLLMOutputs();

    return count;
}

int ComputerRoutes::GetNumNonLLMOutputs()
{
    const juce::ScopedValueSetter<bool> fromDriver (CMxIORoutes::s_BulkTransferMode, false);
    int count = 0;
    for (int i = 0; i < (int) CMxIORoutes::mOutputRoutesCount; ++i)
        if (auto* route = FindRoute (root, kOutputs, i); route != nullptr && ! IsDisk (*route))
            ++count;

    return count;
}

//======================================================================================================================
Status ComputerRoutes::SetDefaultIORoutes()
{
    CMxIORoutes::s_BulkTransferMode = true;
    SetDefaultInputRoutes();
    SetDefaultOutputRoutes();
    CMxIORoutes::FinishBulkIOSettings();

    CMxSaveIOMapPreset::ClearCurrentIOPreset();
    root.CallPropertyChangeCallbacks (kPropIOMapPreset, PropValue::FromString ({}));
    return DMixer::kStatusOk;
}

void ComputerRoutes::SetDefaultInputRoutes()
{
    if (const int available = GetNumAvailableIORoutes (true); available > 0)
        root.SetInt (kPropDriverRouteTotInputRoutes, available, DMixer::kSetUnchanged);

    int next = 0;
    for (const auto& offered : OfferedChannels (root, kInputs, false))
        PointRoute (FindRoute (root, kInputs, next++), *offered.channel, DefaultRouteName (offered, kInputs));
}

void ComputerRoutes::SetDefaultOutputRoutes()
{
    const int available = GetNumAvailableIORoutes (false);
    const int wanted = available - (root.IsOverridden() ? GetNumAvailableLLMOutputs() : 0);
    if (available > 0 && wanted > 0)
        root.SetInt (kPropDriverRouteTotOutputRoutes, wanted, DMixer::kSetUnchanged);

    int next = 0;
    for (const auto& offered : OfferedChannels (root, kOutputs, false))
        PointRoute (FindRoute (root, kOutputs, next++), *offered.channel,
                    DefaultRouteName (offered, kOutputs));
    RememberRoutesMaster();

    if (root.IsOverridden())
        PopulateLLMOutputRoutes (next);
}

void ComputerRoutes::RememberRoutesMaster()
{
    if (auto* master = root.MixerAt (0))
        routesMasterId = master->GetInt64 (kPropDeviceHwID);
}

/** Assigns the routes that were just added, and frees those for which there is no channel. */
void ComputerRoutes::UpdateIncrementalDefaultOutputRoutes (int first, int count)
{
    const auto offered = OfferedChannels (root, kOutputs, false);
    const int found = (int) offered.size();
    for (int i = first; i < found; ++i)
        PointRoute (FindRoute (root, kOutputs, i), *offered[(size_t) i].channel,
                    DefaultRouteName (offered[(size_t) i], kOutputs));
    RememberRoutesMaster();

    if (root.OnlineMixerCount() != 0)
        for (int i = found; i < count; ++i)
            if (auto* route = FindRoute (root, kOutputs, i); route != nullptr && IsDisk (*route))
                ClearRoute (*route);
}

//======================================================================================================================
void ComputerRoutes::AddLLMRoutes (int count, int first)
{
    for (int i = 0; i < count; ++i)
        root.AddChild (kOutputs.makeRoute());
    PopulateLLMOutputRoutes (first);
}

void ComputerRoutes::PopulateLLMOutputRoutes (int first)
{
    for (const auto& offered : OfferedChannels (root, kOutputs, true))
        PointRoute (FindRoute (root, kOutputs, first++), *offered.channel,
                    offered.channel->GetString (kPropName));
}

void ComputerRoutes::RemoveLLMRoutes()
{
    for (int i = root.NumChildrenOfType (kOutputRoute); --i >= 0;)
        if (IsDisk (*FindRoute (root, kOutputs, i)))
            root.RemoveChild (kOutputRoute, (unsigned) i);
}

int ComputerRoutes::UpdateNumIORoutesObjects (int count, bool input)
{
    const auto& direction = input ? kInputs : kOutputs;
    const bool withDisk = ! input && root.IsOverridden();
    count = juce::jmax (0, count);

    int current = withDisk ? GetNumNonLLMOutputs()
                           : (int) (input ? CMxIORoutes::mInputRoutesCount : CMxIORoutes::mOutputRoutesCount);
    const int disk = withDisk ? juce::jmin (GetNumAvailableLLMOutputs(), kMaxRoutes - count) : 0;

    // The disk's routes always come last.
    if (withDisk)
        RemoveLLMRoutes();

    for (int i = root.NumChildrenOfType (direction.routeType); --i >= count;)
        root.RemoveChild (direction.routeType, (unsigned) i);
    while (root.NumChildrenOfType (direction.routeType) < count)
        root.AddChild (direction.makeRoute());

    if (withDisk)
    {
        if (count >= current)
            UpdateIncrementalDefaultOutputRoutes (current, count);
        AddLLMRoutes (disk, count);
    }

    DMixer::GetGlobalSettings()->SetIOMapSize (direction.number, (unsigned) (count + disk));
    return count + disk;
}

//======================================================================================================================
void ComputerRoutes::PopulateSavedIORoutesMap (bool markRestored)
{
    FindSavedUnits();
    CMxIORoutes::s_BulkTransferMode = true;

    for (const auto* direction : { &kInputs, &kOutputs })
        if (! RestoreSavedRoutes (direction->number))
        {
            CMxIORoutes::s_BulkTransferMode = false;
            const StKeepSavedIOMap keep;
            SetDefaultIORoutes();
            return;
        }

    int disk = 0;
    if (root.IsOverridden())
    {
        const int first = (int) CMxIORoutes::mOutputRoutesCount;
        disk = juce::jlimit (0, kMaxRoutes - first, GetNumAvailableLLMOutputs());
        if (disk > 0)
        {
            AddLLMRoutes (disk, first);
            CMxIORoutes::SetOutputRoutesCount ((unsigned) (first + disk), true);
        }
    }

    CMxIORoutes::FinishBulkIOSettings();
    root.CallPropertyChangeCallbacks (kPropDriverRouteTotInputRoutes,
                                      PropValue::FromInt ((int) CMxIORoutes::mInputRoutesCount));
    root.CallPropertyChangeCallbacks (kPropDriverRouteTotOutputRoutes,
                                      PropValue::FromInt ((int) CMxIORoutes::mOutputRoutesCount - disk));
    savedRoutesRestored = savedRoutesRestored || markRestored;
}

void ComputerRoutes::TakeOverRoutes()
{
    auto* info = DMixer::GetZTK2Info();
    for (const auto* direction : { &kInputs, &kOutputs })
    {
        std::array<ZTK2DriverIoRouting, kMaxRoutes> table;
        unsigned count = kMaxRoutes;
        if (info == nullptr
            || info->GetDriverIoRoutings (direction->number, 0, table.data(), &count) != DMixer::kStatusOk)
            return;
        direction->setCount (count, false);
        while (root.NumChildrenOfType (direction->routeType) < (int) count)
            root.AddChild (direction->makeRoute());
    }

    auto& settings = *DMixer::GetGlobalSettings();
    usingDefault = settings.ioMapUsingDefault;
    if (! usingDefault && DriverHasSavedRoutes (root))
        CMxSaveIOMapPreset::s_currentIOPreset = settings.GetIOMapPresetFile();
    savedRoutesRestored = true;
    RememberRoutesMaster();
}

/** False when the driver refuses an entry: then this direction has no routes any more. */
bool ComputerRoutes::RestoreSavedRoutes (int directionNumber)
{
    const auto& direction = directionNumber == kInputs.number ? kInputs : kOutputs;
    auto& settings = *DMixer::GetGlobalSettings();

    int count = 0;
    while (count < kMaxRoutes && settings.GetIOMapEntry ((unsigned) count, direction.number) != nullptr)
        ++count;
    if (count == 0)
        return true;

    direction.setCount ((unsigned) count, true);
    const CMxIORoutes::StReadTogether together;
    root.SetBool (kPropIOMapUsingDefault, false);
    RememberRoutesMaster();

    for (int i = 0; i < count; ++i)
    {
        if (FindRoute (root, direction, i) == nullptr)
            root.AddChild (direction.makeRoute());

        auto entry = *settings.GetIOMapEntry ((unsigned) i, direction.number);
        AssignIOMapEntryToNewDeviceIfNeeded (entry);
        if (FindRoute (root, direction, i)->SetFromSavedIOMap (&entry) != DMixer::kStatusOk)
        {
            root.RemoveAllChildrenOfType (direction.routeType);
            return false;
        }
    }

    return true;
}

namespace
{
/** Monitors and cues belong to the master, whoever that is. */
bool BelongsToMaster (const SIOMapEntry& entry)
{
    const auto type =
        CMxIORoutes::ChannelTypeIndex (CMxIORoutes::ConvertStringToChannelType (entry.channelType));
    return type == DMixer::kIOMonitor || type == DMixer::kIOCue;
}
} // namespace

std::set<std::uint64_t> ComputerRoutes::GetOnlineUnits() const
{
    std::set<std::uint64_t> units;
    for (auto* mixer : root.MixersInStorageOrder())
        if (mixer->IsOnline())
            units.insert (mixer->GetStoredDeviceHwID());
    return units;
}

void ComputerRoutes::FindSavedUnits()
{
    replacementUnits.clear();
    savedRouteUnits.clear();
    savedRoutesMaster = 0;
    routedUnits = GetOnlineUnits();

    auto& settings = *DMixer::GetGlobalSettings();
    for (const auto* direction : { &kInputs, &kOutputs })
        for (int i = 0; const auto* entry = settings.GetIOMapEntry ((unsigned) i, direction->number); ++i)
        {
            const auto unit = HardwareIds::fromDecimal (entry->hwID);
            savedRouteUnits.insert (unit);
            if (savedRoutesMaster == 0 && direction == &kOutputs && BelongsToMaster (*entry))
                savedRoutesMaster = unit;
        }
}

/** Says where a saved route leads as long as just these units are there.

    The routes of a unit that has a mixer wait for it. Those of any other lead to a unit of the same kind, always the
    same one, which the map must not name itself. Monitors and cues follow the master.
*/
void ComputerRoutes::AssignIOMapEntryToNewDeviceIfNeeded (SIOMapEntry& entry)
{
    const auto saved = HardwareIds::fromDecimal (entry.hwID);
    if (saved == 0)
        return;

    if (! root.isDeviceInSystem (saved) && ! root.isDeviceAssignedToMixer (saved, false)
        && replacementUnits.count (saved) == 0)
    {
        const auto isTaken = [this] (std::uint64_t id)
        {
            return savedRouteUnits.count (id) != 0
                   || std::any_of (replacementUnits.begin(), replacementUnits.end(),
                                   [id] (const auto& replacement) { return replacement.second == id; });
        };

        for (auto* mixer : root.MixersByPosition())
        {
            const juce::String kind =
                mixer->GetTopology() != nullptr ? mixer->GetTopology()->GetMixerName() : "none";
            const auto id = mixer->GetInt64 (kPropDeviceHwID);
            if (mixer->IsOnline() && (kind == entry.hwType || kind == "(" + entry.hwType + ")")
                && ! isTaken (id))
            {
                replacementUnits[saved] = id;
                break;
            }
        }
    }

    const auto unitNow = [this] (std::uint64_t id)
    {
        const auto found = replacementUnits.find (id);
        return found != replacementUnits.end() ? found->second : id;
    };

    auto unit = unitNow (saved);
    if (auto* master = root.MixerAt (0); master != nullptr && master->IsOnline() && BelongsToMaster (entry))
    {
        const auto masterId = master->GetInt64 (kPropDeviceHwID);
        if (saved == savedRoutesMaster)
            unit = masterId;
        else if (unit == masterId && routedUnits.count (unitNow (savedRoutesMaster)) != 0)
            unit = unitNow (savedRoutesMaster);
    }
    entry.hwID = HardwareIds::toDecimal (unit);
}

std::uint64_t ComputerRoutes::GetUnitForSavedIOMap (std::uint64_t id) const
{
    for (const auto& [saved, replacement] : replacementUnits)
        if (replacement == id)
            return saved;
    return id;
}

//======================================================================================================================
void ComputerRoutes::UpdateIORoutesObjects()
{
    const StDisableUndo noUndo; // the routes follow the units, not the user
    for (auto* mixer : root.MixersInStorageOrder())
        mixer->TellDriverChannels(); // it also depends on the other units
    if (root.IsInFirewireMode())
        return;
    if (root.IsRecording())
    {
        waitForRecording |= hasFoundUnits; // those that the engine finds at its start have their routes
        return;
    }

    if (usingDefault)
    {
        SetDefaultIORoutes();
        return;
    }

    auto* master = root.MixerAt (0);
    const auto id = master != nullptr && master->IsOnline() ? master->GetInt64 (kPropDeviceHwID) : 0;
    const auto masterId = (id & HardwareIds::offlineBit) == 0 ? id : 0;
    if (root.OnlineMixerCount() != 0
        && ! (savedRoutesRestored && routedUnits == GetOnlineUnits() && routesMasterId == masterId
              && DriverHasSavedRoutes (root)))
        PopulateSavedIORoutesMap (true);

    CMxIORoutes::s_BulkTransferMode = true;

    if (routesMasterId != 0 && masterId != 0 && routesMasterId != masterId)
        ReRouteMONandCUE (masterId);
    CMxIORoutes::FinishBulkIOSettings();

    if (masterId != 0)
        routesMasterId = masterId;
    UpdateIORoutesActiveStates();
}

/** Monitor and cue belong to the master: its old routes and those of the new master change places. */
void ComputerRoutes::ReRouteMONandCUE (std::uint64_t newMasterId)
{
    auto* oldMaster = root.GetMixerObjectFromDeviceHwId (routesMasterId);
    const bool oldIsThere = oldMaster != nullptr && oldMaster->IsOnline();

    for (auto* route : TypedChildren<CMxIORoutes> (root, kOutputRoute))
    {
        const int ioType = route->GetInt (kPropIOType);
        if (ioType != DMixer::kIOMonitor && ioType != DMixer::kIOCue)
            continue;

        const auto id = route->GetInt64 (kPropDeviceHwID);
        if (id == routesMasterId)
            route->SetInt64 (kPropDeviceHwID, newMasterId);
        else if (id == newMasterId && oldIsThere)
            route->SetInt64 (kPropDeviceHwID, routesMasterId);
    }
}

void ComputerRoutes::UpdateIORoutesActiveStates()
{
    const CMxIORoutes::StReadTogether together;
    for (const auto type : { kInputRoute, kOutputRoute })
        for (auto* route : TypedChildren<CMxBase> (root, type))
            route->UpdatePropertyStates();
}

//======================================================================================================================
void ComputerRoutes::UnitsHaveChanged()
{
    if (root.IsOverridden())
        root.SetInt (kPropDriverRouteTotOutputRoutes, GetNumNonLLMOutputs(), DMixer::kSetUnchanged);
    UpdateIORoutesObjects();
    hasFoundUnits = hasFoundUnits || root.OnlineMixerCount() != 0;
}

void ComputerRoutes::OverridingAppHasChanged()
{
    if (usingDefault)
        UpdateIORoutesObjects();
    else
        root.SetInt (kPropDriverRouteTotOutputRoutes, GetNumNonLLMOutputs(), DMixer::kSetUnchanged);
}

void ComputerRoutes::UseDefaultIORoutes (bool use)
{
    usingDefault = use;
    if (use)
    {
        SetDefaultIORoutes();
        root.SetBool (kPropIOMapPresetDirty, true);
    }
    DMixer::GetGlobalSettings()->ioMapUsingDefault = use;
}

void ComputerRoutes::LeaveDefaultIORoutes()
{
    const juce::ScopedValueSetter<bool> leaving (isLeavingDefault, true);
    root.SetBool (kPropIOMapUsingDefault, false);
}

int ComputerRoutes::GetCount (bool input)
{
    if (input)
        return (int) CMxIORoutes::mInputRoutesCount;
    return (int) CMxIORoutes::mOutputRoutesCount - (root.IsOverridden() ? GetNumAvailableLLMOutputs() : 0);
}

Status ComputerRoutes::SetCount (bool input, int count)
{
    if (count > kMaxRoutes)
        return DMixer::kStatusRefused;

    // The next start would bring back the preset's own count.
    if (ZTSrv_Server::StInSet::sSocket != nullptr)
        CMxIORoutes::LeavePreset();

    if (input)
    {
        CMxIORoutes::SetInputRoutesCount ((unsigned) UpdateNumIORoutesObjects (count, true), true);
        return DMixer::kStatusOk;
    }

    if (root.IsOverridden())
        CMxIORoutes::s_BulkTransferMode = true;
    CMxIORoutes::SetOutputRoutesCount ((unsigned) UpdateNumIORoutesObjects (count, false), true);
    if (root.IsOverridden())
        CMxIORoutes::FinishBulkIOSettings();

    return DMixer::kStatusOk;
}
