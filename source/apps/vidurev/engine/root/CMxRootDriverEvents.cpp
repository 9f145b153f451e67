// What the root does when the hardware reports something.

#include "engine/root/CMxRoot.h"

#include "device-info/StSettingsTogether.h"
#include "engine/buses/CMxIORoutes.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/StPluginsStay.h"
#include "engine/model/StDisableUndo.h"
#include "engine/root/DMixer.h"
#include "engine/services/DeviceList.h"
#include "engine/settings/GlobalSettings.h"
#include "vocabulary/HardwareIds.h"

#include <optional>

void CMxRoot::actionListenerCallback (const juce::String& message)
{
    using Handler = void (CMxRoot::*)();
    static const std::map<juce::String, Handler> handlers{
        { "Device-update_clock", &CMxRoot::DeviceClockChanged },
        { "Bus-update_clock_caps", &CMxRoot::DeviceClockNamesChanged },
        { "Bus-update_sync", &CMxRoot::DeviceSyncChanged },
        { "Bus-update_sync_names", &CMxRoot::DeviceSyncNamesChanged },
        { "Bus-mount", &CMxRoot::DeviceMounted },
        { "Bus-unmount", &CMxRoot::DeviceUnmounted },
        { "Bus-update_master", &CMxRoot::DeviceMasterChanged },
        { "Device-update_locked", &CMxRoot::DeviceLockChanged },
        { "Bus-update_rate_readonly", &CMxRoot::AnnounceSampleRateList },
    };

    const StDisableUndo noUndo;
    const StSettingsTogether setTogether;
    const CMxIORoutes::StReadTogether readTogether;
    if (const auto found = handlers.find (message); found != handlers.end())
        (this->*found->second)();
}

//======================================================================================================================
void CMxRoot::DeviceClockChanged()
{
    if (! IsDeviceOnline() || DMixer::GetDeviceList()->NumDeviceHwIds() == 0
        || (deviceChangeRunning && ! IsInFirewireMode()))
        return;

    const int id = (int) GetClock();
    const int rate = ClockTables::rateFromName (GetSampleRateNameFromId (id));
    if (ClockTables::IsValidLumbrelSampleRate (rate))
    {
        refusedDeviceRate.reset();
        std::optional<StPluginsStay> goOn; // at another rate they can't
        if (rate == previousSampleRate)
            goOn.emplace();
        SetSampleRate (rate);
        SetSampleRateInMixerServer();
        UpdateStreamingFormat ((ZTK2SampleRate) id);
        return;
    }

    SetSampleRate (previousSampleRate);
    if (std::exchange (refusedDeviceRate, id) != id)
        SetSampleRateInDevice (previousSampleRate);
}

void CMxRoot::DeviceClockNamesChanged()
{
    sampleRates = GetClockNames();
    if (sampleRates.size() == 0)
        InitializeSampleRateListWithDefaults();

    for (const char* name : { "32kHz", "32 kHz" })
        sampleRates.remove (juce::StringRef (name));
    if (! DMixer::GetGlobalSettings()->GetSupport4XSampleRates())
        for (const char* name : { "176.4kHz", "192kHz", "176.4 kHz", "192 kHz" })
            sampleRates.remove (juce::StringRef (name));

    AnnounceSampleRateList();
}

void CMxRoot::AnnounceSampleRateList() { SetBool (kPropSampleRateListChanged, true); }

//======================================================================================================================
void CMxRoot::DeviceSyncChanged()
{
    if (! IsDeviceOnline())
        return;

    const int deviceId = (int) GetSync();
    if (const int source = ClockTables::CvZTK2ClockSourceId (deviceId); source != -1)
    {
        refusedDeviceSync.reset();
        SetClockSource (source);
        SetClockSourceInMixerServer (source);
        return;
    }

    SetClockSource (previousClockSource);
    if (std::exchange (refusedDeviceSync, deviceId) != deviceId)
        SetClockSourceInDevice (previousClockSource);
}

void CMxRoot::DeviceSyncNamesChanged()
{
    const auto offered = GetSyncNames();
    clockSources.clear();
    for (const auto& name : offered.getAllKeys())
        if (const int source = ClockTables::CvZTK2ClockSourceId (offered[name].getIntValue()); source != -1)
            clockSources.set (name, juce::String (source));

    if (clockSources.size() == 0)
        InitializeClockSourceListWithDefaults();

    SetBool (kPropClockSourceListChanged, true);
}

void CMxRoot::DeviceLockChanged()
{
    SetBool (kPropClockLocked, IsDeviceOnline() && GetLockedState(), DMixer::kSetUnchanged);
}

//======================================================================================================================
/** Catches the device up on what could not be sent while it was away. */
void CMxRoot::DeviceMounted()
{
    TriggerCheckForDeviceListChange();
    ForgetSentSampleRate();
    SetSampleRateInDevice (sampleRate);
    SetClockSourceInDevice (clockSource);
    if (delayCompPending)
        SetMaximumDelayCompInDevice (maximumDelayCompSamples);
    if (clockMasterPending)
        SetClockMasterInDevice();
    UpdateAll (true);
}

void CMxRoot::DeviceUnmounted() { UpdateAll (true); }

/** The user's clock master is asserted again when another unit has taken its place; without one, the unit
    that the hardware has chosen is taken over. */
void CMxRoot::DeviceMasterChanged()
{
    auto& devices = *DMixer::GetDeviceList();
    const auto mixers = MixersInStorageOrder();

    std::uint64_t detected = 0;
    for (auto* mixer : mixers)
    {
        const auto id = mixer->GetDeviceHwID();
        if (const auto guid = devices.GetGuidFromHwId (id); guid != 0 && IsMasterClockSource (guid))
        {
            detected = HardwareIds::withoutOfflineBit (id);
            break;
        }
    }

    if (clockMasterHwId != 0 && clockMasterHwId != kNoClockMaster)
    {
        const bool isHere =
            std::any_of (mixers.begin(), mixers.end(),
                         [this] (CMxMixer* mixer) { return mixer->GetUnit() == clockMasterHwId; });
        if (isHere && detected != clockMasterHwId)
            SetClockMasterInDevice();
    }
    else if (detected != 0)
    {
        SetClockMasterHwId (detected);
        SetClockMasterInDevice();
    }
}
