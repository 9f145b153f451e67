#pragma once

#include "paint/Rack_LookAndFeel.h"

/** The console's look with lower menu items, for context menus. */
class Rack_ContextLookAndFeel : public Rack_LookAndFeel
{
public:
    void getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int standardHeight,
                                    int& idealWidth, int& idealHeight) override;

    /** So that the last item doesn't touch the edge. */
    int getPopupMenuBorderSize() override { return 5; }
};

/** The one that all context menus share: it outlives each of them, which show without waiting. Made with the console's
    own look. */
Rack_ContextLookAndFeel* GetRackContextLookAndFeel();
