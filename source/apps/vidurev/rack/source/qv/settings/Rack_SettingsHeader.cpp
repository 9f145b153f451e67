/*
 * Builds the row of settings tabs and paints it. UpdateGUI makes the tabs anew at construction and
 * when the device connection mode changes, since two of them depend on the mixer's mode and on the
 * preferences. The chosen tab isn't stored here: it is read from the selection and written to it,
 * and the selection's callback repaints the row.
 */
#include "settings/Rack_SettingsHeader.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_Painter.h"
#include "widgets/Rack_ComboBox.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Selection.h"

Rack_SettingsHeader::Rack_SettingsHeader (Rack_Window& window)
    : Rack_Tabs (window), Rack_MixerListener (window)
{
    UpdateGUI (true);
}

void Rack_SettingsHeader::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kDeviceConnectionModeChanged);
}

void Rack_SettingsHeader::UpdateGUI (bool initial)
{
    // Without this, each further call would add the same tabs again.
    ClearTabs();
    AddTab (kSettingsHardware, "HARDWARE");
    if (GetMixer()->IsUsingTBDeviceConnectionMode())
        AddTab (kSettingsIOMatrix, "I/O MATRIX");
    AddTab (kSettingsDisplay, "DISPLAY");
    AddTab (kSettingsPlugIns, "PLUG-INS");
    AddTab (kSettingsMIDI, "MIDI");
    if (GetPreferences()->NetworkSettingsEnabled())
        AddTab (kSettingsNetwork, "NETWORK");

    // At the beginning I/O MATRIX may just seem unsupported, so a selection of it is left alone
    // until the mode is known.
    if (! initial && ! IsCurrentSettingsDisplaySupported())
        GetSelection()->SetSettingsDisplay (kSettingsHardware);

    leftOffset = 10;
    resized();
    repaint();
}

bool Rack_SettingsHeader::IsCurrentSettingsDisplaySupported()
{
    // The debug and log views have no tab, so they too give way to the hardware at an update that
    // isn't initial.
    switch (GetSelection()->GetSettingsDisplay())
    {
        case kSettingsDebug:
        case kSettingsLog:
            return false;
        case kSettingsNetwork:
            return GetPreferences()->NetworkSettingsEnabled();
        case kSettingsIOMatrix:
            return GetMixer()->IsUsingTBDeviceConnectionMode();
        default:
            return true;
    }
}

bool Rack_SettingsHeader::IsSelectedTab (int id) { return GetSelection()->GetSettingsDisplay() == id; }
void Rack_SettingsHeader::SelectedTab (int id) { GetSelection()->SetSettingsDisplay (ESettingsDisplay (id)); }

//======================================================================================================================
void Rack_SettingsHeader::paintDivider (juce::Graphics& g)
{
    Rack_Background ("Horizontal-Divider").PaintBackground (g, { 0, getHeight() - 2, getWidth(), 2 }, 1.0f);
}

void Rack_SettingsHeader::PaintTabsBackground (juce::Graphics& g, juce::Rectangle<int> area)
{
    paintDivider (g);

    // The full width is inset by 10 at both sides; a narrower area is taken as it comes. The panel
    // then leaves 10 free above and below: a height of 60 gives 40, starting at 10.
    if (area == getLocalBounds())
        area.reduce (10, 0);
    area.setHeight (juce::jmax (0, area.getHeight() - 20));
    Rack_Background ("Meter-Bridge-Panel").PaintBackground (g, area.translated (0, 10), 1.0f);
}

int Rack_SettingsHeader::PaintTab (juce::Graphics& g, int x, const juce::String& name, bool selected)
{
    const auto width = GetTabWidth();
    const auto* info = Rack_LookAndFeelMgr::Get()->GetButtonInfo ("Display-Select");
    // The width is returned even though nothing is drawn, so the tabs after this one keep their
    // places.
    if (info == nullptr)
        return width;

    // A missing image leaves out just the bar; the name is still drawn.
    if (auto* bar = selected ? info->GetImgOn() : info->GetImgOff())
        Rack_Painter::Get().Draw9SliceImage (g, (selected ? info->imgOn : info->imgOff).toStdString(), *bar,
                                             x, 18, width, 8, info->background.retna);

    g.setFont (info->font.GetFont());
    g.setColour (selected ? info->font.colorOn : info->font.colorOff);
    GetRackLookAndFeel()->drawText (g, name, x, 10, width, getHeight() - 10, juce::Justification::centred, 1);
    return width;
}

void Rack_SettingsHeader::PaintPopup (juce::Graphics& g)
{
    paintDivider (g);

    // A combo box that is never added to a parent, used only for its painting. It paints from its
    // own top left corner, so the origin is moved to 10, 10 and restored afterwards.
    Rack_ComboBox field;
    field.setJustificationType (juce::Justification::centred);
    field.setBounds (0, 0, GetTabWidth(), getHeight() - 20);
    field.setTextWhenNothingSelected (GetSelectedTabString());

    const juce::Graphics::ScopedSaveState state (g);
    g.setOrigin (10, 10);
    field.paint (g);
}
