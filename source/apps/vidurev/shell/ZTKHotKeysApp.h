#pragma once

#include "platform/app/ZTGlobalKeys.h"

enum tGlobalHotkey : int
{
    kHotkeyMute = 0,
    kHotkeyVolumeUp = 1,
    kHotkeyVolumeDown = 2
};

/** Monitor keys that work whatever program is in front: Super with F10 mutes, F12 and F11 change the volume.
 */
class ZTKHotKeysApp
{
public:
    virtual ~ZTKHotKeysApp() = default;

    void RegisterGlobalHotkeys();
    void UnregisterGlobalHotkeys();

protected:
    virtual void HandleGlobalHotkey (tGlobalHotkey) = 0;

private:
    std::unique_ptr<ZTGlobalKeys> keys;
};
