/*
 * Checks what an aux bus tells the driver and its listeners when faders, mutes, sends and switches
 * move, and that ganged moves, meters and the XML round trip keep their numbers. The tests set
 * properties on the mixer's nodes and then read what the driver has noted, as feeds through
 * feeds() or as unit-wide parameters through SentToUnit(). Those notes pile up, so ForgetCalls has
 * to come right before the step under test. The last test builds an engine with another type of
 * unit, where the level of the bus goes out as a unit-wide code.
 */
#include "buses/EngineWithUnits.h"
#include "engine/buses/CMxAuxBus.h"
#include "engine/buses/CMxSend.h"

#include <gtest/gtest.h>

using namespace DMixer;

class AuxBusTest : public testing::Test
{
protected:
    // What FindChild answers is used without a check for null, so the index must be that of an
    // existing bus.
    CMxBase& bus (unsigned index) { return *engine.Mixer().CMxBase::FindChild (kAuxBus, index); }

    /** Bus number and level of each feed since the last ForgetCalls, of one source or of all. */
    std::vector<std::pair<int, float>> feeds (int source = -1)
    {
        std::vector<std::pair<int, float>> found;
        for (const auto& call : engine.driver.CallsTo ("SetMixerBusParams"))
        {
            // Argument 1 of the call is the source and argument 3 the bus; -1 lets all sources
            // through.
            if (source != -1 && (int) call.arguments[1] != source)
                continue;
            // The level travels as the bit pattern of a float in the last argument. Converting the
            // number instead of copying its bits would turn 0.1 into 1036831949.
            const auto bits = (std::uint32_t) call.arguments.back();
            float level;
            std::memcpy (&level, &bits, sizeof (level));
            found.emplace_back ((int) call.arguments[3], level);
        }
        return found;
    }

    EngineWithUnits engine;
};

TEST_F (AuxBusTest, SendsFollowTheFaderOnlyWhenTheyArePostFader)
{
    // HP1 is made to follow the fader and HP2 to HP4 are not, so one move of the fader has to
    // reach two feeds: that of HP1 and the bus's own.
    bus (0).SetFloat (kPropHP1SendLevel, 0);
    bus (0).SetInt (kPropHP1SendPostFaderOverride, 1);
    bus (0).SetFloat (kPropHP2SendLevel, 0);
    bus (0).SetInt (kPropHP2SendPostFaderOverride, 0);
    for (auto property : { kPropHP3SendPostFaderOverride, kPropHP4SendPostFaderOverride })
        bus (0).SetInt (property, 0);

    engine.driver.ForgetCalls();
    bus (0).SetFloat (kPropFaderLevel, -20);
    ASSERT_EQ (feeds().size(), 2u);
    // A fader at -20 dB is a gain of 10^(-20/20) = 0.1, and the send at 0 dB leaves it there. The
    // order of the feeds is part of the check.
    EXPECT_EQ (feeds()[0], (std::pair{ 1, 0.1f }));
    EXPECT_EQ (feeds()[1], (std::pair{ 0, 0.1f }));

    engine.driver.ForgetCalls();
    // The mute takes the way of the fader: the same two feeds go to 0, and the sends before the
    // fader get no call.
    bus (0).SetBool (kPropMute, true);
    ASSERT_EQ (feeds().size(), 2u);
    EXPECT_EQ (feeds()[0], (std::pair{ 1, 0.0f }));
    EXPECT_EQ (feeds()[1], (std::pair{ 0, 0.0f }));
    EXPECT_TRUE (engine.SentToUnit().empty()) << "only FireWire units have a mute of their own";
}

TEST_F (AuxBusTest, TheMixersSwitchMovesTheTapOfItsSends)
{
    bus (0).SetFloat (kPropHP1SendLevel, 0);
    bus (0).SetFloat (kPropFaderLevel, -20);
    // Starts at false so that the first round of the loop, which sets true, is a change and makes
    // the mixer send something.
    engine.Mixer().SetBool (kPropHP1SendPostFader, false);
    for (const auto& [postFader, level] : { std::pair{ true, 0.1f }, std::pair{ false, 1.0f } })
    {
        engine.driver.ForgetCalls();
        engine.Mixer().SetBool (kPropHP1SendPostFader, postFader);
        // The mixer's switch is not tied to one bus, so the feeds are narrowed to this one, whose
        // source number stands in kPropFWSynchIn.
        const auto sent = feeds (bus (0).GetInt (kPropFWSynchIn));
        ASSERT_EQ (sent.size(), 1u);
        EXPECT_EQ (sent[0], (std::pair{ 1, level }));
    }
}

TEST_F (AuxBusTest, ASendIsAViewOfItsBus)
{
    // Sends count from 0 and their names from 1: child 1 is CUE 2 and shows kPropHP2SendLevel.
    auto* send = bus (0).FindChild (kSend, 1);
    ASSERT_NE (send, nullptr);
    EXPECT_EQ (send->GetString (kPropName), "CUE 2");

    // Static, because the callback is a lambda without captures and can reach no local variable.
    static std::vector<std::pair<Property, float>> heard;
    std::uint64_t id;
    const auto listen = [] (Property property, const PropValue& value, void*, CMxObject*) -> Status
    {
        heard.emplace_back (property, value.GetFloat());
        return 0;
    };
    send->SetPropertyChangeCallback (kPropGain, listen, nullptr, id);
    bus (0).SetFloat (kPropHP2SendLevel, -6);
    EXPECT_EQ (heard, (decltype (heard){ { kPropGain, -6 } }));

    // The listener hears the 12 that the bus has kept, not the 80 that was asked for.
    send->SetFloat (kPropGain, 80);
    EXPECT_FLOAT_EQ (bus (0).GetFloat (kPropHP2SendLevel), 12) << "the bus has a narrower range";
    EXPECT_EQ (heard.back(), (std::pair{ kPropGain, 12.0f }));
}

TEST_F (AuxBusTest, GangedMovesKeepTheDistance)
{
    bus (0).SetFloat (kPropFaderLevelTapered, 0.5f);
    bus (1).SetFloat (kPropFaderLevelTapered, 0.95f);
    // The first fader moves by 0.1 and takes the second along: 0.95 + 0.1 would be 1.05, which
    // stops at the top of the range, 1.0.
    bus (0).SetFloat (kPropFaderLevelTapered, 0.6f, kSetOthersToo | kSetRelative);
    EXPECT_FLOAT_EQ (bus (0).GetFloat (kPropFaderLevelTapered), 0.6f);
    EXPECT_FLOAT_EQ (bus (1).GetFloat (kPropFaderLevelTapered), 1.0f);
}

TEST_F (AuxBusTest, SilenceStaysSilenceHoweverFarTheFadersAreUp)
{
    bus (0).SetFloat (kPropFaderLevel, 12);
    bus (0).SetFloat (kPropHP1SendLevel, 6);
    auto& metered = static_cast<CMxAuxBus&> (bus (0));
    // Gains add to the level in dB: -40 + 12 = -28 for the main meter and -40 + 6 = -34 for the
    // cue, which leaves the fader out. At -77 nothing is added, or silence would show as -65.
    for (const auto& [level, main, cue] :
         { std::tuple{ -77.0f, -77.0f, -77.0f }, { -40.0f, -28.0f, -34.0f } })
    {
        metered.DoMeters (level, level, 0, false, false, 0, 0, true);
        EXPECT_FLOAT_EQ (bus (0).GetFloat (kPropMeterLevel), main);
        EXPECT_FLOAT_EQ (bus (0).GetFloat (kPropMeterLevelHP1L), cue);
    }
}

TEST_F (AuxBusTest, SavedAndRestored)
{
    bus (1).SetFloat (kPropFaderLevel, -12.5f);
    bus (1).SetBool (kPropHP3Bypass, true);
    bus (1).SetBool (kPropMixToMono, true);
    const auto xml = bus (1).ToXml();

    // Other values in between, so that the ones found at the end can come from nowhere but the
    // XML.
    bus (1).SetFloat (kPropFaderLevel, 0);
    bus (1).SetBool (kPropHP3Bypass, false);
    bus (1).SetBool (kPropMixToMono, false);
    bus (1).FromXml (*xml, false, 0);
    EXPECT_FLOAT_EQ (bus (1).GetFloat (kPropFaderLevel), -12.5f);
    EXPECT_TRUE (bus (1).GetBool (kPropHP3Bypass));
    EXPECT_TRUE (bus (1).GetBool (kPropMixToMono));
}

TEST (FireWireAuxBusTest, LevelsTravelAsSixteenBits)
{
    constexpr ZTK2DeviceType corvaneOnFireWire = 3;
    EngineWithUnits engine (1, corvaneOnFireWire);
    ASSERT_TRUE (engine.Root().IsInFirewireMode());
    auto& second = *engine.Mixer().CMxBase::FindChild (kAuxBus, 1);
    for (unsigned i = 0; i < 4; ++i) // pre-fader, so that the fader moves alone
        second.FindChild (kSend, i)->SetInt (kPropPostFaderOverride, 0);

    // The codes fit the gain times 65535 with the fraction dropped: -6 dB is 0.50119 and gives
    // 32845, -20 dB is 0.1 and gives 6553. At 6 dB the code stays at its largest value.
    const std::pair<float, int> codes[] = { { -6, 32845 }, { -20, 6553 }, { -144, 0 }, { 6, 65535 } };
    for (const auto& [level, code] : codes)
    {
        engine.driver.ForgetCalls();
        second.SetFloat (kPropFaderLevel, level);
        EXPECT_EQ (engine.SentToUnit(), (std::vector<std::pair<int, int>>{ { 16, code } })) << level;
    }
    EXPECT_FLOAT_EQ (second.GetFloat (kPropFaderLevel), 0) << "these units do not amplify";
    EXPECT_FLOAT_EQ (second.GetFloat (kPropFaderLevelTapered),
                     second.GetFloatDefault (kPropFaderLevelTapered));

    engine.driver.ForgetCalls();
    second.SetBool (kPropMixToMono, true);
    second.SetBool (kPropMute, true);
    // Code 15 carries several switches as bits: mono alone is 1, and the mute adds 2 to make 3.
    // First and last are compared because other calls may lie between them.
    EXPECT_EQ (engine.SentToUnit().front(), (std::pair{ 15, 1 }));
    EXPECT_EQ (engine.SentToUnit().back(), (std::pair{ 15, 3 }));
}
