#pragma once

#include "driver/system/macosx/CNotificationQueue.h"
#include "driver/system/macosx/ZTK2System.h"

/** One program's connection to the system device: its session, its selector table and its notifications.

    Calls run side by side, also with the closing of the connection: each holds the objects it uses.
*/
class com_zentra_driver_ZTK2SystemUserClient final : public IOUserClient
{
public:
    com_zentra_driver_ZTK2SystemUserClient();
    ~com_zentra_driver_ZTK2SystemUserClient() override;

    const char* className() const override { return "com_zentra_driver_ZTK2SystemUserClient"; }
    bool start (IOService* provider) override;
    const ExternalMethod* getMethodForSelector (uint32_t selector) override;
    IOReturn clientClose() override;

private:
    struct Methods;
    friend struct Methods;

    IOReturn _openUserClient();
    IOReturn _closeUserClient();
    IOReturn _pcieIoctl (const void* input, size_t inputSize, void* output, size_t& outputSize);
    IOReturn _firewireIoctl (const void* input, size_t inputSize, size_t& outputSize);
    IOReturn systemMethod (uint32_t selector, const void* input, size_t inputSize, void* output,
                           size_t& outputSize);
    IOReturn setNotificationParams (const void* input, size_t inputSize, size_t& outputSize);

    /** What the program wants to see with each notification. */
    struct NotificationReference
    {
        std::atomic<uint64_t> callback{ 0 };
        std::atomic<uint64_t> reference{ 0 };
    };

    uint32_t m_number = 0; // in the log
    std::shared_ptr<com_zentra_driver_ZTK2System> m_pProvider;

    CMacMutex m_lock; // guards the pointers below
    CZTRef<CSession> m_pSession;
    CZTRef<CMessenger> m_pMessenger;
    std::shared_ptr<CNotificationQueue> m_pNotificationQueue;
    std::shared_ptr<NotificationReference> m_notificationReference;
    bool m_closed = false;
};
