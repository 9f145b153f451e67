/*
 * Pins down the arithmetic that turns levels, gains and pan positions into linear factors and into
 * codes for the unit. The expected values are exact, some to the last bit, so a change in
 * rounding, in a limit or in the order of operations shows up here.
 */
#include "engine/channels/ChannelMath.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace ChannelMath;

namespace
{
unsigned bits (float value) { return static_cast<unsigned> (floatBits (value)); }
} // namespace

TEST (ChannelMath, GainsHaveTheBitsThatUnitsExpect)
{
    // Silence begins at exactly -144 dB. NaN and infinity also give 0, so a broken level mutes
    // instead of getting through as a gain.
    EXPECT_EQ (linearGain (-144), 0.0f);
    EXPECT_GT (linearGain (-143.9f), 0.0f);
    EXPECT_EQ (linearGain (NAN), 0.0f);
    EXPECT_EQ (linearGain (INFINITY), 0.0f);

    const auto centre = panLaw (0);
    // About 0.7071 * 0.5012 = 0.3544, compared by its bits, so even a difference in the last place
    // fails.
    EXPECT_EQ (bits (centre.left * linearGain (-6)), 0x3EB572FBu);
    EXPECT_EQ (centre.left, 0.70710677f);
    EXPECT_EQ (panLaw (-1).right, 0.0f);
    // Hard right leaves a tiny rest at the left, whereas hard left gives a true 0 at the right.
    // Tidying it to 0 would change the result.
    EXPECT_EQ (panLaw (1).left, 1.6155446e-15f);
}

TEST (ChannelMath, CodesOfTheUnit)
{
    struct Case
    {
        int code;
        int expected;
    };
    // Preamp codes are no straight line: 30 dB gives 30 - 9 = 21, 52 dB gives 52 - 10 = 42, and 65
    // dB gives 65 - 9 = 56. Impedance codes fall as the impedance rises, and 1600000 itself still
    // belongs to code 0. Monitor codes are 192 + 2 * dB, so -13.5 gives 165, held between 0 and
    // 192. The 16-bit gain drops its fraction, so a tenth of the range is 6553, and stops at
    // 65535. Halves round upwards, so -0.5 becomes 0 and not -1.
    const Case cases[] = { { preampGainCode (10, false), 1 },
                           { preampGainCode (30, false), 21 },
                           { preampGainCode (52, false), 42 },
                           { preampGainCode (54, false), 44 },
                           { preampGainCode (60, false), 50 },
                           { preampGainCode (65, false), 56 },
                           { preampGainCode (5, true), 0 },
                           { preampGainCode (6, true), 1 },
                           { hiZImpedanceCode (1600000), 0 },
                           { hiZImpedanceCode (1599999), 1 },
                           { hiZImpedanceCode (726499), 2 },
                           { hiZImpedanceCode (33999), 7 },
                           { monitorLevelCode (-13.5f), 165 },
                           { monitorLevelCode (-20), 152 },
                           { monitorLevelCode (-95.5f), 1 },
                           { monitorLevelCode (-96), 0 },
                           { monitorLevelCode (0), 192 },
                           { monitorLevelCode (3), 192 },
                           { gainCode16 (linearGain (-6)), 32845 },
                           { gainCode16 (linearGain (-20)), 6553 },
                           { gainCode16 (0), 0 },
                           { gainCode16 (linearGain (6)), 65535 },
                           { roundHalfUp (0.5), 1 },
                           { roundHalfUp (-0.5), 0 } };
    for (size_t i = 0; i < std::size (cases); ++i)
        EXPECT_EQ (cases[i].code, cases[i].expected) << "case " << i;
}

TEST (ChannelMath, MeterLevels)
{
    // 0.0001 would be -80 dB but already counts as silence.
    EXPECT_EQ (meterLevel (0.0001f), -144.0f);
    EXPECT_EQ (meterLevel (1), 0.0f);
    // The limit for clipping lies just under full scale: 0.99999 is about -0.00009 dB and clips,
    // 0.9999 is about -0.0009 dB and does not.
    EXPECT_TRUE (isClipping (meterLevel (0.99999f)));
    EXPECT_FALSE (isClipping (meterLevel (0.9999f)));
}
