/*
 * Defers the page refresh and resize to a later message and looks the window up again there, as it
 * may be gone by then.
 */
#include "plugins/AdjustPlugInWindow.h"

#include "window/Rack_Window.h"

void PostAdjustPlugInWindow (Rack_Window& window)
{
    if (! window.IsDevoted())
        return;

    juce::MessageManager::callAsync (
        [ref = window.GetRef()]
        {
            auto* w = ref->Get<Rack_Window>();
            if (w == nullptr || ! w->IsPluginWindow())
                return;

            w->RefreshPage();
            w->AdjustToFitPlugIns();
            w->AdjustSize (false, false);
        });
}
