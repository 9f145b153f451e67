#pragma once

#include "driver/card/VirtualCard.h"
#include "driver/pcie/macosx/ZTK2Pcie2.h"
#include "driver/system/macosx/ZTK2System.h"

/** A running driver with slots for cards: loads the driver, and unloads it at the end. One at a time in a
    process. */
class DriverHost
{
public:
    DriverHost();
    ~DriverHost();

    /** False when the system device did not start. */
    bool isRunning() const { return system != nullptr; }
    const std::shared_ptr<com_zentra_driver_ZTK2System>& systemDevice() const { return system; }

    /** Puts a card into a slot and brings it up. Null when the id is taken or the driver does not want the
        card. */
    std::shared_ptr<VirtualCard> plug (const CardModel& model, uint64_t hardwareID);

    /** Pulls the card out while everything runs. False when there is none. */
    bool unplug (uint64_t hardwareID);

    /** With the computer. */
    void sleep();
    void wake();
    void prepareForShutDown();

    std::shared_ptr<VirtualCard> findCard (uint64_t hardwareID) const;

    /** The driver's service for the card. */
    std::shared_ptr<com_zentra_driver_ZTK2Pcie2> findService (uint64_t hardwareID) const;

private:
    using Service = com_zentra_driver_ZTK2Pcie2;

    std::vector<std::shared_ptr<Service>> services() const;
    uint32_t findFreeSlot() const;

    struct Slot
    {
        uint32_t number = 0;
        std::shared_ptr<VirtualCard> card;
        std::shared_ptr<IOPCIDevice> pci;
        std::shared_ptr<com_zentra_driver_ZTK2Pcie2> service;
    };

    const std::shared_ptr<CardClock> clock = std::make_shared<CardClock>();
    std::shared_ptr<com_zentra_driver_ZTK2System> system;
    std::mutex plugging; // one card after the other

    mutable std::mutex lock;
    std::map<uint64_t, Slot> slots;
};
