#include "driver/card/DriverHost.h"

#include "driver/system/macosx/ZTK2AudioEngine.h"
#include <algorithm>

namespace
{
constexpr uint32_t kNumDescriptors = 1024;
}

DriverHost::DriverHost()
{
    CDMADescriptor::InitializeClassFactory (kNumDescriptors);
    g_pLogger = new CZTLogger;
    system = IOService::launch (std::make_shared<com_zentra_driver_ZTK2System>(), nullptr);
}

DriverHost::~DriverHost()
{
    std::map<uint64_t, Slot> ending;
    {
        const std::lock_guard<std::mutex> held (lock);
        ending.swap (slots);
    }
    for (auto& entry : ending)
        entry.second.service->terminate();
    if (system != nullptr)
        system->terminate();
    system = nullptr;
    ending.clear();
    CZTOS::WaitForScheduledRequests();
    std::exchange (g_pLogger, nullptr)->RemoveRef();
    CDMADescriptor::ShutdownClassFactory();
}

uint32_t DriverHost::findFreeSlot() const
{
    const std::lock_guard<std::mutex> held (lock);
    uint32_t number = 0;
    const auto isTaken = [&number] (const auto& entry) { return entry.second.number == number; };
    while (std::any_of (slots.begin(), slots.end(), isTaken))
        ++number;
    return number;
}

std::shared_ptr<VirtualCard> DriverHost::plug (const CardModel& model, uint64_t hardwareID)
{
    const std::lock_guard<std::mutex> oneByOne (plugging);
    if (findCard (hardwareID) != nullptr)
        return nullptr;
    Slot slot;
    slot.number = findFreeSlot();
    slot.card = std::make_shared<VirtualCard> (model, hardwareID, clock, slot.number);
    slot.pci = std::make_shared<IOPCIDevice> (slot.card);
    slot.service = IOService::launch (std::make_shared<com_zentra_driver_ZTK2Pcie2>(), slot.pci.get());
    if (slot.service == nullptr)
        return nullptr;
    const std::lock_guard<std::mutex> held (lock);
    slots[hardwareID] = slot;
    return slot.card;
}

bool DriverHost::unplug (uint64_t hardwareID)
{
    const std::lock_guard<std::mutex> oneByOne (plugging);
    Slot slot;
    {
        const std::lock_guard<std::mutex> held (lock);
        const auto found = slots.find (hardwareID);
        if (found == slots.end())
            return false;
        slot = found->second;
        slots.erase (found);
    }
    slot.card->pullOut();
    slot.service->terminate();
    return true;
}

std::shared_ptr<VirtualCard> DriverHost::findCard (uint64_t hardwareID) const
{
    const std::lock_guard<std::mutex> held (lock);
    const auto found = slots.find (hardwareID);
    return found != slots.end() ? found->second.card : nullptr;
}

std::shared_ptr<com_zentra_driver_ZTK2Pcie2> DriverHost::findService (uint64_t hardwareID) const
{
    const std::lock_guard<std::mutex> held (lock);
    const auto found = slots.find (hardwareID);
    return found != slots.end() ? found->second.service : nullptr;
}

// ---- power ----

std::vector<std::shared_ptr<DriverHost::Service>> DriverHost::services() const
{
    const std::lock_guard<std::mutex> held (lock);
    std::vector<std::shared_ptr<Service>> all;
    for (const auto& entry : slots)
        all.push_back (entry.second.service);
    return all;
}

void DriverHost::sleep()
{
    if (const auto engine = system->AudioEngine())
        engine->audioWorkLoop()->runAction ([&] { engine->Sleep(); });
    for (const auto& service : services())
        service->setPowerState (Service::kOff);
}

void DriverHost::wake()
{
    for (const auto& service : services())
        service->setPowerState (Service::kOn);
    if (const auto engine = system->AudioEngine())
        engine->audioWorkLoop()->runAction ([&] { engine->ReconfigureEngine (true); });
}

void DriverHost::prepareForShutDown()
{
    for (const auto& service : services())
        service->_rebootHandler (Service::kWillRestartOrPowerOff);
}
