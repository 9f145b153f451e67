/*
 * Fills a column of labelled lists and a number field from the mixer, the window manager and the
 * preferences, and writes the user's choices back to the same three. updateAll() is the one way
 * from the stored values to the view; the constructor, a new selection and the mixer callbacks run
 * it. comboBoxChanged() is the way back. The language part is only built when the preferences
 * enable it, so resized() has to do without it otherwise.
 */
#include "settings/Rack_DisplaySettings.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_SilkScreen.h"
#include "settings/Rack_LanguageListBox.h"
#include "settings/SettingsRows.h"
#include "settings/ShowChoices.h"
#include "widgets/Rack_ComboBox.h"
#include "widgets/Rack_NumberField.h"
#include "widgets/Rack_StaticText.h"
#include "window/AddOwned.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_WindowManager.h"

Rack_DisplaySettings::List Rack_DisplaySettings::addList (const char* label)
{
    return { CreateSilkScreen (label), CreateComboBox() };
}

Rack_DisplaySettings::Rack_DisplaySettings (Rack_Window& window)
    : Rack_SettingsBase (window), metering (addList ("METERING")), clipHold (addList ("CLIP HOLD")),
      peakHold (addList ("PEAK HOLD")), alwaysOnTop (addList ("ALWAYS ON TOP")),
      deviceNames (addList ("SHOW DEVICE NAMES")), timeoutLabel (*CreateSilkScreen ("MODIFIERS TIMEOUT")),
      timeout (AddOwned<Rack_NumberField> (*this))
{
    timeout.setComponentID ("Settings Display Timeout");
    timeout.getShown = [this] { return juce::String (GetPreferences()->GetTimeoutSeconds()); };
    // The cast cuts off the fraction: a typed 7.9 is stored as 7.
    timeout.onNumber = [this] (double typed) { GetPreferences()->SetTimeoutSeconds ((int) typed); };

    if (GetPreferences()->LanguageSettingsEnabled())
    {
        languageTitle = &AddOwned<Rack_Background> (*this, "Hardware-Setup-Device-Header");
        CreateStaticText ("LANGUAGE", juce::Justification::centred, languageTitle)
            ->SetFontInfoID ("Settings-Section-Header-Static-Text");
        languages = &AddOwned<Rack_LanguageListBox> (*this, window);
    }
    // Comes last because it writes into the widgets made above and ends in resized(), which places
    // the language part only if languageTitle is already set.
    updateAll();
}

Rack_DisplaySettings::~Rack_DisplaySettings() = default;

void Rack_DisplaySettings::RegisterMixerCallbackMethods()
{
    for (const auto selector : { kClipHoldChanged, kPeakHoldChanged, kPostFaderMeteringChanged })
        RegisterMixerCallback (selector);
}

void Rack_DisplaySettings::updateAll()
{
    auto& mixer = *GetMixer();
    const auto showTimes = [] (juce::ComboBox& box, const ZTClnt_Value<juce::String>& value)
    {
        const auto& all = value.GetPossibleValues();
        // JUCE reserves the item ID 0 for "nothing selected", so a result below 1 is raised to 1,
        // and a value that isn't among the choices still selects an entry.
        ShowChoices (box, MakeChoices (all), juce::jmax (1, FindChoice (all, value.Get())));
    };

    // The ID is the flag plus one: true gives 2, and comboBoxChanged() turns 2 back into true.
    ShowChoices (*metering.box, { { "PRE-FADER", 1 }, { "POST-FADER", 2 } },
                 mixer.postFaderMetering.Get() ? 2 : 1);
    showTimes (*clipHold.box, mixer.clipHold);
    showTimes (*peakHold.box, mixer.peakHold);
    // These IDs are the enum's own values: comboBoxChanged() casts the chosen ID straight to
    // EAlwaysOnTop, so renumbering the entries would store a different setting. The device names
    // work the same way with EMeterBridgeShows.
    ShowChoices (*alwaysOnTop.box, { { "NONE", 1 }, { "PLUG-INS", 2 } },
                 GetWindowMgr()->GetAlwaysOnTop (false));
    ShowChoices (*deviceNames.box, { { "OFF", 1 }, { "ON", 2 } }, GetPreferences()->GetMeterBridgeShows());
    timeout.Update();
    resized();
}

void Rack_DisplaySettings::comboBoxChanged (juce::ComboBox* box)
{
    const auto id = box->getSelectedId();
    if (box == metering.box)
        GetMixer()->SetPostFaderMetering (id == 2);
    else if (box == clipHold.box)
        GetMixer()->SetClipHold (box->getText());
    else if (box == peakHold.box)
        GetMixer()->SetPeakHold (box->getText());
    else if (box == alwaysOnTop.box)
        GetWindowMgr()->SetAlwaysOnTop (EAlwaysOnTop (id));
    else if (box == deviceNames.box)
        GetPreferences()->SetMeterBridgeShows (EMeterBridgeShows (id));
}

void Rack_DisplaySettings::resized()
{
    SettingsRows rows (getWidth());
    const auto add = [&] (Rack_SilkScreen* label, juce::Component* view)
    {
        const auto place = rows.add();
        ResizeSilkScreenAndView (label, view, place.x, place.y, true);
    };
    for (const auto& list : { metering, clipHold, peakHold, alwaysOnTop })
        add (list.label, list.box);
    rows.startRow();
    add (deviceNames.label, deviceNames.box);
    add (&timeoutLabel, &timeout);

    if (languageTitle == nullptr)
        return;

    const int top = rows.getBottom();
    languageTitle->setBounds (10, top, getWidth() - 20, 40);
    // Takes the caption to be the title's first child, so nothing may be added to the title ahead
    // of it.
    languageTitle->getChildComponent (0)->setBounds (languageTitle->getLocalBounds());
    // Leaves 10 pixels free at the bottom: with a height of 600 and top at 300 the list starts at
    // 340, is 250 high and ends at 590.
    languages->setBounds (10, top + 40, getWidth() - 20, getHeight() - top - 50);
}
