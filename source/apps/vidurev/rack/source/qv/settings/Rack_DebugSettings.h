#pragma once

#include "paint/Rack_LookAndFeel.h"
#include "window/Rack_SettingsBase.h"

/** A developer's view of the settings, which no tab opens: the size of another screen, and a word to try typefaces on. */
class Rack_DebugSettings : public Rack_SettingsBase
{
public:
    explicit Rack_DebugSettings (Rack_Window&);
    ~Rack_DebugSettings() override;

    void paint (juce::Graphics&) override;
    void resized() override;
    void SelectionChanged() override { resized(); }
    void comboBoxChanged (juce::ComboBox*) override;
    void buttonClicked (juce::Button*) override;

    void RegisterMixerCallbackMethods() override {}
    void VerifyMixerCallbacks() override { TestCallbacks(); }

private:
    /** Its menus stay readable, whatever typeface is being tried. */
    class Rack_FontLookAndFeel : public Rack_LookAndFeel
    {
    public:
        juce::Font getPopupMenuFont() override { return {}; }
    };

    void UpdateDisplayEmulation();
    void UpdateFontSelector();
    void UpdateFontSize();
    void UpdateFontOffsetGUI();

    Rack_FontLookAndFeel fontLook;
    Rack_StaticText &emulationLabel, &fontLabel, &sizeLabel, &offsetLabel;
    Rack_ComboBox &emulation, &typeface, &size;
    Rack_TextButton &lower, &higher;
    int sizeIndex = 12, offset = 0;
};
