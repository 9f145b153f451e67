#pragma once

#include "window/Rack_Refs.h"

/** The menus FILE, EDIT, VIEW and HELP of one window, always as things stand when they are opened. */
class Rack_MenuBarModel : public juce::MenuBarModel, public Rack_Refs
{
public:
    explicit Rack_MenuBarModel (Rack_Window&);

    /** Each popover that shows the menus says so, and says when it ends: the next one may have come by then. */
    void SetActive (bool isActive) { numPopovers += isActive ? 1 : -1; }

    juce::StringArray getMenuBarNames() override;
    juce::PopupMenu getMenuForIndex (int index, const juce::String& name) override;
    /** Closes the popover, then does what the item says. */
    void menuItemSelected (int id, int topLevelIndex) override;

private:
    void perform (int id);
    juce::PopupMenu makeEditMenu();
    juce::PopupMenu makeViewMenu();

    int numPopovers = 0;
};
