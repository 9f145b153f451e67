#pragma once

#include "library/ZTPrimitives.h"
#include <memory>
#include <mutex>

/** Takes the events of one connection and hands them on. */
class CMacNotificationHandler final : public ZT::CNotificationHandler
{
public:
    explicit CMacNotificationHandler (ZTK2Handle connection) : handle (connection) {}
    ~CMacNotificationHandler() override;

    bool AddNotificationCallback (ZTK2NotificationCallback callback, void* context) override;
    void RemoveNotificationCallback (ZTK2NotificationCallback callback, void* context) override;
    void PauseDispatch() override;
    void ResumeDispatch() override;

    /** Goes on with another connection, for the same callback. */
    bool Reconnect (ZTK2Handle connection);

    /** Hands the callback an event that does not come from the driver. */
    void Announce (uint32_t event);

private:
    class Delivery;

    std::shared_ptr<Delivery> Current() const;
    static bool Listen (ZTK2Handle connection, const std::shared_ptr<Delivery>& delivery);

    mutable std::mutex lock;
    ZTK2Handle handle;
    std::shared_ptr<Delivery> delivery; // null while no callback is registered
};
