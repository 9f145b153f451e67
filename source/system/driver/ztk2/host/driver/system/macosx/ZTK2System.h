#pragma once

#include "driver/kernel/IOAudioFamily.h"
#include "driver/system/CMessenger.h"
#include "interface/ZTK2Selectors.h"

class com_zentra_driver_ZTK2AudioEngine;

/** The driver as programs find it: one for each machine, whatever number of cards there are. Owns the objects
    behind every request, and makes and removes the operating system's audio engine as interfaces come and
    go. */
class com_zentra_driver_ZTK2System final : public IOAudioDevice
{
public:
    const char* className() const override { return kZTK2SystemServiceClass; }
    bool init() override;
    bool initHardware (IOService* provider) override;
    bool start (IOService* provider) override;
    void stop (IOService* provider) override;
    bool open (IOService* client) override;
    void close (IOService* client) override;
    std::shared_ptr<IOUserClient> newUserClient() override;

    // Null before the start and after the stop.
    CZTRef<CDeviceManager> DeviceManager() const;
    CZTRef<CMessenger> Messenger() const;
    std::shared_ptr<com_zentra_driver_ZTK2AudioEngine> AudioEngine() const;

private:
    ZTK2Status createObjects();
    void releaseObjects();
    void publishBuildProperties();
    void _handleNotification (uint32_t event, uint64_t hardwareID);
    void _createAudioEngine();
    void _deleteAudioEngine();

    mutable CMacMutex m_lock; // guards the pointers
    CZTRef<CAllocator> m_pAllocator;
    CZTRef<CMessenger> m_pMessenger;
    CZTRef<CDeviceManager> m_pDeviceManager;
    std::shared_ptr<com_zentra_driver_ZTK2AudioEngine> m_pAudioEngine;
    uint32_t m_notification = 0;
};

/** The started system device, or none. Cards find it here. */
class ZTSystemDevicePointer
{
public:
    std::shared_ptr<com_zentra_driver_ZTK2System> get() const;
    void set (const std::shared_ptr<com_zentra_driver_ZTK2System>& device);

private:
    mutable std::mutex lock;
    std::weak_ptr<com_zentra_driver_ZTK2System> pointer;
};
extern ZTSystemDevicePointer g_pSystemDevice;
