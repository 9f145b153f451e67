#include "EngineWithDriver.h"

namespace
{
bool IsOnlineWithin (RunningEngine& engine, int milliseconds, bool wanted)
{
    for (int waited = 0; waited < milliseconds; waited += 50)
    {
        if ((engine.Mixer().GetBool (kPropDeviceOnline) != 0) == wanted)
            return true;
        RunningEngine::RunFor (50);
    }
    return false;
}

/** The last level of the first input on the left of the main mix that the unit was sent. */
std::string LevelSent (const DriverProcess& process)
{
    const std::string command = "001d0004 00000000 00000000 ";
    const auto trace = process.control ("trace 00A1B2C3");
    const auto last = trace.rfind (command);
    return last != std::string::npos ? trace.substr (last + command.size(), 8) : std::string();
}
} // namespace

TEST (DriverReturns, TheUnitIsOnlineAgainWithItsSettings)
{
    EngineWithDriver engine;
    auto& process = engine.process;
    ASSERT_TRUE (IsOnlineWithin (engine, 20000, true));

    auto* const input = engine.Mixer().FindChild (kInput, 0);
    input->SetFloat (kPropFaderLevel, -6.0f);
    RunningEngine::RunFor (500); // a unit that has just come gets it behind its gains
    const auto quiet = LevelSent (process);
    input->SetFloat (kPropFaderLevel, 0.0f);
    RunningEngine::RunFor (100);
    ASSERT_NE (LevelSent (process), quiet);

    process.kill();
    ASSERT_TRUE (IsOnlineWithin (engine, 20000, false));
    input->SetFloat (kPropFaderLevel, -6.0f);

    ASSERT_TRUE (process.start());
    ASSERT_TRUE (IsOnlineWithin (engine, 20000, true));
    RunningEngine::RunFor (500);
    EXPECT_EQ (LevelSent (process), quiet);
}
