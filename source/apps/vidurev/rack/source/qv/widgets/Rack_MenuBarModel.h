#pragma once

#include "window/Rack_Refs.h"

/** The menus FILE, EDIT, VIEW and HELP of one window, always as things stand when they are opened. */
class Rack_MenuBarModel : public juce::MenuBarModel, public Rack_Refs
{
public:
    explicit Rack_MenuBarModel (Rack_Window&);

    /** True while a popover shows the menus. */
    void SetActive (bool isActive) { active = isActive; }

    juce::StringArray getMenuBarNames() override;
    juce::PopupMenu getMenuForIndex (int index, const juce::String& name) override;
    /** Closes the popover, then does what the item says. */
    void menuItemSelected (int id, int topLevelIndex) override;

private:
    void perform (int id);
    juce::PopupMenu makeEditMenu();
    juce::PopupMenu makeViewMenu();

    bool active = false;
};
