#pragma once

#include "driver/kernel/IOUserClient.h"
#include "driver/pcie/CPcieDevice.h"
#include "driver/system/CDeviceManager.h"
#include "interface/ZTK2Selectors.h"

/** The service for one card: decides whether to drive it, brings it up, hands it to the device manager, and
    carries it through sleep, restart and removal. */
class com_zentra_driver_ZTK2Pcie2 final : public IOService
{
public:
    enum PowerState
    {
        kOff = 0,
        kPaused = 1,
        kOn = 2
    };
    enum SystemMessage : uint32_t
    {
        kWillRestartOrPowerOff = 0xE0000250,
        kPowersOffOrRestartsNow = 0xE0000310
    };

    const char* className() const override { return kZTK2PcieServiceClass; }
    bool probe (IOService* provider) override;
    bool start (IOService* provider) override;
    void stop (IOService* provider) override;
    std::shared_ptr<IOUserClient> newUserClient() override;

    /** Returns when the card is in the new state. */
    void setPowerState (PowerState state);

    /** The computer is about to restart or to lose its power. */
    void _rebootHandler (uint32_t message);

    /** Null when the card is not up. */
    CZTRef<CPcieDevice> Device() const;

private:
    void _initializeInterrupts();
    bool _configurePcieDevice();
    void publishName();
    bool registerWithManager();
    void connectTimerFired();
    void _stopPowerGated (PowerState state);
    void _startPowerGated (PowerState state);
    void takeDown();
    CZTRef<CDeviceManager> deviceManager() const;

    std::shared_ptr<IOPCIDevice> m_provider;
    CZTRef<CPcieIntrManager> m_interrupts;
    std::shared_ptr<IOInterruptEventSource> m_interruptSource;
    std::shared_ptr<IOTimerEventSource> m_connectTimer;
    uint32_t m_connectTries = 0;
    PowerState m_powerState = kOn;

    mutable CMacMutex m_lock; // guards the pointers
    CZTRef<CPcieDevice> m_device;
    CZTRef<CDeviceManager> m_deviceManager;
};
