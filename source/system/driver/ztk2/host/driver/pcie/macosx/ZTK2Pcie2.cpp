/*
 * Ties a PCIe card to the system's driver life cycle: matching, bring-up, power changes, restart
 * and removal. start() sets up the interrupt path, brings up the device object and hands it to the
 * device manager, or polls on a timer until there is a manager. Power changes reuse the same
 * device and program it anew, whereas takeDown() undoes everything and serves both stop() and a
 * failed start. m_lock guards the device and manager references; the methods take counted copies
 * under it and make their calls after letting it go.
 */
#include "driver/pcie/macosx/ZTK2Pcie2.h"

#include "driver/pcie/macosx/ZTK2PcieUserClient.h"
#include "driver/system/macosx/ZTK2System.h"
#include <algorithm>

#define ZTLOG_FILE 0x33
#define ZTLOG_FACILITY kZTK2FacPcieService

namespace
{
constexpr uint32_t kConfigDeviceID = 0x02;
constexpr uint32_t kConfigCommand = 0x04;
constexpr uint32_t kConfigBAR0 = 0x10;
constexpr uint32_t kConfigSubsystem = 0x2C;
constexpr uint32_t kConfigSubsystemID = 0x2E;

constexpr uint16_t kFirstCard = 1;
constexpr uint16_t kLaterCard = 2;
constexpr uint16_t knownSubsystems[] = { 2,  3,  5,  6,  7,  8,  9,  10, 11, 12,
                                         13, 14, 15, 17, 20, 22, 23, 24, 25, 26 };
constexpr uint16_t subsystemsWithLevelInterrupt[] = { 5, 10, 11 };

// 500 timer tries at 200 ms give the manager about 100 seconds to appear.
constexpr uint32_t kConnectIntervalMs = 200;
constexpr uint32_t kMaxConnectTries = 500;
constexpr const char* kMakersName = "Zentara Audio";

template <class Range>
bool contains (const Range& range, uint16_t value)
{
    return std::find (std::begin (range), std::end (range), value) != std::end (range);
}

// Gives 0 while there is no system device or manager, which leaves both the diagnostic mode and
// the wider subsystem match off.
uint64_t driverParameter (uint32_t parameter)
{
    uint64_t value = 0;
    const auto system = g_pSystemDevice.get();
    const auto manager = system != nullptr ? system->DeviceManager() : nullptr;
    if (manager != nullptr)
        manager->GetDriverParameter (parameter, &value);
    return value;
}
} // namespace

bool com_zentra_driver_ZTK2Pcie2::probe (IOService* provider)
{
    const auto* const card = dynamic_cast<IOPCIDevice*> (provider);
    if (card == nullptr)
        return false;
    const uint16_t deviceID = card->configRead16 (kConfigDeviceID);
    const uint16_t subsystem = card->configRead16 (kConfigSubsystemID);
    // A first card matches by device ID alone. A later one also needs a listed subsystem, and the
    // parameter is looked up just for those that are not listed.
    const bool matches =
        deviceID == kFirstCard
        || (deviceID == kLaterCard
            && (contains (knownSubsystems, subsystem) || driverParameter (kZTK2ParamAnySubsystem) == 1));
    if (! matches)
        ZTLOG (2, deviceID, subsystem);
    return matches;
}

// ---- bring-up ----

bool com_zentra_driver_ZTK2Pcie2::start (IOService* provider)
{
    if (! IOService::start (provider) || dynamic_cast<IOPCIDevice*> (provider) == nullptr)
        return false;
    m_provider = std::static_pointer_cast<IOPCIDevice> (provider->shared_from_this());
    m_powerState = kOn;
    // Has to come before the configuration, which passes m_interrupts to the device and lets
    // interrupts in. takeDown() relies on it too, also after a failed start.
    _initializeInterrupts();
    if (! _configurePcieDevice())
    {
        takeDown();
        IOService::stop (provider);
        return false;
    }
    ZTLOG (3, m_provider->configRead32 (kConfigCommand), m_provider->configRead32 (kConfigSubsystem),
           m_provider->configRead32 (kConfigBAR0));
    registerService();
    publishName();
    // The manager may come up later than the card, so its absence does not fail the start.
    if (! registerWithManager())
    {
        m_connectTimer = std::make_shared<IOTimerEventSource> ([this] { connectTimerFired(); });
        getWorkLoop()->addEventSource (m_connectTimer);
        m_connectTimer->setTimeoutMS (kConnectIntervalMs);
    }
    return true;
}

void com_zentra_driver_ZTK2Pcie2::_initializeInterrupts()
{
    const uint16_t deviceID = m_provider->configRead16 (kConfigDeviceID);
    const uint16_t subsystem = m_provider->configRead16 (kConfigSubsystemID);
    // A later card with subsystem 10 gets a level interrupt, for example, and one with subsystem
    // 12 a message-signalled one.
    const bool level = deviceID == kFirstCard || contains (subsystemsWithLevelInterrupt, subsystem);

    m_interrupts = CZTRef<CPcieIntrManager>::adopt (new CPcieIntrManager);
    // The handlers hold their own references instead of this object, so the interrupt manager
    // lives as long as either of them is installed.
    m_interruptSource = std::make_shared<IOInterruptEventSource> ([interrupts = m_interrupts]
                                                                  { interrupts->DispatchInterrupt(); });
    getWorkLoop()->addEventSource (m_interruptSource);
    m_provider->setInterruptFilter (level ? IOPCIDevice::kLevel : IOPCIDevice::kMessageSignalled,
                                    [interrupts = m_interrupts, source = m_interruptSource]
                                    {
                                        // ServiceInterrupt() runs in interrupt context and sorts
                                        // the vectors; signalling the source moves the callbacks
                                        // to the work loop. An interrupt that is not the card's
                                        // wakes nothing and is reported as not claimed.
                                        const bool mine = interrupts->ServiceInterrupt();
                                        if (mine)
                                            source->interruptOccurred();
                                        return mine;
                                    });
}

bool com_zentra_driver_ZTK2Pcie2::_configurePcieDevice()
{
    // Memory access has to be on before the registers can be reached through the mapping.
    m_provider->setMemoryAndBusMasterEnable (true);
    volatile uint32_t* const base = m_provider->mapRegisters();
    const uint64_t barValue = m_provider->configRead32 (kConfigBAR0);
    ZTLOG (3, barValue);

    const bool diagnosticMode = driverParameter (kZTK2ParamDiagnosticMode) != 0;
    const auto device = CZTRef<CPcieDevice>::adopt (new CPcieDevice (m_provider, diagnosticMode));
    {
        // Stored before it is initialized, so that takeDown() finds the device when a later step
        // fails.
        const CZTLock held (m_lock);
        m_device = device;
    }
    ZTK2Status status = device->Initialize (m_interrupts.get());
    if (ZTSUCCEEDED (status))
        status = device->MapHardware (base, m_provider->registerSpaceSize(), barValue);
    // Interrupts are let in once the registers are mapped, and before the card is programmed and
    // connected. After a failure the remaining steps are skipped and the status falls through to
    // the end.
    if (ZTSUCCEEDED (status))
    {
        m_provider->enableInterrupt (true);
        status = device->ProgramRegisters();
    }
    if (ZTSUCCEEDED (status))
        status = device->Connect (true);
    if (ZTFAILED (status))
        ZTLOG (1, status);
    return ZTSUCCEEDED (status);
}

void com_zentra_driver_ZTK2Pcie2::publishName()
{
    const std::string name = Device()->Name();
    for (const char* const key : { "model", "name" })
        setProperty (key, name);
    // Maker and name are separated by a line break.
    setProperty ("VersionOneInfo", kMakersName + std::string ("\n") + name);
}

bool com_zentra_driver_ZTK2Pcie2::registerWithManager()
{
    const auto system = g_pSystemDevice.get();
    const auto manager = system != nullptr ? system->DeviceManager() : nullptr;
    if (manager == nullptr)
        return false;
    {
        // The lock covers just the assignment; AddDevice() runs without it, so the manager can
        // call back into Device().
        const CZTLock held (m_lock);
        m_deviceManager = manager;
    }
    manager->AddDevice (Device().get());
    return true;
}

void com_zentra_driver_ZTK2Pcie2::connectTimerFired()
{
    // The timer is armed again after a failure, up to the 500th; success leaves it idle.
    if (! registerWithManager() && ++m_connectTries < kMaxConnectTries)
        m_connectTimer->setTimeoutMS (kConnectIntervalMs);
}

// Returns a counted reference, so the device outlives the call even if takeDown() clears the
// member meanwhile.
CZTRef<CPcieDevice> com_zentra_driver_ZTK2Pcie2::Device() const
{
    const CZTLock held (m_lock);
    return m_device;
}

CZTRef<CDeviceManager> com_zentra_driver_ZTK2Pcie2::deviceManager() const
{
    const CZTLock held (m_lock);
    return m_deviceManager;
}

std::shared_ptr<IOUserClient> com_zentra_driver_ZTK2Pcie2::newUserClient()
{
    return std::make_shared<com_zentra_driver_ZTK2PcieUserClient>();
}

// ---- power ----

void com_zentra_driver_ZTK2Pcie2::setPowerState (PowerState state)
{
    const CZTRef<CPcieDevice> device = Device();
    const CZTRef<CDeviceManager> manager = deviceManager();
    // There is no device after takeDown(), and a repeated state needs no work.
    if (device == nullptr || state == m_powerState)
        return;
    // The manager hears of a pause while the card still runs, and of the resumption once it has
    // been started again. Switching off goes without a pause.
    if (state == kPaused && manager != nullptr)
        manager->PauseDevice (device.get());
    // The change runs on the work loop, where it cannot overlap with the interrupt callbacks
    // dispatched there.
    getWorkLoop()->runAction ([&] { state == kOn ? _startPowerGated (state) : _stopPowerGated (state); });
    if (state == kOn && manager != nullptr)
        manager->ResumeDevice (device.get()); // also from off: the card has forgotten whom it is linked to
}

void com_zentra_driver_ZTK2Pcie2::_stopPowerGated (PowerState state)
{
    // Going from paused to off just records the state, because the device was shut down on the way
    // to paused.
    if (m_powerState == kOn)
    {
        const CZTRef<CPcieDevice> device = Device();
        device->Shutdown();
        m_interrupts->DisableInterrupts();
    }
    m_powerState = state;
}

void com_zentra_driver_ZTK2Pcie2::_startPowerGated (PowerState state)
{
    const CZTRef<CPcieDevice> device = Device();
    m_provider->setMemoryAndBusMasterEnable (true);
    // The base address is read afresh, as configuration space may have been written again while
    // the card was without power.
    device->SetBarValue (m_provider->configRead32 (kConfigBAR0));
    if (ZTSUCCEEDED (device->ProgramRegisters()))
        device->Connect (true);
    m_powerState = state;
    if (const CZTRef<CDeviceManager> manager = deviceManager())
        manager->ClearShutDownInProgress();
}

void com_zentra_driver_ZTK2Pcie2::_rebootHandler (uint32_t message)
{
    const CZTRef<CPcieDevice> device = Device();
    if (device == nullptr)
        return;
    // The two messages arrive one after the other: the outputs are muted at the announcement, and
    // the card is shut down and its DSPs reset when the machine really goes.
    if (message == kWillRestartOrPowerOff)
        device->SetOutputMute (true);
    if (message == kPowersOffOrRestartsNow)
    {
        device->Shutdown();
        device->HardResetDSPs();
    }
}

// ---- the end ----

void com_zentra_driver_ZTK2Pcie2::stop (IOService* provider)
{
    takeDown();
    IOService::stop (provider);
}

void com_zentra_driver_ZTK2Pcie2::takeDown()
{
    if (m_connectTimer != nullptr)
        getWorkLoop()->removeEventSource (m_connectTimer); // first: it would hand over the device once more

    CZTRef<CPcieDevice> device;
    CZTRef<CDeviceManager> manager;
    {
        // Emptying the members under the lock makes later power and restart calls find no device
        // and return. The local references keep both objects alive until the end of this method.
        const CZTLock held (m_lock);
        std::swap (device, m_device);
        std::swap (manager, m_deviceManager);
    }
    // A card that was pulled out answers nobody any more: whoever waits for it learns that at once.
    const bool pulledOut = m_provider->configRead32 (kConfigDeviceID) == 0xFFFFFFFF;
    if (pulledOut && device != nullptr)
        device->UnmapHardware();
    // The manager lets go first, so that it does not hand out a device that is being shut down.
    if (manager != nullptr)
        manager->RemoveDevice (device.get());
    if (device != nullptr)
    {
        device->Shutdown();
        device->HardResetDSPs();
        device->UnmapHardware();
    }
    // Interrupts are stopped from the card outwards: its own enables, the provider, the filter,
    // and then the source that the filter signals.
    m_interrupts->DisableInterrupts();
    m_provider->enableInterrupt (false);
    m_provider->setInterruptFilter (m_provider->interruptSource(), nullptr);
    getWorkLoop()->removeEventSource (m_interruptSource);
    // Comes last, after the steps that may still need to reach the card.
    m_provider->setMemoryAndBusMasterEnable (false);
}
