#include "driver/system/macosx/ZTK2System.h"

#include "driver/system/macosx/ZTK2AudioEngine.h"
#include "driver/system/macosx/ZTK2SystemUserClient.h"
#include "platform/ZTVersion.h"

#define ZTLOG_FILE 0x32
#define ZTLOG_FACILITY kZTK2FacSystem

ZTSystemDevicePointer g_pSystemDevice;

std::shared_ptr<com_zentra_driver_ZTK2System> ZTSystemDevicePointer::get() const
{
    const std::lock_guard<std::mutex> held (lock);
    return pointer.lock();
}

void ZTSystemDevicePointer::set (const std::shared_ptr<com_zentra_driver_ZTK2System>& device)
{
    const std::lock_guard<std::mutex> held (lock);
    pointer = device;
}

namespace
{
constexpr int kBuild = 20;
constexpr const char* kManufacturer = "Zentara Audio";
} // namespace

bool com_zentra_driver_ZTK2System::init()
{
    IOLog ("%s\n", std::string (64, '*').c_str());
    IOLog ("*  ZTK2 System Device Driver Init() called.\n");
    IOLog ("*  Built %s %s\n", __DATE__, __TIME__);
    IOLog ("*  Version %s, build %d\n", ZTVersion::text, kBuild);
    IOLog ("*  Running K64 version of the driver.\n");
    ZTLOG (3, 9, 13, 1, kBuild);
    ZTLOG (3, 0);
    return IOAudioDevice::init();
}

bool com_zentra_driver_ZTK2System::initHardware (IOService* provider)
{
    if (! IOAudioDevice::initHardware (provider))
        return false;
    setDeviceName ("Zentara Audio Corvane");
    setDeviceShortName ("Zentra");
    setManufacturerName (kManufacturer);
    setProperty ("IOAudioDeviceTransportType", "pci ");
    return true;
}

// ---- start and stop ----

bool com_zentra_driver_ZTK2System::start (IOService* provider)
{
    ZTLOG (4, 0);
    if (! IOAudioDevice::start (provider))
        return false;
    publishBuildProperties(); // also when the rest fails
    const ZTK2Status status = createObjects();
    if (ZTSUCCEEDED (status))
    {
        ZTLOG (4, status);
        g_pSystemDevice.set (std::static_pointer_cast<com_zentra_driver_ZTK2System> (shared_from_this()));
        registerService();
    }
    else
    {
        releaseObjects();
    }
    return status == kZTK2OK;
}

ZTK2Status com_zentra_driver_ZTK2System::createObjects()
{
    const auto allocator = CZTRef<CAllocator>::adopt (new CAllocator);
    const auto manager = CZTRef<CDeviceManager>::adopt (new CDeviceManager (this));
    const auto messenger = CZTRef<CMessenger>::adopt (new CMessenger);

    ZTK2Status status = allocator->Initialize();
    if (ZTSUCCEEDED (status))
        status = manager->Initialize (allocator.get());
    if (ZTSUCCEEDED (status))
        status = messenger->Initialize (manager.get(), allocator.get(), nullptr);
    if (ZTFAILED (status))
        return status;
    {
        const CZTLock held (m_lock);
        m_pAllocator = allocator;
        m_pDeviceManager = manager;
        m_pMessenger = messenger;
    }
    m_notification = manager->AddNotificationCallback (
        [this] (uint32_t event, uint64_t argument)
        {
            if (event == kZTK2EventDeviceAdded || event == kZTK2EventDeviceRemoved)
                getWorkLoop()->runAction ([&] { _handleNotification (event, argument); });
            else
                ZTLOG (4, event, argument);
        });
    return status;
}

void com_zentra_driver_ZTK2System::stop (IOService* provider)
{
    ZTLOG (4, 0);
    g_pSystemDevice.set (nullptr);
    _deleteAudioEngine();
    releaseObjects();
    IOAudioDevice::stop (provider);
}

void com_zentra_driver_ZTK2System::releaseObjects()
{
    // Cards may hold the manager longer than this service lives.
    if (const CZTRef<CDeviceManager> manager = DeviceManager())
        manager->RemoveNotificationCallback (m_notification);
    // Released after the lock: the manager's end takes the work loop's lock, whose actions take this one.
    CZTRef<CAllocator> allocator;
    CZTRef<CDeviceManager> deviceManager;
    CZTRef<CMessenger> messenger;
    const CZTLock held (m_lock);
    std::swap (messenger, m_pMessenger);
    std::swap (deviceManager, m_pDeviceManager);
    std::swap (allocator, m_pAllocator);
}

void com_zentra_driver_ZTK2System::publishBuildProperties()
{
    setProperty ("BuildNumber", std::to_string (kBuild));
    setProperty ("BuildVersionInfo", std::string (ZTVersion::text) + " build " + std::to_string (kBuild));
    setProperty ("BuildDate", __DATE__ " " __TIME__);
}

CZTRef<CDeviceManager> com_zentra_driver_ZTK2System::DeviceManager() const
{
    const CZTLock held (m_lock);
    return m_pDeviceManager;
}

CZTRef<CMessenger> com_zentra_driver_ZTK2System::Messenger() const
{
    const CZTLock held (m_lock);
    return m_pMessenger;
}

std::shared_ptr<com_zentra_driver_ZTK2AudioEngine> com_zentra_driver_ZTK2System::AudioEngine() const
{
    const CZTLock held (m_lock);
    return m_pAudioEngine;
}

// ---- clients ----

std::shared_ptr<IOUserClient> com_zentra_driver_ZTK2System::newUserClient()
{
    return std::make_shared<com_zentra_driver_ZTK2SystemUserClient>();
}

bool com_zentra_driver_ZTK2System::open (IOService* client)
{
    ZTLOG (4, 0);
    return IOAudioDevice::open (client);
}

void com_zentra_driver_ZTK2System::close (IOService* client)
{
    ZTLOG (4, 0);
    IOAudioDevice::close (client);
}

// ---- the operating system's audio engine lives while there is an interface ----

void com_zentra_driver_ZTK2System::_handleNotification (uint32_t event, uint64_t hardwareID)
{
    const CZTRef<CDeviceManager> manager = DeviceManager();
    if (manager == nullptr)
        return;
    const auto engine = AudioEngine();
    const uint32_t numAudioDevices = manager->NumAudioDevices();
    if (event == kZTK2EventDeviceRemoved && engine != nullptr)
    {
        if (numAudioDevices == 0)
            _deleteAudioEngine();
        else
            engine->ReconfigureEngine (true);
    }
    if (event == kZTK2EventDeviceAdded && numAudioDevices > 0)
    {
        if (engine == nullptr)
            _createAudioEngine();
        else if (manager->IsAudioDeviceHwID (hardwareID))
            engine->ReconfigureEngine (true);
    }
}

void com_zentra_driver_ZTK2System::_createAudioEngine()
{
    if (! ZTASSERT (! m_pAudioEngine))
        _deleteAudioEngine();
    const auto engine = std::make_shared<com_zentra_driver_ZTK2AudioEngine>();
    engine->setAudioDevice (this); // events wait on its work loop until the engine is ready
    if (! engine->Initialize (DeviceManager().get()) || ! activateAudioEngine (engine))
    {
        ZTLOG (1, 0);
        return;
    }
    {
        const CZTLock held (m_lock);
        m_pAudioEngine = engine;
    }
    engine->registerService();
}

void com_zentra_driver_ZTK2System::_deleteAudioEngine()
{
    std::shared_ptr<com_zentra_driver_ZTK2AudioEngine> engine;
    {
        const CZTLock held (m_lock);
        std::swap (engine, m_pAudioEngine);
    }
    deactivateAllAudioEngines();
}
