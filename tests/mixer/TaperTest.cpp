#include "shared/CMxTaper.h"
#include "shared/ZTQVTaper.h"

#include <gtest/gtest.h>

TEST (Tapers, MainFaderGoesBothWays)
{
    CMxTaper::InitializeStandardTapers();
    CMxTaper::InitializeStandardTapers();
    const auto& fader = CMxTaper::sFaderTapers.at (3);

    const std::pair<float, float> positions[] = { { 20, 1 },           { 12, 1 },
                                                  { 0, 0.7818182f },   { -3, 0.72727275f },
                                                  { -20, 0.4477993f }, { -144, 0 },
                                                  { -200, 0 },         { std::nanf (""), 0 } };
    for (const auto& [dB, position] : positions)
        EXPECT_FLOAT_EQ (fader.Get (dB), position) << dB;

    const std::pair<float, float> levels[] = {
        { 0.7818182f, 0 }, { 0.25f, -40.77654f }, { 0, -144 }, { 2, 12 }
    };
    for (const auto& [position, dB] : levels)
        EXPECT_NEAR (fader.GetInverse (position), dB, 1e-4) << position;
}

TEST (Tapers, KeepTheFirstPartnerOfAValue)
{
    CMxTaper taper;
    EXPECT_EQ (taper.Get (5), 0);
    taper.Add (1, 10);
    taper.Add (1, 20);
    EXPECT_EQ (taper.Get (-3), 10);
    EXPECT_EQ (taper.GetInverse (20), 1);

    float x = -1, y = -1;
    EXPECT_FALSE (taper.GetEntryAt (-1, x, y));
    EXPECT_FALSE (taper.GetEntryAt (1, x, y));
    EXPECT_EQ (x, -1);
    EXPECT_TRUE (taper.GetEntryAt (0, x, y));
    EXPECT_EQ (y, 10);
}

TEST (Tapers, PointsMayFall)
{
    ZTQVTaper taper;
    for (const auto& [x, y] : { std::pair{ 0.0f, 100.0f }, { -10.0f, 50.0f }, { -60.0f, 0.0f } })
        taper.Add (x, y);
    const std::pair<float, float> cases[] = { { 5, 100 },  { 0, 100 }, { -5, 75 },
                                              { -35, 25 }, { -99, 0 }, { std::nanf (""), 0 } };
    for (const auto& [x, y] : cases)
        EXPECT_FLOAT_EQ (taper.Get (x), y) << x;
    EXPECT_FLOAT_EQ (taper.GetInverse (75), -5);
    EXPECT_EQ (taper.GetRange().maxY, 100);

    taper.Clear();
    taper.Add (0, 0);
    taper.Add (1, 10);
    EXPECT_FLOAT_EQ (taper.Get (0.5f), 5) << "the direction is found anew";
}
