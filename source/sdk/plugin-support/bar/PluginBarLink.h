#pragma once

#include "bar/PluginBarHostInternal.h"
#include "gui/ZTKHostThread.h"

#include <memory>

/** Between a bar, which lives on the toolkit's thread, and its plug-in, which the host may close at any time on another.
 */
class PluginBarLink : public std::enable_shared_from_this<PluginBarLink>
{
public:
    PluginBarLink (PluginBarHostInternal& h, ZTKHostThread& thread) : host (&h), hostThread (thread) {}

    /** A quick question; 0 or false when the plug-in has gone. */
    template <typename Question>
    auto ask (Question question) -> decltype (question (std::declval<PluginBarHostInternal&>()))
    {
        const std::lock_guard lock (mutex);
        if (host != nullptr)
            return question (*host);
        return decltype (question (*host))();
    }

    /** Has the plug-in do something, on the host's thread. */
    void tell (std::function<void (PluginBarHostInternal&)> what)
    {
        const std::lock_guard lock (mutex);
        if (host != nullptr)
            hostThread.call ([self = shared_from_this(), what] { self->ask (what); });
    }

    /** From now on the plug-in isn't called. */
    void cut()
    {
        const std::lock_guard lock (mutex);
        host = nullptr;
    }

private:
    std::recursive_mutex mutex; ///< held while the plug-in is asked, so that it doesn't go meanwhile
    PluginBarHostInternal* host;
    ZTKHostThread& hostThread;
};
