/*
 * Declares the editor for one input's preamp, which listens to its own widgets and to the mixer.
 * The settings themselves live in the mixer; this class keeps only the selected slot and the
 * editing state. The owner learns of a selection made by a click and can read it with GetInsert.
 */
#pragma once

#include "inserts/Rack_InsertSelectionOwner.h"
#include "widgets/Rack_Knob.h"
#include "widgets/Rack_TextButton.h"

/** The preamp of one input: its gain, source and switches, and the slot for a model of a preamp. */
class Rack_PreampSection : public juce::Component,
                           public Rack_Refs,
                           public Rack_MixerListener,
                           public Rack_ButtonOwner,
                           public juce::Slider::Listener
{
public:
    Rack_PreampSection (Rack_Window&, Rack_InsertSelectionOwner&, int input, int slot);

    int GetInsert() const { return selected; }
    /* Only stores the slot: nothing is redrawn and the owner is not told. */
    void SetInsert (int slot) { selected = slot; }
    /** While editing, the slot's switch removes its plug-in. */
    bool IsEditing() const { return editing; }
    /* Refreshes at once, since the switch's icon depends on it. */
    void SetEditing (bool);

    void UpdateGUI();
    void resized() override;
    void buttonClicked (juce::Button*) override;
    void sliderValueChanged (juce::Slider*) override;
    void PaintContent (Rack_Button*, juce::Graphics&, juce::Rectangle<int>, bool isMouseOver,
                       bool isButtonDown) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void InsertChanged (EChannelArea, int channel, int slot) override;
    void PowerChanged (EChannelArea, int channel, int slot) override;
    void PadChanged (EChannelArea, int channel) override;
    void PreampGainChanged (int input) override;
    void IOTypeChanged (EChannelArea, int channel) override;
    void HiZChanged (int input) override;
    void Preamp48VChanged (int input) override;
    void PreampLowCutChanged (int input) override;
    void PreampPhaseChanged (int input) override;

private:
    void swapSource();
    void updateIfMine (int changedInput);

    /* Not owned; it has to outlive this section. */
    Rack_InsertSelectionOwner& owner;
    /* Fixed for life, so another input needs another section. */
    const int input;
    int selected;
    bool editing = false;

    Rack_Knob gain;
    /* Members are destroyed in reverse order, so choose and power go before slot, their parent. */
    Rack_TextButton source{ "Line", nullptr }, cut{ "Cut", nullptr }, phantom{ "48V", nullptr },
        pad{ "Pad", nullptr }, phase{ "Phase", nullptr }, slot{ "", nullptr }, power{ "", nullptr },
        choose{ ">", nullptr };
};
