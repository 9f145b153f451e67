#include "shell/ZTKHotKeysApp.h"

void ZTKHotKeysApp::RegisterGlobalHotkeys()
{
    // In the order of tGlobalHotkey.
    keys = std::make_unique<ZTGlobalKeys> (std::vector<int>{ 10, 12, 11 },
                                           [this] (int key) { HandleGlobalHotkey ((tGlobalHotkey) key); });
}

void ZTKHotKeysApp::UnregisterGlobalHotkeys() { keys.reset(); }
