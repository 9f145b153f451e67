/*
 * Checks the arithmetic behind a channel strip, with plain objects and no window. It covers how
 * sections share a height, where a fader's cap stands, which row or frame a level gets, and how a
 * shown level nears its target. The fader's geometry and its decibel scale are tested apart but
 * must agree: both put 0 dB at 45.4 for a travel of 208.
 */
#include "strips/FaderGeometry.h"
#include "strips/MeterScale.h"
#include "strips/SectionStack.h"
#include "strips/ZTSmoother.h"

#include <gtest/gtest.h>

TEST (SectionStack, SharesTheHeight)
{
    // A cell lists its possible heights, lowest first, then whether it is flexible and whether it
    // can shrink. The growth list names the cells, in order, that may try a larger height. In the
    // second case 160 + 60 is more than 200, so cell 0 stays at 60, while 60 + 90 fits.
    struct Case
    {
        const char* what;
        int room;
        std::vector<SectionStack::Cell> cells;
        std::vector<size_t> growth;
        std::vector<int> heights;
    };
    const Case cases[] = {
        { "what is left goes to the flexible cell",
          596,
          { { { 40, 80 } }, { { 100 }, true } },
          { 0, 1 },
          { 80, 516 } },
        { "a cell that can't grow stops no later one",
          200,
          { { { 60, 160 } }, { { 60, 90 } } },
          { 0, 1 },
          { 60, 90 } },
        { "only what can shrink does", 200, { { { 100 } }, { { 120 }, false, true } }, {}, { 100, 100 } },
        { "a flexible cell shrinks before others",
          100,
          { { { 80 }, false, true }, { { 60 }, true } },
          {},
          { 80, 20 } },
        { "the odd pixel stays",
          100,
          { { { 30 }, true }, { { 30 }, true }, { { 30 }, true } },
          {},
          { 33, 33, 33 } },
        { "nothing is lower than nothing", 50, { { { 100 } }, { { 20 }, true } }, {}, { 100, 0 } },
    };

    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.what);
        SectionStack stack;
        for (const auto& cell : c.cells)
            stack.add (cell.heights, cell.isFlexible, cell.canShrink);
        for (const auto cell : c.growth)
            stack.grow (cell, c.room);
        // Settling comes last, as it gives out or takes back what growing left. In the fourth case
        // 80 + 60 is 40 too much, and the flexible cell gives all of it, ending at 20.
        stack.settle (c.room);

        std::vector<int> heights;
        for (const auto& cell : stack.cells)
            heights.push_back (cell.height);
        EXPECT_EQ (heights, c.heights);
    }
}

TEST (FaderGeometry, PlacesTheCap)
{
    // The cap is 40 high, so a height of 248 leaves a travel of 208, and 26 pixels are 26 / 208 =
    // 0.125. Position 0 is at the bottom, where the cap's top is 208.
    const FaderGeometry plain;
    EXPECT_NEAR (plain.GetFaderTop (0.7818182f, 248), 45.4, 0.05) << "0 dB";
    EXPECT_NEAR (plain.GetFaderTop (0.5636364f, 248), 90.8, 0.05) << "-12 dB";
    EXPECT_FLOAT_EQ (plain.GetFaderTop (0, 248), 208);
    EXPECT_FLOAT_EQ (plain.PixelsToValueDelta (26, 248), 0.125f);
    EXPECT_EQ (plain.PixelsToValueDelta (26, 40), 0) << "a fader as low as its cap doesn't travel";

    // At position 1 the cap covers 4 to 44, both edges included. The slot begins at the cap's
    // middle there, 4 + 20 = 24.
    const FaderGeometry margins{ 6, 40, 2 };
    EXPECT_FLOAT_EQ (margins.GetFaderTop (1, 248), 4);
    EXPECT_TRUE (margins.capHolds (4, 1, 248));
    EXPECT_TRUE (margins.capHolds (44, 1, 248));
    EXPECT_FALSE (margins.capHolds (3.5f, 1, 248));
    EXPECT_EQ (margins.slotTop(), 24);
    EXPECT_EQ (margins.slotBottom (248), 224);
}

TEST (MeterScale, PlacesDecibels)
{
    ZTQVTaper bar, light;
    MeterScale::fillBar (bar, 195);
    MeterScale::fillLight (light, 7);
    ZTTaper fader;
    MeterScale::fillFader (fader, 208);

    // Rows count from the top, so a louder level has a smaller row. The scale is uneven: 15 dB
    // from -9 to -24 take 80 rows, but 26 dB from -24 to -50 only 49.
    const std::pair<float, int> rows[] = { { 6, 0 }, { -9, 53 }, { -24, 133 }, { -50, 182 }, { -70, 195 } };
    for (const auto& [decibels, row] : rows)
        EXPECT_EQ (MeterScale::round (bar.Get (decibels)), row) << decibels;

    const std::pair<float, int> frames[] = { { 3, 7 }, { -6, 5 }, { -12, 3 }, { -40, 0 }, { -120, 0 } };
    for (const auto& [decibels, frame] : frames)
        EXPECT_EQ (MeterScale::round (light.Get (decibels)), frame) << decibels;

    const std::pair<float, double> marks[] = { { 0, 45.4 }, { -20, 114.9 }, { -56, 176.4 }, { -144, 208 } };
    for (const auto& [decibels, y] : marks)
        EXPECT_NEAR (fader.get (decibels), y, 0.05) << decibels;
}

TEST (Smoother, GoesSixtyPercentOfTheWayAtEachStep)
{
    // The first step covers 0.6 of the 50 between -70 and -20, which gives -40. Then 12 of the
    // remaining 20 give -28, and 4.8 of the last 8 give -23.2.
    ZTSmoother<float> smoother{ -20, -70, 0.6f };
    for (const auto level : { -40.0f, -28.0f, -23.2f })
        EXPECT_FLOAT_EQ (smoother.Smooth(), level);
}
