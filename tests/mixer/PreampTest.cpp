/*
 * Checks preamp plug-ins that take the place of a microphone input's own gain stage. They are
 * chosen by name at the input, through the insert it shows, or by an undoable command, and they
 * talk back through callbacks that callbacksOf fetches. When a plug-in switches itself, this takes
 * effect at the next timer call, so the tests tick before they look. CustomPreamps needs no unit,
 * CustomPreampsOnUnits adds one whose DSPs may have no room, and two tests restart a whole engine
 * to go through a saved session.
 */
#include "mixer/TestUnits.h"

#include "engine/channels/St48VPower.h"
#include "engine/commands/CMxAssignInsert.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/model/StMixerState.h"
#include "engine/model/StPellaneXMLMode.h"
#include "engine/plugins/CMxPreamp.h"
#include "engine/root/SessionMixers.h"
#include "engine/root/StHardwareCache.h"
#include "interface/ZTK2MixerWords.h"
#include "root/RunningEngine.h"
#include "support/InstalledPlugIns.h"
#include "support/ToolkitLoop.h"

using namespace DMixer;

namespace
{
/** How the input's preamp reaches it. */
PreampCallbacks callbacksOf (CMxInput& input)
{
    PropValue instance;
    input.Get (kPropCustomIntegratedPreamp, instance);
    PreampCallbacks record;
    // The log keeps the callbacks as raw bytes, so they are copied into a record. The copy
    // outlives the input, and one test calls through it after the input has gone.
    std::memcpy (
        &record,
        InstalledPlugIns::logOf (*static_cast<ZTPlugInInstance*> (instance.GetPointer())).preampCallbacks,
        sizeof record);
    return record;
}
} // namespace

class CustomPreamps : public testing::Test
{
protected:
    CMxInput& input() { return TestEngine::Input (*engine.mixer, 0); }

    // Declared before the engine, so the plug-ins are there when it starts and until it has gone.
    InstalledPlugIns installed{ { "ZTK Preamp 1", "ZTK Insert" } };
    struct Engine : TestEngine
    {
        // TestEngine is a test fixture; an empty body makes it an object that can be a member
        // here.
        void TestBody() override {}
        CMxMixer* mixer = &AddMixer (kMixerTypeKelmoor);
    } engine;
};

TEST_F (CustomPreamps, OwnTheGainWhileTheyArePowered)
{
    auto& mic = input();
    // Set before the preamp comes, so the channel's own gain can be told from the plug-in's.
    mic.SetFloat (kPropGain, 30);
    EXPECT_EQ (mic.SetString (kPropCustomIntegratedPreampName, "ZTK Preamp 1"), kStatusOk);
    EXPECT_TRUE (mic.HasCustomPreamp (false));
    EXPECT_EQ (mic.GetHeaderPluginInfo().exists, 1);

    auto host = callbacksOf (mic);
    PropValue value = PropValue::FromFloat (0.25f);
    // This is how the plug-in itself reports its knob. It changes the tapered gain and leaves the
    // channel's 30 alone.
    EXPECT_EQ (host.setProp (host.context, kPropGainTapered, value), 0);
    EXPECT_EQ (mic.GetFloat (kPropGainTapered), 0.25f);
    EXPECT_EQ (mic.GetFloat (kPropGain), 30.0f);

    runFor (1); // whoever else wants something is served, and then its chain is wired
    // The plug-in may not be switched off from within itself.
    value.SetBool (false);
    // The call is accepted, but the preamp stays until the timer runs.
    EXPECT_EQ (host.setProp (host.context, kPropCustomIntegratedPreampPower, value), 0);
    EXPECT_TRUE (mic.HasCustomPreamp (false));
    mic.CallTimerCallbacks (MixerTimerPriority::high);
    EXPECT_FALSE (mic.HasCustomPreamp (false));
    EXPECT_EQ (mic.GetInt (kPropImpedance), 9200);
    EXPECT_EQ (mic.GetFloat (kPropGain), 30.0f);
}

/** A preamp reports its switch as soon as it is connected, before a session has said what it should be. */
TEST_F (CustomPreamps, AreSwitchedByWhoeverDoesItLast)
{
    auto& mic = input();
    mic.SetString (kPropCustomIntegratedPreampName, "ZTK Preamp 1");
    mic.SetBool (kPropCustomIntegratedPreampPower, false);
    auto host = callbacksOf (mic);
    auto off = PropValue::FromInt (0);
    host.setProp (host.context, kPropCustomIntegratedPreampPower, off);
    // The plug-in's off still waits for the timer. This switch comes later, so the older wish must
    // not win when the timer runs.
    mic.SetBool (kPropCustomIntegratedPreampPower, true);
    mic.CallTimerCallbacks (MixerTimerPriority::high);
    EXPECT_TRUE (mic.HasCustomPreamp (false));
}

TEST_F (CustomPreamps, OutliveTheirInputWithoutHarm)
{
    auto& mic = input();
    // Found although the installed one is called "ZTK Preamp 1": the first word may be left out.
    mic.SetString (kPropCustomIntegratedPreampName, "Preamp 1");
    auto host = callbacksOf (mic);

    int heard = 0;
    std::uint64_t id = 0;
    const auto listen = [] (Property, const PropValue&, void* refcon) { ++*static_cast<int*> (refcon); };
    EXPECT_EQ (host.setPropChangedCallback (host.context, kPropLowCut, listen, &heard, id), 0);
    mic.SetBool (kPropLowCut, true);
    EXPECT_EQ (heard, 1);
    // An id of 0 stands for no listener, so there is nothing to remove.
    EXPECT_EQ (host.removePropChangedCallback (host.context, kPropLowCut, 0), kStatusMissingArgument);

    engine.mixer->RemoveAllChildrenOfType (kInput);
    // The plug-in still holds the callbacks of an input that is gone. Each of these calls has to
    // find that out and answer with a status.
    EXPECT_EQ (host.removePropChangedCallback (host.context, kPropLowCut, id), kStatusMissingArgument);
    PropValue value;
    EXPECT_EQ (host.getProp (host.context, kPropGain, value), kStatusMissingArgument);
}

TEST_F (CustomPreamps, MustBePreamps)
{
    // Insert is installed, but is no preamp; Nothing isn't installed at all. The two get different
    // answers.
    EXPECT_EQ (input().SetString (kPropCustomIntegratedPreampName, "Insert"), kStatusMissingArgument);
    EXPECT_FALSE (input().GetBool (kPropCustomIntegratedPreampPower));
    EXPECT_EQ (input().SetString (kPropCustomIntegratedPreampName, "Nothing"), kStatusRefused);
    // The instance can't be replaced from outside by setting a pointer.
    EXPECT_EQ (input().Set (kPropCustomIntegratedPreamp, PropValue::FromPointer (this)),
               kStatusMissingArgument);
}

TEST_F (CustomPreamps, RunWhenTheirInputIsSwitchedOnAgain)
{
    auto& mic = input();
    mic.SetBool (kPropEnabledByUser, false);
    // Loaded while the input is off, so it has to start later, when the input is switched on.
    mic.SetString (kPropCustomIntegratedPreampName, "Preamp 1");
    EXPECT_FALSE (mic.PluginExistsAndResumed (0));
    mic.SetBool (kPropEnabledByUser, true);
    EXPECT_TRUE (mic.PluginExistsAndResumed (0));
}

TEST_F (CustomPreamps, SetAtARightChannelAreThePairs)
{
    auto& right = TestEngine::Input (*engine.mixer, 1);
    // What the right input shows as its preamp. In a pair, the choice and the parameter set here
    // go to the left input's plug-in.
    auto& shown = *right.FindChild (kPreamp, 0)->FindChild (kEffect, 0);
    input().SetBool (kPropStereo, true);
    shown.SetString (kPropEffectName, "Preamp 1");
    EXPECT_TRUE (input().HasCustomPreamp (false) && ! right.HasCustomPreamp (false));
    EXPECT_TRUE (input().PluginExistsAndResumed (0) && ! right.PluginExistsAndResumed (0));
    shown.FindChild (kParameter, 1)->SetFloat (kPropNormalizedValue, 0.75f);
    EXPECT_EQ (input().GetPreampPlugIn()->getParameters()[1]->getValue(), 0.75f);

    const auto nameOf = [] (CMxInput& channel)
    { return channel.FindChild (kEffect, 2)->GetString (kPropEffectName); };
    right.FindChild (kEffect, 2)->SetString (kPropEffectName, "Insert");
    EXPECT_EQ (nameOf (input()), "ZTK Insert");
    EXPECT_EQ (nameOf (right), "ZTK Insert");
    // Insert 2 sits in slot 3, since the preamp has slot 0.
    EXPECT_TRUE (input().PluginExistsAndResumed (3) && ! right.PluginExistsAndResumed (3));
    const auto saved = engine.mixer->ToXml();
    EXPECT_EQ (engine.mixer->FromXml (*saved, false, 0), kStatusOk);
    // Loading must not give the right channel a plug-in of its own.
    EXPECT_TRUE (input().PluginExistsAndResumed (3) && ! right.PluginExistsAndResumed (3));

    input().SetBool (kPropStereo, false);
    // Unlinked, the left channel keeps all that the pair had, and the right one shows nothing.
    EXPECT_EQ (shown.GetString (kPropEffectName), "");
    EXPECT_EQ (nameOf (right), "");
    EXPECT_EQ (nameOf (input()), "ZTK Insert");
    EXPECT_TRUE (input().HasCustomPreamp (false) && ! right.HasCustomPreamp (false));
}

TEST_F (CustomPreamps, AnnounceOnlyThePresetThatTheyHave)
{
    input().SetString (kPropCustomIntegratedPreampName, "Preamp 1");
    // Not empty at first, so an empty name that was heard can be told from no call.
    juce::String heard = "nothing";
    std::uint64_t id;
    const auto listen = [] (Property, const PropValue& value, void* context, CMxObject*) -> Status
    {
        *static_cast<juce::String*> (context) = value.GetString();
        return kStatusOk;
    };
    input().SetPropertyChangeCallback (kPropCustomIntegratedPreampPreset, listen, &heard, id);
    EXPECT_EQ (input().SetString (kPropCustomIntegratedPreampPreset, "Missing"), kStatusOk);
    EXPECT_EQ (heard, "");
}

TEST_F (CustomPreamps, ComeBackWithTheirSettingsWhenTheirRemovalIsUndone)
{
    auto& insert = *input().FindChild (kPreamp, 0)->FindChild (kEffect, 0);
    // The command is given a path, not the object, and finds the insert by it.
    const auto path = CMxPathConverter::ObjectToPath (&insert);
    // Two rounds, because an undo must also leave a preamp off that was off before.
    for (const bool power : { true, false })
    {
        insert.SetString (kPropEffectName, "Preamp 1");
        insert.FindChild (kParameter, 1)->SetFloat (kPropNormalizedValue, 0.75f);
        insert.SetBool (kPropPower, power);

        CMxAssignInsert removal (path, "");
        removal.redo();
        EXPECT_EQ (insert.GetString (kPropEffectName), "");
        removal.undo();
        EXPECT_EQ (insert.GetString (kPropEffectName), "ZTK Preamp 1");
        EXPECT_EQ (insert.GetBool (kPropPower), power);
        insert.SetBool (kPropPower, true);
        EXPECT_EQ (insert.FindChild (kParameter, 1)->GetFloat (kPropNormalizedValue), 0.75f);
    }
}

TEST_F (CustomPreamps, SurviveASessionWithoutTheirPlugIn)
{
    auto& mic = input();
    mic.SetString (kPropCustomIntegratedPreampName, "Preamp 1");
    const auto session = mic.ToXml();
    for (auto* name :
         session->getChildByName ("preamp_effect")->getChildWithTagNameIterator ("plugin_unique_id"))
    {
        name->deleteAllTextElements();
        // An id that none of the installed plug-ins has, as if the session came from elsewhere.
        name->addTextElement ("7fffffff");
    }
    EXPECT_EQ (mic.FromXml (*session, false, 0), kStatusOk);
    EXPECT_FALSE (mic.HasCustomPreamp (false));
    const auto saved = mic.ToXml();
    ASSERT_NE (saved->getChildByName ("preamp_effect"), nullptr);
    // What couldn't be loaded is written back as it was read; true leaves the order of attributes
    // out of it.
    EXPECT_TRUE (saved->getChildByName ("preamp_effect")
                     ->isEquivalentTo (session->getChildByName ("preamp_effect"), true));

    const auto other = TestEngine::Input (TestEngine::AddMixer (kMixerTypeKelmoor), 0).ToXml();
    EXPECT_EQ (mic.FromXml (*other, false, 0), kStatusOk);
    // What was kept for the lost plug-in has to go with the next session, or it would turn up in a
    // mix that never had it.
    EXPECT_EQ (mic.ToXml()->getChildByName ("preamp_effect"), nullptr);
}

TEST_F (CustomPreamps, PhantomPowerWaitsForTheUser)
{
    SetHaveLoadedSession();
    auto& mic = input();
    {
        const StHardwareCache cache;
        const St48VPower load;
        // During a load, phantom power is held back. Here nobody answers afterwards, so it stays
        // off until it is switched by hand.
        mic.SetBool (kProp48VEnable, true);
        EXPECT_FALSE (mic.GetBool (kProp48VEnable));
    }
    EXPECT_FALSE (mic.GetBool (kProp48VEnable)); // nobody was there to say yes
    mic.SetBool (kProp48VEnable, true);
    EXPECT_TRUE (mic.GetBool (kProp48VEnable));
}

TEST_F (CustomPreamps, GivePhantomPowerOnlyWhenSomebodySwitchesItInTheirEditor)
{
    SetHaveLoadedSession();
    auto& mic = input();
    mic.SetString (kPropCustomIntegratedPreampName, "Preamp 1");
    const auto switchOn = [] (TestPlugInLog& log)
    {
        PreampCallbacks host;
        std::memcpy (&host, log.preampCallbacks, sizeof host);
        auto on = PropValue::FromInt (1);
        host.setProp (host.context, kProp48VEnable, on);
    };
    auto& log = InstalledPlugIns::logOf (*mic.GetPreampPlugIn());
    // Has the plug-in ask for phantom power from within the loading of its settings. The same call
    // counts once the loading is over.
    log.whenGivenSettings = switchOn;
    CMxPluginHelper::LoadStateInformation (mic.GetPreampPlugIn(),
                                           *mic.ToXml()->getChildByName ("preamp_effect"));
    EXPECT_FALSE (mic.GetBool (kProp48VEnable));
    switchOn (log);
    EXPECT_TRUE (mic.GetBool (kProp48VEnable));
}

TEST (CustomPreampSessions, PowerAndSettingsComeBack)
{
    RunningEngine engine;
    InstalledPlugIns::folder().createDirectory();
    InstalledPlugIns::install ("ZTK Preamp 1");
    // Looked up anew each time, since the engine's restart makes another instance.
    const auto preampOf = [&engine]
    {
        PropValue instance;
        engine.Mixer().FindChild (kInput, 0)->Get (kPropCustomIntegratedPreamp, instance);
        return static_cast<ZTPlugInInstance*> (instance.GetPointer());
    };

    engine.Start();
    engine.Mixer().FindChild (kInput, 0)->SetString (kPropCustomIntegratedPreampName, "Preamp 1");
    ASSERT_NE (preampOf(), nullptr);
    // Set at the plug-in itself, so the value can come back by way of the saved session alone.
    preampOf()->getParameters()[2]->setValue (0.75f);
    engine.Stop();

    engine.Start();
    ASSERT_NE (preampOf(), nullptr);
    EXPECT_EQ (preampOf()->getParameters()[2]->getValue(), 0.75f);
    EXPECT_TRUE (engine.Mixer().FindChild (kInput, 0)->GetBool (kPropCustomIntegratedPreampPower));
    EXPECT_EQ (static_cast<CMxInput*> (engine.Mixer().FindChild (kInput, 0))->GetHeaderPluginInfo().instance,
               preampOf());
    engine.Stop();
}

/** Sessions of old have a value for each microphone, and the right one's may say no. */
TEST (PairSessions, BringThePowerThatBothMicrophonesHad)
{
    RunningEngine engine;
    const auto channel = [&engine] (unsigned i) -> CMxInput&
    { return static_cast<CMxInput&> (*engine.Mixer().FindChild (kInput, i)); };
    for (const bool isOld : { false, true })
    {
        engine.Start();
        channel (0).SetBool (kPropStereo, true);
        channel (0).SetBool (kProp48VEnable, true);
        channel (0).SetFloat (kPropFaderLevel, -7);
        const auto file = gSessionFileManager->GetLastUsedSessionFile (false);
        engine.Stop();
        if (isOld)
        {
            // The right microphone gets values of its own, which the pair didn't write: power off
            // and a fader at -20.
            const auto session = juce::parseXML (file);
            auto* right = SessionMixers::findInput (
                *SessionMixers::list (*session->getChildByName ("mixer_tree")).front().element, 1);
            SessionMixers::setText (*FindPropertyElement (*right, kProp48VEnable), "0");
            SessionMixers::setText (*FindPropertyElement (*right, kPropFaderLevel), "-20");
            session->writeTo (file);
        }

        engine.Start();
        for (const unsigned side : { 0, 1 })
        {
            EXPECT_TRUE (channel (side).IsStereo());
            // Power needs both sides: 1 on the left and 0 on the right give off. The fader is the
            // left one's, -7 and not -20.
            EXPECT_EQ (channel (side).GetBool (kProp48VEnable), ! isOld);
            EXPECT_EQ (channel (side).GetFloat (kPropFaderLevel), -7);
        }
        EXPECT_FALSE (channel (1).GetBool (kPropActive));
        engine.Stop();
    }
}

class CustomPreampsOnUnits : public TestUnits
{
protected:
    CustomPreampsOnUnits() : TestUnits ({ "ZTK Preamp 1" }) {}

    /** Until the unit has taken its own gain back, and the preamp has come or given up. */
    void waitForPreamp (CMxMixer& mixer)
    {
        // 30 rounds of 10 ms make at least 300 ms, longer than the 210 that other tests wait for
        // the panel.
        for (int i = 0; i < 30; ++i, juce::Thread::sleep (10))
            mixer.CallTimerCallbacks (MixerTimerPriority::high);
        // Refreshes the status text that tests compare afterwards.
        Root().UpdateEffectStatus();
    }

    /** Which then stands in front of that microphone. */
    CMxInput& giveModel (CMxMixer& mixer, int index)
    {
        auto& mic = TestEngine::Input (mixer, index);
        Root().SetInt (kPropMixerState, kMixerStateReady);
        mic.SetString (kPropCustomIntegratedPreampName, "ZTK Preamp 1");
        waitForPreamp (mixer);
        return mic;
    }
};

TEST_F (CustomPreampsOnUnits, KeepTheirKnobsWhereTheUserTurnsThem)
{
    auto& mixer = AddUnit (0x00A1B2C3, kDesktop);
    auto& mic = TestEngine::Input (mixer, 0);
    // Where the first microphone's gain knob stands in the readback; its output level follows at
    // the next place.
    constexpr int gainKnobs = 26;
    auto& panel = driver.units.front().readback;
    const auto tick = [&mixer] { mixer.CallTimerCallbacks (MixerTimerPriority::high); };
    Root().SetInt (kPropMixerState, 1);
    mic.SetString (kPropCustomIntegratedPreampName, "ZTK Preamp 1");
    Settle (mixer);
    juce::Thread::sleep (210); // its panel follows
    for (int i = 0; i < 12; ++i)
        tick();
    ASSERT_TRUE (mic.HasCustomPreamp (false));

    // The panel follows, some moments late and in steps.
    mic.SetFloat (kPropGainTapered, 0.61f);
    // The panel is still at 0.3 on its way to 0.61. Taken for a turn by hand, it would pull the
    // gain back.
    panel[gainKnobs] = (std::uint32_t) mic.ConvertNormToHWKnob (0.3f);
    tick();
    EXPECT_EQ (mic.GetFloat (kPropGainTapered), 0.61f);
    panel[gainKnobs] = (std::uint32_t) mic.ConvertNormToHWKnob (0.61f);
    juce::Thread::sleep (210);
    tick();
    EXPECT_EQ (mic.GetFloat (kPropGainTapered), 0.61f);

    panel[gainKnobs] = 10;                            // turned at the unit
    mic.SetFloat (kPropPreampOutputLevelTapered, -1); // this preamp has no such knob
    // The panel has a value for a knob that the preamp lacks, so it has to be ignored, while the
    // gain of 10 is taken over.
    panel[gainKnobs + 1] = 255;
    juce::Thread::sleep (210);
    tick();
    EXPECT_EQ (mic.GetFloat (kPropPreampOutputLevelTapered), -1.0f);
    EXPECT_EQ (mic.GetFloat (kPropGainTapered), mic.ConvertHWKnobToNorm (10));
}

TEST_F (CustomPreampsOnUnits, TellWhichGainTextIsLeftWithoutThem)
{
    auto& mic = TestEngine::Input (AddUnit (0x00A1B2C3, kDesktop), 0);
    mic.SetString (kPropCustomIntegratedPreampName, "ZTK Preamp 1");

    juce::String heard;
    std::uint64_t id;
    const auto listen = [] (Property, const PropValue& value, void* context, CMxObject*) -> Status
    {
        *static_cast<juce::String*> (context) = value.GetString();
        return kStatusOk;
    };
    mic.SetPropertyChangeCallback (kPropPreampGainCustomDisplayText, listen, &heard, id);
    mic.SetString (kPropPreampGainCustomDisplayText, "+6");
    EXPECT_EQ (heard, "+6");
    mic.SetString (kPropCustomIntegratedPreampName, "");
    // Taking the preamp away is also a change of this text, and listeners have to hear of it.
    EXPECT_EQ (heard, "---");
}

TEST_F (CustomPreampsOnUnits, OneThatFindsNoRoomIsOffButNotForTheSession)
{
    auto& mixer = AddUnit (0x00A1B2C3, kDesktop);
    auto& mic = TestEngine::Input (mixer, 0);
    auto& shown = *mic.FindChild (kPreamp, 0)->FindChild (kEffect, 0);
    Root().SetInt (kPropMixerState, kMixerStateReady);
    mic.SetString (kPropCustomIntegratedPreampName, "ZTK Preamp 1");
    waitForPreamp (mixer);
    ASSERT_EQ (mic.PluginInSlot (0), mic.GetPreampPlugIn());
    EXPECT_EQ (shown.GetString (kPropEffectStatus), "");

    auto& preamp = *mic.GetPreampPlugIn();
    // Plays a plug-in that finds no room on the DSPs.
    InstalledPlugIns::logOf (preamp).errorDisabled = true;
    mic.SetBool (kPropCustomIntegratedPreampPower, false);
    waitForPreamp (mixer);
    EXPECT_EQ (shown.GetString (kPropEffectStatus), "") << "somebody has switched it off";

    mic.SetBool (kPropCustomIntegratedPreampPower, true);
    Root().SetBool (kPropDirty, false);
    waitForPreamp (mixer);
    EXPECT_FALSE (shown.GetBool (kPropPower)) << "the input has its own stage";
    EXPECT_EQ (shown.GetString (kPropEffectStatus), "There is no room on the DSPs.");
    // Giving up is no edit by the user, so the session doesn't become one to save.
    EXPECT_FALSE (Root().GetBool (kPropDirty));

    const auto savedPower = [&mic]
    { return FindPropertyElement (*mic.ToXml(), kPropCustomIntegratedPreampPower)->getAllSubText(); };
    EXPECT_EQ (savedPower(), "1") << "nobody has chosen that";
    {
        // For an undo the state that holds now is written, for a session the one that was wanted.
        const StPellaneXMLMode undo;
        EXPECT_EQ (savedPower(), "0") << "it doesn't come back by itself";
    }

    InstalledPlugIns::logOf (preamp).errorDisabled = false;
    // Room alone doesn't bring it back; it has to be switched on again.
    mic.SetBool (kPropCustomIntegratedPreampPower, true);
    waitForPreamp (mixer);
    EXPECT_TRUE (shown.GetBool (kPropPower));
    EXPECT_EQ (shown.GetString (kPropEffectStatus), "");
}

/** Nobody has chosen that it is off: a redo brings it back as it was wanted. */
TEST_F (CustomPreampsOnUnits, OneThatFoundNoRoomTriesAgainWhenItsChoiceIsRedone)
{
    auto& mixer = AddUnit (0x00A1B2C3, kDesktop);
    auto& mic = TestEngine::Input (mixer, 0);
    auto& shown = *mic.FindChild (kPreamp, 0)->FindChild (kEffect, 0);
    Root().SetInt (kPropMixerState, kMixerStateReady);
    mic.SetFloat (kPropGain, 44);
    CMxAssignInsert choice (CMxPathConverter::ObjectToPath (&shown), "ZTK Preamp 1");
    choice.redo();
    InstalledPlugIns::logOf (*mic.GetPreampPlugIn()).errorDisabled = true;
    waitForPreamp (mixer);
    ASSERT_FALSE (shown.GetBool (kPropPower));

    // Spoils the gain on purpose; the undo has to bring back the 44 from before the choice.
    mic.SetFloat (kPropGainTapered, 0); // as an undo of what was turned at the plug-in does
    choice.undo();
    waitForPreamp (mixer);
    EXPECT_EQ (shown.GetString (kPropEffectName), "");
    EXPECT_EQ (mic.GetFloat (kPropGain), 44);
    choice.redo();
    waitForPreamp (mixer);
    EXPECT_TRUE (shown.GetBool (kPropPower));
}

TEST_F (CustomPreampsOnUnits, LeaveTheGainOfTheMixThatWasCalledUpMeanwhile)
{
    auto& mixer = AddUnit (0x00A1B2C3, kDesktop);
    auto& mic = TestEngine::Input (mixer, 0);
    const auto choose = [&] (const char* name)
    {
        mic.SetString (kPropCustomIntegratedPreampName, name);
        for (int i = 0; i < 30; ++i, juce::Thread::sleep (10))
            mixer.CallTimerCallbacks (MixerTimerPriority::high);
    };
    mic.SetFloat (kPropGain, 34);
    choose ("ZTK Preamp 1");
    // The song holds the preamp and a gain of 34, the channel has 44 when it is loaded. Removing
    // the preamp must then show the song's gain, not the one from when this preamp was chosen.
    const auto song = mic.ToXml();
    choose ("");

    mic.SetFloat (kPropGain, 44);
    choose ("ZTK Preamp 1");
    mic.FromXml (*song, false, 0);
    choose ("");
    EXPECT_EQ (mic.GetFloat (kPropGain), 34);
}

/** By hand (1, 0) or from within its own calls (+, -), with ticks (.) between. At the end it is heard with its own gain, or the
    unit's stage with the channel's. */
TEST_F (CustomPreampsOnUnits, AreAsTheyWereSwitchedLast)
{
    auto& mixer = AddUnit (0x00A1B2C3, kDesktop);
    auto& mic = TestEngine::Input (mixer, 0);
    Root().SetInt (kPropMixerState, kMixerStateReady);
    mic.SetFloat (kPropGain, 40);
    mic.SetString (kPropCustomIntegratedPreampName, "ZTK Preamp 1");
    auto host = callbacksOf (mic);
    // Compared later with slot 0, to see whether the instance itself is in its place.
    const auto* model = mic.GetPreampPlugIn();

    // Each case starts where the one before ended. In "0.1.-" a hand switches off and on with
    // ticks between, then the plug-in says off, and off it is; in "1.+-" the plug-in says on and
    // off before one tick, and the last wins.
    const std::pair<const char*, bool> cases[] = { { "-", false },     { "1", true },     { "0.1", true },
                                                   { "0.1.-", false }, { "1.0.1", true }, { "-.+", true },
                                                   { "0", false },     { "1.+-", false } };
    const auto tick = [&mixer]
    {
        mixer.CallTimerCallbacks (MixerTimerPriority::high);
        runFor (1); // chains are wired
        return true;
    };
    for (const auto& [steps, isOn] : cases)
    {
        SCOPED_TRACE (steps);
        for (const char step : std::string (steps))
        {
            auto power = PropValue::FromBool (step == '1' || step == '+');
            if (step == '.')
                tick();
            else if (step == '+' || step == '-')
                host.setProp (host.context, kPropCustomIntegratedPreampPower, power);
            else
                mic.Set (kPropCustomIntegratedPreampPower, power);
        }
        tick();
        EXPECT_EQ (mic.HasCustomPreamp (false), isOn);
        // The unit's own stage gets 31 for the channel's 40. With the preamp it stands at 0, since
        // the gain is then the plug-in's.
        const std::uint64_t gain = isOn ? 0 : 31;
        EXPECT_TRUE (runUntil (
            [&, on = isOn]
            {
                // tick returns true, so each poll also moves things on.
                return tick() && ! mic.StateWaits() && InputParam (0, kZTK2InputGain) == gain
                       && (mic.PluginInSlot (0) == model) == on;
            },
            5000));
        EXPECT_EQ (InputParam (0, kZTK2InputCustomPreamp), isOn);
        EXPECT_EQ (mic.GetFloat (kPropGain), 40);
    }
}

TEST_F (CustomPreampsOnUnits, GiveUpWithoutRoomAlsoWhenTheySayThatTheyAreOn)
{
    auto& mixer = AddUnit (0x00A1B2C3, kDesktop);
    auto& mic = giveModel (mixer, 0);

    InstalledPlugIns::logOf (*mic.GetPreampPlugIn()).errorDisabled = true;
    mic.PushStateToHardware(); // which finds that out
    auto host = callbacksOf (mic);
    auto on = PropValue::FromBool (true);
    // It says that it is on after the lack of room was found. That must not undo the giving up.
    host.setProp (host.context, kPropCustomIntegratedPreampPower, on);
    mic.CallTimerCallbacks (MixerTimerPriority::high);
    EXPECT_FALSE (mic.HasCustomPreamp (false));
    // Tells this from a preamp that somebody has switched off.
    EXPECT_TRUE (mic.HasPreampGivenUp());
}

/** The pair's comes from its left channel. */
TEST_F (CustomPreampsOnUnits, LeaveTheSecondMicrophoneWhenItIsLinked)
{
    auto& mixer = AddUnit (0x00A1B2C3, kDesktop);
    auto& right = giveModel (mixer, 1);
    ASSERT_EQ (InputParam (1, kZTK2InputCustomPreamp), 1u);

    TestEngine::Input (mixer, 0).SetBool (kPropStereo, true);
    waitForPreamp (mixer);
    // The left channel has no preamp, so the right microphone, now part of its pair, goes back to
    // the unit's own stage.
    EXPECT_EQ (InputParam (1, kZTK2InputCustomPreamp), 0u);
    EXPECT_EQ (right.GetString (kPropCustomIntegratedPreampName), "");
}
