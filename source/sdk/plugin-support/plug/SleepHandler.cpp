#include "plug/SleepHandler.h"

#include "gui/ZTGuiSupport.h"
#include "platform/app/ZTPowerEvents.h"
#include "plug/CZTKPlug.h"

namespace
{
/** Lives on the toolkit's thread, which also ends it. */
using Watch = std::unique_ptr<ZTPowerEvents>;

struct Registered
{
    // Held while plug-ins are told, who may leave at that moment.
    std::recursive_mutex mutex;
    std::vector<CZTKPlug*> plugs;
    std::unique_ptr<ZTGuiSupport::User> toolkit;
    std::shared_ptr<Watch> watch;
    bool hasSeeker = false;

    // Who is asking for a place, which may take the driver a while. Nobody else waits for that.
    std::mutex askingMutex;
    CZTKPlug* asking = nullptr;
    std::condition_variable hasAnswer;

    static Registered& get()
    {
        static Registered registered;
        return registered;
    }

    void tell (void (CZTKPlug::*what)())
    {
        const std::lock_guard lock (mutex);
        for (auto* plug : std::vector (plugs))
            if (std::find (plugs.begin(), plugs.end(), plug) != plugs.end())
                (plug->*what)();
    }

    /** Null when there is none. Each one's turn comes, also when others before him ask in vain. */
    CZTKPlug* nextToAsk()
    {
        const std::lock_guard lock (mutex);
        if (plugs.empty())
            return nullptr;
        std::rotate (plugs.begin(), plugs.begin() + 1, plugs.end());
        const std::lock_guard askingLock (askingMutex);
        return asking = plugs.back();
    }

    void hasAsked()
    {
        const std::lock_guard lock (askingMutex);
        asking = nullptr;
        hasAnswer.notify_all();
    }

    void waitForAnswerTo (const CZTKPlug& plug)
    {
        std::unique_lock lock (askingMutex);
        hasAnswer.wait (lock, [&] { return asking != &plug; });
    }
};

/** An answer in vain ends the round for all: a driver that hangs would let each of them wait. */
void askForLostPlaces()
{
    auto& all = Registered::get();
    size_t numLeft = 0;
    {
        const std::lock_guard lock (all.mutex);
        numLeft = all.plugs.size();
    }
    for (bool isWorthwhile = true; isWorthwhile && numLeft > 0; --numLeft)
        if (auto* const plug = all.nextToAsk())
        {
            isWorthwhile = plug->AskForPlaceAgain();
            all.hasAsked();
        }
}

/** On a thread of its own: neither audio nor editors wait for the driver here. */
void startSeeker()
{
    constexpr std::chrono::seconds pause{ 3 };
    std::thread (
        [pause]
        {
            for (;;)
            {
                std::this_thread::sleep_for (pause);
                askForLostPlaces();
            }
        })
        .detach();
}
} // namespace

void RegisterSleepHandler (CZTKPlug& plug)
{
    auto& all = Registered::get();
    const std::lock_guard lock (all.mutex);
    all.plugs.push_back (&plug);
    if (! std::exchange (all.hasSeeker, true))
        startSeeker();
    if (all.plugs.size() > 1)
        return;

    all.toolkit = std::make_unique<ZTGuiSupport::User>();
    all.watch = std::make_shared<Watch>();
    ZTGuiSupport::call (
        [watch = all.watch]
        {
            *watch = std::make_unique<ZTPowerEvents> ([] { Registered::get().tell (&CZTKPlug::SystemSleep); },
                                                      [] { Registered::get().tell (&CZTKPlug::SystemWake); });
        });
}

void UnregisterSleepHandler (CZTKPlug& plug)
{
    std::unique_ptr<ZTGuiSupport::User>
        toolkit; // ends without the mutex, which its thread may be waiting for
    auto& all = Registered::get();
    {
        const std::lock_guard lock (all.mutex);
        const auto found = std::find (all.plugs.begin(), all.plugs.end(), &plug);
        if (found == all.plugs.end())
            return;
        all.plugs.erase (found);
        if (all.plugs.empty())
        {
            ZTGuiSupport::call ([watch = std::move (all.watch)] { watch->reset(); });
            toolkit = std::move (all.toolkit);
        }
    }
    all.waitForAnswerTo (plug);
}
