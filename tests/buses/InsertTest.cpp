/*
 * Checks the plug-in inserts of the mixer: assigning by name, finding a place on the DSPs,
 * parameters, undo, sessions, presets, the preamp's plug-in and the status text. Test plug-ins are
 * installed before the engine starts; the tests then set properties on effect nodes and compare
 * what these say with the log that belongs to the plug-in instance. Periodic work is driven by
 * hand through CallTimerCallbacks, while RunFor and runUntil let queued messages arrive, so many
 * checks depend on which of these has run before. The tests outside of the fixture build their own
 * engine because they need units or failed runs before it starts.
 */
#include "buses/EngineWithUnits.h"
#include "engine/plugins/ChainWiring.h"
#include "engine/plugins/CMxEffect.h"
#include "engine/plugins/CMxPlugIn.h"
#include "engine/plugins/CMxPluginHelper.h"
#include "engine/plugins/KeptPlaces.h"
#include "engine/plugins/StEffectLoader.h"
#include "engine/root/SessionTree.h"
#include "engine/services/MixerPluginManager.h"
#include "support/InstalledPlugIns.h"
#include "support/ToolkitLoop.h"

#include <gtest/gtest.h>

using namespace DMixer;

class InsertTest : public testing::Test
{
protected:
    InsertTest()
    {
        InstalledPlugIns::folder().createDirectory();
        InstalledPlugIns::install ("ZTK Alpha");
        InstalledPlugIns::install ("ZTK Beta");
        InstalledPlugIns::install ("ZTK Preamp");
        InstalledPlugIns::install ("ZTK Header");
        // Four plug-ins are installed, but InstalledPlugInsAreOffered counts three; this
        // description sets the header apart from the others.
        InstalledPlugIns::describe (R"([{ "name": "ZTK Header", "role": "preamp header" }])");
        // Gives parameter 2 of Beta three named steps, which
        // ParametersHaveStepsWherePlugInsDescribeThem relies on.
        InstalledPlugIns::folder().getChildFile ("ZTK Beta.vstxml").replaceWithText (R"(<VSTPluginProperties>
            <ValueType name="Mode"><Entry name="Low"/><Entry name="Mid"/><Entry name="High"/></ValueType>
            <Group name="All"><Param id="2" type="Mode" numberOfStates="3"/></Group></VSTPluginProperties>)");
        // Comes last, so that the plug-ins and their descriptions are in place when the engine
        // starts.
        engine.Start();
    }

    // Looks the node up at each call, so it also finds the right one after a session has been
    // loaded. Neither the input nor the position is checked.
    CMxEffect& insert (unsigned input, unsigned position)
    {
        auto* effect = engine.Mixer().CMxBase::FindChild (kInput, input)->FindChild (kEffect, position);
        return static_cast<CMxEffect&> (*effect);
    }

    RunningEngine engine;
};

TEST_F (InsertTest, APlugInIsAssignedByNameAndRuns)
{
    auto& effect = insert (0, 1);
    static juce::String heard;
    const auto listen = [] (Property, const PropValue& value, void*, CMxObject*) -> Status
    {
        heard = value.GetString();
        return 0;
    };
    std::uint64_t id;
    effect.SetPropertyChangeCallback (kPropEffectName, listen, nullptr, id);
    EXPECT_EQ (effect.SetString (kPropEffectName, "Nobody"), kStatusRefused);
    // The short name is completed to the full one. The second round gives it to an insert that has
    // this plug-in already, and the listener must not be left with the short name.
    for (int time = 0; time < 2; ++time)
    {
        EXPECT_EQ (effect.SetString (kPropEffectName, "Alpha"), kStatusOk);
        EXPECT_EQ (heard, "ZTK Alpha") << "the name that it has";
    }
    EXPECT_EQ (effect.GetString (kPropEffectName), "ZTK Alpha");
    EXPECT_TRUE (effect.GetBool (kPropPower));
    EXPECT_TRUE (InstalledPlugIns::logOf (*effect.getAudioPluginInstance()).running);
    EXPECT_EQ (effect.NumChildrenOfType (kParameter), 4);
    EXPECT_EQ (effect.GetInt (kPropLatency), 64);

    // Switching off stops the plug-in but leaves it assigned, and its latency of 64 no longer
    // counts.
    effect.SetBool (kPropPower, false);
    EXPECT_FALSE (InstalledPlugIns::logOf (*effect.getAudioPluginInstance()).running);
    EXPECT_EQ (effect.GetInt (kPropLatency), 0);

    // The pointer is that of a node instead of a plug-in. It has to be recognised as foreign
    // without being used, and the insert keeps what it has.
    EXPECT_EQ (effect.Set (kPropEffectInstance, PropValue::FromPointer (&effect)), kStatusMissingArgument)
        << "an address that is no plug-in";
    EXPECT_TRUE (effect.GetBool (kPropExists));

    effect.SetString (kPropEffectName, "");
    EXPECT_FALSE (effect.GetBool (kPropExists));
    effect.SetBool (kPropPower, true);
    EXPECT_FALSE (effect.GetBool (kPropPower)) << "there is nothing to switch on";
}

TEST_F (InsertTest, ThoseWithoutAPlaceAreTriedAgainWhenThereIsRoom)
{
    engine.driver.AddUnit (EngineWithUnits::firstUnit, 5, 4);
    // Assigns the plug-in and gives its log, which the test changes and reads from then on.
    const auto logOfInsert = [this] (unsigned input, unsigned position) -> TestPlugInLog&
    {
        insert (input, position).SetString (kPropEffectName, "Alpha");
        return InstalledPlugIns::logOf (*insert (input, position).getAudioPluginInstance());
    };
    auto& placed = logOfInsert (0, 0);
    auto& beside = logOfInsert (0, 1);
    // Makes this one report that it has lost its place on the DSP, while its neighbour in the same
    // chain runs on.
    beside.errorDisabled = true;
    const int placedStarts = placed.starts, besideStarts = beside.starts;

    // One look of the timer at the given load; the answer is the number of starts since the test
    // began, so it adds up from line to line.
    const auto startsAtLoad = [&] (unsigned load)
    {
        engine.driver.dspLoad = load;
        engine.Root().CallTimerCallbacks (MixerTimerPriority::low);
        return beside.starts - besideStarts;
    };
    // The first look at 9000 gives the figure that later ones are compared with. The fall to 6000
    // brings one try, staying there brings none, and the fall to 3000 brings none because nobody
    // is waiting any more.
    EXPECT_EQ (startsAtLoad (9000), 0);
    EXPECT_EQ (startsAtLoad (9000), 0);
    EXPECT_EQ (startsAtLoad (6000), 1);
    EXPECT_EQ (startsAtLoad (6000), 1) << "without more room there is no use in trying";
    beside.errorDisabled = false;
    EXPECT_EQ (startsAtLoad (3000), 1);
    EXPECT_EQ (placed.starts, placedStarts) << "it plays on";

    // Without a place again, but the load stays at 3000: twenty looks must not bring a single
    // further try.
    beside.errorDisabled = true;
    for (int second = 0; second < 20; ++second)
        EXPECT_EQ (startsAtLoad (3000), 1) << "a try interrupts the others of its chain";
    // There is no try while the DSP is down. Its return is a reason to try although the load is
    // the same as before.
    engine.driver.dspState = kDSPCrashed;
    EXPECT_EQ (startsAtLoad (3000), 1);
    engine.driver.dspState = kDSPEnabled;
    EXPECT_EQ (startsAtLoad (3000), 2) << "it goes on";
}

TEST_F (InsertTest, ThePlaceOfOneThatIsBeingComparedIsOfferedToNobody)
{
    engine.driver.AddUnit (EngineWithUnits::firstUnit, 5, 4);
    insert (0, 0).SetString (kPropEffectName, "Alpha");
    insert (1, 0).SetString (kPropEffectName, "Alpha");
    auto& compared = *insert (0, 0).getAudioPluginInstance();
    auto& waiting = InstalledPlugIns::logOf (*insert (1, 0).getAudioPluginInstance());
    waiting.errorDisabled = true;

    auto& load = engine.driver.dspLoad;
    const auto startsIn = [&] (int seconds)
    {
        const int before = waiting.starts;
        for (; seconds > 0; --seconds)
            engine.Root().CallTimerCallbacks (MixerTimerPriority::low);
        return waiting.starts - before;
    };
    // The look at 9000 sets the figure against which the next falls are measured.
    load = 9000;
    startsIn (1);
    // The load falls to 8000 inside the action handed to switchOff, so these 1000 count as the
    // kept place of the compared plug-in. Twelve looks must not offer them to the one that waits.
    KeptPlaces::get().switchOff (*insert (0, 0).getPluginHelper(), compared, [&] { load -= 1000; });
    EXPECT_EQ (startsIn (12), 0);
    // From 8000 to 7500: these 500 do not belong to the kept place.
    load -= 500;
    EXPECT_EQ (startsIn (1), 1) << "room that comes from elsewhere is offered at once";

    // Back on, the compared plug-in takes its 1000 again. The load rises from 7500 to 8500, which
    // is no room for anybody.
    load += 1000;
    KeptPlaces::get().switchedOn (compared);
    EXPECT_EQ (startsIn (1), 0);

    KeptPlaces::get().switchOff (*insert (0, 0).getPluginHelper(), compared, [&] { load -= 1000; });
    EXPECT_EQ (startsIn (1), 0);
    // No line here changes the load of 7500. What frees the room is that the plug-in it was kept
    // for has been removed, and the wait lets that take effect.
    insert (0, 0).SetString (kPropEffectName, {});
    engine.RunFor (100);
    EXPECT_EQ (startsIn (1), 1) << "it doesn't come back";

    // Those beside it are wired again a moment later, as behind a preamp model.
    auto& row = *insert (2, 0).getPluginHelper();
    insert (2, 0).SetString (kPropEffectName, "Alpha");
    // Outlives the action in which it is filled, so that the wiring stays put off until reset()
    // below.
    std::optional<ChainWiring::StLater> later;
    KeptPlaces::get().switchOff (row, *insert (2, 0).getAudioPluginInstance(),
                                 [&]
                                 {
                                     later.emplace();
                                     row.PluginSuspendGraph();
                                     row.PluginResumeGraph();
                                     load -= 3000;
                                 });
    // The load has gone from 7500 to 4500, but the wiring isn't finished, so it can't be told yet
    // how much of the 3000 is really free.
    EXPECT_EQ (startsIn (2), 0);
    // The neighbours take 2000 back, which makes 6500 and leaves 1000 as the kept place. Once the
    // wiring is finished, the next 500 bring the load to 6000 and are free for the one that waits.
    load += 2000;
    later.reset();
    ChainWiring::get().finish();
    load -= 500;
    EXPECT_EQ (startsIn (1), 1);
}

TEST_F (InsertTest, ParametersHaveStepsWherePlugInsDescribeThem)
{
    auto& effect = insert (0, 0);
    effect.SetString (kPropEffectName, "Beta");
    auto& stepped = *effect.FindChild (kParameter, 2);
    // Three steps lie at 0, 0.5 and 1. The value 0.76 is past the middle between the last two and
    // so belongs to step 2.
    stepped.SetFloat (kPropNormalizedValue, 0.5f);
    EXPECT_EQ (stepped.GetInt (kPropStepValue), 1);
    stepped.SetFloat (kPropNormalizedValue, 0.76f);
    EXPECT_EQ (stepped.GetInt (kPropStepValue), 2);
    // A step number far beyond the last is held at step 2, whose normalized value is 1.
    stepped.SetInt (kPropStepValue, 100000000);
    EXPECT_FLOAT_EQ (stepped.GetFloat (kPropNormalizedValue), 1.0f);

    juce::var record;
    PropValue info (record);
    // The answer is written through info into record. The values stand in the order of their
    // steps, so index 1 is Mid.
    stepped.GetInfo (kPropStepValue, info);
    EXPECT_EQ (juce::JSON::toString (record["values"][1], true), R"({"value": 1, "string": "Mid"})");
}

TEST_F (InsertTest, AGestureInTheEditorIsOneStepOfUndo)
{
    auto& effect = insert (0, 0);
    effect.SetString (kPropEffectName, "Alpha");
    auto* knob = effect.getAudioPluginInstance()->getParameters()[3];
    // Does what an editor does: it sets the value and then tells the listeners, through which the
    // engine learns of it.
    const auto turn = [knob] (float value)
    {
        knob->setValue (value);
        knob->sendValueChangedMessageToListeners (value);
    };

    // Outside of the gesture, so this is a step of its own and the value to which the undo below
    // must return.
    turn (0.1f);
    knob->beginChangeGesture();
    for (float value : { 0.2f, 0.3f, 0.4f })
        turn (value);
    knob->endChangeGesture();
    auto& shown = *effect.FindChild (kParameter, 3);
    EXPECT_FLOAT_EQ (shown.GetFloat (kPropNormalizedValue), 0.4f);

    auto& root = engine.Root();
    // kPropUndoRedo is a position among the steps, and setting it one lower undoes one. That
    // passes over 0.3 and 0.2 and goes from 0.4 straight to 0.1.
    root.SetInt (kPropUndoRedo, root.GetInt (kPropUndoRedo) - 1);
    EXPECT_FLOAT_EQ (shown.GetFloat (kPropNormalizedValue), 0.1f);

    // A plug-in that goes during a gesture does not leave the recording on.
    knob->beginChangeGesture();
    // The gesture has switched the recording on and its end will never come, so removing the
    // plug-in has to switch it off. Otherwise everything done later would join this step.
    EXPECT_TRUE (root.GetBool (kPropUndoRecording));
    effect.SetString (kPropEffectName, "");
    EXPECT_FALSE (root.GetBool (kPropUndoRecording));
}

/** An editor begins and ends with each notch. */
TEST_F (InsertTest, ARunOfTheWheelInAnEditorIsOneStep)
{
    auto& effect = insert (0, 0);
    auto& root = engine.Root();
    effect.SetString (kPropEffectName, "Alpha");
    auto& shown = *effect.FindChild (kParameter, 1);
    // Sends the turns in one go and then waits until the recording has closed, so that one call
    // makes one run and the next call begins another.
    const auto turn = [&] (std::initializer_list<int> percents)
    {
        for (const int percent : percents)
            effect.getAudioPluginInstance()->vendorSpecific (TestPlugInLog::turn, percent, nullptr);
        EXPECT_TRUE (runUntil ([&root] { return ! root.GetBool (kPropUndoRecording); }));
    };
    const auto goBack = [&root] { root.SetInt (kPropUndoRedo, root.GetInt (kPropUndoRedo) - 1); };

    turn ({ 90 });
    turn ({ 91, 92, 93 });
    turn ({ 94, 95 });
    turn ({ 0, 100 }); // a switch
    // The four runs leave five steps: 90, 93, 95, 0 and 100. The jump from 0 to 100 is not joined
    // to the turn before it, so the first way back leads to 0 and the second to 0.95.
    for (const float expected : { 0.0f, 0.95f, 0.93f, 0.9f })
    {
        goBack();
        EXPECT_FLOAT_EQ (shown.GetFloat (kPropNormalizedValue), expected);
    }
}

TEST_F (InsertTest, WhatAClientTurnsIsUndoneBeforeThePlugInGoes)
{
    auto& effect = insert (0, 0);
    auto& root = engine.Root();
    const auto step = [&root] (int by) { root.SetInt (kPropUndoRedo, root.GetInt (kPropUndoRedo) + by); };
    const auto value = [&effect]
    { return effect.FindChild (kParameter, 3)->GetFloat (kPropNormalizedValue); };

    effect.SetString (kPropEffectName, "Alpha");
    const float before = value();
    // The recording binds the three values into one step, whose undo leads to the value before the
    // first and whose redo leads to the last.
    root.SetBool (kPropUndoRecording, true);
    for (float turned : { 0.2f, 0.3f, 0.4f })
        effect.FindChild (kParameter, 3)->SetFloat (kPropNormalizedValue, turned);
    root.SetBool (kPropUndoRecording, false);

    step (-1);
    ASSERT_EQ (effect.GetString (kPropEffectName), "ZTK Alpha");
    EXPECT_FLOAT_EQ (value(), before);
    step (1);
    EXPECT_FLOAT_EQ (value(), 0.4f);

    // After the knob's step has been undone, the next one back is the assignment itself, and 0.9
    // is set between the two.
    step (-1);
    effect.FindChild (kParameter, 3)->SetFloat (kPropNormalizedValue, 0.9f); // automated: no step
    step (-1);
    EXPECT_EQ (effect.GetString (kPropEffectName), "");
    // Redoing the assignment brings the settings that the plug-in had when it was taken out, 0.9,
    // and not those it had when it was first assigned.
    step (1);
    EXPECT_FLOAT_EQ (value(), 0.9f) << "it comes back as it went";
}

TEST_F (InsertTest, SettingsThatArePastedOverOthersCanBeUndone)
{
    auto& effect = insert (0, 0);
    auto& root = engine.Root();
    const auto value = [&effect]
    { return effect.FindChild (kParameter, 1)->GetFloat (kPropNormalizedValue); };

    effect.SetString (kPropEffectName, "Alpha");
    effect.FindChild (kParameter, 1)->SetFloat (kPropNormalizedValue, 0.25f);
    // The test plug-in answers a paste with 0.5. The 0.25 before it was set without a recording,
    // so undo can reach it only if the paste keeps the state it found.
    effect.PluginBarPasteSettings();
    ASSERT_FLOAT_EQ (value(), 0.5f);
    for (const auto& [by, expected] : { std::pair (-1, 0.25f), { 1, 0.5f }, { -1, 0.25f } })
    {
        root.SetInt (kPropUndoRedo, root.GetInt (kPropUndoRedo) + by);
        EXPECT_FLOAT_EQ (value(), expected);
    }
}

/** Also when somebody has put the clock back before. */
TEST_F (InsertTest, EachNewCopyOfSettingsCanBePasted)
{
    auto& effect = insert (0, 0);
    effect.SetString (kPropEffectName, "Alpha");
    auto& log = InstalledPlugIns::logOf (*effect.getAudioPluginInstance());
    const auto clipboard = ZTPlugInFiles::Clipboard();
    clipboard.replaceWithText ("settings");
    // In each round the file gets an earlier time than in the one before. A look for a newer file
    // would miss the second and third, so a different time has to be enough.
    for (const int hours : { 0, 1, 2 })
    {
        clipboard.setLastModificationTime (juce::Time::getCurrentTime() - juce::RelativeTime::hours (hours));
        log.lastRequest = 0;
        // The clipboard is looked at in the timer callbacks, so these are called at every try.
        // lastRequest has been cleared, so the question belongs to this round.
        const auto isAsked = [&]
        {
            constexpr int canPaste = 522;
            engine.Root().CallTimerCallbacks (MixerTimerPriority::low);
            return log.lastRequest == canPaste;
        };
        EXPECT_TRUE (runUntil (isAsked)) << hours;
    }
}

TEST_F (InsertTest, APlugInMayReportFromItsOwnThread)
{
    auto& effect = insert (0, 0);
    effect.SetString (kPropEffectName, "Alpha");
    // Static for the lambda without captures, and set to 0 separately because it keeps its value
    // when the test runs again in one process.
    static int heard;
    heard = 0;
    const auto listen = [] (Property, const PropValue&, void*, CMxObject*) -> Status
    {
        EXPECT_TRUE (juce::MessageManager::existsAndIsCurrentThread());
        ++heard;
        return 0;
    };
    std::uint64_t id;
    effect.FindChild (kParameter, 1)->SetPropertyChangeCallback (kPropNormalizedValue, listen, nullptr, id);

    effect.getAudioPluginInstance()->vendorSpecific (TestPlugInLog::turnFromThread, 50, nullptr);
    // The report has been made on the plug-in's thread but waits for the message loop, so nothing
    // may be heard before RunFor. The new latency of 128 arrives the same way.
    EXPECT_EQ (heard, 0);
    RunningEngine::RunFor (20);
    EXPECT_EQ (heard, 1);
    EXPECT_EQ (effect.GetInt (kPropLatency), 128);

    effect.getAudioPluginInstance()->vendorSpecific (TestPlugInLog::turnFromThread, 50, nullptr);
    effect.SetString (kPropEffectName, ""); // what it reported arrives after it has gone
    RunningEngine::RunFor (20);
}

TEST_F (InsertTest, SettingsComeBackWithTheSession)
{
    auto& effect = insert (2, 0);
    effect.SetString (kPropEffectName, "Alpha");
    effect.FindChild (kParameter, 1)->SetFloat (kPropNormalizedValue, 0.25f);
    auto* running = effect.getAudioPluginInstance();
    // Saved at 0.25. Both ways of loading below have to lead back to this value, from 0.75 and
    // from an empty insert.
    const auto saved = SaveToXml();

    // The same plug-in stays and only takes its settings back.
    effect.FindChild (kParameter, 1)->SetFloat (kPropNormalizedValue, 0.75f);
    ASSERT_EQ (BuildMixerTreeFromXMLElement (*saved), kStatusOk);
    // The same pointer shows that the running plug-in was not replaced by a new instance of the
    // same kind.
    EXPECT_EQ (insert (2, 0).getAudioPluginInstance(), running);
    EXPECT_FLOAT_EQ (insert (2, 0).FindChild (kParameter, 1)->GetFloat (kPropNormalizedValue), 0.25f);

    insert (2, 0).SetString (kPropEffectName, "");
    LoadOptions anew;
    // Rebuilding can put other nodes in place of the old ones, so the checks go through insert()
    // again and not through the reference taken above.
    anew.mode = LoadOptions::rebuild;
    ASSERT_EQ (BuildMixerTreeFromXMLElement (*saved, anew), kStatusOk);
    EXPECT_EQ (insert (2, 0).GetString (kPropEffectName), "ZTK Alpha");
    EXPECT_TRUE (insert (2, 0).GetBool (kPropPower));
    EXPECT_FLOAT_EQ (insert (2, 0).FindChild (kParameter, 1)->GetFloat (kPropNormalizedValue), 0.25f);
}

TEST_F (InsertTest, AllEightInsertsAreInTheSession)
{
    const auto empty = SaveToXml();
    insert (2, 6).SetString (kPropEffectName, "Alpha");
    const auto saved = SaveToXml();

    // In both modes loading has to work in both directions: the empty session takes the plug-in
    // out and the other brings it back at position 6.
    for (auto mode : { LoadOptions::replace, LoadOptions::rebuild })
    {
        LoadOptions options;
        options.mode = mode;
        ASSERT_EQ (BuildMixerTreeFromXMLElement (*empty, options), kStatusOk);
        EXPECT_EQ (insert (2, 6).GetString (kPropEffectName), "");
        ASSERT_EQ (BuildMixerTreeFromXMLElement (*saved, options), kStatusOk);
        EXPECT_EQ (insert (2, 6).GetString (kPropEffectName), "ZTK Alpha");
    }
}

TEST_F (InsertTest, SettingsOfAMissingPlugInAreKept)
{
    auto& effect = insert (0, 0);
    effect.SetString (kPropEffectName, "Alpha");
    auto saved = effect.ToXml();
    auto* id = saved->getChildByName ("insert_effect")->getChildByName ("plugin_unique_id");
    // The name and the settings stay as they were and the number alone is changed, so that no
    // installed plug-in fits them.
    id->deleteAllTextElements();
    id->addTextElement ("1234"); // not installed here
    const auto settings = saved->getChildByName ("insert_effect")->toString();

    {
        const StEffectLoader loader (true);
        effect.FromXml (*saved, false, 0);
    }
    EXPECT_FALSE (effect.GetBool (kPropExists));
    EXPECT_FALSE (effect.GetBool (kPropPower));
    // The node shows itself as empty and off, but saving writes the settings back unchanged and
    // the power as 1, so nothing is lost for a place where the plug-in is installed.
    const auto again = effect.ToXml();
    EXPECT_EQ (again->getChildByName ("insert_effect")->toString(), settings);
    EXPECT_EQ (again->getChildByAttribute ("id", "kPropPower")->getAllSubText(), "1");

    effect.SetString (kPropEffectName, "");
    EXPECT_EQ (effect.ToXml()->getChildByName ("insert_effect")->getNumChildElements(), 0)
        << "the user emptied it";
}

TEST_F (InsertTest, PresetsStayInTheirFolder)
{
    auto& effect = insert (0, 0);
    effect.SetString (kPropEffectName, "Alpha");
    effect.FindChild (kParameter, 0)->SetFloat (kPropNormalizedValue, 0.25f);
    juce::MemoryBlock preset;
    effect.getAudioPluginInstance()->getStateInformation (preset);
    const juce::File folder (CMxPlugIn::GetPresetFolderBasePath ("ZTK Alpha"));
    // Both files hold the same state with 0.25. One lies in a subfolder, which is allowed, and the
    // other beside the preset folder, reached through its parent.
    for (auto* place : { "Vocals/Soft.fxp", "../Outside.fxp" })
    {
        folder.getChildFile (place).getParentDirectory().createDirectory();
        folder.getChildFile (place).replaceWithData (preset.getData(), preset.getSize());
    }

    effect.FindChild (kParameter, 0)->SetFloat (kPropNormalizedValue, 0.75f);
    // The file exists and could be read, so a knob that stays at 0.75 shows that the path was
    // refused. No preset name is left behind either.
    effect.SetString (kPropPreset, "../Outside");
    EXPECT_FLOAT_EQ (effect.FindChild (kParameter, 0)->GetFloat (kPropNormalizedValue), 0.75f);
    EXPECT_EQ (effect.GetString (kPropPreset), "");
    effect.SetString (kPropPreset, "Vocals/Soft");
    EXPECT_FLOAT_EQ (effect.FindChild (kParameter, 0)->GetFloat (kPropNormalizedValue), 0.25f);
    EXPECT_EQ (effect.GetString (kPropPreset), "Vocals/Soft");
    effect.SetString (kPropEffectName, "Beta");
    EXPECT_EQ (effect.GetString (kPropPreset), "") << "the preset of another plug-in";
}

TEST_F (InsertTest, ThePreampPlugInLooksLikeAnInsert)
{
    auto* input = engine.Mixer().CMxBase::FindChild (kInput, 0);
    auto* preamp = input->FindChild (kPreamp, 0);
    ASSERT_NE (preamp, nullptr);
    // The preamp node has no gain of its own: what is set here stands at the input.
    preamp->SetFloat (kPropGain, 30);
    EXPECT_FLOAT_EQ (input->GetFloat (kPropGain), 30);

    auto* effect = preamp->FindChild (kEffect, 0);
    EXPECT_EQ (effect->SetString (kPropEffectName, "Preamp"), kStatusOk);
    // The effect below the preamp is likewise a view of the input, which keeps the name of the
    // chosen preamp plug-in.
    EXPECT_EQ (input->GetString (kPropCustomIntegratedPreampName), "ZTK Preamp");
    EXPECT_TRUE (effect->GetBool (kPropPower));
    EXPECT_EQ (effect->NumChildrenOfType (kParameter), 4);

    EXPECT_NE (effect->SetString (kPropEffectName, "Alpha"), kStatusOk) << "it models no preamp";
    // After the refusal nothing runs here, not even the preamp plug-in that was there before.
    EXPECT_FALSE (effect->GetBool (kPropPower));
    EXPECT_EQ (effect->SetString (kPropEffectName, ""), kStatusOk);
    EXPECT_FALSE (effect->GetBool (kPropExists));
}

TEST_F (InsertTest, NobodyHearsAPlugInThatHasBeenReplaced)
{
    auto* input = engine.Mixer().CMxBase::FindChild (kInput, 0);
    auto* effect = input->FindChild (kPreamp, 0)->FindChild (kEffect, 0);
    // Kept as a bare pointer, which is good as long as the instance outlives its replacement.
    auto* replaced = static_cast<CMxEffect*> (effect)->getAudioPluginInstance();
    ASSERT_NE (replaced, nullptr) << "the plug-in of the unit's own preamp";
    effect->SetString (kPropEffectName, "Preamp");
    input->RemoveAllChildren(); // the effect node listened to both

    // Has the old plug-in report a turn. If the effect had not stopped listening to it when it was
    // replaced, this would reach a node that has been deleted.
    replaced->vendorSpecific (TestPlugInLog::turn, 0, nullptr); // it lives on for a second
}

TEST_F (InsertTest, InstalledPlugInsAreOffered)
{
    ASSERT_EQ (engine.Root().NumChildrenOfType (kPlugIn), 3);
    auto* first = engine.Root().FindChild (kPlugIn, 0);
    EXPECT_EQ (first->GetString (kPropName), "ZTK Alpha");
    EXPECT_EQ (first->GetString (kPropCategories), "Other");
    // Asking a second time must not add the same plug-ins again.
    CMxPlugIn::CreatePlugIns();
    EXPECT_EQ (engine.Root().NumChildrenOfType (kPlugIn), 3);
}

/** They have ended two runs. What the song before had would be just as wrong. */
TEST (InsertWithPassedOverSettings, HasItsPlugInsOwnUntilSomebodyTurnsAKnob)
{
    RunningEngine engine;
    InstalledPlugIns::folder().createDirectory();
    InstalledPlugIns::install ("ZTK Alpha");
    juce::String error;
    // Made without an insert, to get a state with 0.25 for parameter 1 before the engine runs.
    auto original = ZTPlugInInstance::Create (InstalledPlugIns::folder().getChildFile ("ZTK Alpha.vst"),
                                              48000, 64, error);
    original->getParameters()[1]->setValue (0.25f);
    juce::MemoryBlock state;
    original->getStateInformation (state);
    // Built by hand in the form in which an insert saves its plug-in, so that it can take the
    // place of that element in a song below.
    juce::XmlElement saved ("insert_effect");
    saved.setAttribute ("version", 1);
    for (const auto& [tag, text] :
         { std::pair ("plugin_unique_id", juce::String::toHexString (original->getEffect()->uniqueID)),
           std::pair ("plugin_name", juce::String ("ZTK Alpha")),
           std::pair ("plugin_state", state.toBase64Encoding()) })
        saved.createNewChildElement (tag)->addTextElement (text);
    const auto load = [&saved]
    {
        ::setenv ("ZT_TEST_PLUG_INS_FAIL", "on settings", 1);
        CMxPluginHelper::PluginRestoreStateFromXml (saved);
    };
    // EXPECT_EXIT runs the load in a child process, which ends with code 7, so neither the
    // variable nor the exit touches this one. What is known here of the two failures must have
    // been left outside of the children's memory.
    for (int run = 0; run < 2; ++run)
        EXPECT_EXIT (load(), testing::ExitedWithCode (7), "");

    engine.Start();
    auto& effect = static_cast<CMxEffect&> (*engine.Mixer().FindChild (kInput, 0)->FindChild (kEffect, 0));
    effect.SetString (kPropEffectName, "Alpha");
    const auto knob = [&effect]() -> CMxBase& { return *effect.FindChild (kParameter, 1); };
    knob().SetFloat (kPropNormalizedValue, 0.75f); // the song before
    auto song = effect.ToXml();
    // Puts the settings made above in the place of those that the insert has just saved. The flag
    // deletes the old element, and the song owns the new one.
    song->removeChildElement (song->getChildByName ("insert_effect"), true);
    song->addChildElement (new juce::XmlElement (saved));
    effect.FromXml (*song, false, 0);

    const auto settings = [&effect] { return effect.ToXml()->getChildByName ("insert_effect")->toString(); };
    // The plug-in's own starting value: neither the 0.25 from the song, which was passed over, nor
    // the 0.75 that was there before.
    EXPECT_EQ (knob().GetFloat (kPropNormalizedValue), 0);
    // What the insert saves is still what the song held, although the plug-in plays something
    // else. It stays so after a wait and after a report that turns no knob.
    EXPECT_EQ (settings(), saved.toString());
    engine.RunFor (700);
    EXPECT_EQ (settings(), saved.toString());
    effect.getAudioPluginInstance()->vendorSpecific (TestPlugInLog::meter, 0, nullptr);
    EXPECT_EQ (settings(), saved.toString());
    // From here on the plug-in's own state is what counts, so the settings from the song are given
    // up.
    knob().SetFloat (kPropNormalizedValue, 0.5f);
    EXPECT_NE (settings(), saved.toString());

    effect.FromXml (*song, false, 0);
    // Lifts the ban after the song has been loaded once more, so the settings that were passed
    // over must now reach the insert without another load. The failure was set up in the child
    // processes alone, and so they work here.
    MixerPluginManager::getInstance().TryAllAgain();
    auto* input = engine.Mixer().FindChild (kInput, 0);
    EXPECT_EQ (input->FindChild (kEffect, 0)->FindChild (kParameter, 1)->GetFloat (kPropNormalizedValue),
               0.25f);
}

TEST (InsertStatus, TellsWhyAPlugInThatIsOnIsNotHeard)
{
    RunningEngine engine;
    InstalledPlugIns::folder().createDirectory();
    InstalledPlugIns::install ("ZTK Alpha");
    engine.driver.AddUnit (EngineWithUnits::firstUnit, 5, 4).info.firmwareVersion =
        EngineWithUnits::workingFirmware;
    engine.StartWithUnits();
    auto& insert = static_cast<CMxEffect&> (*engine.Mixer().FindChild (kInput, 0)->FindChild (kEffect, 0));
    insert.SetString (kPropEffectName, "Alpha");
    auto& log = InstalledPlugIns::logOf (*insert.getAudioPluginInstance());
    // Refers into the driver's list of units and must not be used once the case that pulls the
    // unit has cleared it.
    auto& unit = engine.driver.units.front().info;

    static int numTold;
    const auto listen = [] (Property, const PropValue&, void*, CMxObject*) -> Status
    {
        ++numTold;
        return 0;
    };
    std::uint64_t id;
    insert.SetPropertyChangeCallback (kPropEffectStatus, listen, nullptr, id);
    // Two looks, so that a status which is told again without having changed would be counted
    // twice.
    const auto statusAfter = [&] (const std::function<void()>& happens)
    {
        numTold = 0;
        happens();
        engine.Root().CallTimerCallbacks (MixerTimerPriority::low);
        engine.Root().CallTimerCallbacks (MixerTimerPriority::low);
        return insert.GetString (kPropEffectStatus).toStdString();
    };
    engine.Root().SetBool (kPropDirty, false);
    const int steps = engine.Root().GetInt (kPropUndoRedo);
    engine.driver.dspLoad = 9000;
    int starts = 0;

    // The cases build on each other: each begins with the state that the one before has left, so
    // their order can't be changed.
    const struct
    {
        const char* what;
        std::function<void()> happens;
        const char* status;
    } cases[] = {
        { "it runs", [] {}, "" },
        { "its DSP has gone", [&] { log.errorDisabled = true; }, "There is no room on the DSPs." },
        { "its chain waits", [&] { engine.Mixer().PluginSuspendAll(); }, "" },
        { "wired again",
          [&]
          {
              // The chain is wired again some time after the call, and the reason comes back when
              // that has happened.
              engine.Mixer().PluginResumeAll();
              engine.RunFor (100);
          },
          "There is no room on the DSPs." },
        { "switched off in the panel", [&] { unit.allocationEnabled = 0; },
          "The interface is switched off for plug-ins." },
        { "with room",
          [&]
          {
              // A fall from 9000 to 1000 would bring a try at once if the interface were on. The
              // starts are noted to show that none comes.
              engine.driver.dspLoad = 1000;
              starts = log.starts;
          },
          "The interface is switched off for plug-ins." },
        { "on again",
          [&]
          {
              // Looked at before the interface is switched on, since a start after that would be
              // allowed.
              EXPECT_EQ (log.starts, starts) << "a try would cost the others of its chain their places";
              unit.allocationEnabled = 1;
          },
          "There is no room on the DSPs." },
        { "pulled, and the mixer hasn't noticed", [&] { engine.driver.units.clear(); },
          "The interface is not connected." },
        { "it runs again", [&] { log.errorDisabled = false; }, "" },
    };
    for (const auto& c : cases)
    {
        const auto before = insert.GetString (kPropEffectStatus).toStdString();
        EXPECT_EQ (statusAfter (c.happens), c.status) << c.what;
        // Listeners are told once when the text changes and not at all when it stays, as in the
        // case with room, where the same reason holds.
        EXPECT_EQ (numTold, before != c.status ? 1 : 0) << c.what;
    }

    // The status has changed several times, but that must neither mark the session as changed nor
    // make a step of undo.
    EXPECT_FALSE (engine.Root().GetBool (kPropDirty)) << "the mix is the same";
    EXPECT_EQ (engine.Root().GetInt (kPropUndoRedo), steps);
    log.errorDisabled = true;
    // The plug-in has no place here either, but the status gives reasons for one that is on.
    EXPECT_EQ (statusAfter ([&] { insert.SetBool (kPropPower, false); }), "")
        << "somebody has switched it off";
}

/** On and off again between two looks. */
TEST (InsertStatus, OneThatComesWhileItsUnitIsSwitchedOffRunsAsSoonAsItIsOn)
{
    RunningEngine engine;
    InstalledPlugIns::folder().createDirectory();
    InstalledPlugIns::install ("ZTK Alpha");
    engine.driver.AddUnit (EngineWithUnits::firstUnit, 5, 4).info.firmwareVersion =
        EngineWithUnits::workingFirmware;
    engine.StartWithUnits();
    auto& insert = static_cast<CMxEffect&> (*engine.Mixer().FindChild (kInput, 0)->FindChild (kEffect, 0));
    insert.SetString (kPropEffectName, "Alpha");
    insert.SetBool (kPropPower, false);
    // One look while the plug-in is off and the interface on, so that the next look has something
    // to compare with.
    engine.Root().CallTimerCallbacks (MixerTimerPriority::low);

    auto& log = InstalledPlugIns::logOf (*insert.getAudioPluginInstance());
    auto& unit = engine.driver.units.front().info;
    // From here to the next timer call no look takes place. The interface is off when the plug-in
    // comes and on again before anybody looks, so comparing two looks shows no change.
    unit.allocationEnabled = 0;
    log.errorDisabled = true;
    insert.SetBool (kPropPower, true);
    unit.allocationEnabled = 1;
    // Taken after the switching, so that a start made by kPropPower itself doesn't count.
    const int starts = log.starts;
    engine.Root().CallTimerCallbacks (MixerTimerPriority::low);
    // The start may come a little after the look, hence the wait. Without a try here the plug-in
    // would stay silent, as no fall of the load announces room.
    EXPECT_TRUE (runUntil ([&] { return log.starts > starts; }));
}
