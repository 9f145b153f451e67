#include "platform/app/ZTDesktopScale.h"

#include <gtest/gtest.h>

TEST (DesktopScale, TheFirstThingThatTheDesktopSaysCounts)
{
    constexpr int parts = 1024;
    const struct
    {
        ZTDesktopScale::Settings desktop;
        double scale;
        int linesOfScreen = 2160, neededHeight = 500;
    } cases[] = {
        { {}, 1 },
        { { 2, 96 * parts, 192 * parts, 192 }, 2 }, // of these, only one may be multiplied
        { { 1, 120 * parts, 0, 0 }, 1.25 },
        { { 0, 0, 144 * parts, 192 }, 1.5 },
        { { 0, 0, 0, 192 }, 2 },
        { { 0, 0, 0, 109 }, 1.25 },
        { { 0, 0, 0, -7 }, 1 },
        { { 0, 0, 0, 40 }, 1 },
        { { 0, 0, -5, 1e12 }, 4 },
        { { 0, 0, 0, 288 }, 3 },
        { { 0, 0, 0, 288 }, 2, 1080 }, // or the console's faders would lie below the edge
        { { 0, 0, 0, 288 }, 1.75, 1080, 600 },
        { { 0, 0, 0, 144 }, 1, 600 },
        { { 0, 0, 0, 0, 163 }, 1.5 },     // 27 inches
        { { 0, 0, 0, 0, 282 }, 2 },       // a laptop's
        { { 0, 0, 0, 0, 102 }, 1 },       // a large television
        { { 0, 0, 0, 0, 610 }, 1 },       // no size, but 16:9
        { { 0, 0, 0, 0, 166 }, 1, 1080 }, // has no room to spare
        { { 0, 0, 0, 96, 163 }, 1 },      // the user wants it small
    };
    for (const auto& each : cases)
        EXPECT_EQ (ZTDesktopScale::choose (each.desktop, each.linesOfScreen, each.neededHeight), each.scale)
            << each.desktop.resourcesDpi;
}
