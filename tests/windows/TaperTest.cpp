/*
 * Checks the conversion between decibels and fader or knob positions from 0 to 1, in both
 * directions and at the ends. Each table is run through the same checks, and the wheel's steps are
 * made on positions, so decibels are converted before and after a turn.
 */
#include "window/Rack_TaperConverter.h"
#include <gtest/gtest.h>

TEST (Taper, ConvertsAsTheMixerDoes)
{
    const Rack_FaderTaperConverter fader;
    const Rack_VeskInputFaderTaperConverter inputFader;
    const struct
    {
        const Rack_TaperConverter& taper;
        float dB, position;
    } cases[] = {
        { fader, -20, 0.4477993f }, { fader, -15, 0.5174825f },       { fader, -10, 0.6f },
        { fader, -5, 0.6909091f },  { fader, 0, 0.7818182f },         { fader, 12, 1.0f },
        { inputFader, -144, 0.0f }, { inputFader, -17.5f, 3.5f / 9 }, { inputFader, 6, 8.0f / 9 },
        { inputFader, 12, 1.0f },
    };

    for (const auto& c : cases)
    {
        EXPECT_NEAR (c.taper.GetTaperedValue (c.dB), c.position, 1e-5) << c.dB;
        EXPECT_NEAR (c.taper.GetRealValue (c.position), c.dB, 1e-3) << c.dB;
    }

    // Beyond the ends the values are held: the position stays within 0 to 1, the level within -144
    // to 12 dB.
    EXPECT_EQ (inputFader.GetTaperedValue (-200), 0.0f);
    EXPECT_EQ (inputFader.GetTaperedValue (40), 1.0f);
    EXPECT_EQ (inputFader.GetRealValue (-1), -144.0f);
    EXPECT_EQ (inputFader.GetRealValue (2), 12.0f);
}

TEST (Taper, TheWheelOpensWhatIsClosedAndLeadsBack)
{
    const Rack_FaderTaperConverter fader;
    const struct
    {
        float from, notches, to;
    } cases[] = {
        { 0, 1, 0.5f }, { -20, 2, -18.45f }, { -144, 10, -27.15f }, { -28, 4, -18.9f }, { 0, 99, 12 }
    };
    for (const auto& c : cases)
    {
        const auto start = fader.GetTaperedValue (c.from);
        const auto turned = Rack_FaderTaperConverter::turn (start, c.notches);
        EXPECT_NEAR (fader.GetRealValue (turned), c.to, 0.1) << c.from;
        // A turn that ran into the top, such as 99 notches from 0 dB, has lost its length and
        // can't be undone by the same number of notches.
        if (turned < 1)
            EXPECT_NEAR (Rack_FaderTaperConverter::turn (turned, -c.notches), start, 1e-5) << c.from;
    }
}

TEST (Taper, PreampGainsLandOnTheStepsOfTheUnit)
{
    // With 48 steps, 51 dB is step 41 and 53 dB is step 42. 52 dB has no step of its own and falls
    // back to 51. 5 dB lies below the range and gives step 0, which is 10 dB.
    const struct
    {
        int steps;
        float dB;
        int step;
        float back;
    } cases[] = { { 48, 51, 41, 51 }, { 48, 52, 41, 51 }, { 48, 53, 42, 53 },
                  { 48, 54, 42, 53 }, { 48, 65, 48, 65 }, { 48, 5, 0, 10 },
                  { 54, 52, 42, 52 }, { 54, 64, 53, 63 }, { 54, 65, 54, 65 } };

    for (const auto& c : cases)
    {
        const Rack_PreampGainTaperConverter taper (c.steps);
        const auto position = taper.GetTaperedValue (c.dB);
        // Positions are whole steps over their number, such as 41 / 48.
        EXPECT_NEAR (position, float (c.step) / float (c.steps), 1e-6)
            << c.steps << " steps, " << c.dB << " dB";
        EXPECT_EQ (taper.GetRealValue (position), c.back) << c.steps << " steps, " << c.dB << " dB";
    }
}
