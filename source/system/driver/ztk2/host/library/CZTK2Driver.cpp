// The driver object's life: opening, counting, closing, and what it does when the driver was away.

#include "library/CZTK2Driver.h"

#include "library/CMacNotificationHandler.h"
#include "library/ZTK2Settings.h"
#include <cstdlib>
#include <cstring>
#include <string>

namespace
{
ZT::CStaticMutex s_driverMutex;
CZTK2Driver* sharedDriver = nullptr;

using DriverLock = ZT::StLock<ZT::CStaticMutex>;

/** Programs that share a driver share the count of plug-ins that are being loaded. */
std::string LoadingCounterName()
{
    std::string name = "/ZTKSharedMemory";
    const char* const otherDriver = std::getenv ("ZTK2_SOCKET");
    if (otherDriver != nullptr && *otherDriver != 0)
        name += "-" + std::to_string (std::hash<std::string>() (otherDriver));
    return name;
}
} // namespace

IZTK2Driver* CZTK2Driver::OpenShared (const char* clientName, ZTK2Status& status, bool checkVersion)
{
    const DriverLock guard (s_driverMutex);
    if (sharedDriver == nullptr)
    {
        std::unique_ptr<CZTK2Driver> driver (new CZTK2Driver (clientName));
        status = driver->Open (checkVersion);
        if (status != kZTK2OK)
            return nullptr;
        sharedDriver = driver.release();
    }
    else if (sharedDriver->SetSessionFormat (0, 0) == kZTK2ErrNoDriver)
    {
        status = sharedDriver->Reopen (checkVersion);
        if (status != kZTK2OK)
            return nullptr;
    }
    sharedDriver->AddRef();
    status = kZTK2OK;
    return sharedDriver;
}

CZTK2Driver::CZTK2Driver (const char* clientName) : bufferSwitch (ZT::CreateZTEvent())
{
    if (clientName != nullptr)
        std::memcpy (name, clientName, ::strnlen (clientName, sizeof (name)));
}

CZTK2Driver::~CZTK2Driver()
{
    notifications.reset();
    CloseZTK2SystemDevice (handle);
}

//======================================================================================================================
ZTK2Status CZTK2Driver::QueryInterface (ZTK2Interface id, void** object)
{
    if (object == nullptr)
        return kZTK2ErrInvalidParameter;
    if (id == kIZTK2Unknown || id == kIZTK2Driver)
        *object = static_cast<IZTK2Driver*> (this);
    else if (id == kIZTK2MixerProgress)
        *object = static_cast<IZTK2MixerProgress*> (this);
    else
        *object = nullptr;
    if (*object != nullptr)
        AddRef();
    return *object != nullptr ? kZTK2OK : kZTK2ErrInvalidInterface;
}

uint32_t CZTK2Driver::AddRef()
{
    const DriverLock guard (s_driverMutex);
    return ++references;
}

uint32_t CZTK2Driver::Release()
{
    {
        const DriverLock guard (s_driverMutex);
        if (--references > 0)
            return references;
        sharedDriver = nullptr;
    }
    // Outside the lock: a driver event may be on its way to a callback that opens or releases the driver.
    delete this;
    return 0;
}

//======================================================================================================================
ZTK2Status CZTK2Driver::Open (bool checkVersion)
{
    if (sharedMemory == nullptr)
    {
        sharedMemory.reset (ZT::CreateZTSharedMemory());
        loadingCounter =
            static_cast<int32_t*> (sharedMemory->Map (LoadingCounterName().c_str(), sizeof (int32_t)));
    }

    {
        const std::lock_guard<std::mutex> guard (factsLock);
        enabledBuses.clear();
        registeredResources.clear();
        handle = OpenZTK2SystemDevice();
    }
    if (handle == 0)
        return kZTK2ErrNoDriver;

    Send (kZTK2SelSetSessionName, name);
    ZTK2Status status = CheckDSPs();
    if (status != kZTK2OK)
        return status;
    ApplySettings();
    status = CheckFirstUnit (checkVersion);
    if (status == kZTK2OK)
        SetSessionFormat (sampleRate, blockSize); // of a driver that died, or 0: only tells who this is
    return status;
}

ZTK2Status CZTK2Driver::Reopen (bool checkVersion)
{
    auto* const handler = static_cast<CMacNotificationHandler*> (notifications.get());
    if (handler != nullptr && ! toldOfLoss)
    {
        handler->Announce (kZTK2EventDeviceRemoved);
        handler->Announce (kZTK2EventStreamingStopped);
    }
    toldOfLoss = true;

    CloseZTK2SystemDevice (handle.exchange (0));
    const ZTK2Status status = Open (checkVersion);
    if (status != kZTK2OK)
    {
        CloseZTK2SystemDevice (handle.exchange (0));
        return status;
    }
    toldOfLoss = false;
    if (globalBypass != 0)
        SetGlobalBypass (globalBypass);
    if (handler != nullptr)
    {
        handler->Reconnect (handle);
        handler->Announce (kZTK2EventDeviceAdded);
    }
    return kZTK2OK;
}

ZTK2Status CZTK2Driver::CheckDSPs()
{
    ZTK2SystemInfo system{};
    GetSystemInfo (&system, offsetof (ZTK2SystemInfo, buildNumber));

    // A program that died while it loaded a plug-in has left its mark.
    if (system.numSessions == 1 && loadingCounter != nullptr && references == 0)
        __atomic_store_n (loadingCounter, 0, __ATOMIC_SEQ_CST);

    for (uint32_t device = 0; device < system.numDevices; ++device)
    {
        ZTK2DeviceInfo info{};
        if (ZTSUCCEEDED (GetDeviceInfo (device, &info, sizeof (info))) && info.numDSPs == 0)
            return kZTK2ErrNoDSPs;
    }
    return kZTK2OK;
}

void CZTK2Driver::ApplySettings()
{
    using namespace ZTK2Settings;
    SendLoadLimit (kLoadLimit.Get() * 100, kRealTime.Get());
    compatibilityMode = kStrictBlockSize.Get();
    SendAllocationWeighting (kLoadWeighting.Get(), kMemoryWeighting.Get());
    lowLatencySynchronous = kLowLatencySynchronous.Get() != 0;
    sendAllParametersOnFirstProcess = kSendAllParams.Get() != 0;
    countInputHeaders = kCountInputHeaders.Get() != 0;

    ApplyFirewireBandwidth (kFirewireBandwidth.Get());
    SendBusSpeed (kZTK2BusFirewire, kFirewireSpeed.Get(), false);
    SetBandwidthPercentHeadroom (kZTK2BusFirewire, kFirewireHeadroom.Get());
}

/** Tells every FireWire bus how much of it may be used, unless it knows. */
void CZTK2Driver::ApplyFirewireBandwidth (uint32_t percent)
{
    const auto buses = FirewireBuses();
    for (const ZTK2BusInfo& bus : buses)
    {
        const float usable = float (bus.maximumBandwidth) * (float (percent) / 100.0f);
        if (bus.usableBandwidth != uint32_t (usable))
            SendBusBandwidth (bus.type, bus.busID, percent, false);
    }
    // Without a bus the driver keeps it for the first one.
    if (buses.empty())
        SendBusBandwidth (kZTK2BusFirewire, 0, percent, false);
}

ZTK2Status CZTK2Driver::CheckFirstUnit (bool checkVersion)
{
    ZTK2DeviceInfo unit{};
    const ZTK2Status status = GetDeviceInfo (0, &unit, sizeof (unit));
    if (status == kZTK2OK)
    {
        constexpr uint32_t release = 0xFFFF0000; // major and minor number
        if (checkVersion && (unit.driverVersion & release) != (kZTK2DriverVersionWord & release))
            return kZTK2ErrIncompatible;
        Send (kZTK2SelReinitializeTransport);
    }
    SetMaximumDelayComp (0);
    return status;
}

//======================================================================================================================
std::shared_ptr<ZT::CNotificationHandler> CZTK2Driver::Notifications (bool create)
{
    const DriverLock guard (s_driverMutex);
    if (notifications == nullptr && create)
        notifications.reset (ZT::CreateNotificationHandler (handle));
    return notifications;
}

ZTK2Status CZTK2Driver::AddNotificationCallback (ZTK2NotificationCallback callback, void* context)
{
    return Notifications (true)->AddNotificationCallback (callback, context) ? kZTK2OK
                                                                             : kZTK2ErrInvalidParameter;
}

ZTK2Status CZTK2Driver::RemoveNotificationCallback (ZTK2NotificationCallback callback, void* context)
{
    const auto handler = Notifications (false);
    if (handler == nullptr)
        return kZTK2ErrInvalidParameter;
    handler->RemoveNotificationCallback (callback, context);
    return kZTK2OK;
}

ZTK2Status CZTK2Driver::PauseNotificationDispatch()
{
    const auto handler = Notifications (false);
    if (handler == nullptr)
        return kZTK2ErrInvalidParameter;
    handler->PauseDispatch();
    return kZTK2OK;
}

ZTK2Status CZTK2Driver::ResumeNotificationDispatch()
{
    const auto handler = Notifications (false);
    if (handler == nullptr)
        return kZTK2ErrInvalidParameter;
    handler->ResumeDispatch();
    return kZTK2OK;
}
