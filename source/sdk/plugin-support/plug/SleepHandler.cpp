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
};
} // namespace

void RegisterSleepHandler (CZTKPlug& plug)
{
    auto& all = Registered::get();
    const std::lock_guard lock (all.mutex);
    all.plugs.push_back (&plug);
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
    const std::lock_guard lock (all.mutex);
    const auto found = std::find (all.plugs.begin(), all.plugs.end(), &plug);
    if (found == all.plugs.end())
        return;
    all.plugs.erase (found);
    if (! all.plugs.empty())
        return;
    ZTGuiSupport::call ([watch = std::move (all.watch)] { watch->reset(); });
    toolkit = std::move (all.toolkit);
}
