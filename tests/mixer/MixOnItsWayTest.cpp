/*
 * Checks the order in which changes to a mix reach a fake driver. Changes made while a StTogether
 * guard lives are collected; when it ends, levels and gains that fall go out first, then switches
 * and plug-ins change, and what rises leaves last, once the driver has taken the rest or has had
 * its time. Tests set up a starting mix, forget the calls recorded until then, steer the driver
 * with flags such as takesSettings, and read what arrived through Feed and InputParam. Immediate
 * checks show what is held back, and runUntil shows that it leaves.
 */
#include "engine/channels/MixOnItsWay.h"

#include "engine/mixer/StPluginsStay.h"
#include "engine/plugins/CMxEffect.h"
#include "engine/root/MixerSet.h"
#include "interface/ZTK2MixerWords.h"
#include "mixer/TestUnits.h"
#include "support/PlugInsInPlace.h"
#include "vocabulary/HardwareIds.h"

class MixOnItsWayTest : public TestUnits
{
protected:
    static constexpr std::uint64_t unit = 0xA1B2C3;

    MixOnItsWayTest() : TestUnits ({ "ZTK Alpha" }) {}

    CMxInput& input (int number) { return TestEngine::Input (mixer, number); }
    /** Whether an input's level in the main mix has left since the calls were forgotten. */
    bool isFaderSent (unsigned number) const { return ! Feed (number, 0).empty(); }

    CMxMixer& mixer = AddUnit (unit, kCorvane);
};

TEST_F (MixOnItsWayTest, WhatChangesTogetherFallsFirstThenChangesPlacesAndRisesLast)
{
    // Gain 50 and fader -40 are the starting point, which makes the later 10 a fall and the later
    // 0 a rise on the same channel.
    input (0).SetFloat (kPropGain, 50);
    input (0).SetFloat (kPropFaderLevel, -40);
    driver.ForgetCalls();
    // A driver that takes nothing keeps the first step unfinished, so the steps behind it stay
    // held back and can be checked.
    driver.takesSettings = false;
    {
        const MixOnItsWay::StTogether together;
        input (0).SetFloat (kPropFaderLevel, 0);
        input (0).SetFloat (kPropGain, 10);
        input (1).SetBool (kPropLowCut, true);
        input (2).SetFloat (kPropFaderLevel, -20);
        // All bits set stand for a parameter that hasn't been sent since the calls were forgotten.
        EXPECT_EQ (InputParam (0, kZTK2InputGain), ~std::uint64_t (0));
    }
    // The gain of 10 arrives as 1; in the preamp tests 40 arrives as 31, nine less as well. It
    // falls, so it needn't wait for the driver.
    EXPECT_EQ (InputParam (0, kZTK2InputGain), 1u);
    EXPECT_TRUE (isFaderSent (2));
    EXPECT_FALSE (isFaderSent (0));
    // A low cut neither falls nor rises. It belongs to the middle step and waits until the driver
    // has taken the falls.
    EXPECT_EQ (InputParam (1, kZTK2InputLowCut), ~std::uint64_t (0));

    driver.takesSettings = true;
    EXPECT_TRUE (runUntil ([this] { return isFaderSent (0); }));
    EXPECT_EQ (InputParam (1, kZTK2InputLowCut), 1u);
}

/** By hand or by a script, one after the other. */
TEST_F (MixOnItsWayTest, AFaderWaitsForTheGainOfItsOwnChannelAlone)
{
    // Both faders will rise from -40 to 0, but channel 0 alone has a gain that falls from 50 to 10
    // and is still on its way.
    input (0).SetFloat (kPropGain, 50);
    for (const int number : { 0, 1 })
        input (number).SetFloat (kPropFaderLevel, -40);
    runFor (50); // nothing is on its way any more
    driver.ForgetCalls();
    driver.takesSettings = false;
    input (0).SetFloat (kPropGain, 10);
    for (const int number : { 0, 1 })
        input (number).SetFloat (kPropFaderLevel, 0);
    EXPECT_FALSE (isFaderSent (0));
    EXPECT_TRUE (isFaderSent (1));

    // -60 lies below the -40 that the unit has, so this replaces the waiting rise and goes out at
    // once.
    input (0).SetFloat (kPropFaderLevel, -60);
    EXPECT_TRUE (isFaderSent (0)) << "what falls never waits";
    driver.ForgetCalls();
    input (0).SetFloat (kPropFaderLevel, 0);
    EXPECT_TRUE (runUntil ([this] { return isFaderSent (0); }))
        << "a unit that takes nothing holds no hand up";
}

TEST_F (MixOnItsWayTest, AUnitThatIsLateGetsWhatRisesOnceItHasTakenWhatFalls)
{
    // Feed isn't told a unit. Input 5 is left alone on the first one, so what is fed there comes
    // from this second unit.
    auto& prompt = TestEngine::Input (AddUnit (unit + 1, kCorvane), 5);
    prompt.SetFloat (kPropFaderLevel, -40);
    for (const int number : { 0, 1 })
        input (number).SetFloat (kPropFaderLevel, -40);
    runFor (50); // nothing is on its way any more
    driver.takesSettings = false;
    driver.promptUnit = unit + 1;
    const auto change = [&] (float level)
    {
        driver.ForgetCalls();
        const MixOnItsWay::StTogether together;
        // Input 2 moves against the others: -5 gives -10 + 5 = -5 and 0 gives -10. A change from
        // -5 to 0 so lowers it by 5 while the rest rise, and they have something to wait for.
        input (2).SetFloat (kPropFaderLevel, -10 - level);
        for (const int number : { 0, 1 })
            input (number).SetFloat (kPropFaderLevel, level);
        prompt.SetFloat (kPropFaderLevel, level);
    };
    change (-5);
    EXPECT_FALSE (isFaderSent (5));
    EXPECT_TRUE (runUntil ([this] { return isFaderSent (5); }));
    change (0);
    EXPECT_TRUE (isFaderSent (5)) << "others wait for it once";
    runFor (100);
    EXPECT_FALSE (isFaderSent (0));

    input (1).SetFloat (kPropFaderLevel, -3);
    EXPECT_TRUE (isFaderSent (1)) << "a hand needn't wait";
    EXPECT_FALSE (isFaderSent (0));
    driver.takesSettings = true;
    EXPECT_TRUE (runUntil ([this] { return isFaderSent (0); }, 1000));

    driver.takesTime = true;
    change (-5);
    change (0);
    EXPECT_TRUE (runUntil (
        [this, gain = 60.0f]() mutable
        {
            // Each poll lowers another gain by 0.01, so there is something on its way down at any
            // moment. The rise on input 0 may wait for what fell with it, but not for these.
            input (3).SetFloat (kPropGain, gain -= 0.01f);
            return isFaderSent (0);
        },
        1000))
        << "a hand that turns all the time holds no mix up";
}

TEST_F (MixOnItsWayTest, AFaderFollowsAGainThatIsTurnedAgainstItAllTheWhile)
{
    float gain = 60, fader = -60;
    const auto move = [&]
    {
        // Each call takes the gain down and the fader up by 1 on one channel, so a new fall is
        // under way whenever the fader wants to rise.
        input (0).SetFloat (kPropGain, gain -= 1);
        input (0).SetFloat (kPropFaderLevel, fader += 1);
        return isFaderSent (0);
    };
    move();
    runFor (50); // nothing is on its way any more
    driver.takesTime = true;
    for (int i = 0; i < 3; ++i)
    {
        driver.ForgetCalls();
        EXPECT_FALSE (move());
        EXPECT_TRUE (runUntil (move, 1000));
    }
    // Each move costs 1 from 60, so all three rounds and the first move together may take 49 moves
    // at most.
    EXPECT_GT (gain, 10) << "it stands still";
}

TEST_F (MixOnItsWayTest, ADriverThatIsTooOldToBeAskedGetsAMoment)
{
    input (0).SetFloat (kPropGain, 50);
    runFor (50);
    driver.ForgetCalls();
    driver.knowsMixerProgress = false;
    {
        const MixOnItsWay::StTogether together;
        input (0).SetFloat (kPropGain, 10);
        input (0).SetFloat (kPropFaderLevel, 3);
    }
    EXPECT_FALSE (isFaderSent (0));
    EXPECT_TRUE (runUntil ([this] { return isFaderSent (0); }, 1000));
}

TEST_F (MixOnItsWayTest, WhatWaitsArrivesAlthoughItsMixerIsMadeAnew)
{
    input (0).SetFloat (kPropFaderLevel, -40);
    input (1).SetFloat (kPropFaderLevel, 0);
    driver.ForgetCalls();
    driver.takesSettings = false;
    {
        const MixOnItsWay::StTogether together;
        input (0).SetFloat (kPropFaderLevel, 0);
        input (1).SetFloat (kPropFaderLevel, -40);
    }
    // The channels that were asked for the new levels go while the rise is waiting, so it can't
    // depend on them.
    mixer.RemoveAllChildrenOfType (kInput);
    driver.takesSettings = true;
    EXPECT_TRUE (runUntil ([this] { return isFaderSent (0); }));
}

/** Those that are turned glide side by side, and are heard; so are those that get the settings that they have. */
/** Another card may be in its place by then, with gains that nobody has set. */
TEST_F (MixOnItsWayTest, WhatWaitsForAUnitThatGoesNeverLeaves)
{
    input (0).SetFloat (kPropGain, 50);
    driver.ForgetCalls();
    driver.takesSettings = false;
    {
        const MixOnItsWay::StTogether together;
        input (0).SetFloat (kPropGain, 10);
        input (0).SetFloat (kPropFaderLevel, 6);
    }
    // Without a rise that waits, the check at the end would prove nothing.
    ASSERT_FALSE (isFaderSent (0));
    driver.RemoveUnit (unit);
    mixer.SetBool (kPropDeviceOnline, false);
    driver.takesSettings = true;
    runFor (400);
    EXPECT_FALSE (isFaderSent (0));
}

TEST_F (MixOnItsWayTest, PlugInsThatMoveAtTheirOwnPacesDoSoUnheard)
{
    const auto insert = [this] (int number, unsigned position)
    { return input (number).CMxBase::FindChild (kEffect, position); };
    insert (0, 0)->SetString (kPropEffectName, "Alpha");
    insert (0, 1)->SetString (kPropEffectName, "Alpha");
    insert (1, 0)->SetString (kPropEffectName, "Alpha");
    ASSERT_TRUE (untilPlugInsAreInPlace());

    // An empty feed, where nothing was sent, isn't silence; that takes zeros on both sides.
    const auto isSilent = [this] (unsigned number) { return Feed (number, 0) == Numbers{ 0, 0 }; };
    const auto findSilent = [&] (float first, float second, float ofOther)
    {
        const auto turn = [] (DMixer::CMxObject* plugIn, float value)
        { plugIn->FindChild (kParameter, 0)->SetFloat (kPropNormalizedValue, value); };
        driver.takesSettings = false;
        {
            const MixOnItsWay::StTogether together;
            turn (insert (0, 0), first);
            turn (insert (0, 1), second);
            turn (insert (1, 0), ofOther);
        }
        // Read while the driver takes nothing, since a channel that is silenced would come back
        // soon after.
        const std::pair<bool, bool> silent{ isSilent (0), isSilent (1) };
        driver.takesSettings = true;
        EXPECT_TRUE (runUntil ([&] { return ! isSilent (0) && ! isSilent (1); }));
        runFor (200);
        return silent;
    };
    // Input 0 is silenced while both its plug-ins move. In the next round the first stays at 0.9
    // and the second alone goes from 0.1 to 0.2, and in the last nothing moves, so it plays on.
    EXPECT_EQ (findSilent (0.9f, 0.1f, 0.1f), std::pair (true, false));
    EXPECT_EQ (findSilent (0.9f, 0.2f, 0.2f), std::pair (false, false));
    EXPECT_EQ (findSilent (0.9f, 0.2f, 0.2f), std::pair (false, false));

    auto& away = AddUnit (unit + 1, kCorvane);
    const auto insertAway = [&away] (unsigned position)
    { return TestEngine::Input (away, 0).CMxBase::FindChild (kEffect, position); };
    insertAway (0)->SetString (kPropEffectName, "Alpha");
    away.SetBool (kPropDeviceOnline, false);
    ASSERT_TRUE (untilPlugInsAreInPlace());
    driver.takesSettings = false;
    {
        const MixOnItsWay::StTogether together;
        insertAway (1)->SetString (kPropEffectName, "Alpha");
        insert (1, 1)->SetString (kPropEffectName, "Alpha");
    }
    EXPECT_FALSE (isSilent (1)) << "nobody hears the other one";
    driver.takesSettings = true;
    ASSERT_TRUE (untilPlugInsAreInPlace());

    input (2).SetFloat (kPropFaderLevel, -40);
    driver.ForgetCalls();
    {
        const MixOnItsWay::StTogether together;
        insert (1, 0)->FindChild (kParameter, 0)->SetFloat (kPropNormalizedValue, 0.5f);
        input (2).SetFloat (kPropFaderLevel, 0);
    }
    EXPECT_FALSE (isFaderSent (2)) << "nothing rises while the plug-in may still be on its way down";
    auto turn = [this, gain = 60.0f]() mutable
    {
        driver.takesSettings = ! driver.takesSettings;
        input (3).SetFloat (kPropGain, gain -= 0.01f);
        return isFaderSent (2);
    };
    EXPECT_TRUE (runUntil (turn, 1000)) << "a hand that turns all the time holds no mix up";
}

/** These take all plug-ins down and up again. */
TEST_F (MixOnItsWayTest, ChannelsAreSilentUntilTheirPlugInsAreBack)
{
    input (0).CMxBase::FindChild (kEffect, 0)->SetString (kPropEffectName, "Alpha");
    input (0).SetFloat (kPropFaderLevel, -6);
    ASSERT_TRUE (untilPlugInsAreInPlace());
    const auto level = Feed (0, 0);

    auto& root = *DMixer::GetRoot();
    const std::pair<const char*, std::function<void()>> changes[] = {
        { "delay compensation", [&] { root.SetInt (kPropMaxDelayComp, 3); } },
        { "cue buses", [&] { root.SetInt (kPropCueBusCount, 4); } },
        { "units that came or went",
          [&]
          {
              const StPluginsStay stay;
              // The entry before has set 4, so this is a change as long as the order of the table
              // stays.
              root.SetInt (kPropCueBusCount, 2);
          } },
        { "spans", [&] { mixer.SetInt (kPropMaxSpans, 8); } },
        { "sample rate",
          [&]
          {
              root.SetInt (kPropSampleRate, 96000);
              root.SetSampleRateInMixerServer();
          } },
    };
    for (const auto& [name, change] : changes)
    {
        driver.ForgetCalls();
        change();
        EXPECT_EQ (Feed (0, 0), (Numbers{ 0, 0 })) << name;
        // Input 1 has no plug-in, so nothing may be sent for it.
        EXPECT_FALSE (isFaderSent (1)) << name;
        EXPECT_TRUE (runUntil ([&] { return Feed (0, 0) == level; })) << name;
    }

    driver.ForgetCalls();
    DMixer::AddMixer (kMixerTypeCorvane, HardwareIds::noUnitYet);
    DMixer::DeleteMixer (root.MixerAt (1));
    EXPECT_NE (Feed (0, 0), (Numbers{ 0, 0 })) << "a mix that is prepared interrupts nobody";
}

/** Who calls up a mix takes plug-ins out of their channels before anything has fallen. */
TEST_F (MixOnItsWayTest, PlugInsPlayOnUntilItIsTheirTurn)
{
    auto* insert = input (0).CMxBase::FindChild (kEffect, 0);
    insert->SetString (kPropEffectName, "Alpha");
    ASSERT_TRUE (untilPlugInsAreInPlace());
    const auto& log = InstalledPlugIns::logOf (*static_cast<CMxEffect*> (insert)->getAudioPluginInstance());
    const int starts = log.starts;
    {
        const MixOnItsWay::StTogether together;
        insert->SetBool (kPropPower, false);
        insert->SetBool (kPropPower, true);
    }
    ASSERT_TRUE (untilPlugInsAreInPlace());
    EXPECT_EQ (log.starts, starts) << "where all is as it was, nobody interrupts it";

    driver.takesSettings = false;
    {
        const MixOnItsWay::StTogether together;
        insert->SetBool (kPropPower, false);
        EXPECT_TRUE (log.running);
        // Gives the switch something to wait for: the plug-in may stop once this fall has been
        // taken.
        input (0).SetFloat (kPropFaderLevel, -40);
    }
    EXPECT_TRUE (log.running);
    driver.takesSettings = true;
    EXPECT_TRUE (runUntil ([&log] { return ! log.running; }));
}

/** DSPs that stand still may cost plug-ins their places. */
TEST_F (MixOnItsWayTest, PlugInsThatWereLostAreBackBeforeAnythingRises)
{
    auto& insert = dynamic_cast<CMxEffect&> (*input (0).CMxBase::FindChild (kEffect, 0));
    insert.SetString (kPropEffectName, "Alpha");
    input (1).SetFloat (kPropFaderLevel, -40);
    ASSERT_TRUE (untilPlugInsAreInPlace());
    auto& plugIn = InstalledPlugIns::logOf (*insert.getAudioPluginInstance());
    const int starts = plugIn.starts;

    driver.ForgetCalls();
    driver.takesSettings = false;
    {
        const MixOnItsWay::StTogether together;
        input (0).SetFloat (kPropFaderLevel, -40);
        input (1).SetFloat (kPropFaderLevel, 0);
    }
    // The plug-in fails and the DSPs crash while the rise waits, so the wait now has to cover a
    // restart as well.
    plugIn.errorDisabled = true;
    driver.dspState = kDSPCrashed;
    runFor (2200); // nobody waits for it any more
    EXPECT_EQ (plugIn.starts, starts);
    driver.takesSettings = true;
    EXPECT_TRUE (runUntil ([&] { return plugIn.starts > starts; }, 1000));
    EXPECT_FALSE (isFaderSent (1));
    EXPECT_TRUE (runUntil ([this] { return isFaderSent (1); }, 1000));
}

/** Until plug-ins have arrived, a take stays in front of them, but only where it hears that very chain. */
TEST_F (MixOnItsWayTest, TakesGoOnBehindPlugInsOnceTheseAreThere)
{
    auto& mix = *MixOnItsWay::get();
    // The last argument asks for takes in front of the plug-ins or behind them, the result tells
    // where they are.
    const auto wire = [&mix] (unsigned channel, int numChannels, bool areInFront)
    { return mix.getPlugIns().wireTakes (unit, channel, numChannels, areInFront); };
    EXPECT_TRUE (wire (1, 1, true));
    EXPECT_TRUE (wire (3, 1, true));
    EXPECT_FALSE (wire (5, 1, false));
    {
        const MixOnItsWay::StTogether together;
        for (const unsigned channel : { 1, 3, 5 })
            mix.getPlugIns().move (unit, channel, false);
    }
    // Channel 1 was in front and its chain is on its way, so the wish for behind must wait.
    // Channel 5 was behind and stays there; the pair at 2 and 3 is another chain, and after it
    // channel 3 has forgotten its place in front.
    EXPECT_TRUE (wire (1, 1, false));
    EXPECT_FALSE (wire (5, 1, false));
    EXPECT_FALSE (wire (2, 2, false)) << "the chain of a pair";
    EXPECT_FALSE (wire (3, 1, false)) << "and apart again";
}
