#include "engine/services/DeviceList.h"

#include "device-info/CZTK2Info.h"
#include "device-info/DeviceTypes.h"
#include "engine/root/CMxMixerManager.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/MixerFactory.h"
#include "interface/ZTK2Models.h"
#include "platform/app/ZTSettingsFile.h"
#include "platform/ZTFolders.h"
#include "vocabulary/HardwareIds.h"

#include <optional>

namespace
{
constexpr int modeFirewire = 1;
constexpr int modeThunderbolt = 2;
constexpr int kindHardware = 2;

using HardwareIds::withoutOfflineBit;

int ConnectionModeOfRoot()
{
    auto* root = DMixer::GetRoot();
    return root != nullptr ? root->GetInt (DMixer::kPropDeviceConnectionMode) : 0;
}

/** One line for the driver and one for the units, whenever they have changed. */
void tellWhatIsThere (bool hasDriver, bool unitsChanged, const DeviceList& units)
{
    static std::optional<bool> hadDriver;
    const bool driverChanged = hadDriver != hasDriver;
    hadDriver = hasDriver;
    if (driverChanged)
        std::fputs (hasDriver ? "The driver is there.\n"
                              : "The driver is missing: the mixer has no units until it runs.\n",
                    stderr);
    if (! hasDriver || ! (driverChanged || unitsChanged))
        return;

    juce::StringArray names;
    const auto& models = MixerFactory::get();
    for (int i = 0; i < units.NumDeviceHwIds(); ++i)
    {
        const auto id = units.GetDeviceHwId (i);
        const int model = models.GetMixerTypeIdForDevice ((unsigned) units.GetDeviceType (id));
        names.add (models.GetMixerNameFromTypeId (model) + " "
                   + juce::String::toHexString ((juce::int64) id));
    }
    std::fprintf (stderr, "Units: %s\n", names.isEmpty() ? "none" : names.joinIntoString (", ").toRawUTF8());
}

juce::File NameCache()
{
    return juce::File (ZTFolders::preferences()).getChildFile ("ZT Mixer Engine Device Names.cache");
}
} // namespace

void DeviceList::Init()
{
    if (info == nullptr)
        info = CZTK2Info::GetInstance (true); // the engine's own: a unit that is listed can be asked
    ReadDeviceNameCache();
}

void DeviceList::Cleanup()
{
    if (info != nullptr)
        info->Release();
    info = nullptr;
    devices.clear();
}

//======================================================================================================================
int DeviceList::NumDeviceHwIds() const { return (int) devices.size(); }

juce::uint64 DeviceList::GetDeviceHwId (int index) const
{
    return juce::isPositiveAndBelow (index, NumDeviceHwIds()) ? devices[(size_t) index].hardwareId : 0;
}

int DeviceList::GetIndex (juce::uint64 id) const
{
    id = withoutOfflineBit (id);
    for (size_t i = 0; id != 0 && i < devices.size(); ++i)
        if (withoutOfflineBit (devices[i].hardwareId) == id)
            return (int) i;
    return -1;
}

juce::uint64 DeviceList::GetGuidFromHwId (juce::uint64 id) const
{
    const int index = id == ~(juce::uint64) 0 ? -1 : GetIndex (id);
    return index >= 0 ? devices[(size_t) index].guid : 0;
}

//======================================================================================================================
bool DeviceList::IsSupportedDevice (const ZTK2DeviceInfo& unit, bool anyMode)
{
    const int card = DeviceTypes::CardType (unit);
    if (anyMode)
        return DeviceTypes::IsAudioInterface (unit.type)
               && ZTK2Models::IsMixedOn (card, ZTK2Model::thunderbolt);

    const int mode = ConnectionModeOfRoot();
    if ((mode == modeThunderbolt || mode == modeFirewire) && DeviceTypes::ConnectionMode (unit.type) != mode)
        return false;
    return ZTK2Models::IsMixedOn (card, mode == modeFirewire ? ZTK2Model::firewire : ZTK2Model::thunderbolt);
}

void DeviceList::FindSupported (bool anyMode,
                                const std::function<bool (int, const ZTK2DeviceInfo&)>& visit) const
{
    for (int unit = 0, end = info != nullptr ? info->NumUnits() : 0; unit < end; ++unit)
    {
        ZTK2DeviceInfo record{};
        if (info->GetDeviceInfo (unit, &record, sizeof (record)) == kZTK2OK
            && IsSupportedDevice (record, anyMode) && visit (unit, record))
            return;
    }
}

int DeviceList::GetNumSupportedDevices (bool anyMode) const
{
    int count = 0;
    FindSupported (anyMode,
                   [&] (int, const ZTK2DeviceInfo&)
                   {
                       ++count;
                       return false;
                   });
    return count;
}

int DeviceList::GetConnectionModeForFirstSupportedDevice() const
{
    int mode = ConnectionModeOfRoot();
    FindSupported (true,
                   [&] (int, const ZTK2DeviceInfo& unit)
                   {
                       const int itsMode = DeviceTypes::ConnectionMode (unit.type);
                       if (itsMode != 0)
                           mode = itsMode;
                       return itsMode != 0;
                   });
    return mode;
}

int DeviceList::ConvertFromSupportedDeviceIndexToAllDevicesIndex (int index) const
{
    int found = -1;
    FindSupported (false,
                   [&] (int unit, const ZTK2DeviceInfo&)
                   {
                       if (index-- != 0)
                           return false;
                       found = unit;
                       return true;
                   });
    return found;
}

int DeviceList::GetDeviceType (juce::uint64 id) const
{
    // Asked on every tick and for every pushed parameter: the driver must not be.
    const int index = GetIndex (id);
    return index >= 0 ? devices[(size_t) index].cardType : 0;
}

void DeviceList::ForgetUnit (juce::uint64 id) { forgotten.insert (withoutOfflineBit (id)); }

bool DeviceList::SeekDriver()
{
    constexpr juce::uint32 restMs = 200;
    const auto now = juce::Time::getMillisecondCounter();
    if (info == nullptr || ! info->IsDriverMissing() || now - soughtAt < restMs)
        return false;
    soughtAt = now;
    return info->OpenDevice() || driverIsRunning;
}

void DeviceList::UpdateDeviceList (bool& listChanged, bool& modeChanged)
{
    listChanged = modeChanged = false;
    if (info == nullptr)
        return;
    if (! info->CanCommunicateWithDevice (false))
        info->OpenDevice();

    if (GetNumSupportedDevices (false) == 0 && GetNumSupportedDevices (true) > 0)
        if (auto* root = DMixer::GetRoot())
        {
            const int before = ConnectionModeOfRoot();
            root->SetInt (DMixer::kPropDeviceConnectionMode, GetConnectionModeForFirstSupportedDevice());
            modeChanged = ConnectionModeOfRoot() != before;
        }

    if (CZTK2Info::TakeLoss())
        for (const auto& device : devices)
            ForgetUnit (device.hardwareId);
    const auto overlooked = std::exchange (forgotten, {});
    std::vector<SupportedDevice> now;
    passedOver = false;
    FindSupported (
        false,
        [&] (int, const ZTK2DeviceInfo& unit)
        {
            if (overlooked.count (withoutOfflineBit (unit.hardwareID)) != 0)
                passedOver = true;
            else if (unit.hardwareID != 0)
                now.push_back ({ unit.hardwareID, unit.hardwareIDCopy, DeviceTypes::CardType (unit) });
            return false;
        });

    const auto sameId = [] (const auto& a, const auto& b) { return a.hardwareId == b.hardwareId; };
    listChanged = ! std::equal (now.begin(), now.end(), devices.begin(), devices.end(), sameId);
    devices = std::move (now);
    if (listChanged)
        CMxMixerManager::get()->invalidateMultiUnitOrders (false);
    driverIsRunning = info->IsDriverRunning();
    tellWhatIsThere (driverIsRunning, listChanged, *this);
}

//======================================================================================================================
juce::String DeviceList::GetNameFromHwId (juce::uint64 id) const
{
    for (const auto& entry : names)
        if (entry.hardwareId == withoutOfflineBit (id))
            return entry.name;
    return {};
}

void DeviceList::SetNameForHwId (juce::uint64 id, const juce::String& name)
{
    const auto same = [id] (const auto& entry) { return entry.hardwareId == withoutOfflineBit (id); };
    if (const auto known = std::find_if (names.begin(), names.end(), same); known != names.end())
        known->name = name;
    else
        AddDeviceToNameAndHwIdCache (id, name);

    if (auto* root = DMixer::GetRoot(); root != nullptr && DMixer::TypeOfDeviceHwID (id) == kindHardware)
        root->SetDeviceNameFromGuid (GetGuidFromHwId (id), name);

    WriteDeviceNameCache();
}

void DeviceList::AddDeviceToNameAndHwIdCache (juce::uint64 id, const juce::String& name)
{
    names.push_back ({ withoutOfflineBit (id), name });
}

void DeviceList::ReadDeviceNameCache()
{
    names.clear();
    ZTSettingsFile cache (NameCache());
    const auto& entries = cache.getAllProperties();
    for (const auto& key : entries.getAllKeys())
        AddDeviceToNameAndHwIdCache ((juce::uint64) key.getLargeIntValue(), entries[key]);
}

void DeviceList::WriteDeviceNameCache() const
{
    ZTSettingsFile cache (NameCache());
    cache.clear();
    for (const auto& entry : names)
        if (DMixer::TypeOfDeviceHwID (entry.hardwareId) == kindHardware)
            cache.setValue (juce::String (entry.hardwareId), entry.name);
    if (! cache.save())
        std::fprintf (stderr, "The names of the units could not be saved in %s.\n",
                      cache.getFile().getFullPathName().toRawUTF8());
}
