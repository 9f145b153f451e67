/*
 * Checks the conversion between taper and decibels in both directions, with an input's own table
 * and with a table that the caller passes in.
 */
#include "TestNode.h"

#include <gtest/gtest.h>

TEST (Tapers, ObjectsHaveAnEvenTableOfTheirOwn)
{
    TestNode node (kInput);
    const std::pair<float, float> toLevel[] = {
        { 0.5f, -17.5f }, { 0.25f, -43.5f }, { 1, 0 }, { -0.1f, -144 }, { std::nanf (""), -144 }
    };
    for (const auto& [taper, dB] : toLevel)
        EXPECT_NEAR (node.taperTodB (taper), dB, 1e-4) << taper;

    const std::pair<float, float> toTaper[] = {
        { -20, 3 / 7.0f }, { -49, 0.2142857f }, { 6, 1 }, { -150, 0 }, { std::nanf (""), 0 }
    };
    for (const auto& [dB, taper] : toTaper)
        EXPECT_NEAR (node.dBToTaper (dB), taper, 1e-6) << dB;

    // The three entries stand at 0, 0.5 and 1, so 0.75 is halfway between 0 and 30 dB, which gives
    // 15.
    const float table[] = { -10, 0, 30 };
    EXPECT_FLOAT_EQ (node.taperTodB (0.75f, table, 3), 15);
    EXPECT_FLOAT_EQ (node.dBToTaper (15, table, 3), 0.75f);
}
