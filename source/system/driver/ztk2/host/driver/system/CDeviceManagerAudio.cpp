#include "driver/system/CDeviceManager.h"
#include "interface/ZTK2Models.h"
#include "interface/ZTK2Selectors.h"
#include <algorithm>
#include <cstring>

#define ZTLOG_FILE 0x2A
#define ZTLOG_FACILITY kZTK2FacDeviceManager

namespace
{
constexpr uint32_t kMaxLinkedUnits = 4;

/** Clock sources that a unit has only in company. */
constexpr ZTK2ClockSource kSourceWordClock = 7;
constexpr ZTK2ClockSource kSourcePeerLink = 10;
constexpr ZTK2ClockSource kSourceSmallUnit = 6;
constexpr ZTK2DeviceType kSmallUnit = 11;

/** The phase at which a unit's clock meets the master's, from what the link between them delays. */
uint32_t pllPhaseFor (ZTK2SampleRate rate, uint64_t latency, ZTK2DeviceType master, ZTK2DeviceType peer)
{
    constexpr double divisors[] = { 88, 81, 88, 81, 88, 81 };
    constexpr double periods[] = { 22675, 20833, 11337, 10416, 5668, 5208 };
    const uint32_t index = ZTK2SampleRateToHz (rate) != 0 ? uint32_t (rate - 1) : 1;
    const double latencyFactor = ZTK2Models::Has (master, ZTK2Model::sixDSPs) ? 5.09 : 8;
    double periodFactor = ZTK2Models::Has (peer, ZTK2Model::sixDSPs) ? 1.0 : 0.5;
    const auto compute = [&]
    { return (periods[index] * periodFactor - double (latency) * latencyFactor) / divisors[index]; };

    double pllPhase = compute();
    while ((pllPhase < 0 || pllPhase > 255) && periodFactor < 3.5)
    {
        periodFactor += 1;
        pllPhase = compute();
    }
    if (pllPhase < 255)
        pllPhase += 0.5;
    ZTASSERT (pllPhase >= 0. && pllPhase < 256.);
    return uint32_t (std::clamp (pllPhase, 0.0, 255.0));
}
} // namespace

void CDeviceManager::RoutingInfo::forgetChannels()
{
    std::fill (std::begin (devices), std::end (devices), kNone);
    std::fill (std::begin (channels), std::end (channels), kNone);
}

// ---- the units' audio sides ----

CDeviceManager::Extensions CDeviceManager::AudioExtensions() const
{
    const CZTLock held (m_mutex);
    return m_extensions;
}

uint32_t CDeviceManager::NumAudioDevices() const
{
    const CZTLock held (m_mutex);
    return uint32_t (m_extensions.size());
}

CZTRef<IZTK2AudioExtension> CDeviceManager::AudioExtensionByHwID (uint64_t hardwareID) const
{
    for (const auto& extension : AudioExtensions())
        if (extension->HWID() == hardwareID)
            return extension;
    return nullptr;
}

bool CDeviceManager::IsAudioDeviceHwID (uint64_t hardwareID) const
{
    return AudioExtensionByHwID (hardwareID) != nullptr;
}

void CDeviceManager::addAudioExtension (IZTK2AudioExtension* extension)
{
    const CZTLock changing (m_clockMutex);
    {
        const CZTLock held (m_mutex);
        m_extensions.emplace_back (extension);
        const auto device = uint32_t (m_extensions.size() - 1);
        for (uint32_t direction = 0; direction < kZTK2NumDirections; ++direction)
            if (m_routings[direction].clientDefined)
                _activateRoutings (device, direction);
            else
                _populateRoutingInfo (device, direction);
        publishStreamPlan();
    }
    installMasterCallbacks();
    _configurePeerToPeerAudioRoutings();
}

void CDeviceManager::removeAudioExtension (IZTK2AudioExtension* extension)
{
    extension->DisableNotifications();
    extension->SetNotificationCallback (nullptr, nullptr);
    extension->SetTransportCallback (nullptr, nullptr);

    const CZTLock changing (m_clockMutex);
    bool last;
    {
        const CZTLock held (m_mutex);
        m_extensions.erase (std::remove_if (m_extensions.begin(), m_extensions.end(),
                                            [extension] (const auto& other)
                                            { return other.get() == extension; }),
                            m_extensions.end());
        last = m_extensions.empty();
        rebuildRoutings();
    }
    if (last)
    {
        m_phaseTimer->Stop();
        return;
    }
    installMasterCallbacks();
    _configurePeerToPeerAudioRoutings();
}

void CDeviceManager::installMasterCallbacks()
{
    const Extensions extensions = AudioExtensions();
    for (size_t i = 1; i < extensions.size(); ++i)
    {
        extensions[i]->SetNotificationCallback (nullptr, nullptr);
        extensions[i]->SetTransportCallback (nullptr, nullptr);
    }
    if (extensions.empty())
        return;
    extensions[0]->SetNotificationCallback (extensionNotification, this);
    extensions[0]->SetTransportCallback (extensionTransport, this);
}

// ---- which channel of the operating system is which channel of a unit ----

void CDeviceManager::_populateRoutingInfo (uint32_t device, uint32_t direction)
{
    IZTK2AudioExtension& extension = *m_extensions[device];
    RoutingInfo& table = m_routings[direction];
    ZTK2ChannelInfo channel{};
    for (uint32_t i = 0; ZTSUCCEEDED (extension.GetChannelInfo (direction, i, &channel)); ++i)
    {
        if (table.count == kZTK2MaxRoutings)
        {
            ZTLOG (1, direction, i);
            ZTASSERT (0);
            return;
        }
        const uint32_t entry = table.count++;
        table.entries[entry] = { extension.HWID(), channel.channelID, 0, {} };
        std::memcpy (table.entries[entry].name, channel.name, sizeof (channel.name));
        table.devices[entry] = uint8_t (device);
        table.channels[entry] = uint8_t (i);
    }
}

void CDeviceManager::_activateRoutings (uint32_t device, uint32_t direction)
{
    const RoutingInfo& table = m_routings[direction];
    for (uint32_t i = 0; i < table.count; ++i)
        if (table.entries[i].hardwareID == m_extensions[device]->HWID())
            resolveRouting (direction, i);
}

/** Finds the unit and channel that an entry names. */
void CDeviceManager::resolveRouting (uint32_t direction, uint32_t index)
{
    RoutingInfo& table = m_routings[direction];
    table.devices[index] = table.channels[index] = RoutingInfo::kNone;
    for (size_t device = 0; device < m_extensions.size(); ++device)
    {
        if (m_extensions[device]->HWID() != table.entries[index].hardwareID)
            continue;
        const uint32_t channel =
            m_extensions[device]->FindIndexForChannelID (direction, table.entries[index].channelID);
        if (channel == IZTK2AudioExtension::kNoChannel)
            return;
        table.devices[index] = uint8_t (device);
        table.channels[index] = uint8_t (channel);
        return;
    }
}

void CDeviceManager::rebuildRoutings()
{
    for (uint32_t direction = 0; direction < kZTK2NumDirections; ++direction)
    {
        RoutingInfo& table = m_routings[direction];
        table.forgetChannels();
        if (! table.clientDefined)
            table.count = 0;
        for (uint32_t device = 0; device < m_extensions.size(); ++device)
            if (table.clientDefined)
                _activateRoutings (device, direction);
            else
                _populateRoutingInfo (device, direction);
    }
    publishStreamPlan();
}

ZTK2Status CDeviceManager::SetDriverIoRoutings (uint32_t direction, uint32_t first,
                                                const ZTK2DriverIoRouting* routings, uint32_t count)
{
    if (direction >= kZTK2NumDirections)
        return kZTK2ErrInvalidParameter;
    bool renamed = false;
    {
        const CZTLock held (m_mutex);
        RoutingInfo& table = m_routings[direction];
        if (uint64_t (first) + count > table.count)
            return kZTK2ErrInvalidArgument;
        for (uint32_t i = 0; i < count; ++i)
        {
            ZTK2DriverIoRouting& entry = table.entries[first + i];
            if ((routings[i].flags & kZTK2RoutingSetChannel) != 0)
            {
                table.clientDefined = true;
                entry.hardwareID = routings[i].hardwareID;
                entry.channelID = routings[i].channelID;
                entry.flags = 0;
                resolveRouting (direction, first + i);
            }
            if ((routings[i].flags & kZTK2RoutingSetName) != 0
                && std::strncmp (entry.name, routings[i].name, sizeof (entry.name)) != 0)
            {
                std::memcpy (entry.name, routings[i].name, sizeof (entry.name));
                entry.name[sizeof (entry.name) - 1] = 0;
                renamed = true;
            }
        }
        publishStreamPlan();
    }
    if (renamed)
        _notifyClients (kZTK2EventChannelConfiguration, 0);
    return kZTK2OK;
}

ZTK2Status CDeviceManager::GetDriverIoRoutings (uint32_t direction, uint32_t first,
                                                ZTK2DriverIoRouting* routings, uint32_t* count) const
{
    if (direction >= kZTK2NumDirections)
        return kZTK2ErrInvalidParameter;
    const CZTLock held (m_mutex);
    const RoutingInfo& table = m_routings[direction];
    *count = first < table.count ? std::min (*count, table.count - first) : 0;
    std::copy_n (table.entries + std::min (first, table.count), *count, routings);
    return kZTK2OK;
}

ZTK2Status CDeviceManager::SetDriverIoRoutingCount (uint32_t direction, uint32_t count)
{
    if (direction >= kZTK2NumDirections)
        return kZTK2ErrInvalidParameter;
    if (count > kZTK2MaxRoutings)
        return kZTK2ErrInvalidChannelCount;
    const bool isRecording = m_recordings->IsSoundCardRecording();
    if (const CZTLock held (m_mutex); isRecording && m_routings[direction].count != count)
        return kZTK2ErrDeviceOffline;
    const bool alreadyChanging = m_ioCountChanging.exchange (true);
    bool changed;
    {
        const CZTLock held (m_mutex);
        RoutingInfo& table = m_routings[direction];
        changed = table.count != count;
        for (uint32_t i = table.count; i < count; ++i)
        {
            table.entries[i] = { 0, RoutingInfo::kNone, 0, {} };
            table.devices[i] = table.channels[i] = RoutingInfo::kNone;
        }
        table.count = count;
        publishStreamPlan();
    }
    if (changed)
        _notifyClients (kZTK2EventChannelConfiguration, 0); // the audio engine answers with NewIOCountReady()
    else if (! alreadyChanging)
        m_ioCountChanging = false;
    return kZTK2OK;
}

// ---- information ----

ZTK2Status CDeviceManager::GetAudioDeviceInfo (ZTK2AudioDeviceInfo* info) const
{
    *info = {};
    const CZTLock held (m_mutex);
    ZTK2Status status = kZTK2ErrNoAudioDevices;
    if (! m_extensions.empty())
    {
        status = m_extensions[0]->GetAudioDeviceInfo (info);
        info->additionalOutputLatency = m_additionalLatencies[1];
        info->additionalInputLatency = m_additionalLatencies[0];
        info->numUnits = uint32_t (m_extensions.size());
        for (size_t i = 0; i < m_extensions.size(); ++i)
            info->unitIDs[i] = m_extensions[i]->HWID();
    }
    info->numOutputs = m_routings[kZTK2Output].count;
    info->numInputs = m_routings[kZTK2Input].count;
    std::snprintf (info->name, sizeof (info->name), "ZTK2 Audio");
    return status;
}

ZTK2Status CDeviceManager::GetAudioDeviceInfo (uint64_t hardwareID, ZTK2AudioDeviceInfo* info) const
{
    const auto extension = AudioExtensionByHwID (hardwareID);
    return extension != nullptr ? extension->GetAudioDeviceInfo (info) : kZTK2ErrInvalidHardwareID;
}

ZTK2Status CDeviceManager::GetAudioClockSourceInfo (uint32_t index, ZTK2ClockSourceInfo* info) const
{
    const Extensions extensions = AudioExtensions();
    return ! extensions.empty() ? extensions[0]->GetClockSourceInfo (index, info) : kZTK2ErrNoAudioDevices;
}

bool CDeviceManager::ClockSourceIsAvailable (const ZTK2ClockSourceInfo& source) const
{
    if (source.source == kSourcePeerLink)
        return false;
    const CZTLock held (m_mutex);
    return std::all_of (m_units.begin(), m_units.end(),
                        [&source] (const auto& unit)
                        { return unit->device->ClockSourceIsAvailable (source); });
}

ZTK2Status CDeviceManager::GetAudioChannelInfo (uint32_t direction, uint32_t index,
                                                ZTK2ChannelInfo* info) const
{
    if (direction >= kZTK2NumDirections)
        return kZTK2ErrInvalidParameter;
    const CZTLock held (m_mutex);
    const RoutingInfo& table = m_routings[direction];
    if (index >= table.count)
        return kZTK2ErrInvalidChannelIndex;
    const ZTK2DriverIoRouting& entry = table.entries[index];
    *info = { direction, index, entry.channelID >> 8, entry.channelID, {} };
    std::memcpy (info->name, entry.name, sizeof (info->name));
    return kZTK2OK;
}

ZTK2Status CDeviceManager::GetAudioChannelInfo (uint64_t hardwareID, uint32_t direction, uint32_t index,
                                                ZTK2ChannelInfo* info) const
{
    const auto extension = AudioExtensionByHwID (hardwareID);
    return extension != nullptr ? extension->GetChannelInfo (direction, index, info)
                                : kZTK2ErrInvalidHardwareID;
}

// ---- clocks ----

/** How a unit follows the master: by the cable that the mode names, by word clock, or over the link between
    units. */
ZTK2ClockSource CDeviceManager::clockSourceFor (IZTK2AudioExtension& extension, bool isMaster,
                                                ZTK2ClockSource source, ZTK2ClockMode mode) const
{
    constexpr ZTK2ClockMode wordClockMode = 1, sameSourceMode = 2;
    if (isMaster || mode == sameSourceMode)
        return source;
    if (extension.Type() == kSmallUnit)
        return mode == wordClockMode ? kSourceWordClock : kSourceSmallUnit;
    if (mode != wordClockMode)
        return kSourcePeerLink;
    ZTK2ClockSourceInfo info;
    for (uint32_t i = 0; ZTSUCCEEDED (extension.GetClockSourceInfo (i, &info)); ++i)
        if (info.source == kSourceWordClock)
            return kSourceWordClock;
    return kSourcePeerLink;
}

/** With the clock mutex held: the units answer within seconds, not at once. */
bool CDeviceManager::_setSampleClock (bool force)
{
    Extensions extensions;
    ZTK2SampleRate rate;
    ZTK2ClockSource source;
    ZTK2ClockMode mode;
    {
        const CZTLock held (m_mutex);
        extensions = m_extensions;
        rate = m_sampleRate;
        source = m_clockSource;
        mode = m_clockMode;
    }
    bool isMasterTold = false;
    for (size_t i = 0; i < extensions.size(); ++i)
    {
        const bool isTold = extensions[i]->SetSampleClock (
            clockSourceFor (*extensions[i], i == 0, source, mode), rate, force);
        isMasterTold |= isTold && i == 0;
    }
    startPhaseCorrection();
    return isMasterTold;
}

bool CDeviceManager::SetSampleRateToExtensions (ZTK2SampleRate rate)
{
    const CZTLock changing (m_clockMutex);
    {
        const CZTLock held (m_mutex);
        m_sampleRate = rate;
    }
    return _setSampleClock (false);
}

ZTK2Status CDeviceManager::SetAudioClock (ZTK2ClockSource source, ZTK2ClockMode mode)
{
    const CZTLock changing (m_clockMutex);
    {
        const CZTLock held (m_mutex);
        m_clockSource = source;
        m_clockMode = mode;
    }
    _setSampleClock (false);
    return kZTK2OK;
}

void CDeviceManager::ShareSampleClock()
{
    const CZTLock changing (m_clockMutex);
    _setSampleClock (false);
}

ZTK2Status CDeviceManager::CanSetAudioSampleRate (ZTK2SampleRate rate) const
{
    if (ZTK2SampleRateToHz (rate) == 0)
        return kZTK2ErrInvalidSampleRate;
    const bool isRecording = m_recordings->IsSoundCardRecording();
    const CZTLock held (m_mutex);
    return isRecording && rate != m_sampleRate ? kZTK2ErrDeviceOffline : kZTK2OK;
}

ZTK2Status CDeviceManager::SetAudioSampleRate (ZTK2SampleRate rate, bool quick)
{
    constexpr uint32_t settleMs = 300, retryMs = 200, stepMs = 10;
    constexpr int maxRetries = 3;
    if (const ZTK2Status status = CanSetAudioSampleRate (rate); ZTFAILED (status))
        return status;

    m_awaitedSampleRate = rate;
    // Only the master reports, and a rate that it has already is nothing to report.
    const bool mustAcknowledge = SetSampleRateToExtensions (rate);
    const uint32_t numUnits = NumAudioDevices();
    const auto waitForAcknowledgement = [this] (uint32_t milliseconds)
    {
        for (uint32_t waited = 0; waited < milliseconds && m_awaitedSampleRate != 0; waited += stepMs)
            CZTOS::Sleep (stepMs);
        return m_awaitedSampleRate == 0;
    };
    const bool reconfigure = quick && numUnits > 1;
    if (reconfigure)
        CZTOS::Sleep (settleMs * numUnits);
    else if (! quick && mustAcknowledge && numUnits > 0 && ! waitForAcknowledgement (settleMs))
        for (int retry = 0; retry < maxRetries; ++retry)
        {
            ZTLOG (2, rate, retry);
            SetSampleRateToExtensions (rate);
            if (waitForAcknowledgement (retryMs))
                break;
        }

    _notifyClients (kZTK2EventSampleRate, uint64_t (rate));
    if (reconfigure)
    {
        SetReconfigSleepTime (200);
        _notifyClients (kZTK2EventChannelConfiguration, 0);
    }
    return kZTK2OK;
}

ZTK2Status CDeviceManager::SetAudioClockMaster (uint64_t hardwareID)
{
    CZTLock changing (m_clockMutex);
    bool changed = false;
    {
        const CZTLock held (m_mutex);
        if (m_extensions.empty())
            return kZTK2ErrNoAudioDevice;
        const auto found =
            std::find_if (m_extensions.begin(), m_extensions.end(),
                          [hardwareID] (const auto& other) { return other->HWID() == hardwareID; });
        if (found == m_extensions.end())
            return kZTK2ErrInvalidHardwareID;
        changed = found != m_extensions.begin();
        std::swap (*found, m_extensions.front());
        if (changed)
            rebuildRoutings();
    }
    if (changed)
    {
        installMasterCallbacks();
        _configurePeerToPeerAudioRoutings();
    }
    _setSampleClock (changed); // units that keep their clock play on
    changing.unlock();         // the notified may change clocks themselves
    if (changed)
        _notifyClients (kZTK2EventClockMaster, hardwareID);
    return kZTK2OK;
}

ZTK2Status CDeviceManager::SetAudioAdditionalLatency (uint32_t input, uint32_t output)
{
    bool changed;
    {
        const CZTLock held (m_mutex);
        changed = m_additionalLatencies[0] != input || m_additionalLatencies[1] != output;
        m_additionalLatencies[0] = input;
        m_additionalLatencies[1] = output;
        for (const auto& unit : m_units)
            unit->device->SetAudioAdditionalLatency (input, output);
    }
    if (changed)
        _notifyClients (kZTK2EventLatency, 0);
    return kZTK2OK;
}

// ---- links between units ----

void CDeviceManager::PauseDevice (IZTK2Device* device)
{
    const CZTLock changing (m_clockMutex);
    bool first;
    {
        const CZTLock held (m_mutex);
        const auto unit = findUnit (device);
        if (unit == nullptr)
            return;
        first =
            std::none_of (m_units.begin(), m_units.end(), [] (const auto& other) { return other->paused; });
        unit->paused = true;
    }
    if (! first)
        return;
    const Extensions extensions = AudioExtensions();
    for (size_t i = 0; i < std::min<size_t> (extensions.size(), kMaxLinkedUnits); ++i)
        extensions[i]->ClearPeerToPeerAudioRoutings();
}

void CDeviceManager::ResumeDevice (IZTK2Device* device)
{
    const CZTLock changing (m_clockMutex);
    {
        const CZTLock held (m_mutex);
        if (const auto unit = findUnit (device))
            unit->paused = false;
    }
    _configurePeerToPeerAudioRoutings();
}

/** With the clock mutex held. Every unit streams to the master, and the master to every other unit. */
void CDeviceManager::_configurePeerToPeerAudioRoutings()
{
    Extensions linked;
    {
        const CZTLock held (m_mutex);
        if (std::any_of (m_units.begin(), m_units.end(), [] (const auto& unit) { return unit->paused; }))
            return;
        linked.assign (m_extensions.begin(),
                       m_extensions.begin()
                           + std::min<ptrdiff_t> (ptrdiff_t (m_extensions.size()), kMaxLinkedUnits));
    }
    for (const auto& extension : linked)
        extension->ClearPeerToPeerAudioRoutings();
    for (uint32_t i = 1; i < linked.size(); ++i)
    {
        linked[i]->RouteAudioToPeer (0, linked[0].get(), i - 1);
        linked[0]->RouteAudioToPeer (i - 1, linked[i].get(), 0);
    }
    for (const auto& extension : linked)
        extension->EnablePeerToPeer();
    startPhaseCorrection();
}

/** With the clock mutex held. The links need a while before their delay can be measured. */
void CDeviceManager::startPhaseCorrection()
{
    const Extensions extensions = AudioExtensions();
    if (extensions.size() < 2)
        return;
    for (size_t i = 0; i < std::min<size_t> (extensions.size(), kMaxLinkedUnits); ++i)
        extensions[i]->SetPllPhase (0);
    m_phaseTimer->Start();
}

void CDeviceManager::correctPhases()
{
    const CZTLock changing (m_clockMutex);
    const Extensions extensions = AudioExtensions();
    ZTK2SampleRate rate;
    {
        const CZTLock held (m_mutex);
        rate = m_sampleRate;
    }
    for (uint32_t i = 1; i < std::min<size_t> (extensions.size(), kMaxLinkedUnits); ++i)
    {
        uint64_t latency = 0;
        const ZTK2Status status = extensions[0]->GetPeerLatency (i - 1, &latency);
        const uint32_t phase = pllPhaseFor (rate, latency, extensions[0]->Type(), extensions[i]->Type());
        ZTLOG (3, status, latency, phase, extensions[i]->HWID());
        extensions[i]->SetPllPhase (phase);
    }
}

// ---- what the units say ----

void CDeviceManager::extensionNotification (IZTK2AudioExtension* extension, uint32_t event, uint64_t argument,
                                            void* manager)
{
    static_cast<CDeviceManager*> (manager)->_handleNotifications (extension, event, argument);
}

void CDeviceManager::_handleNotifications (IZTK2AudioExtension*, uint32_t event, uint64_t argument)
{
    {
        const CZTLock held (m_mutex);
        if (event == kZTK2EventClockSource)
            m_clockSource = ZTK2ClockSource (argument);
        if (event == kZTK2EventSampleRate)
        {
            const uint64_t arg = argument;
            ZTASSERT (ZTK2SampleRate (arg) == m_sampleRate);
        }
        const uint32_t direction = event == kZTK2EventInputChannels ? kZTK2Input : kZTK2Output;
        if (event == kZTK2EventInputChannels || event == kZTK2EventOutputChannels)
            for (uint32_t i = 0; i < m_routings[direction].count; ++i)
                resolveRouting (direction, i);
        if (event == kZTK2EventInputChannels || event == kZTK2EventOutputChannels)
            publishStreamPlan();
    }
    _notifyClients (event, argument);
}

void CDeviceManager::extensionTransport (IZTK2AudioExtension*, uint32_t event, uint64_t, void* context)
{
    auto& manager = *static_cast<CDeviceManager*> (context);
    const CZTSpinLock held (manager.m_bufferCallbackLock);
    if (manager.m_bufferCallback != nullptr)
        manager.m_bufferCallback (event, manager.m_bufferCallbackData);
}

void CDeviceManager::SetAudioBufferCallback (AudioBufferCallback callback, void* userData)
{
    const CZTSpinLock held (m_bufferCallbackLock);
    m_bufferCallback = callback;
    m_bufferCallbackData = userData;
}

// ---- the firmware's command line, and errors ----

ZTK2Status CDeviceManager::EnableCLI (uint32_t unit, bool enable)
{
    const Extensions extensions = AudioExtensions();
    return unit < extensions.size() ? extensions[unit]->EnableCLI (enable) : kZTK2ErrInvalidDevice;
}

ZTK2Status CDeviceManager::SendCLICommand (uint32_t unit, const char* text)
{
    const Extensions extensions = AudioExtensions();
    return unit < extensions.size() ? extensions[unit]->SendCLICommand (text) : kZTK2ErrInvalidDevice;
}

ZTK2Status CDeviceManager::GetCLIResponse (uint32_t unit, char* text, uint32_t size)
{
    const Extensions extensions = AudioExtensions();
    return unit < extensions.size() ? extensions[unit]->GetCLIResponse (text, size) : kZTK2ErrInvalidDevice;
}

uint32_t CDeviceManager::DeviceErrors() const
{
    uint32_t errors = 0;
    for (const auto& extension : AudioExtensions())
        errors |= extension->DiagnosticStatus();
    return errors;
}

void CDeviceManager::ClearDeviceErrors()
{
    for (const auto& extension : AudioExtensions())
        extension->ClearDiagnosticStatus();
}
