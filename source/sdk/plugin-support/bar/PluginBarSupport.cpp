#include "bar/PluginBarSupport.h"

#include "bar/PluginBarComponent.h"
#include "gui/ZTGuiSupport.h"
#include "interface/ZTKPlugInterfaces.h"
#include "shared/StPluginBarDisabled.h"

#include <mutex>

namespace
{
std::mutex mutex;
int gPluginBarRefCount = 0;
std::unique_ptr<ZTGuiSupport::User> toolkit; ///< while anybody is counted

/** Whether the toolkit was started for this one. */
bool addUser()
{
    const std::lock_guard lock (mutex);
    if (gPluginBarRefCount++ > 0)
        return false;

    toolkit = std::make_unique<ZTGuiSupport::User>();
    return toolkit->hasStarted();
}

/** Whether the toolkit has ended with this one. */
bool removeUser()
{
    const std::lock_guard lock (mutex);
    if (gPluginBarRefCount == 0 || --gPluginBarRefCount > 0)
        return false;

    const bool wasStarted = toolkit->hasStarted();
    toolkit.reset();
    return wasStarted;
}
} // namespace

StPluginBarSupport::StPluginBarSupport() : isCounted (! isPluginBarDisabled())
{
    if (isCounted)
        addUser();
}

StPluginBarSupport::~StPluginBarSupport()
{
    if (isCounted)
        removeUser();
}

bool isPluginBarDisabled() { return getPluginBarDisabled(); }
int32_t ZTK_GetPluginBarHeight() { return isPluginBarDisabled() ? 0 : PluginBarComponent::height; }

// A toolkit that the program runs itself is found, whether it is told of or not.
bool InitPluginBarSupport (bool) { return ! isPluginBarDisabled() && addUser(); }
bool StopPluginBarSupport() { return ! isPluginBarDisabled() && removeUser(); }
