/*
 * Creates the header and one view for each settings display at the start, and shows the view that
 * the selection names. The vector of views links each display to its component, and resized goes
 * through it both to place the views and to switch them. A change of selection therefore ends in a
 * call of resized.
 */
#include "settings/Rack_SettingsPage.h"

#include "plugins/Rack_PlugInSettings.h"
#include "settings/Rack_CoreAudioSettings.h"
#include "settings/Rack_DebugSettings.h"
#include "settings/Rack_DisplaySettings.h"
#include "settings/Rack_HardwareSettings.h"
#include "settings/Rack_MIDISettings.h"
#include "settings/Rack_NetworkSettings.h"
#include "settings/Rack_SettingsHeader.h"
#include "settings/Rack_TestSettings.h"
#include "window/AddOwned.h"
#include "window/Rack_Logs.h"
#include "window/Rack_Selection.h"

namespace
{
constexpr int headerHeight = 60;
}

// Also enters the view into the vector; resized reaches views only through it, so one added in
// another way would be neither placed nor switched.
template <typename T, typename... Args>
T& Rack_SettingsPage::addView (ESettingsDisplay display, const char* componentID, Args&&... args)
{
    auto& view = AddOwned<T> (*this, std::forward<Args> (args)...);
    view.setComponentID (componentID);
    views.push_back ({ display, &view });
    return view;
}

Rack_SettingsPage::Rack_SettingsPage (Rack_Window& window)
    : Rack_Section (window), header (AddOwned<Rack_SettingsHeader> (*this, window)),
      display (GetSelection()->GetSettingsDisplay())
{
    SetBackgroundInfoID ("Settings-Background");
    header.setComponentID ("Settings Header");

    // Kept by pointer as well, because the client's events are passed on to this view. It takes
    // the header, which the initializer list has already made.
    hardware = &addView<Rack_HardwareSettings> (kSettingsHardware, "Settings Hardware", window, header);
    addView<Rack_DisplaySettings> (kSettingsDisplay, "Settings Display", window);
    addView<Rack_MIDISettings> (kSettingsMIDI, "Settings Network/MIDI", window);
    addView<Rack_CoreAudioSettings> (kSettingsIOMatrix, "", window);
    addView<Rack_NetworkSettings> (kSettingsNetwork, "", window);
    addView<Rack_PlugInSettings> (kSettingsPlugIns, "Settings PlugIns", window);
    addView<Rack_DebugSettings> (kSettingsDebug, "Settings Debug", window);
    addView<Rack_Logs> (kSettingsLog, "Settings Log");
    addView<Rack_TestSettings> (kSettingsTest, "Settings Test", window);
}

void Rack_SettingsPage::ClientConnected() { hardware->ClientConnected(); }
void Rack_SettingsPage::ClientLoaded() { hardware->ClientLoaded(); }

void Rack_SettingsPage::SelectionChanged()
{
    // A list that is still open would hang under another one.
    if (std::exchange (display, GetSelection()->GetSettingsDisplay()) != GetSelection()->GetSettingsDisplay())
        juce::PopupMenu::dismissAllActiveMenus();
    // Does the actual switch, since visibility is set there too.
    resized();
}

void Rack_SettingsPage::resized()
{
    auto area = getLocalBounds();
    header.setBounds (area.removeFromTop (headerHeight));

    for (const auto& view : views)
    {
        view.component->setBounds (area);
        // All views share one area, and each was added under a different display, so at most one
        // is visible.
        view.component->setVisible (view.display == GetSelection()->GetSettingsDisplay());
    }
}
