#pragma once

#include "settings/PresetPlace.h"
#include "settings/Rack_FileOperations.h"
#include "window/Rack_MixerListener.h"

class Rack_PresetOperations;

/** The buttons below lists of presets: save, make a folder, move, delete. Each slides the panel for it over its parent. */
class Rack_PresetOperationsView : public juce::Component,
                                  public Rack_Refs,
                                  public Rack_MixerListener,
                                  public Rack_FileOperationsOwner,
                                  public Rack_ButtonOwner
{
public:
    /** Insert -1 is the channel strip. */
    Rack_PresetOperationsView (Rack_Window&, EChannelArea, int channel, int insert);
    ~Rack_PresetOperationsView() override;

    void SetChannelInfo (EChannelArea, int channel, int insert);
    void SetInsert (int insert) { SetChannelInfo (place.area, place.channel, insert); }
    /** What is selected in the lists: a folder, a preset, or a preset in a folder. */
    void SetPresetInfo (const juce::String& folder, const juce::String& preset);

    /** Called with the folder and the preset that are selected after a save or a move. */
    std::function<void (const juce::String&, const juce::String&)> onMoved;

    void CancelOperation();
    void DoOperation (Rack_FileOperations::EFunction);
    bool ShowMove() const;
    bool ShowDelete() const;
    void UpdateGUI();

    void CloseFunction() override;
    void PresetDeleted() override;
    void SetPreset() override;
    void GetToPresets() override { SetPreset(); }
    void GetToSubPresets() override { SetPreset(); }

    void resized() override;
    void buttonClicked (juce::Button*) override;
    void RegisterMixerCallbackMethods() override;
    void EffectPresetChanged (EChannelArea, int channel, int insert) override;
    void InsertChanged (EChannelArea, int channel, int insert) override;

private:
    struct Operation
    {
        Rack_FileOperations::EFunction function;
        const char* text;
    };
    static const Operation operations[4];

    void slidePanel (juce::Rectangle<int>);
    void placeChanged();

    PresetPlace place;
    juce::String plugIn; ///< whose presets these are
    juce::String folder, preset;
    bool isLocked = false;

    std::vector<std::unique_ptr<Rack_TextButton>> buttons; ///< in the order of the operations
    SafePointer<Rack_PresetOperations> panel;              ///< a child of the parent's
    SafePointer<juce::Component> focusBefore;
};
