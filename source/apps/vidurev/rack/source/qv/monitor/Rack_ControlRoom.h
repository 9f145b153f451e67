/*
 * Declares the section of the rack window that holds the alt trims, the dim controls and the
 * source switches. It is at once a mixer listener, a button owner and a slider listener, so input
 * from the controls and changes reported by the mixer arrive at the same object. The controls are
 * made by the member initializers, panels first, then what lies on them; the order of the
 * declarations is therefore the order of creation and can't be changed freely.
 */
#pragma once

#include "monitor/Rack_LatchingPress.h"
#include "paint/Rack_SilkScreen.h"
#include "widgets/Rack_Knob.h"
#include "widgets/Rack_StaticText.h"
#include "window/AddOwned.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Section.h"

/** What the control room hears: the trims of the other speakers, how far DIM turns down, and the mix that the monitors
    play. */
class Rack_ControlRoom : public Rack_Section,
                         public Rack_MixerListener,
                         public Rack_ButtonOwner,
                         public juce::Slider::Listener
{
public:
    explicit Rack_ControlRoom (Rack_Window&);

    void UpdateGUI();
    void UpdateAltMonTrim();
    void UpdateDim();
    void UpdateMonitorSource();
    void UpdateCueNames();

    void paint (juce::Graphics&) override;
    void resized() override;
    void SelectionChanged() override;
    void preferenceChanged (ERackPreference) override;
    void sliderValueChanged (juce::Slider*) override;
    void buttonClicked (juce::Button*) override;
    bool HandleMouseDown (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseDrag (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseUp (Rack_Button*, const juce::MouseEvent&) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void AltMonEnabledChanged (int) override;
    void AltMonTrimChanged (int) override;
    void DimAttenuationChanged (int) override;
    void DimChanged (int) override;
    void MixInSourceChanged (int) override;
    void ChannelNameChanged (EChannelArea, int) override;
    void CueBusCountChanged() override;
    void ActiveChannelChanged (EChannelArea, int) override;
    void ControlRoomPGABypassChanged (int) override;
    void HasTalkbackChanged() override;
    void SurroundMonitorModeChanged() override;

private:
    static constexpr int numCues = 4;

    /* One trim's three parts. The references don't own anything and can't be pointed elsewhere
       later, so a trim has to be complete when it is made, as addAltTrim() does. */
    struct AltTrim
    {
        Rack_SilkScreen& label;
        Rack_Knob& knob;
        Rack_TextButton& readout;
    };

    int monitor();
    /* This and the add methods below are called from member initializers, before the constructor's
       body runs. They may use only members declared above the one being initialized: those further
       down don't exist yet. */
    AltTrim addAltTrim (const char* text);
    Rack_Knob& addKnob (juce::Component& parent, const char* record, double minimum, double maximum,
                        double interval);
    Rack_TextButton& addReadout (juce::Component& parent);
    Rack_TextButton& addSource (const juce::String& text, const char* record);
    void ResizeAltSection();
    void ResizeMainSection();
    int placeCues (int top);

    Rack_Background& topPanel = AddOwned<Rack_Background> (*this, "Aux-Blank-Panel");
    Rack_Background& altPanel = AddOwned<Rack_Background> (*this, "Channel-Top");
    Rack_Background& mainPanel = AddOwned<Rack_Background> (*this, "Aux-Channel-Bottom");
    Rack_TextButton& namePlate = AddOwned<Rack_TextButton> (*this, "CONTROL\nROOM", nullptr);
    /* Index 0 is ALT 1 and index 1 is ALT 2; a braced list is evaluated from left to right, so
       they are also made in that order. */
    std::array<AltTrim, 2> altTrims{ addAltTrim ("ALT 1 TRIM"), addAltTrim ("ALT 2 TRIM") };

    /* The parts from here to the source switches take mainPanel as their parent, so it has to stay
       declared above them. */
    Rack_Background& bumper = AddOwned<Rack_Background> (mainPanel, "Main-Bumper");
    Rack_StaticText& dimLabel = AddOwned<Rack_StaticText> (mainPanel, "DIM AMOUNT");
    Rack_Knob& dimKnob = addKnob (mainPanel, "Main-Level-Small", 0.0, 60.0, 1.0);
    Rack_TextButton& dimReadout = addReadout (mainPanel);
    Rack_TextButton& dimSwitch = AddOwned<Rack_TextButton> (mainPanel, "DIM", nullptr);
    Rack_Background& divider = AddOwned<Rack_Background> (mainPanel, "Main-Horizontal-Divider");
    Rack_StaticText& sourceLabel = AddOwned<Rack_StaticText> (mainPanel, "SOURCE");
    Rack_TextButton& mix = addSource ("MIX", "Switch-Large");
    /* Has no initial value, unlike its neighbours: the pointers mean nothing until they are set,
       and must not be read before. */
    std::array<Rack_TextButton*, numCues> cues;
    Rack_Background& leftDivider = AddOwned<Rack_Background> (*this, "Aux-Divider");

    std::unique_ptr<Rack_LatchingPress> dimPress;
};
