#pragma once

#include "window/Rack_SettingsBase.h"

class Rack_PlugInsListBox;

/** The settings' tab of plug-ins: how their knobs are turned, and which of them are offered. */
class Rack_PlugInSettings : public Rack_SettingsBase
{
public:
    explicit Rack_PlugInSettings (Rack_Window&);

    void resized() override;
    void comboBoxChanged (juce::ComboBox*) override;
    void SelectionChanged() override;
    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void ControlsModeChanged() override;

private:
    void updateControlsModePopup();

    Rack_Background& header;
    Rack_Background &firstDivider, &secondDivider;
    Rack_StaticText &plugInTitle, &shortNamesTitle;
    Rack_PlugInsListBox& table;
    Rack_SilkScreen& modeFrame;
    Rack_ComboBox& mode;
};
