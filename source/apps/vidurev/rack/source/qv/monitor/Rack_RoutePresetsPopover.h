/*
 * Declares the popover for the route presets, which is at once the mixer's listener, the owner of
 * its list and the owner of its file panel, so that their reports meet in one object and work on
 * the same current preset.
 */
#pragma once

#include "monitor/Rack_RoutePresetOperations.h"
#include "widgets/Rack_CalloutBoxHeader.h"
#include "widgets/Rack_ListBox.h"
#include "widgets/Rack_Popover.h"
#include "window/Rack_MixerListener.h"

/** The stored assignments of the I/O routes. */
class Rack_RoutePresetsPopover : public Rack_Popover,
                                 public Rack_MixerListener,
                                 public Rack_ListOwner,
                                 public Rack_FileOperationsOwner
{
public:
    Rack_RoutePresetsPopover (Rack_Window&, Rack_PopoverListener*);

    static Rack_RoutePresetsPopover* show (Rack_Window&, juce::Component* source, Rack_PopoverListener*);

    // Decides whether the second row of buttons shows, and whether the keys for renaming and
    // deleting work.
    bool PresetSelected() const { return current.isNotEmpty(); }

    void UpdateGUI() override;
    void resized() override;
    void visibilityChanged() override;
    void buttonClicked (juce::Button*) override;
    void selectedRowsChanged (Rack_ListBox*, bool byKeyboard) override;
    void listBoxItemDoubleClicked (Rack_ListBox*, int row) override;
    bool listKeyPressed (Rack_ListBox*, const juce::KeyPress&) override;
    void CloseFunction() override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void RoutesPresetChanged() override;

private:
    Rack_TextButton& addButton (const char* text);
    void updateList();
    void load();
    void open();
    void saveAs();
    void openPanel (Rack_FileOperations::EFunction);

    // True during UpdateGUI(), when a selection is not the user's doing.
    bool isUpdating = false;
    juce::String current; ///< what LOAD, RENAME and DELETE are about
    // Has to stay above list, which is built on it: members are made in the order of their
    // declaration.
    std::vector<juce::String> names;
    Rack_CalloutBoxHeader& title;
    Rack_CalloutBoxHeader& foot;
    // Indexed by FileButton and PresetButton. These pointers own nothing.
    std::array<Rack_TextButton*, 3> fileButtons, presetButtons;
    Rack_ListBox& list;
    Rack_RoutePresetOperations& panel;
};
