/*
 * Puts an opener into DriverAccess that hands out the one living object, and then plays the driver
 * for whoever opened it. Operations that change something mostly go through Note, which appends
 * their name and numbers to calls; those that ask for something answer from units, routings and
 * the clock fields, with Give copying the record out. Units are found by their index in units or,
 * through Find, by hardware ID. Events go the other way, from Notify to the single registered
 * callback.
 */
#include "support/RecordingDriver.h"

#include "device-info/DriverAccess.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <gtest/gtest.h>

namespace
{
// The opener captures nothing, so it reaches the driver through this pointer. There is room for
// one driver at a time.
RecordingDriver* current = nullptr;

// Copies no more than the smaller of the two sizes: of a record of 40 bytes, a caller with size 24
// gets the first 24, and one with size 64 gets 40 and keeps its own bytes after them.
template <typename Record>
ZTK2Status Give (const Record& record, Record* to, uint32_t size)
{
    std::memcpy ((void*) to, &record, std::min<size_t> (size, sizeof (record)));
    return kZTK2OK;
}

// The bit pattern of the float, so that a level fits among the integer arguments of a call and
// compares exactly: 1.0f becomes 0x3F800000.
uint32_t Bits (float level)
{
    uint32_t bits;
    std::memcpy (&bits, &level, sizeof (bits));
    return bits;
}
} // namespace

RecordingDriver::RecordingDriver()
{
    current = this;
    DriverAccess::SetOpener (
        [] (const char*, uint32_t, ZTK2Status* status, uint32_t) -> IZTK2Driver*
        {
            if (status != nullptr)
                *status = kZTK2OK;
            // Each opening counts as one reference, which the caller has to give back with
            // Release; the destructor checks that.
            current->AddRef();
            return current;
        });
}

// The opener goes before current is cleared, because it dereferences current. The count starts at
// 0 and is 0 again only when each AddRef had its Release.
RecordingDriver::~RecordingDriver()
{
    EXPECT_EQ (references, 0) << "somebody still holds the driver";
    DriverAccess::SetOpener (nullptr);
    current = nullptr;
}

// The reference points into the vector, so it holds only until the next AddUnit or RemoveUnit. A
// test can use it at once to change the record or the readback words.
RecordingDriver::Unit& RecordingDriver::AddUnit (uint64_t hardwareID, ZTK2DeviceType type, uint32_t numDSPs)
{
    Unit unit;
    unit.info.recordSize = sizeof (unit.info);
    unit.info.type = type;
    unit.info.numDSPs = numDSPs;
    unit.info.hardwareID = unit.info.hardwareIDCopy = hardwareID;
    unit.info.driverVersion = kZTK2DriverVersionWord;
    unit.info.allocationEnabled = unit.info.present = 1;
    unit.readback[1] = 1; // a record whose exclusive-or is 0 would be taken for an empty one
    units.push_back (unit);
    return units.back();
}

// The units behind the removed one move up, so their device indexes drop by one. An unknown ID
// changes nothing.
void RecordingDriver::RemoveUnit (uint64_t hardwareID)
{
    const auto same = [hardwareID] (const Unit& unit) { return unit.info.hardwareID == hardwareID; };
    units.erase (std::remove_if (units.begin(), units.end(), same), units.end());
}

// Without a registered callback the event is dropped, not kept for a later one.
void RecordingDriver::Notify (uint32_t event)
{
    if (callback != nullptr)
        callback (event, nullptr, callbackContext);
}

// Returns copies in the order in which the calls came, so they outlast a later ForgetCalls.
std::vector<RecordingDriver::Call> RecordingDriver::CallsTo (const std::string& operation) const
{
    std::vector<Call> found;
    for (const auto& call : calls)
        if (call.operation == operation)
            found.push_back (call);
    return found;
}

// Succeeds in every case, so an operation without conditions can simply end with it. Operations
// that may refuse call it first and return their own status, which keeps the refused call on
// record too.
ZTK2Status RecordingDriver::Note (const char* operation, std::vector<uint64_t> arguments)
{
    calls.push_back ({ operation, std::move (arguments) });
    return kZTK2OK;
}

// Null when no unit has that ID; callers turn this into kZTK2ErrInvalidHardwareID.
RecordingDriver::Unit* RecordingDriver::Find (uint64_t hardwareID)
{
    for (auto& unit : units)
        if (unit.info.hardwareID == hardwareID)
            return &unit;
    return nullptr;
}

//======================================================================================================================
ZTK2Status RecordingDriver::QueryInterface (ZTK2Interface id, void** object)
{
    // The class has two interface bases, and a void pointer can't be adjusted later, so the cast
    // has to pick the right base here. A known interface goes out with a reference for the caller;
    // for others the pointer is null and the count stays as it is.
    const bool known = id == kIZTK2MixerProgress;
    *object = known ? static_cast<IZTK2MixerProgress*> (this) : nullptr;
    if (known)
        AddRef();
    return known ? kZTK2OK : kZTK2ErrInvalidInterface;
}

uint32_t RecordingDriver::AddRef() { return (uint32_t) ++references; }
// Only counts: the object belongs to the test and isn't deleted when the count reaches 0.
uint32_t RecordingDriver::Release() { return (uint32_t) --references; }

ZTK2Status RecordingDriver::SetSessionFormat (uint32_t rate, uint32_t block)
{
    return Note ("SetSessionFormat", { rate, block });
}

ZTK2Status RecordingDriver::LoadFirmware (uint32_t device, void*, uint32_t size)
{
    // The firmware itself isn't kept, only its size.
    return Note ("LoadFirmware", { device, size });
}

ZTK2Status RecordingDriver::GetSystemInfo (ZTK2SystemInfo* info, uint32_t size)
{
    ZTK2SystemInfo record{};
    // Echoes the size that the caller passed, while Give still limits what is copied.
    record.recordSize = size;
    record.numDevices = (uint32_t) units.size();
    record.driverVersion = kZTK2DriverVersion;
    record.numSessions = 1;
    record.loadLimit = 10000;
    record.buildNumber = kZTK2BuildNumber;
    return Give (record, info, size);
}

ZTK2Status RecordingDriver::GetDeviceInfo (uint32_t device, ZTK2DeviceInfo* info, uint32_t size)
{
    // The device is an index into units, unlike the hardware ID that the next method takes.
    return device < units.size() ? Give (units[device].info, info, size) : kZTK2ErrInvalidDevice;
}

ZTK2Status RecordingDriver::GetDeviceInfoForHwID (uint64_t hardwareID, ZTK2DeviceInfo* info, uint32_t size)
{
    const auto* unit = Find (hardwareID);
    return unit != nullptr ? Give (unit->info, info, size) : kZTK2ErrInvalidHardwareID;
}

ZTK2Status RecordingDriver::GetDSPInfo (uint32_t device, uint32_t dsp, ZTK2DSPInfo* info, uint32_t size)
{
    // The device is tested first, since units[device] may only be read if it exists. A unit with 4
    // DSPs answers for 0 to 3.
    if (device >= units.size() || dsp >= units[device].info.numDSPs)
        return kZTK2ErrInvalidDSP;
    ZTK2DSPInfo record{};
    record.codeSize = record.pm.size = record.dm.size = record.sdram.size = 1000;
    // Load and state come from the driver's fields, so each DSP of each unit reports the same.
    record.load = dspLoad;
    record.state = dspState;
    return Give (record, info, size);
}

// Ordinary heap memory, to be given back through FreeDMABuffer, which calls the matching free.
void* RecordingDriver::AllocateDMABuffer (uint32_t size) { return std::malloc (size); }

ZTK2Status RecordingDriver::FreeDMABuffer (void* buffer)
{
    std::free (buffer);
    return kZTK2OK;
}

ZTK2Status RecordingDriver::SetLoadLimit (uint32_t limit, uint32_t realTime)
{
    return Note ("SetLoadLimit", { limit, realTime });
}

ZTK2Status RecordingDriver::AdjustAllocation (uint32_t kind) { return Note ("AdjustAllocation", { kind }); }

ZTK2Status RecordingDriver::SetAllocationEnabled (uint32_t device, uint32_t on)
{
    return Note ("SetAllocationEnabled", { device, on });
}

ZTK2Status RecordingDriver::SetGlobalBypass (uint32_t on) { return Note ("SetGlobalBypass", { on }); }

//======================================================================================================================
ZTK2Status RecordingDriver::SetMixerBusEnable (uint64_t id, uint32_t bus, uint32_t on)
{
    return Note ("SetMixerBusEnable", { id, bus, on });
}

ZTK2Status RecordingDriver::SetMixerBusParam (uint64_t id, uint32_t input, uint32_t bus, uint32_t side,
                                              float level)
{
    return Note ("SetMixerBusParam", { id, input, bus, side, Bits (level) });
}

ZTK2Status RecordingDriver::SetMixerBusParams (uint64_t id, uint32_t input, const uint32_t* buses,
                                               uint32_t count, const uint32_t* sides, const float* levels)
{
    // After the three leading numbers come three for each bus, so a call for two buses has 3 + 2 *
    // 3 = 9 arguments.
    std::vector<uint64_t> arguments = { id, input, count };
    for (uint32_t i = 0; i < count; ++i)
        arguments.insert (arguments.end(), { buses[i], sides[i], Bits (levels[i]) });
    return Note ("SetMixerBusParams", std::move (arguments));
}

ZTK2Status RecordingDriver::SetMixerInputParam (uint64_t id, uint32_t input, uint32_t parameter,
                                                int32_t value)
{
    // The value is widened with its sign: -1 is noted as 0xFFFFFFFFFFFFFFFF, not as 0xFFFFFFFF. An
    // expected call has to be written with the same casts.
    return Note ("SetMixerInputParam", { id, input, parameter, (uint64_t) (int64_t) value });
}

ZTK2Status RecordingDriver::SetMixerOtherParam (uint64_t id, uint32_t parameter, int32_t value)
{
    return Note ("SetMixerOtherParam", { id, parameter, (uint64_t) (int64_t) value });
}

ZTK2Status RecordingDriver::GetMixerReadback (uint64_t id, uint32_t count, uint32_t first, uint32_t* words)
{
    auto* unit = Find (id);
    if (unit == nullptr)
        return kZTK2ErrInvalidHardwareID;
    if (count + first > kZTK2NumReadbackWords)
        return kZTK2ErrInvalidParameter;

    // Worked out anew on each reading, as a test may have changed words 0 to 37 since. Word 38 is
    // their exclusive-or and word 39 its complement: with word 1 at 1 and the rest 0, they are 1
    // and 0xFFFFFFFE. This comes before the copy, so a reading of just the last words gets them
    // fresh as well.
    auto* all = unit->readback;
    all[38] = 0;
    for (int i = 0; i < 38; ++i)
        all[38] ^= all[i];
    all[39] = ~all[38];
    std::copy_n (all + first, count, words);
    return kZTK2OK;
}

ZTK2Status RecordingDriver::AckMixerSampleRateChange (uint64_t id, uint32_t rate)
{
    return Note ("AckMixerSampleRateChange", { id, rate });
}

ZTK2Status RecordingDriver::SetMaximumDelayComp (uint32_t samples)
{
    return Note ("SetMaximumDelayComp", { samples });
}

//======================================================================================================================
ZTK2Status RecordingDriver::GetAudioDeviceInfo (ZTK2AudioDeviceInfo* info, uint32_t size)
{
    if (units.empty())
        return kZTK2ErrNoAudioDevices;

    ZTK2AudioDeviceInfo record{};
    // A clock master of 0 means that none was chosen, and the first unit is reported.
    record.hardwareID = clockMaster != 0 ? clockMaster : units[0].info.hardwareID;
    record.numClockSources = (uint32_t) clockSources.size();
    record.clockSource = clockSource;
    record.sampleRateCode = (uint32_t) sampleRate;
    record.sampleRateHz = ZTK2SampleRateToHz (sampleRate);
    record.infoWord = rateCapabilities;
    record.numUnits = (uint32_t) units.size();
    return Give (record, info, size);
}

ZTK2Status RecordingDriver::GetAudioClockSourceInfo (uint32_t index, ZTK2ClockSourceInfo* info, uint32_t size)
{
    return index < clockSources.size() ? Give (clockSources[index], info, size) : kZTK2ErrInvalidParameter;
}

ZTK2Status RecordingDriver::GetAudioChannelInfo (uint32_t, uint32_t, ZTK2ChannelInfo*, uint32_t)
{
    return kZTK2ErrInvalidChannelIndex;
}

ZTK2Status RecordingDriver::SetAudioSampleRate (ZTK2SampleRate rate)
{
    // Noted before the check, so that an attempt without units can be seen too.
    Note ("SetAudioSampleRate", { (uint64_t) rate });
    if (units.empty())
        return kZTK2ErrNoAudioDevices;
    // Stored before the event goes out: the callback runs inside this call, and if it asks for the
    // rate it has to get the new one.
    sampleRate = rate;
    Notify (103);
    return kZTK2OK;
}

ZTK2Status RecordingDriver::SetAudioClockMaster (uint64_t id)
{
    clockMaster = id;
    return Note ("SetAudioClockMaster", { id });
}

ZTK2Status RecordingDriver::SetAudioClock (ZTK2ClockSource source, ZTK2ClockMode mode)
{
    // The source is kept and reported by GetAudioDeviceInfo; the mode is only noted.
    clockSource = source;
    return Note ("SetAudioClock", { source, mode });
}

ZTK2Status RecordingDriver::SetAudioAdditionalLatency (uint32_t input, uint32_t output)
{
    return Note ("SetAudioAdditionalLatency", { input, output });
}

ZTK2Status RecordingDriver::AddNotificationCallback (ZTK2NotificationCallback function, void* context)
{
    // There is one place for a callback. The same function with the same context may register
    // again; another pair is refused until the first is removed.
    if (callback != nullptr && (callback != function || callbackContext != context))
        return kZTK2ErrInvalidParameter;
    callback = function;
    callbackContext = context;
    return kZTK2OK;
}

ZTK2Status RecordingDriver::RemoveNotificationCallback (ZTK2NotificationCallback function, void* context)
{
    if (callback != function || callbackContext != context)
        return kZTK2ErrInvalidParameter;
    // A null function marks the place as free; the old context is overwritten by the next
    // registration.
    callback = nullptr;
    return kZTK2OK;
}

//======================================================================================================================
ZTK2Status RecordingDriver::SetDriverParameter (ZTK2DriverParameter parameter, uint64_t value)
{
    return Note ("SetDriverParameter", { parameter, value });
}

ZTK2Status RecordingDriver::SetDriverIoRoutings (uint32_t direction, uint32_t first,
                                                 const ZTK2DriverIoRouting* records, uint32_t count)
{
    Note ("SetDriverIoRoutings", { direction, first, count });
    if (direction >= kZTK2NumDirections || first + count > kZTK2MaxRoutings)
        return kZTK2ErrInvalidParameter;
    auto& table = routings[direction];
    // The table grows if needed but never shrinks here. With 4 entries, first 6 and count 3 it
    // becomes 9 long: entries 4 and 5 are value-initialized, 6 to 8 are written.
    table.resize (std::max<size_t> (table.size(), first + count));
    std::copy_n (records, count, table.begin() + first);
    return kZTK2OK;
}

ZTK2Status RecordingDriver::GetDriverIoRoutings (uint32_t direction, uint32_t first,
                                                 ZTK2DriverIoRouting* records, uint32_t* count)
{
    // Notes the count that was asked for, before it is overwritten with the count delivered.
    Note ("GetDriverIoRoutings", { direction, first, *count });
    const auto& table = routings[direction];
    // With 10 entries and first at 8, 2 are available, so a count of 5 becomes 2. From first 10 on
    // it is 0, which also keeps the subtraction from wrapping round.
    const auto available = first < table.size() ? (uint32_t) table.size() - first : 0;
    *count = std::min (*count, available);
    // An iterator may not be moved past the end even to copy nothing, so the offset is 0 when
    // nothing is available.
    std::copy_n (table.begin() + (available > 0 ? first : 0), *count, records);
    return kZTK2OK;
}

ZTK2Status RecordingDriver::SetDriverIoRoutingCount (uint32_t direction, uint32_t count)
{
    // Cuts the table or extends it with value-initialized entries; 0 empties it.
    routings[direction].resize (count);
    return Note ("SetDriverIoRoutingCount", { direction, count });
}
