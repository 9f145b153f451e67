/*
 * Ties the controls of one mixer unit to the mixer in both directions. SetDevice() picks the unit
 * by number. Mixer callbacks defined inline here end in UpdateGUI() or deviceChanged(), while the
 * user's actions come in through buttonClicked(), comboBoxChanged() and the two edit-text
 * overrides. The channel switches live in two groups whose size can change at run time, unlike the
 * fixed controls held by reference. They are renewed through juce::AsyncUpdater, which merges
 * several pending triggers into one later call on the message thread.
 */
#pragma once

#include "widgets/Rack_ButtonOwner.h"
#include "widgets/Rack_EditTextListener.h"
#include "window/Rack_DoToAllHelper.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Section.h"

class Rack_ComboBox;
class Rack_DSPSpanning;
class Rack_StaticText;
class Rack_TextButton;

/** What can be set on one unit: its name, levels, digital sockets and the spread of its plug-ins. */
class Rack_DeviceOptions : public Rack_Section,
                           public Rack_MixerListener,
                           public Rack_EditTextListener,
                           public Rack_ButtonOwner,
                           public juce::ComboBox::Listener,
                           private juce::AsyncUpdater
{
public:
    explicit Rack_DeviceOptions (Rack_Window&);
    // Has no body here because the unique_ptrs in ChannelSwitch can only delete complete types,
    // and their widgets are merely forward-declared in this header.
    ~Rack_DeviceOptions() override;

    void SetDevice (int);
    /** As high as the view, or higher where that is too low for all controls. */
    void FitIntoView (const juce::Viewport&);
    void UpdateGUI();

    void resized() override;
    void SelectionChanged() override { UpdateGUI(); }
    void buttonClicked (juce::Button*) override;
    void comboBoxChanged (juce::ComboBox*) override;
    void TextWasEdited (Rack_EditText*) override;
    void EscapeKeyPressed (Rack_EditText*) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void OnlineMixerChanged() override { UpdateGUI(); }
    // The callbacks from here to MaxSpansChanged() pass their number on to one common handler;
    // those that carry no number, such as SampleRateChanged(), go straight to UpdateGUI().
    void DeviceNameChanged (int changed) override { deviceChanged (changed); }
    void DeviceOnlineChanged (int changed) override { deviceChanged (changed); }
    void TOSLinkChanged (int changed) override { deviceChanged (changed); }
    void TOSLinkOutputChanged (int changed) override { deviceChanged (changed); }
    void RemoteMonControllerChanged (int changed) override { deviceChanged (changed); }
    void MaxSpansChanged (int changed) override { deviceChanged (changed); }
    void PadChanged (EChannelArea, int) override;
    void ControlRoomPGABypassChanged (int output) override;
    void PGADisabledInLineModeChanged (int input) override;
    void StereoChannelChanged (EChannelArea, int) override;
    void ChannelNameChanged (EChannelArea, int) override;
    void SurroundOutputEnabledChanged() override { UpdateGUI(); }
    void SampleRateChanged() override { UpdateGUI(); }
    void HiZChanged (int) override { UpdateGUI(); }

private:
    /** A switch of one channel, as a list of two lines. */
    struct ChannelSwitch
    {
        juce::String name;
        int channel;
        // Label and box belong to the switch: erasing it from its group deletes both, and a JUCE
        // component leaves its parent when it is deleted.
        std::unique_ptr<Rack_StaticText> label;
        std::unique_ptr<Rack_ComboBox> box;
    };
    using Group = std::vector<ChannelSwitch>;

    Rack_StaticText& addCaption (const char* text);
    Rack_ComboBox& addBox();
    void deviceChanged (int changed);
    bool isOfDevice (EChannelArea, int channel);

    /** The groups follow the units' channels in several steps; they are made anew after the last. */
    void handleAsyncUpdate() override;
    std::vector<ChannelSwitch> listOutputPads();
    std::vector<ChannelSwitch> listLineInputs();
    // A ChannelSwitch can be moved but not copied, so the wanted list has to be a temporary or be
    // moved in.
    void showGroup (Group&, std::vector<ChannelSwitch> wanted);
    void setGroupStates();
    int layoutGroup (Group&, Rack_StaticText& caption, int y);
    void chooseFor (EChannelArea, int channel, bool on);

    int findMonitorOutput();
    bool hasMonitorLevel();
    void showDigital (Rack_ComboBox&, const std::vector<juce::String>* choices, const juce::String& current);
    void updateSpanning();

    int device = 0;
    int contentHeight = 0;
    long long shownUnit = 0; ///< its hardware identifier
    Rack_DoToAllHelper helper;
    // References must be bound in the constructor's initialiser list, and they are bound in the
    // order declared here, whatever order that list has. Moving a declaration therefore also
    // changes when its widget is obtained.
    Rack_StaticText& nameCaption;
    Rack_EditText& name;
    Rack_TextButton &identify, &remove;
    Rack_StaticText &digitalInCaption, &digitalOutCaption, &monitorGainCaption, &monitorLevelCaption;
    Rack_ComboBox &digitalIn, &digitalOut, &monitorGain, &monitorLevel;
    Rack_StaticText &padsCaption, &lineCaption;
    Group outputPads, lineInputs;
    Rack_StaticText &pairingCaption, &virtualCaption, &pairsCaption;
    Rack_Background& spanningPanel;
    Rack_StaticText &pairs, &virtualChannels;
    Rack_DSPSpanning& spanning;
};
