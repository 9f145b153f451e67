/*
 * Lays out a choice of controls mode above a table of plug-ins with its own header. The choice
 * follows the mixer: it is refilled on construction, on a new selection and when the mixer reports
 * another mode, and a choice by the user goes back to the mixer as text. The table is shown only
 * on its own settings tab.
 */
#include "plugins/Rack_PlugInSettings.h"

#include "client/MxClnt_Mixer.h"
#include "platform/app/ZTCapitals.h"
#include "plugins/Rack_PlugInsListBox.h"
#include "widgets/Rack_ComboBox.h"
#include "widgets/Rack_StaticText.h"
#include "window/AddOwned.h"
#include "window/Rack_Selection.h"

Rack_PlugInSettings::Rack_PlugInSettings (Rack_Window& window)
    : Rack_SettingsBase (window), header (AddOwned<Rack_Background> (*this, "Hardware-Setup-Device-Header")),
      firstDivider (AddOwned<Rack_Background> (header, "Vertical-Divider")),
      secondDivider (AddOwned<Rack_Background> (header, "Vertical-Divider")),
      plugInTitle (*CreateStaticText ("PLUG-IN", juce::Justification::centred, &header)),
      shortNamesTitle (*CreateStaticText ("SHORT NAMES", juce::Justification::centred, &header)),
      table (AddOwned<Rack_PlugInsListBox> (*this, window)), modeFrame (*CreateSilkScreen ("CONTROLS MODE")),
      mode (*CreateComboBox())
{
    for (auto* title : { &plugInTitle, &shortNamesTitle })
        title->SetFontInfoID ("Settings-Section-Header-Static-Text");
    // Stays hidden until SelectionChanged finds its tab open; becoming visible is what makes the
    // table fill itself and start its timer.
    table.setVisible (false);
    table.setWantsKeyboardFocus (false);
    updateControlsModePopup();
}

void Rack_PlugInSettings::resized()
{
    ResizeSilkScreenAndView (&modeFrame, &mode, 10, 10, true);

    const int width = getWidth() - 20;
    table.setBounds (10, 120, width, getHeight() - 130);

    // The button columns begin 120 from the right and their divider starts one pixel earlier. With
    // rows 500 wide that is 379, which leaves 139 for the title of the short names.
    const int buttons = table.getVisibleRowWidth() - 121; // where the rows have them
    header.setBounds (10, 80, width, 40);
    plugInTitle.setBounds (0, 0, 240, 40);
    firstDivider.setBounds (239, 0, 2, 40);
    shortNamesTitle.setBounds (240, 0, buttons - 240, 40);
    secondDivider.setBounds (buttons, 0, 2, 40);
}

void Rack_PlugInSettings::SelectionChanged()
{
    table.setVisible (GetPage() == kPageSettings && GetSelection()->GetSettingsDisplay() == kSettingsPlugIns);
    resized();
    updateControlsModePopup();
}

/** The choices are sent and shown in capitals, whatever the mixer calls them. */
void Rack_PlugInSettings::updateControlsModePopup()
{
    // Refilled without notification, or each refresh would come back through comboBoxChanged and
    // be sent to the mixer.
    mode.clear (juce::dontSendNotification);
    if (! GetMixer()->IsConnected())
    {
        mode.addItem ("<Undefined>", 1);
        return mode.setSelectedId (1, juce::dontSendNotification);
    }

    // The first choice stays selected if none matches the mixer's value.
    int selected = 1;
    for (const auto& choice : GetMixer()->controlsMode.GetPossibleValues())
    {
        // Ids count from 1 because a juce::ComboBox keeps 0 for "nothing selected".
        const int id = mode.getNumItems() + 1;
        mode.addItem (ZTCapitals (choice), id);
        if (choice.equalsIgnoreCase (GetMixer()->controlsMode.Get()))
            selected = id;
    }
    mode.setSelectedId (selected, juce::dontSendNotification);
}

void Rack_PlugInSettings::comboBoxChanged (juce::ComboBox*)
{
    // Without a connection the box holds only its placeholder, which must not be sent as a mode.
    if (GetMixer()->IsConnected())
        GetMixer()->SetControlsMode (mode.getText());
}

void Rack_PlugInSettings::RegisterMixerCallbackMethods() { RegisterMixerCallback (kControlsModeChanged); }

void Rack_PlugInSettings::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_PlugInSettings::ControlsModeChanged() { updateControlsModePopup(); }
