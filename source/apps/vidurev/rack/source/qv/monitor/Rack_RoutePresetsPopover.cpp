/*
 * Shows the route presets that the mixer knows in a list, with buttons to load, rename and delete
 * them, and a panel that slides up over the list for the steps that need one. The state that ties
 * it together is current: a row picked in the list or a change reported by the mixer sets it, and
 * UpdateGUI() then reads the names anew, selects the row and fits the size. Buttons and keys end
 * in the same few methods, which call the mixer or open the panel.
 */
#include "monitor/Rack_RoutePresetsPopover.h"
#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "widgets/Rack_KeyboardFocus.h"
#include "window/AddOwned.h"
#include "window/ZTKeys.h"

// Three buttons fill the width exactly, 3 * 70 = 210, so neither number can change alone.
static constexpr int popoverWidth = 210, buttonWidth = 70, rowHeight = 40, listHeight = 240;

// In the order in which the constructor fills fileButtons; resized() also takes the index as the
// column.
enum FileButton
{
    kOpen,
    kSave,
    kSaveAs
};

// The same holds here for presetButtons.
enum PresetButton
{
    kLoad,
    kRename,
    kDelete
};

// The list is built on names while that is still empty. Later updateList() fills the vector in
// place and only tells the list to look again.
Rack_RoutePresetsPopover::Rack_RoutePresetsPopover (Rack_Window& window, Rack_PopoverListener* listener)
    : Rack_Popover (window, listener), Rack_MixerListener (window), current (GetMixer()->ioMapPreset.Get()),
      title (AddOwned<Rack_CalloutBoxHeader> (*this, "I/O PRESETS")),
      foot (AddOwned<Rack_CalloutBoxHeader> (*this, "")), fileButtons{ &addButton ("OPEN"),
                                                                       &addButton ("SAVE"),
                                                                       &addButton ("SAVE AS...") },
      presetButtons{ &addButton ("LOAD"), &addButton ("RENAME"), &addButton ("DELETE") },
      list (AddOwned<Rack_ListBox> (*this, window, *this, names)),
      panel (AddOwned<Rack_RoutePresetOperations> (*this, window, *this))
{
    GetMixerClient()->GetRoutePresets();
    title.SetButtonInfoID ("Blank");
    foot.SetButtonInfoID ("Blank");
    list.SetTextWhenEmpty ("No presets yet");
    AddCloseButton();
    UpdateGUI();
}

Rack_RoutePresetsPopover* Rack_RoutePresetsPopover::show (Rack_Window& window, juce::Component* source,
                                                          Rack_PopoverListener* listener)
{
    auto* popover = new Rack_RoutePresetsPopover (window, listener);
    popover->_show (source, kAnchorBottom);
    return popover;
}

// Clicks arrive in buttonClicked() through the listener, so a button added here needs its branch
// there.
Rack_TextButton& Rack_RoutePresetsPopover::addButton (const char* text)
{
    auto& button = AddOwned<Rack_TextButton> (*this, text, nullptr);
    button.SetButtonInfoID ("Popover-Text-Button");
    button.addListener (this);
    return button;
}

//======================================================================================================================

void Rack_RoutePresetsPopover::UpdateGUI()
{
    // Selecting a row in updateList() can come back through selectedRowsChanged(), which calls
    // this method again. The flag breaks that circle and gets its old value back at the end of the
    // scope.
    const juce::ScopedValueSetter<bool> updating (isUpdating, true);
    Rack_Popover::UpdateGUI();
    // Comes before the size is set, because it may fill or clear current, and the height depends
    // on that: 40 + 240 + 2 * 40 = 360 with a preset, 320 without.
    updateList();
    SetPopupSize (popoverWidth, rowHeight + listHeight + (PresetSelected() ? 2 : 1) * rowHeight);
    // A component whose size stays the same gets no such call by itself, yet the panel and the
    // buttons may have to change.
    resized();
    repaint();
}

/** A preset that somebody has deleted is no longer the current one; without one, the first is. */
void Rack_RoutePresetsPopover::updateList()
{
    // If "Live" has gone from the names, this run clears current and selects nothing. The next run
    // finds current empty and takes the first name, unless something has set it in between.
    const bool hadNone = current.isEmpty();
    names = GetMixer()->ioMapPreset.GetPossibleValues();
    if (hadNone && ! names.empty())
        current = names.front();
    // The list must know the new rows before one is selected. The old selection goes by number,
    // which may belong to another name by now.
    list.updateContent();
    list.deselectAllRows();

    const auto found = std::find (names.begin(), names.end(), current);
    if (found == names.end())
        current.clear();
    else
        list.selectRow (int (found - names.begin()));
}

void Rack_RoutePresetsPopover::resized()
{
    Rack_Popover::resized();
    title.setBounds (0, 0, popoverWidth, rowHeight);
    list.setBounds (0, rowHeight, popoverWidth, listHeight);
    const int top = rowHeight + listHeight;
    // Button i of both groups stands in column i, at x = 0, 70 or 140.
    for (int i = 0; i < 3; ++i)
    {
        fileButtons[size_t (i)]->setBounds (i * buttonWidth, top, buttonWidth, rowHeight);
        presetButtons[size_t (i)]->setBounds (i * buttonWidth, top + rowHeight, buttonWidth, rowHeight);
        presetButtons[size_t (i)]->setVisible (PresetSelected());
    }
    foot.setBounds (0, getHeight() - rowHeight, popoverWidth, rowHeight);
    // An idle panel waits at the bottom edge with no height, from where openPanel() lets it grow.
    // While it has a function, its bounds belong to the animation and are left alone.
    if (panel.GetFunction() == Rack_FileOperations::kFunctionNone)
        panel.setBounds (0, getHeight() - rowHeight, popoverWidth, 0);
}

void Rack_RoutePresetsPopover::visibilityChanged()
{
    Rack_Popover::visibilityChanged();
    // listKeyPressed() depends on the list having the focus, and a component can't take it before
    // it shows.
    if (isVisible())
        Rack_KeyboardFocus::GrabFocus (&list);
}

void Rack_RoutePresetsPopover::CloseFunction()
{
    // With its function ended, the panel is folded away here; then the list gets the focus back,
    // so that its keys work again.
    resized();
    Rack_KeyboardFocus::GrabFocus (&list);
}

//======================================================================================================================

void Rack_RoutePresetsPopover::selectedRowsChanged (Rack_ListBox*, bool)
{
    // A row outside the names, such as -1 for none, leaves current as it is.
    const int row = list.getSelectedRow();
    if (isUpdating || ! juce::isPositiveAndBelow (row, (int) names.size()))
        return;
    current = names[size_t (row)];
    UpdateGUI();
}

void Rack_RoutePresetsPopover::load()
{
    // Goes by the row selected in the list, where the panel gets current. An empty name loads
    // nothing.
    if (const auto name = list.getSelectedString(); name.isNotEmpty())
        GetMixer()->SetRoutesPreset (name);
}

void Rack_RoutePresetsPopover::open()
{
    GetMixer()->ImportRoutePreset();
    ClosePopover();
}

void Rack_RoutePresetsPopover::saveAs()
{
    GetMixer()->ExportRoutePreset();
    ClosePopover();
}

void Rack_RoutePresetsPopover::openPanel (Rack_FileOperations::EFunction function)
{
    panel.SetPreset (current);
    // Has to come before the animation: without a function, the next resized() would fold the
    // panel up again.
    panel.SetFunction (function);
    panel.toFront (false);
    GetAnimator()->animateComponent (&panel, { 0, rowHeight, popoverWidth, getHeight() - rowHeight }, 1.0f,
                                     180, false, 0.0, 0.0);
}

// A button that is none of the six made here is left to the base class.
void Rack_RoutePresetsPopover::buttonClicked (juce::Button* button)
{
    if (button == presetButtons[kLoad])
        load();
    else if (button == fileButtons[kSave])
        openPanel (Rack_FileOperations::kFunctionSavePreset);
    else if (button == presetButtons[kRename])
        openPanel (Rack_FileOperations::kFunctionRename);
    else if (button == presetButtons[kDelete])
        openPanel (Rack_FileOperations::kFunctionDelete);
    else if (button == fileButtons[kOpen])
        open();
    else if (button == fileButtons[kSaveAs])
        saveAs();
    else
        Rack_Popover::buttonClicked (button);
}

void Rack_RoutePresetsPopover::listBoxItemDoubleClicked (Rack_ListBox*, int)
{
    // The row passed in isn't needed, since load() goes by the selection. Without one nothing is
    // loaded, but the popover closes all the same.
    load();
    ClosePopover();
}

/** These come before the window's own keys: here Ctrl and S save a preset, no session. */
bool Rack_RoutePresetsPopover::listKeyPressed (Rack_ListBox*, const juce::KeyPress& key)
{
    const auto modifiers = key.getModifiers();
    // Brings letters to capitals, so that one comparison does for both cases.
    const int code = juce::CharacterFunctions::toUpperCase ((juce::juce_wchar) key.getKeyCode());
    // Command and nothing else: with Shift added, S means saveAs(), which is tested further down.
    const bool command = ZTKeys::isOnlyCommand (modifiers);

    if (key == juce::KeyPress (juce::KeyPress::returnKey))
        listBoxItemDoubleClicked (&list, list.getSelectedRow());
    else if (command && code == 'L')
        load();
    else if (command && code == 'S')
        openPanel (Rack_FileOperations::kFunctionSavePreset);
    else if (PresetSelected() && command && code == 'R')
        openPanel (Rack_FileOperations::kFunctionRename);
    else if (PresetSelected()
             && (key == juce::KeyPress (juce::KeyPress::backspaceKey)
                 || key == juce::KeyPress (juce::KeyPress::deleteKey) || (command && code == 'D')))
        openPanel (Rack_FileOperations::kFunctionDelete);
    else if (command && code == 'O')
        open();
    else if (ZTKeys::isCommandAndShift (modifiers) && code == 'S')
        saveAs();
    else
        return false;
    // Reached only when a branch took the key. R or D without a preset falls through to false,
    // which leaves the key to others.
    return true;
}

//======================================================================================================================

void Rack_RoutePresetsPopover::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kRoutesPresetChanged);
}

void Rack_RoutePresetsPopover::RoutesPresetChanged()
{
    // The mixer's preset replaces a row that was picked here but not loaded.
    current = GetMixer()->ioMapPreset.Get();
    UpdateGUI();
}
