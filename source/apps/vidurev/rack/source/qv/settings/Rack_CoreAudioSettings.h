#pragma once

#include "widgets/Rack_PopoverListener.h"
#include "window/Rack_SettingsBase.h"

class Rack_RoutesListBox;

/** The settings' tab of what the computer gets: how many channels it sees, which preset they come from, and the list
    that binds each to a socket of a unit. */
class Rack_CoreAudioSettings : public Rack_SettingsBase, public Rack_PopoverListener
{
public:
    explicit Rack_CoreAudioSettings (Rack_Window&);

    void resized() override;
    void SelectionChanged() override;
    void buttonClicked (juce::Button*) override;
    void comboBoxChanged (juce::ComboBox*) override;
    void PopoverClosed (Rack_Popover*) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void NumRoutesChanged (EChannelArea) override { updateAll(); }
    void UsingDefaultRoutesChanged() override { updateAll(); }
    void RoutesPresetChanged() override { updateAll(); }
    void RoutesPresetDirtyChanged() override { updateAll(); }

private:
    /** One side of the table: its title, and four columns below that. */
    struct Side
    {
        Rack_StaticText* title;
        Rack_StaticText* columns[4];
        Rack_Background* dividers[3];
    };

    Side addSide (const char* name);
    void layoutSide (const Side&, int x, int y, int width);
    void updateAll();
    void showCount (Rack_ComboBox&, EChannelArea);
    void openPresets();
    void saveAs();

    Rack_SilkScreen& modeLabel;
    Rack_ComboBox& mode;
    Rack_SilkScreen& presetsLabel;
    Rack_TextButton &presets, &save;
    Rack_SilkScreen& inputsLabel;
    Rack_ComboBox& inputCount;
    Rack_SilkScreen& outputsLabel;
    Rack_ComboBox& outputCount;
    Rack_SilkScreen& editLabel;
    Rack_TextButton& cascade;
    Rack_Background &header, &middle;
    Side inputs, outputs;
    Rack_RoutesListBox& routes;
};
