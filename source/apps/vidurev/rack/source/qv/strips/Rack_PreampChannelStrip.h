/*
 * Declares the strip section that shows what stands before an input's converter and lets the user
 * change it. The controls and the popover report through the listener and owner interfaces, while
 * changes in the mixer come in through the Changed callbacks. The private update methods split the
 * refresh into knob, source button, other buttons and backgrounds, and large and small preamps
 * have a layout method each.
 */
#pragma once

#include "strips/FollowedKnob.h"
#include "strips/Rack_FaderAndMeters.h"
#include "widgets/Rack_PopoverListener.h"

class Rack_InsertsOverview;

/** What an input has in front of its converter: a whole preamp with its model, large or small, or one of the lesser
    things that some inputs have. */
class Rack_PreampChannelStrip : public Rack_ChannelStripSection,
                                public juce::Slider::Listener,
                                public Rack_ButtonOwner,
                                public Rack_PopoverListener,
                                public Rack_DoToAllHelper
{
public:
    explicit Rack_PreampChannelStrip (Rack_Window&);

    bool ShowLargePreamp() const;
    bool InTouchMode();

    void GetHeights (std::vector<int>&) override;
    void updateChannel() override;
    void resized() override;
    void preferenceChanged (ERackPreference) override;

    void sliderValueChanged (juce::Slider*) override;
    void buttonClicked (juce::Button*) override;
    bool HandleMouseDown (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseDrag (Rack_Button*, const juce::MouseEvent&) override;
    bool HandleMouseUp (Rack_Button*, const juce::MouseEvent&) override;
    void PopoverClosed (Rack_Popover*) override;

    // The send strip and the solo and mute pair register one selector here for each change they
    // handle. A callback added to the list below needs its own selector in the same way.
    void RegisterMixerCallbackMethods() override;
    void InsertChanged (EChannelArea, int channel, int insert) override;
    void PowerChanged (EChannelArea, int channel, int insert) override;
    void PadChanged (EChannelArea, int) override;
    void SRConvertChanged (int) override;
    void InputConfigurationChanged (int) override;
    void PreampGainChanged (int) override;
    void PreampGainInDbChanged (int) override;
    void IOTypeChanged (EChannelArea, int) override;
    void HiZChanged (int) override;
    void Preamp48VChanged (int) override;
    void PreampLowCutChanged (int) override;
    void PreampPhaseChanged (int) override;
    void SelectedOnFrontChanged (EChannelArea, int) override;
    void PreampGainCustomTextChanged (int) override;
    void PreampInputKnobStepsChanged (int) override;
    void DeviceOnlineChanged (int) override;
    void PGADisabledInLineModeChanged (int) override;

private:
    EInputConfiguration getConfiguration();
    // Asks for the configuration afresh at each call, so there is no stored flag to keep in step
    // when it changes. Any value other than kInputHasPreamp counts as no preamp.
    bool hasPreamp() { return getConfiguration() == kInputHasPreamp; }
    bool hasActiveModel();
    juce::String getSource();
    bool isPGABypassed();
    /** The other inputs that a change of this preamp also reaches, if the gesture says so. */
    std::vector<int> getOthers();
    // Only declared here, so the body has to be visible wherever it is called with a new type of
    // callable.
    template <typename Set>
    void setAll (Set&& set);

    void layOutLargePreamp();
    void layOutSmallPreamp();
    void UpdatePreamp();
    void UpdateKnob();
    void UpdateKnobFocus();
    void UpdateSourceButton();
    void UpdateButtons();
    void UpdateButtonBackgrounds();
    void toggleSource();
    void setSource (const juce::String&);

    Rack_Background background{ "Channel-Input-Pre-Amp" };
    Rack_StaticText inputCaption{ "INPUT" };
    Rack_Background knobFocus{ "Blank" };
    Rack_StaticText gainText{ {} };
    FollowedKnob gain;
    Rack_Background separator{ "Section-Separtor" };
    Rack_TextButton source{ {}, nullptr }, mic{ {}, nullptr }, line{ {}, nullptr }, hiZ{ {}, nullptr };
    Rack_TextButton lowCut{ {}, nullptr }, phantom{ "48V", nullptr }, phase, pad{ "PAD", nullptr };
    // A reference has to be bound in the constructor and cannot be pointed elsewhere later. It
    // also lets the header make do with the forward declaration above, where a member held by
    // value would need the full class.
    Rack_InsertsOverview& model; ///< the slot for the preamp's model
    Rack_TextButton refLevel{ "Ref Level", nullptr }, srConvert{ "SR Convert", nullptr };
    Rack_FaderAndMeters faderAndMeters;
    Rack_TextButton focus{ {}, nullptr };
};
