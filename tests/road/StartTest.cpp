// The mixer is started, by a script say, while somebody works in another program.

#include "road/Typist.h"
#include "support/DriverProcess.h"
#include "support/EngineProcess.h"

#include <random>

#include "support/WindowManager.h" // its words are macros

TEST (Start, LeavesTheKeyboardWhereSomebodyTypes)
{
    WindowManager manager;
    if (! manager.start())
        GTEST_SKIP() << "no display or no window manager here";
    DriverProcess driver;
    ASSERT_TRUE (driver.start());
    // The fixed seed gives the same series of rolls in each run.
    std::mt19937 random (1);
    Typist typist ([&] (int sides) { return std::uniform_int_distribution (0, sides - 1) (random); });
    ASSERT_TRUE (typist.begin());

    EngineProcess engine;
    const ScreenHand screen;
    // Counted while the typist's window is already there, so that a higher number later means a
    // window of the mixer.
    const auto numWindows = screen.findWindows().size();
    engine.ChildProgram::start ("zt-mixer-engine", { "-console" });
    EXPECT_TRUE (eventually (
        [&]
        {
            // Typing goes on at each look, so keys fall before the window opens as well as while
            // it does.
            typist.act();
            return screen.findWindows().size() > numWindows;
        }));
    // Ten more bursts catch a window that takes the keyboard shortly after it has appeared.
    for (int i = 0; i < 10; ++i)
        typist.act();
    EXPECT_EQ (typist.findLoss(), "");
    EXPECT_TRUE (engine.stop());
}
