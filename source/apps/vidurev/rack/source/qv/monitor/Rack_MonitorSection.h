/*
 * Declares the monitor section as a set of child components made by member initialisers, with the
 * handlers that keep them in step with the mixer. Parents are declared before their children: the
 * scales and meters sit on meterArea, the knob and session texts on levelPanel, the switches on
 * the section itself. Mixer callbacks lead to the public update methods or to a new layout, which
 * the private layOut and place methods carry out. The static methods for level and ring take the
 * application or mixer as an argument, so they can serve a readout or knob outside this section.
 */
#pragma once

#include "monitor/Rack_SurroundMode.h"
#include "paint/Rack_SilkScreen.h"
#include "strips/Rack_Meter.h"
#include "strips/Rack_MeterMarks.h"
#include "widgets/Rack_Knob.h"
#include "widgets/Rack_PopoverListener.h"
#include "widgets/Rack_StaticText.h"
#include "window/AddOwned.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Section.h"

/** The right-hand end of the console: meters of what the monitors play, their level, and the switches that say what and
    where they play. At the bottom, the sessions. */
class Rack_MonitorSection : public Rack_ButtonOwner,
                            public juce::Slider::Listener,
                            public Rack_Section,
                            public Rack_MixerListener,
                            public Rack_PopoverListener,
                            public Rack_BlinkListener
{
public:
    explicit Rack_MonitorSection (Rack_Window&);
    ~Rack_MonitorSection() override;

    //==================================================================================================================
    /** Shows the monitors' level on a readout and a knob; either may be null. */
    static void UpdateMonitorLevel (Rack_ApplicationRef&, Rack_StaticText* readout, Rack_Knob*);

    /** Gives the knob the ring whose colour says which speakers play and whether they are muted; with dimPhase its dark
        half, for a ring that flashes. */
    static void UpdateMonitorGainRings (Rack_ApplicationRef&, Rack_Knob*, bool dimPhase);

    /** A level in dB, or "-INF" where the knob is closed. */
    static juce::String GetLevelText (float dB);

    /** Sets the monitors' level from the knob. */
    static void SetMonitorLevel (MxClnt_Mixer&, Rack_Knob&);
    /** Has each notch of the wheel move the level by a decibel. */
    static void TurnMonitorLevelInDecibels (MxClnt_Mixer&, Rack_Knob&);

    //==================================================================================================================
    void UpdateGUI();
    void UpdateMeterChannels();
    void ClearMonitorMeterBounds();
    void UpdateAuxReveal();
    void UpdateControlRoom();
    void UpdateAltMons();
    void UpdateRecordOrMonitor();
    void UpdateSessionName();
    void UpdateKnobFocus();
    bool AnyMutesOrSolosAreOn();
    void UpdateMonitorButton (bool on);
    void SetRecordMon (bool record);

    void buttonClicked (juce::Button*) override;
    bool SetupButtonPopup (Rack_Button*, const juce::MouseEvent&, bool isPopupClick,
                           juce::PopupMenu&) override;
    void HandleButtonPopup (Rack_Button*, bool isPopupClick, int itemId) override;
    void resized() override;
    void paint (juce::Graphics&) override;
    void sliderValueChanged (juce::Slider*) override;
    void blink() override;
    void PopoverClosed (Rack_Popover*) override;

    //==================================================================================================================
    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void HasMonitorSectionChanged() override;
    void MonitorOutputChannelChanged() override;
    void MonitorMuteChanged() override;
    void MixToMonoChanged (EChannelArea, int) override;
    void GainChanged (EChannelArea, int) override;
    void GainDBChanged (EChannelArea, int) override;
    void SupportsMixInSourceChanged (int) override;
    void SelectedOnFrontChanged (EChannelArea, int) override;
    void AltMonEnabledChanged (int) override;
    void AltMonitorSelectionChanged() override;
    void RecordPreEffectsChanged (EChannelArea, int) override;
    void SessionChanged() override;
    void SessionDirtyChanged() override;
    void DimChanged (int) override;
    void ControlRoomPGABypassChanged (int) override;
    void SurroundMonitorModeChanged() override;
    void SurroundStereoFoldDownChanged() override;
    void SurroundSoloChanged (int) override;
    void SurroundMuteChanged (int) override;
    void DeviceOnlineChanged (int) override;
    // These three follow the selection and not the mixer, so they have no selector in
    // RegisterMixerCallbackMethods().
    void SelectionChanged() override;
    void ShowAuxSectionChanged() override;
    void ShowControlRoomChanged() override;

private:
    /** A session of the menu, by its number there. */
    struct MenuSession
    {
        juce::String name;
        bool modified;
    };

    int monitor();
    Rack_TextButton& addSwitch (const char* text, const char* record);
    Rack_Meter& addMeter (const char* speaker);

    // These two answer the y at which their block begins, to be handed to the next as its bottom.
    // They also decide what is visible, so a change of mode or of alternates has to pass through
    // them.
    int layOutLevelPanel();
    int layOutOutputSwitches (int bottom);
    void layOutUpperSwitches (int bottom);
    void layOutMeters();
    // Here top and height count from the edge of meterArea, not from that of the section.
    void placeMeters (const Rack_SurroundMode&, int top, int height);
    void placeScales (const Rack_SurroundMode&, int top, int height);
    void placeNames (const Rack_SurroundMode&);
    void updateFoldDownSwitches();
    void showFlashing (bool);

    void AddSessionsToPopup (juce::PopupMenu&);
    void AddModifiedSessionsToPopup (juce::PopupMenu&);
    void addToMenu (juce::PopupMenu&, const juce::String& text, bool ticked, MenuSession);

    // Members are initialised in the order of their declaration, so this has to stay above the
    // scales, which take it as their parent. Moving it below them would hand them a reference not
    // yet bound.
    Rack_Background& meterArea = AddOwned<Rack_Background> (*this, "Monitor-Meter");
    Rack_Background& logo = AddOwned<Rack_Background> (*this, "ZT-Logo");
    Rack_StaticText& modeName = AddOwned<Rack_StaticText> (*this, "");
    // Indexed by EMeter. The pointers have no value until the constructor's body fills them, so
    // nothing called from an initialiser may use them. They don't own the meters.
    std::array<Rack_Meter*, Rack_SurroundMode::kNumMeters> meters;
    // The types of the left and right scale are a start: placeScales() chooses between marks with
    // and without text for each mode. The middle one keeps its type.
    Rack_MeterMarks& leftScale = AddOwned<Rack_MeterMarks> (meterArea, Rack_MeterMarks::kLeftWithText);
    Rack_MeterMarks& middleScale = AddOwned<Rack_MeterMarks> (meterArea, Rack_MeterMarks::kCenterWithText);
    Rack_MeterMarks& rightScale = AddOwned<Rack_MeterMarks> (meterArea, Rack_MeterMarks::kRightWithText);
    // Holds the meters that have a letter, which are fewer than there are meters. Reading a
    // missing one with operator[] would add a null pointer that ClearMonitorMeterBounds() would
    // then follow.
    std::map<Rack_SurroundMode::EMeter, Rack_StaticText*> letters;

    Rack_SilkScreen& insertEffects = AddOwned<Rack_SilkScreen> (*this, "INSERT EFFECTS");
    // addSwitch() makes this section the listener of each switch, so all their clicks arrive in
    // buttonClicked() and have to be told apart there.
    Rack_TextButton& recordSwitch = addSwitch ("ZTK\nREC", "Switch-Red");
    Rack_TextButton& monSwitch = addSwitch ("ZTK\nMON", "Switch-Blue");
    Rack_SilkScreen& show = AddOwned<Rack_SilkScreen> (*this, "SHOW");
    Rack_TextButton& auxSwitch = addSwitch ("AUX", "Switch");
    Rack_TextButton& controlRoomSwitch = addSwitch ("CTRL\nROOM", "Switch");
    // Has no text: it runs the full width behind the CUE OUTPUTS switch, which is 80 wide.
    Rack_SilkScreen& cueBackdrop = AddOwned<Rack_SilkScreen> (*this, "");
    Rack_TextButton& cueOutputs = addSwitch ("CUE\nOUTPUTS", "Switch-Revel-Left");
    Rack_SilkScreen& output = AddOwned<Rack_SilkScreen> (*this, "OUTPUT");
    Rack_TextButton& monoSwitch = addSwitch ("MONO", "Switch");
    Rack_TextButton& muteSwitch = addSwitch ("MUTE", "Switch-Red");
    // The record named here is a first choice. layOutOutputSwitches() changes it with the mode, as
    // it changes the text and record of ALT 1 with the number of alternates.
    Rack_TextButton& monitorButton = addSwitch ("MONITOR", "Switch-Large");
    Rack_TextButton& alt1Switch = addSwitch ("ALT\n1", "Switch");
    Rack_TextButton& alt2Switch = addSwitch ("ALT\n2", "Switch");
    // Takes the same place as ALT 1, and STER that of ALT 2. The layout has to keep at most one of
    // the pairs visible.
    Rack_TextButton& surroundSwitch = addSwitch ("SRND", "Switch");
    Rack_TextButton& stereoSwitch = addSwitch ("STER", "Switch");

    // The height of its background info sets how much room the bottom of the section takes. It has
    // to stay above the texts and the knob that are made on it.
    Rack_Background& levelPanel = AddOwned<Rack_Background> (*this, "Monitor-Gain-Session");
    // A child of the section that lies over the panel's upper right corner. It is declared after
    // the panel because JUCE paints later children over earlier ones.
    Rack_Background& knobFocus = AddOwned<Rack_Background> (*this, "Blank");
    Rack_StaticText& level = AddOwned<Rack_StaticText> (levelPanel, "");
    Rack_StaticText& monitorCaption = AddOwned<Rack_StaticText> (levelPanel, "MONITOR");
    Rack_Knob& levelKnob = AddOwned<Rack_Knob> (levelPanel, *GetWindow());
    Rack_StaticText& sessionsCaption = AddOwned<Rack_StaticText> (levelPanel, "SESSIONS");
    Rack_StaticText& sessionName = AddOwned<Rack_StaticText> (levelPanel, "");
    // Covers the caption and the session's name, which lie within its 44 pixels, and so has no
    // text of its own. It comes after both to be in front of them. It gets no blink manager, and
    // the constructor makes the section its owner.
    Rack_TextButton& sessions = AddOwned<Rack_TextButton> (levelPanel, "", nullptr);

    // Keyed by the item's number in the menu. JUCE keeps 0 for a menu closed without a choice, so
    // no session can stand under it.
    std::map<int, MenuSession> menuSessions;

    JUCE_DECLARE_NON_COPYABLE (Rack_MonitorSection)
};
