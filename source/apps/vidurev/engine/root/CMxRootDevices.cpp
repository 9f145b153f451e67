// Keeps the mixers in step with the units that are there.

#include "engine/root/CMxRoot.h"

#include "device-info/CZTK2Info.h"
#include "device-info/StSettingsTogether.h"
#include "engine/buses/CMxIORoutes.h"
#include "engine/buses/CMxOutput.h"
#include "engine/channels/IOTypes.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/StPluginsStay.h"
#include "engine/model/StDisableUndo.h"
#include "engine/model/StMixerState.h"
#include "engine/plugins/ChainWiring.h"
#include "engine/root/CMxMixerManager.h"
#include "engine/root/DMixer.h"
#include "engine/root/IsolatedInputs.h"
#include "engine/root/MixerFactory.h"
#include "engine/root/MixerSet.h"
#include "engine/root/StSuppressDirtying.h"
#include "engine/root/StValidateFlexRoutes.h"
#include "engine/root/UnitArrivals.h"
#include "engine/services/DeviceList.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"
#include "interface/ZTK2Models.h"
#include "platform/app/ZTDialogs.h"
#include "shared/ApplicationCommands.h"
#include "vocabulary/HardwareIds.h"

namespace
{
enum ConnectionMode
{
    kConnectionFirewire = 1,
    kConnectionThunderbolt = 2
};
} // namespace

//======================================================================================================================
void CMxRoot::CheckDeviceListAndMixerList (bool)
{
    const StDisableUndo noUndo;
    const StValidateFlexRoutes validateOnce;
    if (deviceListCheckRunning)
        return;

    const juce::ScopedValueSetter<bool> running (deviceListCheckRunning, true);

    // Rack units share their plug-ins among each other: these wait until everybody's place is known.
    const auto isOnlineRack = [] (CMxMixer* mixer)
    { return ZTK2Models::IsRackSystem (mixer->GetInt (kPropMixerTypeId)) && mixer->IsOnline(); };
    std::vector<juce::WeakReference<CMxBase>> suspended;
    for (auto* mixer : MixersInStorageOrder())
        if (isOnlineRack (mixer))
        {
            mixer->PluginSuspendAll();
            suspended.push_back (mixer);
        }

    CheckMixersForOnlineStatusChanges();
    CheckForDevicesWithoutAMixer();
    moveOnLineMixersToFront();
    getRidOfBogusBrisaMixerMaybe();
    updateMixersForDeviceConnectionModeChange();

    Initialize (GetZTDeviceTypeForCurrentConnectionMode());
    DoPropertyChangeCallbacks (kPropClockLocked);
    DoPropertyChangeCallbacks (kPropAudioStreaming);

    updateSampleRateForDeviceChange();
    updateTalkbackMaster();
    updateSurroundMode();

    std::vector<CMxMixer*> stillOnline;
    for (const auto& node : suspended)
        if (auto* mixer = static_cast<CMxMixer*> (node.get()); mixer != nullptr && isOnlineRack (mixer))
            stillOnline.push_back (mixer);
    for (auto* mixer : stillOnline)
        mixer->PluginResumeAll();
    if (stillOnline.size() < suspended.size())
        for (auto* mixer : stillOnline)
            mixer->UpdateMultiUnitOrder (false);
}

//======================================================================================================================
namespace
{
/** Looks the root up on arrival: it may be gone by then. */
struct CheckForDeviceChangeMessage : juce::CallbackMessage
{
    void messageCallback() override
    {
        if (auto* root = DMixer::GetRoot())
            root->CheckForDeviceListChange();
    }
};
} // namespace

void CMxRoot::TriggerCheckForDeviceListChange() { (new CheckForDeviceChangeMessage)->post(); }

void CMxRoot::CheckForDeviceListChange()
{
    // Whoever waits for an answer still uses the mixers. The next look comes within a second.
    if (ZTDialogs::isOpen())
        return;

    bool listChanged = false, modeSwitched = false;
    auto& devices = *DMixer::GetDeviceList();
    const bool wasRunning = devices.IsDriverRunning();
    devices.UpdateDeviceList (listChanged, modeSwitched);
    if (devices.IsDriverRunning() != wasRunning)
        DoPropertyChangeCallbacks (kPropDriverRunning);

    const StSettingsTogether setTogether;
    const CMxIORoutes::StReadTogether readTogether;
    const ChainWiring::StLater wireOnce; // the end of the state looks at all mixers again
    const StPluginsStay othersGoOn;
    StMixerState state;
    if (modeSwitched)
        state.SetMixerState (kMixerStateBuilding);

    const juce::ScopedValueSetter<bool> running (deviceChangeRunning, true);
    if (listChanged)
    {
        const StDisableUndo noUndo;
        SetBool (kPropDeviceListChanged, true);
    }

    if (IsUnitWaiting())
        CheckDeviceListAndMixerList();
    if (devices.HasPassedOver())
        TriggerCheckForDeviceListChange();
}

//======================================================================================================================
ZTDeviceType CMxRoot::GetZTDeviceTypeForCurrentConnectionMode()
{
    switch (GetInt (kPropDeviceConnectionMode))
    {
        case kConnectionFirewire:
            return kDeviceTypeFirewire;
        case kConnectionThunderbolt:
            return kDeviceTypePcie;
        default:
            return kDeviceTypeNone;
    }
}

bool CMxRoot::IsInFirewireMode() { return GetInt (kPropDeviceConnectionMode) == kConnectionFirewire; }

int CMxRoot::GetMaxOnlineAudioDevices()
{
    auto& settings = *DMixer::GetGlobalSettings();
    switch (GetInt (kPropDeviceConnectionMode))
    {
        case kConnectionThunderbolt:
            return settings.GetEnableTBMultiunitCorvane() ? 4 : 1;
        case kConnectionFirewire:
            return settings.GetEnableFWMultiunitCorvane() ? 2 : 1;
        default:
            return 1;
    }
}

int CMxRoot::OnlineMixerCount()
{
    int count = 0;
    for (auto* mixer : MixersInStorageOrder())
        count += mixer->IsOnline() ? 1 : 0;

    return count;
}

void CMxRoot::GoOffline()
{
    for (auto* mixer : MixersInStorageOrder())
        mixer->SetBool (kPropDeviceOnline, false);
}

std::uint64_t CMxRoot::GetSoftDeviceHwID()
{
    std::set<std::uint64_t> taken;
    for (auto* mixer : MixersInStorageOrder())
        taken.insert (mixer->GetStoredDeviceHwID());

    for (std::uint64_t id = 1; id <= HardwareIds::lastSoftwareId; ++id)
        if (taken.count (id) == 0)
            return id;

    return 0;
}

//======================================================================================================================
void CMxRoot::ValidateAndFixMultiUnitOrder()
{
    const auto mixers = MixersInStorageOrder();
    std::set<int> orders;
    for (auto* mixer : mixers)
    {
        if (ZTK2Models::IsRackSystem (mixer->GetInt (kPropMixerTypeId)))
            return;

        const int order = mixer->GetInt (kPropMultiUnitOrder);
        if (order >= 0 && order < (int) mixers.size())
            orders.insert (order);
    }

    // Each set takes the tree down for a moment, and the end of that comes back here.
    static bool isFixing = false;
    if (orders.size() == mixers.size() || isFixing)
        return;

    const juce::ScopedValueSetter<bool> fixing (isFixing, true);
    for (int i = (int) mixers.size(); --i >= 0;)
        mixers[(size_t) i]->SetInt (kPropMultiUnitOrder, i);
}

void CMxRoot::moveOnLineMixersToFront()
{
    // Units that are present now may have an order of their own, from the last time when just they were there.
    CMxMixerManager::get()->invalidateMultiUnitOrders (false);

    const int count = NumChildrenOfType (kMixer);
    for (int i = 0; i < count - 1; ++i)
    {
        auto* here = MixerAt ((unsigned) i);
        if (here == nullptr || here->IsOnline())
            continue;

        CMxMixer* next = nullptr;
        for (int k = i + 1; k < count && next == nullptr; ++k)
            if (auto* candidate = MixerAt ((unsigned) k); candidate != nullptr && candidate->IsOnline())
                next = candidate;
        if (next == nullptr)
            break;

        next->SetInt (kPropMultiUnitOrder, i, DMixer::kSetUnchanged);
    }

    for (auto* mixer : MixersInStorageOrder())
        if (mixer->IsOnline())
        {
            mixer->UpdateMultiUnitOrder (true);
            break;
        }

    auto* master = MixerAt (0);
    if (master != nullptr)
        master->DidBecomeMixMaster();
    for (auto* mixer : MixersByPosition())
        if (mixer != master)
            mixer->SynchDependentPropertiesFromMaster();
}

//======================================================================================================================
bool CMxRoot::CanComeOnline (CMxMixer& mixer, std::uint64_t id)
{
    return mixer.GetTopology() != nullptr && OnlineMixerCount() < GetMaxOnlineAudioDevices()
           && _checkFirmwareMajorVersion (id, mixer.GetTopology()->SupportsSurroundMonitorMode (0));
}

namespace
{
bool ReadUnit (std::uint64_t id, ZTK2DeviceInfo& unit)
{
    auto* info = DMixer::GetZTK2Info();
    return info != nullptr
           && info->GetDeviceInfoForHwID (HardwareIds::withoutOfflineBit (id), &unit, sizeof (unit))
                  == kZTK2OK
           && unit.hardwareIDCopy != 0;
}
} // namespace

bool CMxRoot::DoesUnitAnswer (std::uint64_t id) const
{
    ZTK2DeviceInfo unit{};
    return ReadUnit (id, unit);
}

/** Whether a unit that is there could be on and isn't: it may have been refused when the driver had just come, or others
    have made room. */
bool CMxRoot::IsUnitWaiting()
{
    const auto mixers = MixersInStorageOrder();
    const auto units = GetConnectedUnits();
    return std::any_of (
        units.begin(), units.end(),
        [&] (std::uint64_t id)
        {
            const auto own =
                std::find_if (mixers.begin(), mixers.end(),
                              [id] (CMxMixer* mixer) {
                                  return HardwareIds::withoutOfflineBit (mixer->GetStoredDeviceHwID()) == id;
                              });
            return own == mixers.end() ? DoesUnitAnswer (id)
                                       : ! (*own)->IsOnline() && CanComeOnline (**own, id);
        });
}

/** An old firmware opens the program that updates it, once for each time the unit is connected. */
bool CMxRoot::_checkFirmwareMajorVersion (std::uint64_t id, bool needsSurround)
{
    constexpr unsigned kMajor = 9, kFirewireMajor = 5;
    static const std::set<unsigned> firewireTypes{ 3, 6, 9, 10 };

    id = HardwareIds::withoutOfflineBit (id);
    ZTK2DeviceInfo unit{};
    if (! ReadUnit (id, unit))
        return false;

    const unsigned major = unit.firmwareVersion >> 24;
    const bool oldFPGA = (unsigned) unit.type == 16 && (unit.fpgaRevision & 0xF80000) <= 0x270000;
    const bool majorFits =
        major == kMajor
        || (IsInFirewireMode() && firewireTypes.count ((unsigned) unit.type) != 0 && major == kFirewireMajor);
    if (! oldFPGA && majorFits && ! (needsSurround && unit.present == 0))
    {
        unitsWithOldFirmware.erase (id);
        return true;
    }

    if (unitsWithOldFirmware.insert (id).second)
    {
        juce::Logger::writeToLog ("The firmware of unit " + HardwareIds::toHex (id)
                                  + " is too old: it stays offline, and the program that updates it opens");
        if (auto* app = juce::JUCEApplication::getInstance())
            app->invokeDirectly (ApplicationCommands::kLaunchMeter, true);
    }

    return false;
}

void CMxRoot::CheckMixersForOnlineStatusChanges()
{
    for (auto* mixer : MixersInStorageOrder())
    {
        const auto id = mixer->GetInt64 (kPropDeviceHwID);
        const auto deviceName = DMixer::PropValue::FromString (mixer->GetString (kPropDeviceName));

        if (! isDeviceInSystem (id))
        {
            unitsWithOldFirmware.erase (HardwareIds::withoutOfflineBit (id));
            unitsWithRate.erase (HardwareIds::withoutOfflineBit (id));
            mixer->SetBool (kPropDeviceOnline, false);
            mixer->CallPropertyChangeCallbacks (kPropDeviceName, deviceName);
            continue;
        }

        if (ZTK2Models::IsRackSystem (mixer->GetInt (kPropMixerTypeId)))
            mixer->CallPropertyChangeCallbacks (kPropDeviceName, deviceName);

        if (! mixer->IsOnline() && OnlineMixerCount() < GetMaxOnlineAudioDevices())
        {
            mixer->SetBool (kPropDeviceOnline, CanComeOnline (*mixer, id));
            if (! mixer->IsOnline())
                previousSampleRate = ClockTables::kFirstRate;
        }
    }
}

//======================================================================================================================
std::vector<std::uint64_t> CMxRoot::GetConnectedUnits()
{
    const auto& devices = *DMixer::GetDeviceList();
    std::vector<std::uint64_t> ids;
    for (int i = 0; i < devices.NumDeviceHwIds(); ++i)
        ids.push_back (devices.GetDeviceHwId (i));

    return ids;
}

bool CMxRoot::isDeviceInSystem (std::uint64_t id) const
{
    return DMixer::GetDeviceList()->GetIndex (HardwareIds::withoutOfflineBit (id)) != -1;
}

bool CMxRoot::isDeviceAssignedToMixer (std::uint64_t id, bool exact) const
{
    for (auto* mixer : MixersInStorageOrder())
    {
        const auto own = mixer->GetInt64 (kPropDeviceHwID);
        if ((exact ? own : HardwareIds::withoutOfflineBit (own)) == id)
            return true;
    }

    return false;
}

bool CMxRoot::areAllDevicesAssignedToAMixer (bool exact) const
{
    const auto units = GetConnectedUnits();
    return std::all_of (units.begin(), units.end(),
                        [=] (std::uint64_t id) { return isDeviceAssignedToMixer (id, exact); });
}

void CMxRoot::CheckForDevicesWithoutAMixer()
{
    if (areAllDevicesAssignedToAMixer (true))
        return;

    arrivals->take (GetConnectedUnits());
    updateOnlineDevices();
}

void CMxRoot::updateOnlineDevices()
{
    for (auto* mixer : MixersInStorageOrder())
    {
        const auto id = mixer->GetInt64 (kPropDeviceHwID);
        if (! isDeviceInSystem (id))
            mixer->SetBool (kPropDeviceOnline, false);
        else if (! mixer->IsOnline() && CanComeOnline (*mixer, id))
            mixer->SetBool (kPropDeviceOnline, true);
    }
}

/** A mixer that was made when there was no unit, and that nobody has changed, goes as soon as there is one with a mixer of
    its own. */
void CMxRoot::getRidOfBogusBrisaMixerMaybe()
{
    const auto mixers = MixersInStorageOrder();
    const auto hasUnit = [] (CMxMixer* mixer)
    { return DMixer::TypeOfDeviceHwID (mixer->GetInt64 (kPropDeviceHwID)) == 2; };
    if (std::none_of (mixers.begin(), mixers.end(), hasUnit))
        return;

    for (auto* mixer : mixers)
        if (mixer->GetInt64 (kPropDeviceHwID) == HardwareIds::noUnitYet && ! mixer->HasBeenChanged())
            return DMixer::DeleteMixer (mixer);
}

//======================================================================================================================
/** The same buses feed cue outputs or, on FireWire units, headphones. */
void CMxRoot::fixCorvaneCueNameForDeviceConnectionMode (CMxBase& object)
{
    const bool firewire = IsInFirewireMode();
    const auto old = object.GetString (kPropName);
    const auto name = old.replace (firewire ? "CUE " : "HP ", firewire ? "HP " : "CUE ");
    if (name != old) // else the session would count as changed whenever a unit comes
        object.SetString (kPropName, name);
}

void CMxRoot::updateMixersForDeviceConnectionModeChange()
{
    for (auto* mixer : MixersInStorageOrder())
    {
        if (mixer->GetInt (kPropMixerTypeId) != kMixerTypeCorvane)
            continue;

        for (const auto type : { kInput, kAuxBus })
            for (auto* channel : TypedChildren<CMxBase> (*mixer, type))
                for (auto* send : TypedChildren<CMxBase> (*channel, kSend))
                    fixCorvaneCueNameForDeviceConnectionMode (*send);

        for (auto* output : TypedChildren<CMxOutput> (*mixer, kOutput))
            if (output->GetInt (kPropIOType) == DMixer::kIOCue)
                fixCorvaneCueNameForDeviceConnectionMode (*output);
    }
}

void CMxRoot::updateSampleRateForDeviceChange()
{
    auto* master = MixerAt (0);
    auto* topology = master != nullptr ? master->GetTopology() : nullptr;
    if (topology != nullptr && ! topology->SupportsSampleRate ((unsigned) sampleRate))
    {
        const auto names = sampleRates.getAllKeys();
        for (int i = names.size(); --i >= 0;)
            if (const int rate = ClockTables::rateFromName (names[i]);
                topology->SupportsSampleRate ((unsigned) rate))
            {
                SetInt (kPropSampleRate, rate);
                break;
            }
    }

    AnnounceSampleRateList();
}

void CMxRoot::updateTalkbackMaster()
{
    int master = -1;
    for (int i = 0, n = NumChildrenOfType (kMixer); i < n; ++i)
    {
        auto* mixer = MixerAt ((unsigned) i);
        auto* topology = mixer != nullptr ? mixer->GetTopology() : nullptr;
        if (topology != nullptr && mixer->IsOnline() && topology->SupportsTalkback()
            && (i == 0 || topology->SupportsRemoteTalkbackMaster()))
            master = i;
    }

    SetInt (kPropTalkbackMaster, master, DMixer::kSetUnchanged);
    if (master == -1)
        SetBool (kPropTalkbackOn, false);
}

void CMxRoot::updateSurroundMode()
{
    if (! DMixer::GetGlobalSettings()->GetEnableSurround())
        return;

    auto* master = MixerAt (0);
    const auto mixers = MixersByPosition();
    for (auto mixer = mixers.rbegin(); mixer != mixers.rend(); ++mixer)
        if (*mixer != master && (*mixer)->GetTopology() != nullptr)
            (*mixer)->GetTopology()->SurroundModeChanged (*mixer, 0, false);

    if (master != nullptr)
        master->SetInt (kPropSurroundMonitorMode, master->GetInt (kPropSurroundMonitorMode),
                        DMixer::kSetUnchanged);
}

//======================================================================================================================
void CMxRoot::ValidateFlexRoutes()
{
    for (auto* mixer : MixersByPosition())
        mixer->ValidateFlexRoutes();
}

static StValidateFlexRoutes* sValidateFlexRoutes = nullptr;

StValidateFlexRoutes::StValidateFlexRoutes()
{
    if (sValidateFlexRoutes == nullptr)
        sValidateFlexRoutes = this;
}

StValidateFlexRoutes::~StValidateFlexRoutes()
{
    if (sValidateFlexRoutes != this)
        return;

    sValidateFlexRoutes = nullptr;
    if (auto* root = DMixer::GetRoot())
        root->ValidateFlexRoutes();
}
