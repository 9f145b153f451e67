/*
 * Keeps the list of units and the buses they are on, lets units in and out, and starts and stops
 * the transports as sessions come and go. A new unit goes onto a bus, then to the allocator, and
 * only then into m_units, from where it can be lent out; removal takes the reverse order, after
 * waiting for whoever has borrowed the unit. m_mutex guards units, buses and session counts.
 * m_arrivalMutex lets in one unit at a time and is taken before m_mutex. Clients are notified with
 * neither of them held.
 */
#include "driver/system/CDeviceManager.h"

#include "interface/ZTK2Models.h"
#include "interface/ZTK2Selectors.h"
#include <algorithm>

#define ZTLOG_FILE 0x29
#define ZTLOG_FACILITY kZTK2FacDeviceManager

namespace
{
constexpr uint32_t kDefaultBusBandwidth = 666666666;
constexpr uint32_t kIdleBandwidthPercent = 10;
constexpr uint32_t kMaxBandwidthPercent = 90;
constexpr uint32_t kFullSpeed = 800;
constexpr uint32_t kHalfSpeed = 400;

/** Requests that units on the 1394 bus understand. */
constexpr uint32_t kRequestTransportLatency = 9;
constexpr uint32_t kRequestReadbackTranslation = 10;

constexpr uint32_t kStopForChange = 6;
constexpr uint32_t kStartSessions = 1;

/** One of these at most; those on USB don't count. */
bool isDesktop (ZTK2DeviceType type)
{
    return ZTK2Models::Has (type, ZTK2Model::desktop) && ! ZTK2Models::IsOn (type, ZTK2Model::usb);
}
} // namespace

ZTK2Status CDeviceManager::Initialize (CAllocator* allocator)
{
    m_allocator = CZTRef<CAllocator> (allocator);
    m_recordings = std::make_unique<CRecordingWatch> (*allocator);
    // Bit 0 is an order to zero the counter and isn't stored, so the flags themselves start at 0.
    SetDiagnosticFlags (1);
    m_latencyTooSmall = std::make_unique<CMacDoorbell> ([this] { _notifyClients (kZTK2EventLatency, 0); });
    constexpr uint32_t phaseCorrectionMs = 3500;
    m_phaseTimer = CZTOS::CreateTimer (m_owner, false, phaseCorrectionMs, [this] { correctPhases(); });
    if (m_phaseTimer != nullptr)
        return kZTK2OK;
    ZTOUT_OF_MEMORY();
    return kZTK2ErrNotEnoughMem;
}

CDeviceManager::~CDeviceManager()
{
    m_phaseTimer = nullptr; // waits for the callback, which uses everything else
}

// ---- units ----

std::shared_ptr<CDeviceManager::Unit> CDeviceManager::findUnit (const IZTK2Device* device) const
{
    for (const auto& unit : m_units)
        if (unit->device.get() == device)
            return unit;
    return nullptr;
}

// Finding and removing happen under one lock, so of two threads that want the same unit one gets
// it and the other gets nullptr.
std::shared_ptr<CDeviceManager::Unit> CDeviceManager::take (std::vector<std::shared_ptr<Unit>>& from,
                                                            const IZTK2Device* device) const
{
    const CZTLock held (m_mutex);
    const auto found = std::find_if (from.begin(), from.end(),
                                     [device] (const auto& unit) { return unit->device.get() == device; });
    if (found == from.end())
        return nullptr;
    // Copied before the erase, which invalidates `found`.
    const auto unit = *found;
    from.erase (found);
    return unit;
}

CZTRef<CDeviceBus> CDeviceManager::findBus (const IZTK2Device& device) const
{
    for (const auto& bus : m_buses)
        if (bus->IsParentOfDevice (device))
            return bus;
    return nullptr;
}

// With the mutex held. A bus comes into being with its first unit and is listed only when that
// unit could be added, so no empty bus stays behind.
ZTK2Status CDeviceManager::addToBus (IZTK2Device* device)
{
    if (const CZTRef<CDeviceBus> known = findBus (*device))
        return known->AddDevice (device);

    const ZTK2BusType type = CDeviceBus::BusTypeForDevice (*device);
    ZTK2BandwidthMetrics metrics;
    // Set beforehand, as the value that stands should the call leave the capacity alone.
    metrics.capacity = kDefaultBusBandwidth;
    device->GetBandwidthMetrics (metrics);
    uint32_t bandwidth = metrics.capacity;
    // Without a percentage the whole capacity is used. With one, a bus that appears while no host
    // session runs gets 10 percent. Dividing first keeps the product within 32 bits: 666,666,666
    // at 80 percent becomes 6,666,666 * 80 = 533,333,280.
    if (m_bandwidthPercents[type] != 0)
        bandwidth =
            bandwidth / 100
            * (m_numSessionType[kZTK2SessionHost] > 0 ? m_bandwidthPercents[type] : kIdleBandwidthPercent);

    uint32_t speed = m_busSpeeds[type] != 0 ? m_busSpeeds[type] : type == kZTK2BusFirewire ? kFullSpeed : 0;
    // Bit 0 of the bus flags halves a FireWire bus that would run at 800 or 8: it gets speed 400
    // and half the bandwidth. A speed of 4 or 400 is left as it is.
    if (type == kZTK2BusFirewire && (device->BusFlags() & 1) != 0 && (speed == kFullSpeed || speed == 8))
    {
        bandwidth /= 2;
        speed = kHalfSpeed;
    }
    const auto bus = CZTRef<CDeviceBus>::adopt (
        new CDeviceBus (type, device->BusID(), device->BusFlags(), bandwidth, speed));
    const ZTK2Status status = bus->AddDevice (device);
    if (ZTSUCCEEDED (status))
        m_buses.push_back (bus);
    return status;
}

void CDeviceManager::removeFromBus (IZTK2Device* device)
{
    const CZTRef<CDeviceBus> bus = findBus (*device);
    if (bus == nullptr)
        return;
    bus->RemoveDevice (device);
    // The bus goes with its last unit; a unit that comes later gets a new one, set up from the
    // percentages and speeds kept here.
    if (bus->NumDevices() == 0)
        m_buses.erase (std::find (m_buses.begin(), m_buses.end(), bus));
}

// With the mutex held; nullptr means that the unit may come in. Just m_units is looked at, where a
// unit on its way in doesn't appear yet, so two arrivals at once could both pass. m_arrivalMutex
// prevents that.
const char* CDeviceManager::findReasonToRefuse (const IZTK2Device& device) const
{
    const bool hasDesktop = std::any_of (
        m_units.begin(), m_units.end(), [] (const auto& other) { return isDesktop (other->device->Type()); });
    const bool foundSpace = m_units.size() < kMaxDevices;
    return hasDesktop && isDesktop (device.Type()) ? "there can be one desktop unit at a time"
           : ! ZTASSERT (foundSpace)               ? "there are too many units"
                                                   : nullptr;
}

ZTK2Status CDeviceManager::AddDevice (IZTK2Device* device)
{
    CZTLock arriving (m_arrivalMutex);
    return admit (std::make_shared<Unit> (device), arriving);
}

/** Those that still find no place wait for the next one to go. */
void CDeviceManager::admitRefused()
{
    // A copy, because admit puts a unit that is refused again back into m_refusedUnits, which
    // would upset a loop over the list itself.
    std::vector<std::shared_ptr<Unit>> refused;
    {
        const CZTLock held (m_mutex);
        refused = m_refusedUnits;
    }
    for (const auto& unit : refused)
    {
        // Taken anew for each unit, since admit releases it on success. It also covers the moment
        // in which the unit is in neither list, so that RemoveDevice can wait for the outcome.
        CZTLock arriving (m_arrivalMutex);
        if (take (m_refusedUnits, unit->device.get()) != nullptr) // it may have gone meanwhile
            admit (unit, arriving);
    }
}

// Needs the arrival lock held and gives it up once the unit is in. m_mutex is held in two short
// stretches, with the allocator's work between them.
ZTK2Status CDeviceManager::admit (const std::shared_ptr<Unit>& unit, CZTLock& arriving)
{
    IZTK2Device* const device = unit->device.get();
    CZTRef<CDeviceBus> bus;
    {
        const CZTLock held (m_mutex);
        if (const char* const reason = findReasonToRefuse (*device))
        {
            ZTLOG (1, kZTK2ErrTooManyDevices, unit->hardwareID, device->Type());
            const ZTK2Model* const model = ZTK2Models::Find (device->Type());
            IOLog ("ZTK2System: %s %llx stays off: %s. It comes in when another one has gone.\n",
                   model != nullptr ? model->name : "unit",
                   static_cast<unsigned long long> (unit->hardwareID), reason);
            m_refusedUnits.push_back (unit);
            return kZTK2ErrTooManyDevices;
        }
        // Unlike a refused unit, one that fails here is put in no list and isn't tried again.
        if (const ZTK2Status status = addToBus (device); ZTFAILED (status))
        {
            ZTLOG (1, status, unit->hardwareID);
            return status;
        }
        // The reference keeps the bus alive while the mutex is released.
        bus = findBus (*device);
    }
    // The allocator may be busy for seconds, and the other units are needed meanwhile.
    for (uint32_t i = 0; i < device->NumDSPs(); ++i)
        m_allocator->AddDSP (device->DSP (i), bus.get());
    {
        const CZTLock held (m_mutex);
        // The newcomer has no share of the bandwidth yet. Restarting shares it out again among all
        // units; the requests go to the whole bus, so those already there receive the same values
        // once more.
        if (bus->Type() == kZTK2BusFirewire)
        {
            bus->BroadcastRequest (kRequestTransportLatency, m_transportLatency);
            bus->BroadcastRequest (kRequestReadbackTranslation, uint32_t (m_readbackTranslation));
            restartTransports();
        }
        // From here on LockDevice finds the unit, with its DSPs already known to the allocator.
        m_units.push_back (unit);
    }
    // Other arrivals needn't wait for the audio extension and the clients' callbacks.
    arriving.unlock();
    if (const CZTRef<IZTK2AudioExtension> extension = device->Query<IZTK2AudioExtension>())
        addAudioExtension (extension.get());
    ZTLOG (3, unit->hardwareID, device->Type(), device->NumDSPs());
    _notifyClients (kZTK2EventDeviceAdded, unit->hardwareID);
    return kZTK2OK;
}

ZTK2Status CDeviceManager::RemoveDevice (IZTK2Device* device)
{
    constexpr uint32_t waitMs = 1000;
    const uint64_t hardwareID = device->Hwid();
    std::shared_ptr<Unit> unit = take (m_units, device); // from here on nobody else gets it
    if (unit == nullptr)
    {
        const CZTLock arriving (m_arrivalMutex); // one that was refused may be on its way in
        // The result is dropped: a refused unit is on no bus and unknown to the allocator, so
        // there is nothing to undo. If the arrival succeeded meanwhile, the next line finds the
        // unit in m_units.
        take (m_refusedUnits, device);
        unit = take (m_units, device);
    }
    if (unit == nullptr)
    {
        // Clients hear of the removal even when the unit never got in.
        _notifyClients (kZTK2EventDeviceRemoved, hardwareID);
        return kZTK2OK;
    }

    // Goes round until the borrower has given the unit back, however long that takes. The flag
    // decides; the event just ends the wait early. Nobody can borrow it anew, as it is no longer
    // in m_units.
    for (int retries = 0;; ++retries)
    {
        {
            const CZTLock held (m_mutex);
            if (! unit->locked)
                break;
        }
        ZTASSERT (retries < 10);
        if (unit->unlocked.Wait (waitMs) != 0)
            IOLog ("RemoveDevice %p reiterating, count %d\n", static_cast<void*> (device), retries);
    }

    // The DSPs go while the unit is still on its bus, because FreePluginBandwidth lowers the
    // unit's own count only as long as the bus knows it.
    for (uint32_t i = 0; i < device->NumDSPs(); ++i)
        m_allocator->RemoveDSP (device->DSP (i));
    {
        const CZTLock held (m_mutex);
        const bool onFirewire = CDeviceBus::BusTypeForDevice (*device) == kZTK2BusFirewire;
        removeFromBus (device);
        // What the unit had is shared out among those that remain.
        if (onFirewire)
            restartTransports();
    }
    if (const CZTRef<IZTK2AudioExtension> extension = device->Query<IZTK2AudioExtension>())
        removeAudioExtension (extension.get());
    ZTLOG (3, hardwareID);
    _notifyClients (kZTK2EventDeviceRemoved, hardwareID);
    // There is room now, for example for a second desktop unit that had to wait for the first to
    // go.
    admitRefused();
    return kZTK2OK;
}

uint32_t CDeviceManager::NumDevices() const
{
    const CZTLock held (m_mutex);
    return uint32_t (m_units.size());
}

uint32_t CDeviceManager::IndexOfDevice (const IZTK2Device* device) const
{
    const CZTLock held (m_mutex);
    for (uint32_t i = 0; i < m_units.size(); ++i)
        if (m_units[i]->device.get() == device)
            return i;
    return 0xFFFFFFFF;
}

// Lends a unit to one borrower at a time, until UnlockDevice. `find` is called with the mutex held
// and afresh in each round, since an index or iterator may be stale after waiting. Gives nullptr
// when the unit isn't there or has gone meanwhile.
template <class Find>
IZTK2Device* CDeviceManager::lockUnit (Find find)
{
    for (;;)
    {
        std::shared_ptr<Unit> unit;
        {
            const CZTLock held (m_mutex);
            const auto found = find();
            if (found == m_units.end())
                return nullptr;
            unit = *found;
            if (! unit->locked)
            {
                unit->locked = true;
                // Flag and event change together under the mutex, so a signal can't slip in
                // between and be lost.
                unit->unlocked.Reset();
                m_lentUnits.push_back (unit);
                return unit->device.get();
            }
        }
        // Waits without the mutex, which UnlockDevice needs. The shared pointer keeps the event
        // alive even if the unit is removed.
        unit->unlocked.Wait (CMacEvent::kForever);
    }
}

IZTK2Device* CDeviceManager::LockDevice (uint32_t index)
{
    return lockUnit ([this, index]
                     { return index < m_units.size() ? m_units.begin() + index : m_units.end(); });
}

IZTK2Device* CDeviceManager::LockDeviceHwID (uint64_t hardwareID)
{
    return lockUnit (
        [this, hardwareID]
        {
            return std::find_if (m_units.begin(), m_units.end(),
                                 [hardwareID] (const auto& unit) { return unit->hardwareID == hardwareID; });
        });
}

void CDeviceManager::UnlockDevice (IZTK2Device* device)
{
    const CZTLock held (m_mutex);
    // Searched among the lent units, not in m_units: RemoveDevice has already taken the unit out
    // of there when it waits for this call.
    const auto found = std::find_if (m_lentUnits.begin(), m_lentUnits.end(),
                                     [device] (const auto& unit) { return unit->device.get() == device; });
    if (found == m_lentUnits.end())
        return;
    (*found)->locked = false;
    (*found)->unlocked.Signal();
    m_lentUnits.erase (found);
}

// ---- sessions and buses ----

void CDeviceManager::applyBandwidthPercent (ZTK2BusType type, uint32_t percent, bool apply)
{
    // With the mutex held. Anything below 10 is raised to 10, also the 0 that stands for a
    // percentage not set.
    if (! ZTASSERT_MESSAGE (percent >= kIdleBandwidthPercent,
                            "WARNING!!! Bandwidth percent wasn't set by client."))
        percent = kIdleBandwidthPercent;
    for (const auto& bus : m_buses)
        if (bus->Type() == type)
            bus->SetMaximumUsableBusBandwidth (percent, apply);
}

void CDeviceManager::SessionStarting (ZTK2SessionType type)
{
    m_allocator->ClearShutDownInProgress();
    const CZTLock held (m_mutex);
    const bool first = m_numSessions == 0;
    const bool hasFirewire = std::any_of (m_buses.begin(), m_buses.end(),
                                          [] (const auto& bus) { return bus->Type() == kZTK2BusFirewire; });
    const uint32_t kept = m_bandwidthPercents[kZTK2BusFirewire];
    // Before the first session no transport runs, so there is nothing to retune. When the first
    // host session joins others, the FireWire transports do run and are raised to the kept
    // percentage at once.
    if (hasFirewire && first)
        applyBandwidthPercent (kZTK2BusFirewire, type == kZTK2SessionHost ? kept : kIdleBandwidthPercent,
                               false);
    else if (hasFirewire && type == kZTK2SessionHost && m_numSessionType[type] == 0)
        applyBandwidthPercent (kZTK2BusFirewire, kept, true);

    ++m_numSessions;
    const bool firstOfType = m_numSessionType[type]++ == 0;
    // The first engine session restarts the transports if other sessions are already there. With a
    // host running, the first engine stops and starts every bus, a second engine does neither. An
    // engine that is itself the first session gets a plain start.
    const bool restart = ! first && type == kZTK2SessionEngine && firstOfType;
    for (const auto& bus : m_buses)
        if (restart)
            bus->StopTransports (kStartSessions);
    for (const auto& bus : m_buses)
        if (first || restart)
            bus->StartTransports (kStartSessions);
}

void CDeviceManager::SessionEnding (ZTK2SessionType type)
{
    const bool shutDown = m_allocator->ShutDownInProgress();
    const CZTLock held (m_mutex);
    const ZTK2SessionType sessionType = type;
    // An end without a matching start is ignored, so that neither count drops below zero.
    if (! ZTASSERT (m_numSessionType[sessionType]) || ! ZTASSERT (m_numSessions > 0))
        return;
    --m_numSessionType[type];
    --m_numSessions;
    if (m_numSessions == 0)
    {
        for (const auto& bus : m_buses)
            bus->StopTransports (0);
        return;
    }
    const bool onlyOwnPrograms =
        m_numSessionType[kZTK2SessionHost] == 0 && m_numSessionType[kZTK2SessionUnnamed] == 0;
    // With the last host gone and no unnamed session left, the FireWire transports go down to the
    // idle 10 percent. The next host raises them again in SessionStarting.
    if (! shutDown && type == kZTK2SessionHost && onlyOwnPrograms)
        applyBandwidthPercent (kZTK2BusFirewire, kIdleBandwidthPercent, true);
}

// With the mutex held. Without sessions the transports stand still and stay so; SessionStarting
// starts them later. All buses are stopped before the first one starts again.
void CDeviceManager::restartTransports()
{
    if (m_numSessions == 0)
        return;
    for (const auto& bus : m_buses)
        bus->StopTransports (kStopForChange);
    for (const auto& bus : m_buses)
        bus->StartTransports (0);
}

uint32_t CDeviceManager::NumBuses() const
{
    const CZTLock held (m_mutex);
    return uint32_t (m_buses.size());
}

ZTK2Status CDeviceManager::GetBusInfo (uint32_t index, ZTK2BusInfo* info) const
{
    const CZTLock held (m_mutex);
    if (index >= m_buses.size())
        return kZTK2ErrInvalidArgument;
    const ZTK2Status status = m_buses[index]->GetBusInfo (info);
    if (ZTFAILED (status))
        return status;
    const uint32_t percent = m_bandwidthPercents[m_buses[index]->Type()];
    // Worked out from the percentage kept for this type of bus, in place of what the bus itself
    // reported.
    info->usableBandwidth = percent != 0 ? info->maximumBandwidth / 100 * percent : info->maximumBandwidth;
    return kZTK2OK;
}

ZTK2Status CDeviceManager::SetMaximumUsableBusBandwidth (ZTK2BusType type, uint64_t busID, uint32_t percent,
                                                         bool apply)
{
    if (type >= kZTK2NumBusTypes)
        return kZTK2ErrInvalidArgument;
    // 5 becomes 10 and 100 becomes 90.
    percent = std::clamp (percent, kIdleBandwidthPercent, kMaxBandwidthPercent);
    const CZTLock held (m_mutex);
    // Kept per type and before the bus is looked up. Even when the call fails because no such bus
    // exists, a bus of this type that appears later uses the percentage.
    m_bandwidthPercents[type] = percent;
    for (const auto& bus : m_buses)
        if (bus->Type() == type && bus->BusID() == busID)
            return bus->SetMaximumUsableBusBandwidth (percent, apply && type == kZTK2BusFirewire);
    return kZTK2ErrInvalidArgument;
}

ZTK2Status CDeviceManager::SetMaxBusSpeed (ZTK2BusType type, uint32_t speed)
{
    if (type != kZTK2BusFirewire)
        return kZTK2ErrInvalidParameter;
    if (speed != 4 && speed != 8 && speed != kHalfSpeed && speed != kFullSpeed)
        return kZTK2ErrInvalidBusSpeed;
    const CZTLock held (m_mutex);
    // Kept for buses that appear later; addToBus reads it.
    m_busSpeeds[type] = speed;
    for (const auto& bus : m_buses)
    {
        if (bus->Type() != type)
            continue;
        // The same rule as in addToBus: with bit 0 of the flags set, 800 and 8 both become 400,
        // while 4 and 400 pass unchanged.
        const bool halved = (bus->Flags() & 1) != 0 && (speed == kFullSpeed || speed == 8);
        if (halved)
            ZTLOG (3, speed, bus->BusID());
        bus->SetMaxBusSpeed (halved ? kHalfSpeed : speed);
    }
    return kZTK2OK;
}

ZTK2Status CDeviceManager::SetTransportLatency (uint32_t latency)
{
    // Kept as well for units that arrive later, to which admit sends it.
    m_transportLatency = latency;
    const CZTLock held (m_mutex);
    for (const auto& bus : m_buses)
        if (bus->Type() == kZTK2BusFirewire)
            bus->BroadcastRequest (kRequestTransportLatency, latency);
    return kZTK2OK;
}

// ---- parameters ----

ZTK2Status CDeviceManager::SetDriverParameter (uint32_t parameter, uint64_t value)
{
    switch (parameter)
    {
        case kZTK2ParamAnySubsystem:
            m_anySubsystem = uint32_t (value);
            return kZTK2OK;
        case kZTK2ParamDiagnosticFlags:
            SetDiagnosticFlags (uint32_t (value));
            return kZTK2OK;
        // The value doesn't matter; setting this parameter clears the counter.
        case kZTK2ParamDiagnosticCounter:
            m_diagnosticCounter = 0;
            return kZTK2OK;
        case kZTK2ParamDiagnosticMode:
            m_diagnosticMode = value;
            return kZTK2OK;
        case kZTK2ParamReadbackTranslation:
            break;
        default:
            return kZTK2ErrInvalidParameter;
    }
    // The one parameter that units have to hear of. They get its low 32 bits, now on every
    // FireWire bus and again from admit when a unit joins.
    m_readbackTranslation = value;
    const CZTLock held (m_mutex);
    for (const auto& bus : m_buses)
        if (bus->Type() == kZTK2BusFirewire)
            bus->BroadcastRequest (kRequestReadbackTranslation, uint32_t (value));
    return kZTK2OK;
}

ZTK2Status CDeviceManager::GetDriverParameter (uint32_t parameter, uint64_t* value) const
{
    switch (parameter)
    {
        case kZTK2ParamAnySubsystem:
            *value = m_anySubsystem;
            return kZTK2OK;
        case kZTK2ParamDiagnosticFlags:
            *value = m_diagnosticFlags;
            return kZTK2OK;
        case kZTK2ParamDiagnosticCounter:
            *value = m_diagnosticCounter;
            return kZTK2OK;
        case kZTK2ParamDiagnosticMode:
            *value = m_diagnosticMode;
            return kZTK2OK;
        case kZTK2ParamReadbackTranslation:
            *value = m_readbackTranslation;
            return kZTK2OK;
        default:
            return kZTK2ErrInvalidParameter;
    }
}

uint32_t CDeviceManager::SetDiagnosticFlags (uint32_t flags)
{
    for (const auto& extension : AudioExtensions())
        extension->SetDiagnosticFlags (flags);
    if ((flags & 1) != 0)
        m_diagnosticCounter = 0;
    // Bit 0 has done its work above and isn't kept: 5 is stored and returned as 4. The audio
    // extensions do see it.
    m_diagnosticFlags = flags & ~1u;
    return m_diagnosticFlags;
}

// ---- notifications ----

uint32_t CDeviceManager::AddNotificationCallback (NotificationCallback callback)
{
    const CZTLock held (m_notificationLock);
    // Counted up under the lock, so two callers can't be given the same ID.
    m_notifications.push_back (std::make_shared<Notification> (++m_lastNotificationID, std::move (callback)));
    return m_lastNotificationID;
}

void CDeviceManager::RemoveNotificationCallback (uint32_t id)
{
    std::shared_ptr<Notification> removed;
    {
        const CZTLock held (m_notificationLock);
        const auto found = std::find_if (m_notifications.begin(), m_notifications.end(),
                                         [id] (const auto& entry) { return entry->id == id; });
        if (found == m_notifications.end())
            return;
        removed = *found;
        m_notifications.erase (found);
    }
    // Outside m_notificationLock, because it may wait for a running callback, and that callback
    // may itself want to add or remove one. Afterwards no other thread is in the callback and none
    // enters it any more.
    removed->remove();
}

void CDeviceManager::Notification::call (uint32_t event, uint64_t argument)
{
    const auto caller = std::this_thread::get_id();
    {
        const std::lock_guard<std::mutex> held (lock);
        if (removed)
            return;
        // Noted under the same lock as the check of `removed`: remove() either keeps this call out
        // or sees it and waits. The callback itself runs without the lock, so it can remove
        // itself.
        callers.push_back (caller);
    }
    callback (event, argument);
    {
        const std::lock_guard<std::mutex> held (lock);
        // Takes out one entry only. A thread whose callback sends another notification is in the
        // list more than once.
        callers.erase (std::find (callers.begin(), callers.end(), caller));
    }
    ended.notify_all();
}

void CDeviceManager::Notification::remove()
{
    std::unique_lock<std::mutex> held (lock);
    removed = true;
    // Entries of the calling thread don't count, otherwise a callback that removes itself would
    // wait for its own end. With no callers at all the condition holds at once.
    ended.wait (held,
                [this]
                {
                    return std::all_of (callers.begin(), callers.end(),
                                        [] (auto caller) { return caller == std::this_thread::get_id(); });
                });
}

void CDeviceManager::_notifyClients (uint32_t event, uint64_t argument)
{
    ZTLOG (4, event, argument);
    m_allocator->NotifySessions (event, argument);
    // Called from a copy, so callbacks can add and remove entries freely. The shared pointers keep
    // the entries alive, and one removed after copying is skipped by its `removed` flag.
    std::vector<std::shared_ptr<Notification>> notifications;
    {
        const CZTLock held (m_notificationLock);
        notifications = m_notifications;
    }
    for (const auto& notification : notifications)
        notification->call (event, argument);
}

// ---- diagnostics ----

uint32_t CDeviceManager::DumpStateToLog() const
{
    if (g_pLogger == nullptr)
        return 0;
    const uint32_t before = g_pLogger->NumEntries();
    std::vector<std::shared_ptr<Unit>> units;
    {
        const CZTLock held (m_mutex);
        ZTLOG (3, m_buses.size(), m_units.size(), m_numSessions);
        for (const auto& bus : m_buses)
            bus->DumpStateToLog();
        // Copied so that the units write their state without the mutex held; the shared pointers
        // keep them alive if they are removed meanwhile.
        units = m_units;
    }
    for (const auto& unit : units)
        unit->device->DumpStateToLog();
    m_allocator->DumpStateToLog();
    ZTLOG (3, 0);

    uint8_t levels[CZTLogger::kNumLevels];
    const uint32_t count = g_pLogger->GetFacilityLevels (levels, sizeof (levels));
    // These four facilities are set to level 4 once the dump is written, and stay there after the
    // call.
    for (const uint32_t facility : { 4, 5, 6, 12 })
        levels[facility] = 4;
    g_pLogger->SetFacilityLevels (levels, count);
    // The number of entries written since `before`, as a remainder of the log's size: exactly
    // kSize entries give 0.
    return (g_pLogger->NumEntries() - before) % CZTLogger::kSize;
}

uint32_t CDeviceManager::DumpWatchdogTimersToLog() const
{
    // A copy here too, so that asking the units holds up nobody who needs the mutex. The result
    // adds up what each unit returns, 0 without units.
    std::vector<std::shared_ptr<Unit>> units;
    {
        const CZTLock held (m_mutex);
        units = m_units;
    }
    uint32_t sum = 0;
    for (const auto& unit : units)
        sum += unit->device->DumpWatchdogTimersToLog();
    return sum;
}
