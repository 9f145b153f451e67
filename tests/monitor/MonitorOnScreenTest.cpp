/*
 * Drives the monitor views with a simulated hand and compares what they show with what the mixer
 * holds. Changes go both ways: a click or drag must reach the mixer, and a value set in the mixer
 * must reach the view. Several tests are about who wins when both happen at once, or when a view
 * goes away under a pressed button. Some effects arrive only later, so those tests wait with
 * runUntil or runFor before they look.
 */
#include "monitor/MonitorFixture.h"
#include "monitor/Rack_CalibratePopover.h"
#include "monitor/Rack_ControlRoom.h"
#include "monitor/Rack_CueRoute.h"
#include "monitor/Rack_CuesPopover.h"
#include "monitor/Rack_FlexRoute.h"
#include "monitor/Rack_FlexRouteListBox.h"
#include "monitor/Rack_MonitorSection.h"
#include "monitor/Rack_Talkback.h"
#include "monitor/Rack_TalkbackToMons.h"
#include "monitor/Rack_ZTKRecord.h"
#include "window/Rack_Preferences.h"

using MonitorOnScreen = MonitorFixture;

TEST_F (MonitorOnScreen, EveryViewHearsOfWhatItRegisters)
{
    // Each show() destroys the view before, so the views are tested one by one, and the reference
    // must not be kept beyond the call.
    const auto expectAll = [] (auto& view)
    {
        view.RegisterMixerCallbackMethods();
        EXPECT_EQ (view.TestCallbacks(), 0) << typeid (view).name();
    };
    expectAll (show<Rack_MonitorSection> (96, 784));
    expectAll (show<Rack_ControlRoom> (96, 784));
    expectAll (show<Rack_CueRoute> (500, 50, kFirstCue));
    expectAll (show<Rack_FlexRoute> (96, 44));
    expectAll (show<Rack_FlexRouteListBox> (96, 320, kAreaInput, 0));
    expectAll (show<Rack_Talkback> (96, 40));
    expectAll (show<Rack_TalkbackToMons> (96, 40));
    expectAll (show<Rack_ZTKRecord> (96, 42));
}

TEST_F (MonitorOnScreen, ALongPressOnTalkLastsAsLongAsTheHand)
{
    // Has to be a reference to the mixer's own value, since the checks below expect to see it
    // change.
    const auto& isOpen = mixer.talkbackOn.Get();
    auto& talk = find (show<Rack_Talkback> (96, 40), "TALK");

    // A short click latches: the first opens the microphone and the second closes it.
    hand->click (talk);
    EXPECT_TRUE (isOpen);
    EXPECT_TRUE (talk.getToggleState());
    hand->click (talk);
    EXPECT_FALSE (isOpen);

    /** Whether each change belongs to an undo step that is under way. */
    struct Steps : Rack_MixerListener
    {
        Steps (Rack_Window& window, MxClnt_Mixer& m) : Rack_MixerListener (window), mixer (m) {}
        void RegisterMixerCallbackMethods() override { RegisterMixerCallback (kTalkbackOnChanged); }
        void VerifyMixerCallbacks() override {}
        void TalkbackOnChanged() override { areOpen.push_back (mixer.GetUndoRecording()); }

        MxClnt_Mixer& mixer;
        std::vector<bool> areOpen;
    };
    // Made after the two short clicks, so areOpen holds only the two changes of the long press.
    Steps steps (*window, mixer);
    hand->press();
    EXPECT_TRUE (isOpen);
    // Held this long, the press no longer latches, and letting go closes the microphone.
    runFor (700);
    hand->release();
    EXPECT_FALSE (isOpen);
    // Opening and closing both fall within one undo recording, so undo doesn't bring back the
    // state between them.
    EXPECT_EQ (steps.areOpen, (std::vector<bool>{ true, true })) << "undoing it would open the microphone";
}

TEST_F (MonitorOnScreen, TheMicrophoneClosesWhenTheStripGoesUnderTheHand)
{
    hand->moveTo (find (show<Rack_Talkback> (96, 40), "TALK"));
    hand->press();
    runFor (700);
    ASSERT_TRUE (mixer.talkbackOn.Get());
    // Destroys the strip while the button is still down, so no release will reach it. Closing the
    // microphone has to be part of its going away.
    shown = nullptr;
    EXPECT_FALSE (mixer.talkbackOn.Get());
    // Frees the mouse button, which would otherwise still be down for whatever comes next.
    hand->release();

    // The mixer hasn't heard of that: there is no connection yet. It still has the microphone open when there is one.
    mixer.talkbackOn.Set (true, false);
    // Connecting is the second chance to close the microphone, because the mixer missed the first
    // request.
    mixer.SetConnected (true);
    EXPECT_FALSE (mixer.talkbackOn.Get());
}

TEST_F (MonitorOnScreen, MonoAndFoldDownAreLeftAsTheyWereFound)
{
    // The view must be up while the two settings change, although the test doesn't touch it.
    show<Rack_MonitorSection> (96, 784);
    mixer.mixToMono.Set ({ kAreaOutput, kMonitor }, true, false);
    EXPECT_TRUE (mixer.GetMixToMono (kAreaOutput, kMonitor));
    mixer.SetSurroundStereoFoldDown (kAreaOutput, kMonitor, true);
    EXPECT_FALSE (mixer.GetMixToMono (kAreaOutput, kMonitor))
        << "whoever switches one on switches the other off";

    // Together with the check above, this starts the next part with both settings off.
    mixer.SetSurroundStereoFoldDown (kAreaOutput, kMonitor, false);
    {
        // While this object lives, changes count as the first values heard from a mixer. Both
        // settings may then be on together, and neither switches the other off.
        const ZTClnt_ChangedValueCache firstValues;
        mixer.SetMixToMono (kAreaOutput, kMonitor, true);
        mixer.SetSurroundStereoFoldDown (kAreaOutput, kMonitor, true);
    }
    EXPECT_TRUE (mixer.GetMixToMono (kAreaOutput, kMonitor)) << "looking at a mixer changes nothing";
    EXPECT_TRUE (mixer.GetSurroundStereoFoldDown (kAreaOutput, kMonitor));
}

TEST_F (MonitorOnScreen, RecordAndMonitorSpeakForAllInputs)
{
    auto& section = show<Rack_MonitorSection> (96, 784);
    auto& record = find (section, "ZTK\nREC");
    auto& monitor = find (section, "ZTK\nMON");
    const auto states = [&] { return std::make_pair (record.getToggleState(), monitor.getToggleState()); };
    // Counts the inputs that record ahead of their effects, which is what the monitor button
    // stands for.
    const auto before = [this] { return mixer.GetNumRecordPreEffects (kAreaInput); };

    // All four inputs begin ahead of their effects, so only the monitor button is lit.
    EXPECT_EQ (states(), std::make_pair (false, true));
    hand->click (record);
    EXPECT_TRUE (runUntil ([&] { return before() == 0; }, 2000));
    EXPECT_EQ (states(), std::make_pair (true, false));
    // One input of four now differs from the others. Each button lights as soon as at least one
    // input is in its state, so both are lit.
    mixer.SetRecordPreEffects (kAreaInput, 2, true);
    EXPECT_EQ (states(), std::make_pair (true, true));
    hand->click (monitor);
    EXPECT_TRUE (runUntil ([&] { return before() == 4; }, 2000));
}

TEST_F (MonitorOnScreen, ACueThatTakesTheMonitorMixIsNoLongerHeardThere)
{
    auto& row = show<Rack_CueRoute> (500, 50, kFirstCue);
    // The monitor listens to the first cue. If that cue then took the monitor mix and nothing else
    // changed, the two outputs would point at each other.
    mixer.SetMixInSource (kMonitor, "cue1");
    hand->click (find (row, "MIX"));
    EXPECT_EQ (mixer.GetMixInSource (kMonitor), "mon");
    EXPECT_EQ (mixer.GetMixInSource (kFirstCue), "mon");

    hand->click (find (row, "HP 1"));
    // The source is named after the cue's position, although the output itself is called "BAND".
    EXPECT_EQ (mixer.GetMixInSource (kHeadphones), "cue1") << "whatever the cue is called";
    takePicture (row, "cue-route");
}

TEST_F (MonitorOnScreen, ATalkbackThatTheControlRoomDoesNotHearGoesNowhere)
{
    // Gives input 1 its possible routes and the chosen one, as the engine would report them.
    const auto choose = [this] (const char* route, const char* all)
    {
        mixer.SetSupportsFlexRouting (kAreaInput, 1, true);
        mixer.ParseFlexRoutes (kAreaInput, 1, juce::JSON::parse (all));
        mixer.SetFlexRoute (kAreaInput, 1, route);
    };
    choose ("MONITOR", R"(["NONE", "MONITOR", "Line 1"])");
    EXPECT_EQ (Rack_FlexRouteChoice::getCurrentText (mixer, kAreaInput, 1), "MONITOR");
    // Makes input 1 a talkback. Its route in the mixer stays "MONITOR", and only the text shown
    // for it changes.
    mixer.talkbackEnabled.Set (1, true, false);
    EXPECT_EQ (Rack_FlexRouteChoice::getCurrentText (mixer, kAreaInput, 1), "NONE");

    // Opening the list chooses nothing. "NONE" stands for the way to the monitors, and other names are the engine's own.
    auto& list = show<Rack_FlexRouteListBox> (300, 320, kAreaInput, 1);
    EXPECT_EQ (mixer.GetFlexRoute (kAreaInput, 1), "MONITOR");
    hand->click (list, { 100, 60 });
    EXPECT_EQ (mixer.GetFlexRoute (kAreaInput, 1), "Line 1");
    // The upper entry is the one shown as "NONE", and choosing it writes "MONITOR" to the mixer.
    hand->click (list, { 100, 20 });
    EXPECT_EQ (mixer.GetFlexRoute (kAreaInput, 1), "MONITOR");
}

TEST_F (MonitorOnScreen, ADragOverRecordSwitchesSetsWhatItPasses)
{
    struct Row : juce::Component
    {
        explicit Row (Rack_Window& window)
        {
            for (int i = 0; i < 4; ++i)
            {
                // addAndMakeVisible doesn't take ownership, so the cells live until the destructor
                // of Row deletes them.
                auto* cell = new Rack_ZTKRecord (window);
                cell->SetChannelInfo (kAreaInput, i);
                cell->setBounds (i * 96, 0, 96, 42);
                addAndMakeVisible (cell);
            }
        }
        ~Row() override { deleteAllChildren(); }
    };
    auto& row = show<Row> (384, 42);
    // One letter for each input: "x" if it records behind its effects, "-" if ahead of them.
    const auto states = [this]
    {
        juce::String text;
        for (int i = 0; i < 4; ++i)
            text << (mixer.GetRecordPreEffects (kAreaInput, i) ? "-" : "x");
        return text;
    };
    // Cell i begins at i * 96 and its switch is hit 68 further on, so this is x = 356, in the last
    // cell.
    hand->moveTo (row, { 3 * 96 + 68, 20 });
    hand->press();
    EXPECT_EQ (states(), "---x");
    EXPECT_TRUE (mixer.GetUndoRecording());
    // The press has settled the value for the whole drag. Cells 2 and 1 take it over, and the
    // first cell, which the hand doesn't reach, stays as it is.
    for (const int cell : { 2, 1 })
        hand->moveTo (row, { cell * 96 + 68, 20 });
    EXPECT_EQ (states(), "-xxx");
    hand->moveTo (row, { 2 * 96 + 68, 20 });
    EXPECT_EQ (states(), "-xxx") << "the way back gives nothing back";
    hand->release();
    EXPECT_FALSE (mixer.GetUndoRecording());

    mixer.SetChannelIsShown (kAreaInput, 1, false);
    // The drag goes 288 pixels to the left, from the last cell to the first. The press turns input
    // 3 back to "-", input 2 follows, and input 1 keeps its "x" because it is hidden.
    hand->drag (row, { 3 * 96 + 68, 20 }, { -3 * 96, 0 });
    EXPECT_EQ (states(), "-x--") << "a hidden input records as it did";
}

TEST_F (MonitorOnScreen, ACalibrationTakesOnlySoundPressuresAndTabsRoundTheSpeakers)
{
    // The 7.1 mode with eight enabled outputs gives the popover a full set of speakers to show.
    mixer.SetSupportsSurroundMonitorMode (0, true);
    mixer.SetSurroundMonitorMode (0, "7.1");
    for (int i = 0; i < 8; ++i)
        mixer.surroundOutputEnabled.Set ({ kAreaOutput, i }, true, false);
    // This level is what the calibration should take as its set point at the end.
    mixer.gainDB.Set ({ kAreaOutput, kMonitor }, -20.0f, false);
    mixer.gain.Set ({ kAreaOutput, kMonitor }, 0.6f, false);

    auto& popover = show<Rack_CalibratePopover> (280, 478, nullptr);
    takePicture (popover, "calibration");
    auto& set = find (popover, "SET");
    hand->click (set);
    runFor (100);
    // Selects the field's old text, so that what is typed next replaces it.
    hand->type (juce::KeyPress ('a', juce::ModifierKeys::ctrlModifier, 0));
    hand->type ("200");
    takePicture (popover, "calibration-set");
    const auto& preferences = *console.GetPreferences();
    EXPECT_EQ (preferences.monitorSPLSetPoint, 0) << "it may still be broken off";
    hand->click (set); // the first click only leaves the field
    if (set.getToggleState())
        hand->click (set);

    EXPECT_TRUE (preferences.monitorSPLMode);
    // The typed 200 is no possible sound pressure, so the default of 85 is stored in its place.
    EXPECT_EQ (preferences.monitorSPLOffset, 85);
    EXPECT_EQ (preferences.monitorSPLSetPoint, -20);
    takePicture (popover, "calibration-done");
}

namespace
{
// Looks exactly two levels down, in the section's panels, and takes the first knob in child order.
// Returns null if there is none.
Rack_Knob* findLevelKnob (Rack_MonitorSection& section)
{
    for (auto* panel : section.getChildren())
        for (auto* child : panel->getChildren())
            if (auto* found = dynamic_cast<Rack_Knob*> (child))
                return found;
    return nullptr;
}
} // namespace

TEST_F (MonitorOnScreen, TheArrowKeysMoveTheLevelByDecibels)
{
    mixer.SetGainDB (kAreaOutput, kMonitor, -30);
    auto* knob = findLevelKnob (show<Rack_MonitorSection> (96, 784));
    ASSERT_NE (knob, nullptr);
    // The steps add up from -30: up gives -29, right gives -28, and down goes back to -29.
    for (const auto& [key, dB] : { std::pair (juce::KeyPress::upKey, -29),
                                   { juce::KeyPress::rightKey, -28 },
                                   { juce::KeyPress::downKey, -29 } })
    {
        EXPECT_TRUE (knob->keyPressed (juce::KeyPress (key)));
        EXPECT_EQ (mixer.GetGainDB (kAreaOutput, kMonitor), dB);
    }
}

TEST_F (MonitorOnScreen, ALevelFromElsewhereWaitsForTheHandOnTheKnob)
{
    mixer.SetGain (kAreaOutput, kMonitor, 0.5f);
    auto* knob = findLevelKnob (show<Rack_MonitorSection> (96, 784));
    ASSERT_NE (knob, nullptr);

    hand->moveTo (*knob);
    hand->press();
    // The undo recording shows that the drag has really begun. A level set before that would
    // simply move the knob.
    ASSERT_TRUE (runUntil ([&] { return mixer.GetUndoRecording(); }, 2000));
    mixer.SetGain (kAreaOutput, kMonitor, 0.9f);
    // The mixer already has 0.9, but the knob stays at 0.5 under the hand.
    EXPECT_NEAR (knob->getValue(), 0.5, 0.01);
    hand->release();
    // After the release the knob catches up with the mixer. If it sent its own value instead, the
    // gain would fall back to 0.5.
    EXPECT_TRUE (runUntil ([&] { return knob->getValue() > 0.89; }, 2000));
    EXPECT_FLOAT_EQ (mixer.GetGain (kAreaOutput, kMonitor), 0.9f) << "nothing goes back";
}
