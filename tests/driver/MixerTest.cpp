/*
 * Drives the mixer of a virtual unit through the user client, and in places through the device's
 * mixer object, then looks at what reaches the card. Unit settings arrive in registers as numbered
 * batches, while fader levels, bus switches and routes arrive as commands in the rings of the
 * DSPs, where traceOf collects them. A new batch is held back while the unit has not taken the
 * last one, so tests that expect a setting at once call waitForSettings first. Commands left in a
 * ring would appear in the next trace, so some tests drain it before the step they look at.
 */
#include "driver/common/CZTK2DeviceMixer.h"
#include "DriverFixture.h"
#include "support/Eventually.h"

namespace
{
// Levels travel as the bits of a 32-bit float; this one is 1.0.
constexpr uint32_t kUnity = 0x3F800000;
// About 0.7071, whose square is 0.5.
constexpr uint32_t kCentre = 0x3F3504F3; // half the power
} // namespace

class MixerTest : public CorvaneTest
{
protected:
    // Kind 0 switches bus a to b, kind 1 sets parameter b of input a to c, and kind 2 sets
    // parameter a of the unit to b. A call that is refused outright gives INT32_MIN, in contrast
    // to an error in the reply's first word.
    int32_t setMixer (uint32_t kind, uint32_t a, uint32_t b, uint32_t c)
    {
        return program->status (kZTK2SelSetMixerParam, { uint32_t (kCorvaneID), 0, kind, a, b, c });
    }

    // The 164 bytes hold a status word and up to 40 words of the block, so word n of a full block
    // is found at index 1 + n.
    Words readback (uint32_t count, uint32_t first)
    {
        return program->words (kZTK2SelGetMixerReadback, { uint32_t (kCorvaneID), 0, count, first }, 164);
    }

    /** The first readback that fits, or after a while any. */
    template <class Fits>
    Words readbackWhen (Fits fits)
    {
        Words block;
        eventually (
            [&]
            {
                block = readback (40, 0);
                // The size is checked first, so fits may index a full block freely. The caller
                // still has to check the result, since the last block is returned even if it never
                // fitted.
                return block.size() == 41 && fits (block);
            });
        return block;
    }

    // Waits until the number of the last batch taken, at 0x380C, has caught up with the last one
    // sent, at 0x3808. There is no time limit, so a long settings delay has to be lifted before
    // this is called.
    void waitForSettings()
    {
        while (card->peek (0x3808) != card->peek (0x380C))
            std::this_thread::yield();
    }

    void SetUp() override
    {
        CorvaneTest::SetUp();
        program = std::make_unique<Program>();
    }

    std::unique_ptr<Program> program;
};

TEST_F (MixerTest, FaderReachesTheRingOfTheFirstDSP)
{
    Words request{ uint32_t (kCorvaneID), 0, 5, 2, 0, 0, kCentre, 0, 1, kCentre };
    // The request has a fixed size: four words and room for ten entries of three words, 34 in all,
    // however many entries the count in its fourth word announces.
    request.resize (34);
    EXPECT_EQ (program->status (kZTK2SelSetMixerBusParam, request), 0);
    // The second number of an entry moves to bit 24 and above, so entry 0, 1 becomes 0x01000000.
    // The lower half of the first word is the command's length in words.
    EXPECT_EQ (traceOf (*card), (Trace{ { 0, { 0x001D0004, 5, 0, kCentre } },
                                        { 0, { 0x001D0004, 5, 0x01000000, kCentre } } }));

    EXPECT_TRUE (program->call (kZTK2SelSetMixerBusParam, request.data(), 135, 4).empty());
    request[3] = 0;
    EXPECT_EQ (program->status (kZTK2SelSetMixerBusParam, request), 0);
    EXPECT_TRUE (traceOf (*card).empty());
}

TEST_F (MixerTest, PreampSettingsArePackedAndNumbered)
{
    waitForSettings();
    const uint32_t sequence = card->peek (0x3808);
    EXPECT_EQ (setMixer (1, 2, 3, 1), 0); // 48 V on input 2
    // The upper half of a register names the bits that count and the lower half gives their
    // values, so this sets bit 15 and leaves the others alone.
    EXPECT_EQ (card->peek (0x38B4), 0x80008000u);
    EXPECT_EQ (card->peek (0x38B8), 0u);
    EXPECT_EQ (card->peek (0x3808), sequence + 1);

    waitForSettings();
    EXPECT_EQ (setMixer (1, 2, 6, 42), 0);
    // A batch carries only what has changed since the last one, so the 48 V bit is no longer
    // named.
    EXPECT_EQ (card->peek (0x38B4), 0u);
    EXPECT_EQ (card->peek (0x38CC), 0u);
    // 42 is 0x2A, under a mask of six bits.
    EXPECT_EQ (card->peek (0x38D0), 0x003F002Au);
    EXPECT_EQ (setMixer (1, 5, 3, 1), kZTK2ErrInvalidArgument); // no preamp there
}

TEST_F (MixerTest, SettingsWaitForASlowUnitAndGoOutWithAReadback)
{
    waitForSettings();
    card->setSettingsDelay (std::chrono::hours (1));
    EXPECT_EQ (setMixer (1, 0, 3, 1), 0);
    // Read after the first setting, which went out at once because the unit had nothing left to
    // take. Only the second one is held back.
    const uint32_t sequence = card->peek (0x3808);
    EXPECT_EQ (setMixer (2, 1, 0x7F, 0), 0); // held back
    EXPECT_EQ (card->peek (0x3808), sequence);
    card->setSettingsDelay (std::chrono::milliseconds (0));
    waitForSettings();
    readback (40, 0);
    EXPECT_EQ (card->peek (0x3808), sequence + 1);
    EXPECT_EQ (card->peek (0x38C4), 0x00FF007Fu);
}

TEST_F (MixerTest, SaysWhenTheUnitPlaysAllThatItWasSent)
{
    const auto hasTakenAll = [this]
    {
        return program->words (kZTK2SelGetMixerParam,
                               { uint32_t (kCorvaneID), 0, kZTK2MixerHasTakenAll, 0, 0 }, 8)
               == Words{ 0, 1 };
    };
    EXPECT_TRUE (eventually (hasTakenAll));

    card->setSettingsDelay (std::chrono::hours (1));
    EXPECT_EQ (setMixer (1, 0, 3, 1), 0);
    EXPECT_EQ (setMixer (2, 1, 0x7F, 0), 0); // gathers in the driver, and nobody reads the unit
    EXPECT_FALSE (hasTakenAll());
    card->setSettingsDelay (std::chrono::milliseconds (0));
    EXPECT_TRUE (eventually (hasTakenAll));
    // Nothing in this test has asked for a readback, yet the gathered setting is out: asking
    // whether all is taken was enough.
    EXPECT_EQ (card->peek (0x38C4), 0x00FF007Fu);

    const auto mixer = host.findService (kCorvaneID)->Device()->Query<CZTK2DeviceMixer>();
    mixer->SetMixerBusParam (5, 0, 0, kUnity);
    EXPECT_FALSE (hasTakenAll()) << "a level takes its way to the DSPs, too";
    EXPECT_TRUE (eventually (hasTakenAll));
    card->freeze (0, true);
    mixer->SetMixerBusParam (5, 0, 0, 0);
    // The level stays in the ring of the frozen DSP 0, so the answer must remain no for the whole
    // 200 ms.
    EXPECT_FALSE (eventually (hasTakenAll, std::chrono::milliseconds (200)));
    card->freeze (0, false);
    EXPECT_TRUE (eventually (hasTakenAll));

    card->freeze (0, true);
    mixer->SetBusEnable (1, 0); // all DSPs hear of that
    EXPECT_FALSE (eventually (hasTakenAll, std::chrono::milliseconds (200)));
    // DSP 1 has had time to take the bus command and now gets a foreign one that stays in its
    // ring. The answer must therefore depend on how far the mixer's own commands have got, not on
    // empty rings.
    card->freeze (1, true);
    host.findService (kCorvaneID)->Device()->DSP (1)->SendCommand (0x00200002, 1);
    card->freeze (0, false);
    EXPECT_TRUE (eventually (hasTakenAll)) << "what others have sent later doesn't count";

    // DSP 1 is still frozen and can't take its copy of this command. The answer is no at first,
    // but must become yes without it.
    mixer->SetBusEnable (1, 1);
    EXPECT_FALSE (hasTakenAll());
    EXPECT_TRUE (eventually (hasTakenAll)) << "a DSP that mixes nothing holds nobody up for good";
    card->freeze (1, false);
    EXPECT_EQ (program->words (kZTK2SelGetMixerParam, { uint32_t (kCorvaneID), 0, 2, 0, 0 }, 8)[0],
               uint32_t (kZTK2ErrInvalidArgument));
}

/** Whoever gathers them may die before he lets them go. */
TEST_F (MixerTest, GatheredSettingsLeaveWithAReadbackAtTheLatest)
{
    waitForSettings();
    const uint32_t sequence = card->peek (0x3808);
    EXPECT_EQ (setMixer (kZTK2MixerGather, 1, 0, 0), 0);
    EXPECT_EQ (setMixer (2, 1, 0x7F, 0), 0);
    // The unit is idle here, so it is the gathering alone that holds the setting back.
    EXPECT_EQ (card->peek (0x3808), sequence);
    readback (40, 0);
    EXPECT_EQ (card->peek (0x3808), sequence + 1);
    EXPECT_EQ (card->peek (0x38C4), 0x00FF007Fu);
}

TEST_F (MixerTest, SaysWhatIsTakenWhileSomebodyMovesAFader)
{
    const auto mixer = host.findService (kCorvaneID)->Device()->Query<CZTK2DeviceMixer>();
    auto hasTaken = [&mixer, level = 0u] (uint32_t mark) mutable
    {
        // Every question is preceded by a new level, so something younger is under way each time.
        // The answer for a given mark must become yes all the same.
        mixer->SetMixerBusParam (5, 0, 0, ++level);
        return mixer->HasTakenAll (mark);
    };
    EXPECT_EQ (setMixer (1, 0, 3, 1), 0);
    EXPECT_TRUE (eventually ([&] { return hasTaken (1); }));

    card->setSettingsDelay (std::chrono::hours (1));
    EXPECT_EQ (setMixer (1, 0, 3, 0), 0);
    EXPECT_FALSE (eventually ([&] { return hasTaken (2); }, std::chrono::milliseconds (200)));
    card->setSettingsDelay (std::chrono::milliseconds (0));
    EXPECT_TRUE (eventually ([&] { return hasTaken (2); }));
}

TEST_F (MixerTest, OtherParameters)
{
    // The two expected words are those at reg and reg + 4. A reg of 0 means that nothing may be
    // sent, whether the parameter is refused or, like 11, accepted without effect on the
    // registers.
    struct Case
    {
        uint32_t id, value;
        int32_t status;
        uint32_t reg, low, high;
    };
    const Case cases[] = {
        { 4, 5, 0, 0x38C4, 0, 0x200C2004 },         { 11, 1, 0, 0, 0, 0 },
        { 14, 1, kZTK2ErrNotImplemented, 0, 0, 0 }, { 103, 1, kZTK2ErrInvalidArgument, 0, 0, 0 },
        { 3, 1, 0, 0x38C4, 0, 0x00030002 },         { 29, 0xFF, 0, 0x38E4, 0xF8003800, 0 },
        { 76, 0x12, 0, 0x39C8, 0xFF001200, 0 },     { 94, 1, 0, 0x39C0, 0, 0x00080008 },
    };
    for (const Case& c : cases)
    {
        waitForSettings();
        const uint32_t sequence = card->peek (0x3808);
        EXPECT_EQ (setMixer (2, c.id, c.value, 0), c.status) << c.id;
        EXPECT_EQ (card->peek (0x3808), sequence + (c.reg != 0 ? 1 : 0)) << c.id;
        // The mask stands in the upper half; what is outside it does not count.
        const auto masked = [this] (uint32_t reg)
        {
            const uint32_t word = card->peek (reg);
            // Moves the mask down onto the values and keeps the mask itself: 0x200C2005 would
            // become 0x200C2004, because bit 0 is not in the mask.
            return word & (word >> 16 | 0xFFFF0000);
        };
        if (c.reg != 0)
        {
            EXPECT_EQ (masked (c.reg), c.low) << c.id;
            EXPECT_EQ (masked (c.reg + 4), c.high) << c.id;
        }
    }
}

TEST_F (MixerTest, BusEnableGoesToEveryDSPOnce)
{
    EXPECT_EQ (setMixer (0, 3, 0, 0), 0);
    const Trace trace = traceOf (*card);
    ASSERT_EQ (trace.size(), 4u);
    for (const auto& entry : trace)
        EXPECT_EQ (entry.second, (Words{ 0x001C0003, 3, 0 }));
    // Bus 3 is off already, so the repeated call succeeds without sending anything.
    EXPECT_EQ (setMixer (0, 3, 0, 0), 0);
    EXPECT_TRUE (traceOf (*card).empty());
    // 0x77 is 0x7F without bit 3: of the buses 0 to 6 only number 3 is off. Bus 7 doesn't exist
    // and is refused below.
    EXPECT_EQ (program->words (kZTK2SelGetMixerParam, { uint32_t (kCorvaneID), 0, 0, 0, 0 }, 8),
               (Words{ 0, 0x77 }));
    EXPECT_EQ (setMixer (0, 7, 1, 0), kZTK2ErrInvalidArgument);
    EXPECT_EQ (setMixer (4, 0, 0, 0), kZTK2ErrInvalidArgument);
}

TEST_F (MixerTest, SpanTakesOverTheLevelsOfItsOrigin)
{
    const auto mixer = host.findService (kCorvaneID)->Device()->Query<CZTK2DeviceMixer>();
    // Gives one level of the origin a value of its own, by which it can be recognised among those
    // copied to the end of the span.
    mixer->SetMixerBusParam (3, 2, 1, kCentre);
    traceOf (*card);

    EXPECT_EQ (setMixer (1, 3, 22, 26), 0);
    const Trace trace = traceOf (*card);
    Trace ofFirstDSP;
    std::copy_if (trace.begin(), trace.end(), std::back_inserter (ofFirstDSP),
                  [] (const auto& e) { return e.first == 0; });
    // One command ties 3 to 26, fourteen carry the levels of seven buses with two sides each, and
    // one sets the route of 26. Bus 2, side 1 is level 2 * 2 + 1 = 5, after the first command.
    ASSERT_EQ (ofFirstDSP.size(), 16u);
    EXPECT_EQ (ofFirstDSP[0].second, (Words{ 0x001E0004, 3, 8, 0x1A }));
    EXPECT_EQ (ofFirstDSP[1 + 5].second, (Words{ 0x001D0004, 0x1A, 0x01000002, kCentre }));
    EXPECT_EQ (ofFirstDSP[15].second, (Words{ 0x001E0004, 0x1A, 7, 0x1FFFF }));
    EXPECT_EQ (trace.size(), 19u); // and "no route" to each of the other three

    // The end of the span has no level of its own.
    mixer->SetMixerBusParam (26, 2, 1, kUnity);
    // The level asked for 26 is ignored, and the one of its origin, 3, is sent again.
    EXPECT_EQ (traceOf (*card), (Trace{ { 0, { 0x001D0004, 0x1A, 0x01000002, kCentre } } }));

    EXPECT_EQ (setMixer (1, 3, 22, 20), kZTK2ErrInvalidArgument);
    // A circle of spans would never end.
    EXPECT_EQ (setMixer (1, 25, 22, 27), 0);
    EXPECT_EQ (setMixer (1, 24, 22, 25), 0);
    // 24 already leads to 25, so leading 25 back to 24 would close the circle.
    EXPECT_EQ (setMixer (1, 25, 22, 24), kZTK2ErrInvalidArgument);
}

TEST_F (MixerTest, LevelsOfAMovedInputGoToBothDSPs)
{
    const auto mixer = host.findService (kCorvaneID)->Device()->Query<CZTK2DeviceMixer>();
    mixer->SetMixerBusParam (6, 1, 0, kCentre);
    mixer->MoveInputToDSP (6, 2, false);
    const Trace moved = traceOf (*card);
    EXPECT_NE (std::find (moved.begin(), moved.end(), Trace::value_type{ 2, { 0x001D0004, 6, 1, kCentre } }),
               moved.end());
    mixer->SetMixerBusParam (6, 1, 0, kUnity);
    Trace levels = traceOf (*card);
    // The rings are emptied independently of each other, so the order between DSPs is not fixed.
    std::sort (levels.begin(), levels.end());
    EXPECT_EQ (levels, (Trace{ { 0, { 0x001D0004, 6, 1, kUnity } }, { 2, { 0x001D0004, 6, 1, kUnity } } }));
}

TEST_F (MixerTest, ReadbackIsCheckedAndKept)
{
    card->setTestTone (0, 0.0);
    const Words block = readbackWhen ([] (const Words& words) { return words[1 + 8] >> 16 == 65535; });
    ASSERT_EQ (block.size(), 41u);
    uint32_t check = 0;
    // Index 0 is the status and doesn't belong to the block. The 38 words after it are combined by
    // exclusive or, and the last two hold the result and its complement.
    for (size_t i = 1; i < 39; ++i)
        check ^= block[i];
    EXPECT_EQ (block[39], check);
    EXPECT_EQ (block[40], ~check);
    EXPECT_EQ (block[1 + 8] >> 16, 65535u); // input 0 at full scale

    EXPECT_EQ (int32_t (readback (30, 15)[0]), kZTK2ErrInvalidArgument);
    // 0xFFFFFFFF + 41 is 40 in 32 bits, so a check of the plain sum would let this range pass.
    EXPECT_EQ (int32_t (readback (0xFFFFFFFF, 41)[0]), kZTK2ErrInvalidArgument);
    EXPECT_TRUE (program->words (kZTK2SelGetMixerReadback, { uint32_t (kCorvaneID), 0, 40, 0 }, 163).empty());
    EXPECT_EQ (program->status (kZTK2SelGetMixerReadback, { 77, 0, 40, 0 }, 164), kZTK2ErrInvalidDevice);
}

TEST_F (MixerTest, FaderMovesTheMonitorMeter)
{
    for (uint32_t input = 0; input < 32; ++input)
        card->setTestTone (input, input == 5 ? -6.0 : -200.0);
    const auto monitor = [] (const Words& words) { return words[1 + 18]; };
    const auto mixer = host.findService (kCorvaneID)->Device()->Query<CZTK2DeviceMixer>();
    // The meter has to be seen at zero first, or a level left from before could pass for the
    // effect of the fader.
    EXPECT_EQ (monitor (readbackWhen ([&] (const Words& words) { return monitor (words) == 0; })), 0u);
    mixer->SetMixerBusParam (5, 0, 0, kUnity);
    // It rises within some milliseconds, as all levels do.
    const uint32_t level =
        monitor (readbackWhen ([&] (const Words& words) { return monitor (words) >> 16 > 4095 / 2; }));
    EXPECT_NEAR (level >> 16, 4095 * 0.501, 2);
    EXPECT_EQ (level & 0xFFFF, 0u);
}
