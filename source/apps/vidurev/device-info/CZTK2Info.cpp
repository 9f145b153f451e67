#include "device-info/CZTK2Info.h"

#include "device-info/DeviceTypes.h"
#include "device-info/DriverAccess.h"
#include "device-info/SharedSettings.h"
#include "interface/ZTK2Models.h"
#include "platform/HardwareIdText.h"
#include "ZTToolkit.h"

#include <map>
#include <tuple>

namespace
{
constexpr uint32_t clientVersion = 8;
constexpr uint32_t allOnes = 0xFFFFFFFF;
constexpr uint32_t oldSystemInfoSize = 28;
constexpr size_t textSize = 40; // what callers provide

CZTK2Info* ms_pSingletonInstance = nullptr;
CZTK2Info* ms_pSingletonInstanceNoVersionCheck = nullptr;

CZTK2Info*& SingletonOfKind (bool versionCheck)
{
    return versionCheck ? ms_pSingletonInstance : ms_pSingletonInstanceNoVersionCheck;
}

void CopyText (char* to, const char* from, size_t fromSize)
{
    const auto length = std::min (::strnlen (from, fromSize), textSize - 1);
    std::memcpy (to, from, length);
    to[length] = 0;
}

/** The usual form of a version word: major, minor with two digits, build. */
void FormatVersion (char* text, uint32_t word)
{
    std::snprintf (text, textSize, "%u.%02u.%03u", word >> 24, (word >> 16) & 0xFF, word & 0xFFFF);
}

void FormatFPGAVersion (char* text, uint32_t word)
{
    if (DeviceTypes::IsNewStyleFPGAWord (word))
        std::snprintf (text, textSize, "%02u.%03u", (word >> 16) & 0xFF, word & 0xFFFF);
    else
        std::snprintf (text, textSize, "%u.%02u.%03u", (word >> 24) & 0xF, (word >> 16) & 0xFF,
                       word & 0xFFFF);
}

void FormatVersionUnlessMissing (char* text, uint32_t word)
{
    if (word == allOnes)
        text[0] = 0;
    else
        FormatVersion (text, word);
}

float Percent (uint32_t used, uint32_t total)
{
    return total == 0 ? 0.0f : 100.0f * (float) used / (float) total;
}

/** What has been read since the scope began. */
struct KeptRecords
{
    template <class Record>
    struct Answer
    {
        ZTK2Status status;
        Record record;
    };
    std::map<uint32_t, Answer<ZTK2DeviceInfo>> units;
    std::map<uint64_t, Answer<ZTK2DeviceInfo>> unitsByID;
    std::map<std::tuple<uint32_t, uint32_t, uint32_t>, Answer<ZTK2DSPInfo>> dsps;
};
KeptRecords* keptRecords = nullptr;

/** The record that was kept for a key, or what `read` has of the driver now. */
template <class Kept, class Key, class Record, class Read>
ZTK2Status ReadOnce (Kept& kept, Key key, Record& record, Read&& read)
{
    const auto [place, isNew] = kept.try_emplace (key);
    auto& answer = place->second;
    if (isNew)
        answer.status = read (&(answer.record = record));
    record = answer.record;
    return answer.status;
}

float LargestProgramLoad (const ZTK2DSPInfo& info)
{
    return std::max ({ Percent (info.codeUsed, info.codeSize), Percent (info.pm.used, info.pm.size),
                       Percent (info.dm.used, info.dm.size) });
}
} // namespace

//======================================================================================================================
CZTK2Info::StReadOnce::StReadOnce() { keptRecords = new KeptRecords; }
CZTK2Info::StReadOnce::~StReadOnce() { delete std::exchange (keptRecords, nullptr); }

CZTK2Info* CZTK2Info::GetInstance (bool versionCheck)
{
    auto*& instance = SingletonOfKind (versionCheck);
    if (instance == nullptr)
        instance = new CZTK2Info (versionCheck);
    instance->AddRef();
    return instance;
}

CZTK2Info::CZTK2Info (bool versionCheck) : checksVersion (versionCheck)
{
    driver =
        DriverAccess::Open (DriverAccess::ClientName(), clientVersion, &openStatus, versionCheck ? 1 : 0);
}

CZTK2Info::~CZTK2Info()
{
    if (driver != nullptr)
        driver->Release();
}

uint32_t CZTK2Info::AddRef() { return ++references; }

uint32_t CZTK2Info::Release()
{
    const auto left = --references;
    if (left == 0)
    {
        SingletonOfKind (checksVersion) = nullptr;
        delete this;
    }
    return left;
}

bool CZTK2Info::OpenDevice()
{
    // The driver forgets who listens to its events with the last reference, so the new one comes first.
    auto* const previous = std::exchange (
        driver, DriverAccess::Open (DriverAccess::ClientName(), clientVersion, &openStatus, 1));
    if (previous != nullptr)
        previous->Release();
    return driver != nullptr;
}

bool CZTK2Info::CanCommunicateWithDevice (bool probe)
{
    ZTK2SystemInfo info{};
    return driver != nullptr && (! probe || GetSystemInfo (&info, oldSystemInfoSize) == kZTK2OK);
}

bool CZTK2Info::IsDriverRunning()
{
    return driver != nullptr ? CanCommunicateWithDevice (true) : openStatus != kZTK2ErrNoDriver;
}

//======================================================================================================================
ZTK2Status CZTK2Info::GetDeviceInfo (int unit, ZTK2DeviceInfo* info, uint32_t size)
{
    if (driver == nullptr)
        return kZTK2ErrNoDriver;
    if (keptRecords == nullptr || size != sizeof (*info))
        return driver->GetDeviceInfo ((uint32_t) unit, info, size);

    return ReadOnce (keptRecords->units, (uint32_t) unit, *info,
                     [&] (ZTK2DeviceInfo* record)
                     { return driver->GetDeviceInfo ((uint32_t) unit, record, size); });
}

ZTK2Status CZTK2Info::GetDeviceInfoForHwID (uint64_t hardwareID, ZTK2DeviceInfo* info, uint32_t size)
{
    if (driver == nullptr)
        return kZTK2ErrNoDriver;
    const auto read = [&] (ZTK2DeviceInfo* record)
    {
        const auto status = driver->GetDeviceInfoForHwID (hardwareID, record, size);
        hasLostDriver = hasLostDriver || status == kZTK2ErrNoDriver;
        return status;
    };
    return keptRecords == nullptr || size != sizeof (*info)
               ? read (info)
               : ReadOnce (keptRecords->unitsByID, hardwareID, *info, read);
}

int CZTK2Info::NumUnits()
{
    ZTK2SystemInfo info{};
    return GetSystemInfo (&info, oldSystemInfoSize) == kZTK2OK ? (int) info.numDevices : 0;
}

int CZTK2Info::NumBusses()
{
    ZTK2SystemInfo info{};
    return GetSystemInfo (&info, oldSystemInfoSize) == kZTK2OK ? (int) info.numBuses : 0;
}

int CZTK2Info::NumOnlineUnits()
{
    int online = 0;
    for (int unit = 0, end = NumUnits(); unit < end; ++unit)
    {
        ZTK2DeviceInfo info{};
        const auto status = GetDeviceInfo (unit, &info, sizeof (info));
        online += status >= 0 || status == kZTK2ErrDeviceOffline ? 1 : 0;
    }
    return online;
}

int CZTK2Info::NumDSPs (int unit)
{
    ZTK2DeviceInfo info{};
    return GetDeviceInfo (unit, &info, sizeof (info)) == kZTK2OK ? (int) info.numDSPs : 0;
}

int CZTK2Info::DeviceType (int unit)
{
    ZTK2DeviceInfo info{};
    const auto status = GetDeviceInfo (unit, &info, sizeof (info));
    if (status == kZTK2ErrDeviceOffline)
        return -2;
    return status == kZTK2OK ? info.type : -1;
}

int CZTK2Info::CountUnits (const std::function<bool (int type)>& wanted)
{
    int count = 0;
    for (int unit = 0, end = NumUnits(); unit < end; ++unit)
        count += wanted (DeviceType (unit)) ? 1 : 0;
    return count;
}

int CZTK2Info::NumAudioDevices() { return CountUnits (DeviceTypes::IsAudioInterface); }

int CZTK2Info::NumKestrixDevices()
{
    return CountUnits ([] (int type) { return type == kZTK2Fennick; });
}

int CZTK2Info::NumCorvaneDovraDevices()
{
    return CountUnits ([] (int type) { return type == kZTK2CorvaneDovra; });
}

bool CZTK2Info::IsFWCapableAudioDevicePresentOnTB()
{
    return CountUnits ([] (int type) { return type == kZTK2Corvane || type == kZTK2C16; }) > 0;
}

bool CZTK2Info::IsFirewireCorvaneOrC16 (int unit)
{
    const auto type = DeviceType (unit);
    return type == kZTK2CorvaneFirewire || type == kZTK2C16Firewire;
}

bool CZTK2Info::SupportsMixer (int unit) { return DeviceTypes::IsAudioInterface (DeviceType (unit)); }

int CZTK2Info::CardType (const ZTK2DeviceInfo& info) { return DeviceTypes::CardType (info); }

int CZTK2Info::CardType (int unit)
{
    ZTK2DeviceInfo info{};
    return GetDeviceInfo (unit, &info, sizeof (info)) == kZTK2OK ? CardType (info) : 0;
}

ZTK2Status CZTK2Info::GetLinkBoardType (int unit, ZTKLinkBoardType* type)
{
    if (type == nullptr)
        return kZTK2ErrInvalidArgument;
    *type = kLinkBoardNone;

    ZTK2DeviceInfo info{};
    const auto status = GetDeviceInfo (unit, &info, sizeof (info));
    if (status == kZTK2OK && (info.type == kZTK2CorvaneFirewire || info.type == kZTK2Corvane))
    {
        constexpr uint32_t secondBoard = 1u << 30; // in word 2
        uint32_t words[kZTK2NumReadbackWords] = {};
        const bool read = GetMixerReadback (info.hardwareID, kZTK2NumReadbackWords, 0, words) == kZTK2OK;
        *type = read && (words[2] & secondBoard) != 0 ? kLinkBoardSecond : kLinkBoardFirst;
    }
    return status;
}

//======================================================================================================================
bool CZTK2Info::GetDSPInfo (int unit, int dsp, ZTK2DSPInfo& info, bool measured)
{
    info = {};
    info.measuredLoad = measured ? 1 : 0;
    if (driver == nullptr)
        return false;
    const auto read = [&] (ZTK2DSPInfo* record)
    { return driver->GetDSPInfo ((uint32_t) unit, (uint32_t) dsp, record, sizeof (*record)); };
    if (keptRecords == nullptr)
        return read (&info) == kZTK2OK;

    const std::tuple key{ (uint32_t) unit, (uint32_t) dsp, info.measuredLoad };
    return ReadOnce (keptRecords->dsps, key, info, read) == kZTK2OK;
}

float CZTK2Info::AverageOverDSPs (int unit, const std::function<float (int dsp)>& load)
{
    const int count = NumDSPs (unit);
    float sum = 0.0f;
    for (int dsp = 0; dsp < count; ++dsp)
        sum += load (dsp);
    return count > 0 ? sum / (float) count : 0.0f;
}

float CZTK2Info::MeasuredDSPLoad (int unit, int dsp)
{
    ZTK2DSPInfo info;
    return GetDSPInfo (unit, dsp, info, true) ? (float) info.measuredLoad / 100.0f : 0.0f;
}

float CZTK2Info::AllocatedDSPLoad (int unit, int dsp)
{
    ZTK2DSPInfo info;
    return GetDSPInfo (unit, dsp, info, false) ? (float) info.load / 100.0f : 0.0f;
}

float CZTK2Info::MemLoad (int unit, int dsp)
{
    ZTK2DSPInfo info;
    return GetDSPInfo (unit, dsp, info, false) ? Percent (info.sdram.used, info.sdram.size) : 0.0f;
}

float CZTK2Info::ProgramMemLoad (int unit, int dsp)
{
    ZTK2DSPInfo info;
    return GetDSPInfo (unit, dsp, info, false) ? LargestProgramLoad (info) : 0.0f;
}

float CZTK2Info::MeasuredDSPLoad (int unit)
{
    return AverageOverDSPs (unit, [&] (int dsp) { return MeasuredDSPLoad (unit, dsp); });
}

float CZTK2Info::AllocatedDSPLoad (int unit)
{
    return AverageOverDSPs (unit, [&] (int dsp) { return AllocatedDSPLoad (unit, dsp); });
}

float CZTK2Info::MemLoad (int unit)
{
    return AverageOverDSPs (unit, [&] (int dsp) { return MemLoad (unit, dsp); });
}

float CZTK2Info::ProgramMemLoad (int unit)
{
    return AverageOverDSPs (unit, [&] (int dsp) { return ProgramMemLoad (unit, dsp); });
}

void CZTK2Info::GetAllocatedLoads (int unit, float* dsp, float* program, float* memory, unsigned* dspCount)
{
    *dsp = *program = *memory = 0.0f;
    *dspCount = 0;

    const int count = NumDSPs (unit);
    float sums[3] = {};
    for (int i = 0; i < count; ++i)
    {
        ZTK2DSPInfo info;
        if (! GetDSPInfo (unit, i, info, false))
            return;
        sums[0] += (float) info.load / 100.0f;
        sums[1] += LargestProgramLoad (info);
        sums[2] += Percent (info.sdram.used, info.sdram.size);
    }
    if (count == 0)
        return;

    *dspCount = (unsigned) count;
    *dsp = sums[0] / (float) count;
    *program = sums[1] / (float) count;
    *memory = sums[2] / (float) count;
}

CZTK2Info::Loads CZTK2Info::GetTotalLoads()
{
    Loads sum;
    unsigned dspCount = 0;
    for (int unit = 0, n = NumUnits(); unit < n; ++unit)
    {
        Loads ofUnit;
        unsigned count = 0;
        GetAllocatedLoads (unit, &ofUnit.dsp, &ofUnit.program, &ofUnit.memory, &count);
        sum.dsp += ofUnit.dsp * (float) count;
        sum.program += ofUnit.program * (float) count;
        sum.memory += ofUnit.memory * (float) count;
        dspCount += count;
    }
    const auto average = [dspCount] (float total) { return dspCount != 0 ? total / (float) dspCount : 0.0f; };
    return { average (sum.dsp), average (sum.program), average (sum.memory) };
}

int CZTK2Info::NumCrashedDSPs()
{
    int count = 0;
    for (int unit = 0, n = NumUnits(); unit < n; ++unit)
        for (int dsp = 0, numDSPs = NumDSPs (unit); dsp < numDSPs; ++dsp)
        {
            ZTK2DSPInfo info;
            count += GetDSPInfo (unit, dsp, info, false) && info.state == kDSPCrashed ? 1 : 0;
        }
    return count;
}

void CZTK2Info::InternalMemLoad (int unit, int dsp, float& first, float& second, float& third)
{
    ZTK2DSPInfo info;
    const bool read = GetDSPInfo (unit, dsp, info, false);
    first = read ? Percent (info.codeUsed, info.codeSize) : 0.0f;
    second = read ? Percent (info.pm.used, info.pm.size) : 0.0f;
    third = read ? Percent (info.dm.used, info.dm.size) : 0.0f;
}

int CZTK2Info::NumPluginsRunning (int unit, int dsp, bool asynchronous)
{
    ZTK2DSPInfo info;
    if (! GetDSPInfo (unit, dsp, info, false))
        return 0;
    return (int) (asynchronous ? info.numAsynchronous : info.numPlugins);
}

int CZTK2Info::NumPluginsRunning (int unit, bool asynchronous)
{
    if (driver == nullptr)
        return 0;

    ZTK2DeviceInfo device{};
    if (GetDeviceInfo (unit, &device, sizeof (device)) != kZTK2OK)
        return -1;

    int sum = 0;
    for (uint32_t dsp = 0; dsp < device.numDSPs; ++dsp)
    {
        ZTK2DSPInfo info;
        if (! GetDSPInfo (unit, (int) dsp, info, false))
            return -1;
        sum += (int) (asynchronous ? info.numAsynchronous : info.numPlugins);
    }
    return sum;
}

//======================================================================================================================
ZTK2Status CZTK2Info::DescribeUnit (int unit, char* text,
                                    const std::function<void (const ZTK2DeviceInfo&)>& describe)
{
    ZTK2DeviceInfo info{};
    const auto status = GetDeviceInfo (unit, &info, sizeof (info));
    if (status == kZTK2OK)
        describe (info);
    else
        std::strcpy (text, "N/A");
    return status;
}

ZTK2Status CZTK2Info::GetHardwareID (int unit, char* text)
{
    return DescribeUnit (unit, text, [&] (auto& info) { FormatHardwareIdText (info.hardwareID, text); });
}

ZTK2Status CZTK2Info::GetSystemDriverVersion (char* text)
{
    ZTK2SystemInfo info{};
    const auto status = GetSystemInfo (&info, sizeof (info));
    if (status == kZTK2OK)
        std::snprintf (text, textSize, "%u.%02u.%u build %u", info.driverVersion >> 24,
                       (info.driverVersion >> 16) & 0xFF, info.driverVersion & 0xFFFF, info.buildNumber);
    else
        std::strcpy (text, "N/A");
    return status;
}

ZTK2Status CZTK2Info::GetCardDriverVersion (int unit, char* text)
{
    return DescribeUnit (unit, text, [&] (auto& info) { FormatVersion (text, info.driverVersion); });
}

ZTK2Status CZTK2Info::GetFPGAVersion (int unit, char* text)
{
    return DescribeUnit (unit, text, [&] (auto& info) { FormatFPGAVersion (text, info.fpgaRevision); });
}

ZTK2Status CZTK2Info::GetAuxFPGAVersion (int unit, char* text)
{
    return DescribeUnit (unit, text, [&] (auto& info) { FormatFPGAVersion (text, info.auxiliaryVersion); });
}

ZTK2Status CZTK2Info::GetFirmwareVersion (int unit, char* text)
{
    return DescribeUnit (unit, text, [&] (auto& info) { FormatVersion (text, info.firmwareVersion); });
}

ZTK2Status CZTK2Info::GetBootLoaderVersion (int unit, char* text)
{
    return DescribeUnit (unit, text,
                         [&] (auto& info) { FormatVersionUnlessMissing (text, info.bootLoaderVersion); });
}

ZTK2Status CZTK2Info::GetArmVersion (int unit, char* text, char* controller)
{
    constexpr uint32_t isSTM = 4;
    std::strcpy (controller, "N/A");
    return DescribeUnit (unit, text,
                         [&] (auto& info)
                         {
                             FormatVersionUnlessMissing (text, info.interfaceVersion);
                             const bool other =
                                 info.type == kZTK2FirewireCard && (info.cardDescriptor & isSTM) == 0;
                             std::strcpy (controller, other ? "AT" : "STM");
                         });
}

uint32_t CZTK2Info::DeviceWord (int unit, uint32_t ZTK2DeviceInfo::*field, uint32_t whenUnavailable)
{
    ZTK2DeviceInfo info{};
    const auto status = GetDeviceInfo (unit, &info, sizeof (info));
    if (status == kZTK2ErrDeviceOffline)
        return whenUnavailable;
    return status == kZTK2OK ? info.*field : 0;
}

uint32_t CZTK2Info::GetFPGAVersion (int unit)
{
    return DeviceTypes::FPGAVersionNumber (DeviceWord (unit, &ZTK2DeviceInfo::fpgaRevision, 0));
}

uint32_t CZTK2Info::GetAuxFPGAVersion (int unit)
{
    return DeviceTypes::FPGAVersionNumber (DeviceWord (unit, &ZTK2DeviceInfo::auxiliaryVersion, 0));
}

uint32_t CZTK2Info::GetFirmwareVersion (int unit)
{
    return DeviceWord (unit, &ZTK2DeviceInfo::firmwareVersion, allOnes);
}

uint32_t CZTK2Info::GetBootLoaderVersion (int unit)
{
    return DeviceWord (unit, &ZTK2DeviceInfo::bootLoaderVersion, 0);
}
uint32_t CZTK2Info::GetArmVersion (int unit)
{
    return DeviceWord (unit, &ZTK2DeviceInfo::interfaceVersion, 0);
}

ZTK2Status CZTK2Info::GetSerialNumber (int unit, char* text)
{
    // The serial number may run on into the bytes that follow its field.
    return DescribeUnit (unit, text,
                         [&] (auto& info)
                         { CopyText (text, info.serial, sizeof (info.serial) + sizeof (info.reserved2)); });
}

ZTK2Status CZTK2Info::GetShortStatus (int unit, char* text)
{
    ZTK2DeviceInfo info{};
    const auto status = GetDeviceInfo (unit, &info, sizeof (info));
    std::strcpy (text, status == kZTK2OK ? "OK" : "Err");
    return status;
}

const char* CZTK2Info::GetStatusString (ZTK2Status status)
{
    return driver != nullptr ? driver->StatusString (status) : nullptr;
}

bool CZTK2Info::Enabled (int unit) { return DeviceWord (unit, &ZTK2DeviceInfo::allocationEnabled, 0) != 0; }

bool CZTK2Info::SetEnabled (int unit, bool enabled)
{
    return driver != nullptr && driver->SetAllocationEnabled ((uint32_t) unit, enabled ? 1 : 0) == kZTK2OK;
}

//======================================================================================================================
void CZTK2Info::CPULoadLimit (int& percent, int& realTime)
{
    ZTK2SystemInfo info{};
    const bool read = GetSystemInfo (&info, oldSystemInfoSize) == kZTK2OK;
    percent = read ? (int) info.loadLimit / 100 : 100;
    realTime = read ? (int) info.loadLimitEnabled : 1;
}

bool CZTK2Info::SetCPULoadLimit (int percent, bool realTime)
{
    return driver != nullptr && driver->SetLoadLimit ((uint32_t) percent * 100, realTime ? 1 : 0) == kZTK2OK;
}

bool CZTK2Info::ForcePluginReallocation()
{
    if (driver != nullptr)
        driver->AdjustAllocation (0);
    return driver != nullptr;
}

void CZTK2Info::SetShutdownInProgress()
{
    if (driver == nullptr)
        return;
    driver->PauseNotificationDispatch();
    driver->AdjustAllocation (1);
}

void CZTK2Info::ClearShutdownInProgress()
{
    if (driver == nullptr)
        return;
    driver->AdjustAllocation (2);
    driver->ResumeNotificationDispatch();
}

void CZTK2Info::SetGlobalBypass (bool bypassed)
{
    if (driver != nullptr)
        driver->SetGlobalBypass (bypassed ? 1 : 0);
}

bool CZTK2Info::GlobalBypassEnabled() { return driver != nullptr && driver->GlobalBypassEnabled() == 1; }

void CZTK2Info::SetStrictVSTCompatibilityMode (bool strict)
{
    if (driver == nullptr)
        return;
    driver->SetCompatibilityMode (strict ? 1 : 0);
    SharedSettings::Set ("StrictVSTBlockSize", strict); // for hosts that start from now on
}

void CZTK2Info::SetMaxLoadMode (bool on) { SharedSettings::Set ("AssumeMaxLoad", on); }
bool CZTK2Info::MaxLoadModeEnabled() { return SharedSettings::Get ("AssumeMaxLoad", 1) != 0; }
void CZTK2Info::SetSystemThreadMode (bool on) { SharedSettings::Set ("UseSystemThread", on); }
bool CZTK2Info::SystemThreadModeEnabled() { return SharedSettings::Get ("UseSystemThread", 1) != 0; }
void CZTK2Info::SetChainingEnabled (bool on) { SharedSettings::Set ("ChainingEnabled", on); }
bool CZTK2Info::IsChainingEnabled() { return SharedSettings::Get ("ChainingEnabled", 1) != 0; }
bool CZTK2Info::StrictVSTCompatibilityModeEnabled()
{
    return SharedSettings::Get ("StrictVSTBlockSize", 1) != 0;
}
