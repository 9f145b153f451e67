#include "library/ZTK2PluginSupport.h"
#include "library/ZTPrimitives.h"
#include "platform/ZTFolders.h"
#include "support/PrivateHome.h"
#include "support/ScriptedDriver.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <gtest/gtest.h>
#include <memory>
#include <unistd.h>

namespace
{
using namespace std::chrono_literals;

/** Collects events, in the order in which they come. */
class Listener
{
public:
    static void callback (uint32_t event, void*, void* context)
    {
        auto& self = *static_cast<Listener*> (context);
        if (self.onEvent)
            self.onEvent (event);
        const std::lock_guard<std::mutex> guard (self.lock);
        self.events.push_back (event);
        self.thread = std::this_thread::get_id();
        self.changed.notify_all();
    }

    std::vector<uint32_t> wait (size_t count, std::chrono::milliseconds patience = 10s)
    {
        std::unique_lock<std::mutex> guard (lock);
        changed.wait_for (guard, patience, [&] { return events.size() >= count; });
        return events;
    }

    std::function<void (uint32_t)> onEvent;
    std::mutex lock;
    std::condition_variable changed;
    std::vector<uint32_t> events;
    std::thread::id thread;
};

using Events = std::vector<uint32_t>;

class Notifications : public testing::Test
{
protected:
    Notifications()
    {
        handle = OpenZTK2SystemDevice();
        handler.reset (ZT::CreateNotificationHandler (handle));
    }
    ~Notifications() override
    {
        handler.reset();
        CloseZTK2SystemDevice (handle);
    }

    ScriptedDriver scripted;
    ZTK2Handle handle = 0;
    std::unique_ptr<ZT::CNotificationHandler> handler;
    Listener listener, other;
};
} // namespace

TEST_F (Notifications, WaitWhilePausedAndKeepTheirOrder)
{
    ASSERT_TRUE (handler->AddNotificationCallback (Listener::callback, &listener));
    EXPECT_TRUE (handler->AddNotificationCallback (Listener::callback, &listener));
    EXPECT_FALSE (handler->AddNotificationCallback (Listener::callback, &other));
    EXPECT_NE (scripted.takeCalls().back().words()[2], 0u);

    scripted.notify (1);
    EXPECT_EQ (listener.wait (1), Events{ 1 });
    handler->PauseDispatch();
    for (uint32_t event = 2; event <= 100; ++event)
        scripted.notify (event);
    EXPECT_EQ (listener.wait (2, 50ms).size(), 1u);
    handler->ResumeDispatch();
    scripted.notify (101);
    const auto events = listener.wait (101);
    ASSERT_EQ (events.size(), 101u);
    for (uint32_t i = 0; i < events.size(); ++i)
        EXPECT_EQ (events[i], i + 1);

    // Only the registered pair takes itself away.
    handler->RemoveNotificationCallback (Listener::callback, &other);
    scripted.notify (102);
    EXPECT_EQ (listener.wait (102).size(), 102u);
    scripted.takeCalls();
    handler->RemoveNotificationCallback (Listener::callback, &listener);
    EXPECT_EQ (scripted.takeCalls().back().words(), (ScriptedDriver::Words{ 1, 0, 0, 0, 0, 0 }));
    EXPECT_TRUE (handler->AddNotificationCallback (Listener::callback, &other));
}

TEST_F (Notifications, NoCallIsRunningAfterRemoval)
{
    std::atomic<bool> inside{ false }, left{ false };
    listener.onEvent = [&] (uint32_t)
    {
        inside = true;
        std::this_thread::sleep_for (50ms);
        left = true;
    };
    handler->AddNotificationCallback (Listener::callback, &listener);
    scripted.notify (1);
    scripted.notify (2);
    while (! inside)
        std::this_thread::yield();
    handler->RemoveNotificationCallback (Listener::callback, &listener);
    EXPECT_TRUE (left);
    EXPECT_EQ (listener.wait (2, 100ms).size(), 1u);
}

TEST_F (Notifications, ACallbackMayRemoveItself)
{
    listener.onEvent = [&] (uint32_t)
    { handler->RemoveNotificationCallback (Listener::callback, &listener); };
    handler->AddNotificationCallback (Listener::callback, &listener);
    scripted.notify (1);
    scripted.notify (2);
    EXPECT_EQ (listener.wait (2, 100ms), Events{ 1 });
    EXPECT_TRUE (handler->AddNotificationCallback (Listener::callback, &other));
    scripted.notify (3);
    EXPECT_EQ (other.wait (1), Events{ 3 });
}

TEST_F (Notifications, ARefusedRegistrationIsAFailure)
{
    scripted.refuse (kZTK2SelSetNotificationParams);
    EXPECT_FALSE (handler->AddNotificationCallback (Listener::callback, &listener));
    scripted.notify (1);
    EXPECT_TRUE (listener.wait (1, 50ms).empty());
}

/** What a program with a message loop registers. */
TEST_F (Notifications, ArriveOnTheThreadThatAskedForThem)
{
    struct Loop
    {
        static void post (void (*task) (void*), void* argument, void* context)
        {
            auto& self = *static_cast<Loop*> (context);
            const std::lock_guard<std::mutex> guard (self.lock);
            self.tasks.emplace_back (task, argument);
        }
        void run()
        {
            std::unique_lock<std::mutex> guard (lock);
            const auto now = std::exchange (tasks, {});
            guard.unlock();
            for (const auto& task : now)
                task.first (task.second);
        }
        std::mutex lock;
        std::vector<std::pair<void (*) (void*), void*>> tasks;
    } loop;

    SetZTK2ThreadExecutor (Loop::post, &loop);
    handler->AddNotificationCallback (Listener::callback, &listener);
    SetZTK2ThreadExecutor (nullptr, nullptr);

    handler->PauseDispatch();
    scripted.notify (1);
    scripted.notify (2);
    std::this_thread::sleep_for (50ms);
    loop.run();
    EXPECT_TRUE (listener.events.empty());
    handler->ResumeDispatch();
    for (int i = 0; i < 1000 && listener.wait (2, 1ms).size() < 2; ++i)
        loop.run();
    EXPECT_EQ (listener.wait (2), (Events{ 1, 2 }));
    EXPECT_EQ (listener.thread, std::this_thread::get_id());

    // What is still in the loop finds nobody.
    scripted.notify (3);
    std::this_thread::sleep_for (50ms);
    handler.reset();
    loop.run();
    EXPECT_EQ (listener.events.size(), 2u);
}

// ---- the other primitives ----

TEST (Primitives, AnEventLetsEverybodyPass)
{
    const std::unique_ptr<ZT::CEvent> event (ZT::CreateZTEvent());
    event->Wait();
    event->Reset();
    std::atomic<int> passed{ 0 };
    std::thread waiters[3];
    for (auto& waiter : waiters)
        waiter = std::thread (
            [&]
            {
                event->Wait();
                ++passed;
            });
    std::this_thread::sleep_for (20ms);
    EXPECT_EQ (passed, 0);
    event->Signal();
    for (auto& waiter : waiters)
        waiter.join();
    event->Wait();
}

TEST (Primitives, SharedMemoryKeepsWhatIsThere)
{
    const auto name = "/zt-test-" + std::to_string (::getpid());
    std::unique_ptr<ZT::CSharedMemory> first (ZT::CreateZTSharedMemory()),
        second (ZT::CreateZTSharedMemory());
    auto* const counter = static_cast<int*> (first->Map (name.c_str(), 4));
    ASSERT_NE (counter, nullptr);
    EXPECT_EQ (ZT::AtomicIncrement (counter), 1);
    EXPECT_EQ (first->Map (name.c_str(), 4), nullptr);

    auto* const larger = static_cast<int*> (second->Map (name.c_str(), 10000));
    ASSERT_NE (larger, nullptr);
    EXPECT_EQ (larger[0], 1);
    EXPECT_EQ (larger[2499], 0);
    first.reset();
    EXPECT_EQ (ZT::AtomicDecrement (larger), 0);
    ::unlink ((ZTFolders::runtime() + name).c_str());
}
