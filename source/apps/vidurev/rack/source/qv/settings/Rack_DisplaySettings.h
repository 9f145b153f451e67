/*
 * Declares a settings tab that pairs each list with its label and refreshes as a whole: a new
 * selection or any of the three mixer callbacks runs updateAll() rather than updating a single
 * box.
 */
#pragma once

#include "window/Rack_SettingsBase.h"

class Rack_LanguageListBox;
class Rack_NumberField;

/** The settings' tab of what the windows show: meters, floating windows, names and, where it is switched on, the
    language. */
class Rack_DisplaySettings : public Rack_SettingsBase
{
public:
    explicit Rack_DisplaySettings (Rack_Window&);
    ~Rack_DisplaySettings() override;

    void resized() override;
    void SelectionChanged() override { updateAll(); }
    void comboBoxChanged (juce::ComboBox*) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void ClipHoldChanged() override { updateAll(); }
    void PeakHoldChanged() override { updateAll(); }
    void PostFaderMeteringChanged() override { updateAll(); }

private:
    struct List
    {
        Rack_SilkScreen* label;
        Rack_ComboBox* box;
    };

    List addList (const char* label);
    void updateAll();

    List metering, clipHold, peakHold, alwaysOnTop, deviceNames;
    Rack_SilkScreen& timeoutLabel;
    Rack_NumberField& timeout;
    /* Both pointers stay null unless the language settings are enabled; the constructor sets them
       together, so testing one is enough. */
    Rack_Background* languageTitle = nullptr;
    Rack_LanguageListBox* languages = nullptr;
};
