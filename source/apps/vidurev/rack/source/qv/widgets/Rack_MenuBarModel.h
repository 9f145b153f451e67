#pragma once

#include "window/Rack_MixerListener.h"
#include "window/Rack_Refs.h"

/** The menus FILE, EDIT, VIEW and HELP of one window, always as things stand when they are opened. */
class Rack_MenuBarModel : public juce::MenuBarModel, public Rack_Refs, public Rack_MixerListener
{
public:
    explicit Rack_MenuBarModel (Rack_Window&);
    ~Rack_MenuBarModel() override;

    /** True while a popover shows the menus. */
    void SetActive (bool isActive) { active = isActive; }

    juce::StringArray getMenuBarNames() override;
    juce::PopupMenu getMenuForIndex (int index, const juce::String& name) override;
    void menuItemSelected (int id, int topLevelIndex) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void UndoRedoChanged() override;

private:
    bool active = false;
};
