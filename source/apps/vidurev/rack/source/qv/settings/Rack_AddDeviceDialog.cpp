/*
 * Runs a modal dialog that lists unit types and hands back the name of the chosen one. The
 * constructor collects the types that aren't excluded, createViews() shows their names, and
 * getRowImage() finds the picture for a row. Return, a double click and the confirm button end the
 * loop with 1, on which get() reads the selection.
 */
#include "settings/Rack_AddDeviceDialog.h"

#include "settings/DeviceTypes.h"
#include "widgets/Rack_ListBox.h"
#include "widgets/Rack_TextButton.h"
#include "window/Rack_Window.h"
#include "window/ZTKeys.h"

namespace
{
constexpr int panelWidth = 180, panelHeight = 264, listWidth = 160, buttonWidth = 80, buttonHeight = 40;
}

juce::String Rack_AddDeviceDialog::get (Rack_Window& window, const std::set<int>& excluded,
                                        const juce::String& title, const juce::String& confirmText,
                                        bool preselect)
{
    Rack_AddDeviceDialog dialog (window, excluded, title, confirmText, preselect);
    // The dialog lives on the stack until get() returns, so its list can still be read after the
    // loop.
    return dialog.doModalLoop() != 0 ? dialog.getDeviceType() : juce::String();
}

Rack_AddDeviceDialog::Rack_AddDeviceDialog (Rack_Window& window, const std::set<int>& excluded,
                                            const juce::String& title, const juce::String& text,
                                            bool shouldPreselect)
    : Rack_Dialog (&window, title), Rack_Refs (window), confirmText (text), preselect (shouldPreselect)
{
    for (int type = 0; type < DeviceTypes::count; ++type)
        if (excluded.count (type) == 0)
        {
            // Both vectors grow together, so one row number serves both: with types 0 and 2
            // excluded, row 0 is type 1 and row 1 is type 3.
            types.push_back (type);
            names.push_back (MxClnt_Mixer::GetDeviceTypeString (type));
        }
}

juce::String Rack_AddDeviceDialog::getDeviceType() const
{
    return list != nullptr ? list->getSelectedString() : "";
}

void Rack_AddDeviceDialog::createViews()
{
    list = add (new Rack_ListBox (*GetWindow(), *this, names));
    cancelButton = addButton ("CANCEL", false, *this);
    confirmButton = addButton (confirmText, true, *this);

    list->updateContent();
    const auto found = std::find (names.begin(), names.end(), GetMixer()->GetDeviceType (0));
    // If the first unit's type is excluded, found is the end and no row is selected here.
    if (! preselect)
        list->selectRow (0);
    else if (found != names.end())
        list->selectRow ((int) (found - names.begin()));
    getContent().setSize (panelWidth, panelHeight);
}

void Rack_AddDeviceDialog::resized()
{
    Rack_Dialog::resized();
    // A resize can come before createViews() has made the list.
    if (list == nullptr)
        return;

    const int width = getContent().getWidth(), height = getContent().getHeight(), top = resizeHeader();
    // At a height of 264 the list ends at 220, four pixels above the buttons.
    list->setBounds (10, top + 4, listWidth, height - top - 48);
    cancelButton->setBounds (width - 2 * buttonWidth, height - buttonHeight, buttonWidth, buttonHeight);
    confirmButton->setBounds (width - buttonWidth, height - buttonHeight, buttonWidth, buttonHeight);
}

/** The window system gives the keyboard to the window. */
void Rack_AddDeviceDialog::focusGained (FocusChangeType)
{
    if (list != nullptr)
        list->grabKeyboardFocus();
}

bool Rack_AddDeviceDialog::keyPressed (const juce::KeyPress& key)
{
    // Only Return without modifiers confirms; other keys go to the base class.
    if (! ZTKeys::isNone (key.getModifiers()) || ! key.isKeyCode (juce::KeyPress::returnKey))
        return Rack_Dialog::keyPressed (key);

    exitModalState (1);
    return true;
}

void Rack_AddDeviceDialog::buttonClicked (juce::Button* button)
{
    exitModalState (button == confirmButton ? 1 : 0);
}

bool Rack_AddDeviceDialog::listKeyPressed (Rack_ListBox*, const juce::KeyPress& key)
{
    // The list has the keyboard focus, so these two keys are passed on from here to the dialog's
    // own handler.
    return (key.isKeyCode (juce::KeyPress::returnKey) || key.isKeyCode (juce::KeyPress::escapeKey))
           && keyPressed (key);
}

void Rack_AddDeviceDialog::listBoxItemDoubleClicked (Rack_ListBox*, int) { exitModalState (1); }

bool Rack_AddDeviceDialog::getRowImage (Rack_ListBox*, int row, bool, juce::Image*& image)
{
    image = row >= 0 && row < (int) types.size() ? DeviceTypes::getPicture (types[(size_t) row]) : nullptr;
    return image != nullptr;
}
