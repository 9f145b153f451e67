#include "library/CMacNotificationHandler.h"

#include "library/ZTK2PluginSupport.h"
#include <condition_variable>
#include <deque>
#include <map>
#include <thread>
#include <utility>

namespace
{
struct Executor
{
    ZTK2Executor post = nullptr;
    void* context = nullptr;
};
thread_local Executor threadExecutor;
} // namespace

void SetZTK2ThreadExecutor (ZTK2Executor executor, void* context) { threadExecutor = { executor, context }; }

/** One registered callback with the events that wait for it. The driver's thread puts events in; the executor
    or the thread of its own takes them out.
*/
class CMacNotificationHandler::Delivery : public std::enable_shared_from_this<Delivery>
{
public:
    Delivery (ZTK2NotificationCallback function, void* functionContext)
        : callback (function), context (functionContext), executor (threadExecutor)
    {
    }

    /** Every delivery has a number: what waits in an executor may come when the delivery is gone. */
    void Start()
    {
        {
            const std::lock_guard<std::mutex> guard (Living().lock);
            number = ++Living().last;
            Living().deliveries[number] = weak_from_this();
        }
        if (executor.post == nullptr)
            thread = std::thread ([self = shared_from_this()] { self->Run(); });
    }

    /** Afterwards the callback is not running, unless this is called from it, and is not called again. */
    void Stop()
    {
        {
            const std::lock_guard<std::mutex> guard (Living().lock);
            Living().deliveries.erase (number);
        }
        std::unique_lock<std::mutex> guard (lock);
        stopped = true;
        events.clear();
        changed.notify_all();
        const bool fromCallback = calling && caller == std::this_thread::get_id();
        if (! fromCallback)
            changed.wait (guard, [this] { return ! calling; });
        guard.unlock();

        if (! thread.joinable())
            return;
        if (fromCallback)
            thread.detach();
        else
            thread.join();
    }

    bool Is (ZTK2NotificationCallback function, void* functionContext) const
    {
        return callback == function && context == functionContext;
    }

    void Put (uint32_t event)
    {
        {
            const std::lock_guard<std::mutex> guard (lock);
            events.push_back (event);
        }
        Wake();
    }

    void SetPaused (bool shouldPause)
    {
        {
            const std::lock_guard<std::mutex> guard (lock);
            paused = shouldPause;
        }
        Wake();
    }

private:
    struct Table
    {
        std::mutex lock;
        uintptr_t last = 0;
        std::map<uintptr_t, std::weak_ptr<Delivery>> deliveries;
    };

    static Table& Living()
    {
        static auto* const table = new Table;
        return *table;
    }

    void Wake()
    {
        if (executor.post != nullptr)
            executor.post (DrainPosted, reinterpret_cast<void*> (number), executor.context);
        else
            changed.notify_all();
    }

    static void DrainPosted (void* deliveryNumber)
    {
        std::shared_ptr<Delivery> delivery;
        {
            const std::lock_guard<std::mutex> guard (Living().lock);
            const auto found = Living().deliveries.find (reinterpret_cast<uintptr_t> (deliveryNumber));
            if (found != Living().deliveries.end())
                delivery = found->second.lock();
        }
        if (delivery == nullptr)
            return;
        std::unique_lock<std::mutex> guard (delivery->lock);
        delivery->Drain (guard);
    }

    void Run()
    {
        std::unique_lock<std::mutex> guard (lock);
        while (! stopped)
        {
            Drain (guard);
            changed.wait (guard, [this] { return stopped || (! paused && ! events.empty()); });
        }
    }

    void Drain (std::unique_lock<std::mutex>& guard)
    {
        // A callback that runs the program's loop gets here again: the outer call goes on when it returns.
        while (! calling && ! stopped && ! paused && ! events.empty())
        {
            const uint32_t event = events.front();
            events.pop_front();
            calling = true;
            caller = std::this_thread::get_id();
            guard.unlock();
            callback (event, nullptr, context);
            guard.lock();
            calling = false;
            changed.notify_all();
        }
    }

    const ZTK2NotificationCallback callback;
    void* const context;
    const Executor executor;
    uintptr_t number = 0;
    std::thread thread;

    std::mutex lock;
    std::condition_variable changed;
    std::deque<uint32_t> events;
    bool paused = false, stopped = false, calling = false;
    std::thread::id caller;
};

//======================================================================================================================
CMacNotificationHandler::~CMacNotificationHandler()
{
    if (const auto last = std::exchange (delivery, nullptr))
    {
        ZTK2SystemDevice::SetEventReceiver (handle, nullptr);
        last->Stop();
    }
}

std::shared_ptr<CMacNotificationHandler::Delivery> CMacNotificationHandler::Current() const
{
    const std::lock_guard<std::mutex> guard (lock);
    return delivery;
}

bool CMacNotificationHandler::Listen (ZTK2Handle connection, const std::shared_ptr<Delivery>& delivery)
{
    ZTK2SystemDevice::SetEventReceiver (connection, [delivery] (uint32_t event) { delivery->Put (event); });

    // Any numbers but 0 do: events of a connection go to its only receiver.
    const ZTK2SetNotificationParams registration{ 1, 1, 1 };
    return ZTSUCCEEDED (ZTK2Ioctl (connection, kZTK2SelSetNotificationParams, &registration,
                                   sizeof (registration), nullptr, 0, nullptr));
}

bool CMacNotificationHandler::AddNotificationCallback (ZTK2NotificationCallback callback, void* context)
{
    const std::lock_guard<std::mutex> guard (lock);
    if (callback == nullptr)
        return false;
    if (delivery != nullptr)
        return delivery->Is (callback, context);

    const auto added = std::make_shared<Delivery> (callback, context);
    added->Start();
    if (! Listen (handle, added))
    {
        ZTK2SystemDevice::SetEventReceiver (handle, nullptr);
        added->Stop();
        return false;
    }
    delivery = added;
    return true;
}

void CMacNotificationHandler::RemoveNotificationCallback (ZTK2NotificationCallback callback, void* context)
{
    std::shared_ptr<Delivery> removed;
    ZTK2Handle connection;
    {
        const std::lock_guard<std::mutex> guard (lock);
        if (delivery == nullptr || ! delivery->Is (callback, context))
            return;
        removed = std::exchange (delivery, nullptr);
        connection = handle;
    }
    const ZTK2SetNotificationParams registration{ 1, 0, 0 };
    ZTK2Ioctl (connection, kZTK2SelSetNotificationParams, &registration, sizeof (registration), nullptr, 0,
               nullptr);
    ZTK2SystemDevice::SetEventReceiver (connection, nullptr);
    removed->Stop();
}

void CMacNotificationHandler::PauseDispatch()
{
    if (const auto current = Current())
        current->SetPaused (true);
}

void CMacNotificationHandler::ResumeDispatch()
{
    if (const auto current = Current())
        current->SetPaused (false);
}

bool CMacNotificationHandler::Reconnect (ZTK2Handle connection)
{
    const std::lock_guard<std::mutex> guard (lock);
    handle = connection;
    return delivery == nullptr || Listen (connection, delivery);
}

void CMacNotificationHandler::Announce (uint32_t event)
{
    if (const auto current = Current())
        current->Put (event);
}

ZT::CNotificationHandler* ZT::CreateNotificationHandler (ZTK2Handle handle)
{
    return new CMacNotificationHandler (handle);
}
