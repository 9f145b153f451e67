#include "engine/services/ZTK2PcieInterface.h"

#include "device-info/DriverAccess.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/root/DMixer.h"
#include "interface/ZTK2Selectors.h"
#include "library/ZTK2PluginSupport.h"

namespace
{
constexpr uint32_t clientVersion = 12;
constexpr uint32_t stateRecordSize = 164;
constexpr unsigned noUndo = 8; // set flag of changes that come from the hardware

constexpr struct
{
    ZTK2SampleRate code;
    const char* name;
    int capabilityBit; // -1: every unit has the rate
} clocks[] = { { 0, "32 kHz", 0 }, { 1, "44.1 kHz", -1 }, { 2, "48 kHz", -1 }, { 3, "88.2 kHz", 3 },
               { 4, "96 kHz", 4 }, { 5, "176.4 kHz", 5 }, { 6, "192 kHz", 6 } };

/** The messages that each driver event becomes. */
constexpr struct
{
    uint32_t event;
    const char* messages[3];
} eventMessages[] = { { kZTK2EventDeviceAdded,
                        { "Bus-mount", "Device-update_clock", "Device-update_locked" } },
                      { kZTK2EventClockStatus, { "Device-update_locked" } },
                      { kZTK2EventSampleRate, { "Device-update_clock", "Bus-update_io_size_caps" } },
                      { kZTK2EventClockSource, { "Bus-update_sync" } },
                      { kZTK2EventClockMaster, { "Bus-update_sync_names", "Bus-update_sync" } } };

constexpr const char* allMessages[] = { "Bus-update_master",        "Bus-update_rate_readonly",
                                        "Bus-update_sync_readonly", "Bus-update_clock_caps",
                                        "Device-update_locked",     "Bus-update_sync_names",
                                        "Bus-update_sync",          "Bus-update_op_mode",
                                        "Bus-update_io_size_caps",  "Bus-update_io_size" };

void SetStreaming (bool streaming)
{
    juce::MessageManager::callAsync (
        [streaming]
        {
            if (auto* root = CMxMixerTree::get().GetRoot())
                root->SetBool (DMixer::kPropAudioStreaming, streaming, noUndo);
        });
}

/** Brings driver events to the thread that owns the tree. */
void PostToMessageThread (void (*task) (void*), void* argument, void*)
{
    juce::MessageManager::callAsync ([task, argument] { task (argument); });
}
} // namespace

ZTK2PcieInterface::~ZTK2PcieInterface() { Uninitialize(); }

bool ZTK2PcieInterface::Initialize (ZTDeviceManager*)
{
    ZTK2Status status = kZTK2OK;
    driver = DriverAccess::Open (DriverAccess::ClientName(), clientVersion, &status, 1);
    if (driver == nullptr || ZTFAILED (status))
        return false;
    SetZTK2ThreadExecutor (PostToMessageThread, nullptr);
    if (ZTFAILED (driver->AddNotificationCallback (_notifyCallback, this)))
        return false;

    // Without an audio device the driver stays open, so that an event can tell of the first one.
    ZTK2AudioDeviceInfo probe{};
    if (driver->GetAudioDeviceInfo (&probe, sizeof (probe)) != kZTK2OK)
        return true;

    ReadAudioDeviceInfo();
    sendActionMessage ("Bus-mount");
    _sendAllMessages();
    return true;
}

void ZTK2PcieInterface::Uninitialize()
{
    if (driver == nullptr)
        return;
    driver->RemoveNotificationCallback (_notifyCallback, this);
    driver->Release();
    driver = nullptr;

    const juce::ScopedLock lock (stateLock);
    state.online = false;
}

//======================================================================================================================
void ZTK2PcieInterface::_notifyCallback (uint32_t event, void*, void* context)
{
    if (context != nullptr)
        static_cast<ZTK2PcieInterface*> (context)->_handleEvent (event);
}

void ZTK2PcieInterface::_handleEvent (uint32_t event)
{
    ReadAudioDeviceInfo();

    if (event == kZTK2EventStreamingStarted || event == kZTK2EventStreamingStopped)
        SetStreaming (event == kZTK2EventStreamingStarted);

    for (const auto& row : eventMessages)
        if (row.event == event)
            for (const auto* message : row.messages)
                if (message != nullptr)
                    sendActionMessage (message);
}

bool ZTK2PcieInterface::ReadAudioDeviceInfo()
{
    ZTK2AudioDeviceInfo info{};
    const bool online = driver->GetAudioDeviceInfo (&info, stateRecordSize) == kZTK2OK;

    const juce::ScopedLock lock (stateLock);
    state.online = online;
    if (online)
    {
        state.info = info;
        state.clock = (ZTK2SampleRate) info.sampleRateCode;
        state.sync = info.clockSource;
    }
    return online;
}

ZTK2PcieInterface::State ZTK2PcieInterface::GetState() const
{
    const juce::ScopedLock lock (stateLock);
    return state;
}

void ZTK2PcieInterface::_sendAllMessages()
{
    for (const auto* message : allMessages)
        sendActionMessage (message);
}

void ZTK2PcieInterface::UpdateAll (bool everything)
{
    if (everything)
        _sendAllMessages();
}

//======================================================================================================================
bool ZTK2PcieInterface::SetClock (ZTK2SampleRate rate)
{
    if (driver == nullptr)
        return false;

    const bool refused = ZTFAILED (driver->SetAudioSampleRate (rate)) && IsOnline();
    if (refused)
        ReadAudioDeviceInfo(); // what the units go on with
    else
    {
        const juce::ScopedLock lock (stateLock);
        state.clock = rate;
    }
    sendActionMessage ("Device-update_clock");
    return ! refused;
}

ZTK2SampleRate ZTK2PcieInterface::GetClock()
{
    const auto now = GetState();
    return now.online ? now.clock : -1;
}

void ZTK2PcieInterface::SetSync (ZTK2ClockSource source)
{
    if (driver == nullptr || ! IsOnline())
        return;
    driver->SetAudioClock (source, 0);
    const juce::ScopedLock lock (stateLock);
    state.sync = source;
}

int ZTK2PcieInterface::GetSync()
{
    const auto now = GetState();
    return now.online ? (int) now.sync : -1;
}

juce::StringPairArray ZTK2PcieInterface::GetSyncNames()
{
    juce::StringPairArray names;
    const auto now = GetState();
    for (uint32_t index = 0; driver != nullptr && index < now.info.numClockSources; ++index)
    {
        ZTK2ClockSourceInfo source{};
        if (driver->GetAudioClockSourceInfo (index, &source, sizeof (source)) == kZTK2OK)
            names.set (
                juce::String::fromUTF8 (source.name, (int) ::strnlen (source.name, sizeof (source.name))),
                juce::String (source.source));
    }
    return names;
}

void ZTK2PcieInterface::SetAdditionalLatency (unsigned input, unsigned output)
{
    if (driver != nullptr)
        driver->SetAudioAdditionalLatency (input, output);
    additionalInputLatency = input;
    additionalOutputLatency = output;
}

unsigned ZTK2PcieInterface::GetAdditionalInputLatency() { return IsOnline() ? additionalInputLatency : 0; }
unsigned ZTK2PcieInterface::GetAdditionalOutputLatency() { return IsOnline() ? additionalOutputLatency : 0; }

juce::StringPairArray ZTK2PcieInterface::GetClockNames()
{
    juce::StringPairArray names;
    const auto capabilities = GetState().info.infoWord;
    for (const auto& clock : clocks)
        if (clock.capabilityBit < 0 || (capabilities >> clock.capabilityBit & 1) != 0)
            names.set (clock.name, juce::String (clock.code));
    return names;
}

bool ZTK2PcieInterface::GetLockedState() { return GetState().info.lockState == 0; }
bool ZTK2PcieInterface::IsMasterClockSource (juce::uint64 id) { return GetState().info.hardwareID == id; }

void ZTK2PcieInterface::SetMasterClockSource (juce::uint64 id)
{
    constexpr juce::uint64 none = ~(juce::uint64) 0;
    if (driver != nullptr)
        driver->SetAudioClockMaster (id);

    const juce::ScopedLock lock (stateLock);
    if (id != none)
        state.info.hardwareID = id;
}

bool ZTK2PcieInterface::IsOnline() { return GetState().online; }
juce::String ZTK2PcieInterface::GetDeviceNameFromGuid (juce::uint64) { return "Corvane"; }
