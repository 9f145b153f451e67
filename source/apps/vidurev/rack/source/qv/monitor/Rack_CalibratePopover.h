#pragma once

#include "monitor/Rack_SurroundMode.h"
#include "widgets/Rack_CalloutBoxHeader.h"
#include "widgets/Rack_Knob.h"
#include "widgets/Rack_NumberField.h"
#include "widgets/Rack_Popover.h"

/** Makes the monitors' level read in dB SPL, and trims each speaker.

    While a reference signal plays, the user types the sound pressure measured at the listening place; from then on the
    level is shown in relation to that. A page may embed it: it then asks to be closed by the command below, which it posts
    to its parent.
*/
class Rack_CalibratePopover : public Rack_Popover,
                              public Rack_MixerListener,
                              public juce::Slider::Listener,
                              public Rack_EditTextListener,
                              public Rack_BlinkListener,
                              private juce::AsyncUpdater
{
public:
    static constexpr int closeCommand = 4660;

    Rack_CalibratePopover (Rack_Window&, Rack_PopoverListener*);
    ~Rack_CalibratePopover() override;

    static Rack_CalibratePopover* show (Rack_Window&, juce::Component* source, Rack_PopoverListener*);

    /** The sound pressure at a level, when `offset` was measured at the level `setPoint`. */
    static float getdbSPL (float offset, float setPoint, float gain);

    /** What becomes of the sound pressure that the user has typed. */
    static float getTypedOffset (double typed);

    void UpdateGUI() override;
    void UpdateMonitorLevel();

    void resized() override;
    void visibilityChanged() override;
    bool keyPressed (const juce::KeyPress&) override;
    void buttonClicked (juce::Button*) override;
    void sliderValueChanged (juce::Slider*) override;
    void blink() override;
    bool TabKeyPressed (Rack_EditText*, bool shift) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void SurroundTrimLevelChanged() override;
    void SurroundMonitorModeChanged() override;
    void SurroundOutputEnabledChanged() override;
    void DeviceListChanged() override;
    void MixToMonoChanged (EChannelArea, int) override;
    void MonitorMuteChanged() override;
    void DimChanged (int) override;
    void AltMonitorSelectionChanged() override;
    void AltMonEnabledChanged (int) override;
    void GainChanged (EChannelArea, int) override;
    void GainDBChanged (EChannelArea, int) override;

private:
    struct Rack_SurroundTrimKnob
    {
        Rack_SurroundMode::Trim place;
        int output;
        std::unique_ptr<Rack_StaticText> label;
        std::unique_ptr<Rack_Knob> knob;
        std::unique_ptr<Rack_NumberField> field;
    };

    Rack_TextButton& addSwitch (const char* text, const char* record);
    Rack_StaticText& addCaption (const char* text);
    void makeTrims();
    /** The list of surround channels follows the mode in several steps; the trims are made after the last. */
    void handleAsyncUpdate() override;
    void placeTrims (int top);
    void updateRing();
    void startCalibration();
    void endCalibration();
    void showCalibration();
    void showUnit();
    void focus (Rack_EditText&);
    void close();

    Rack_CalloutBoxHeader& title;
    Rack_Background& backdrop;
    Rack_StaticText& showCaption;
    Rack_TextButton& splSwitch;
    Rack_TextButton& dbSwitch;
    Rack_Knob& knob;
    Rack_StaticText& level;
    Rack_NumberField& offsetField;
    Rack_StaticText& monitorCaption;
    Rack_TextButton& setSwitch;
    Rack_Background& trimArea;
    std::vector<Rack_SurroundTrimKnob> trims; ///< in the order in which they are read
    bool isCalibrating = false;
};
